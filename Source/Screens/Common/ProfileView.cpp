/*
 * Converts several kinds of player record into ProfileParam and draws it as avatar, frame, name
 * and badges. OnRefresh shows the built-in icon at once and starts the download of a custom
 * avatar, which covers the icon when it arrives. shownId and shownUrl remember what was last
 * requested, so a repeated refresh doesn't rebuild the icon and a late download can't replace a
 * newer one. Join keeps animated copies of one profile in step.
 */
#include "Screens/Common/ProfileView.h"

#include "Data/Tables/Players.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Framework/RemoteImgHelper.h"
#include "Framework/Settings.h"
#include "Framework/TimeHelper.h"
#include "Framework/UrlHost.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(ProfileView);
REGISTER_SCREEN(HeadFrameItemView);

// Players without a frame have -1, which in a ProfileParam would keep the frame of the player shown before.
static int FrameOf(int frameId) {
    constexpr int None = -1, Unknown = -2;
    // A role without a frame passes -2, so OnRefresh doesn't skip the frame's visibility, and the
    // failed lookup hides it.
    return frameId == None ? Unknown : frameId;
}

ProfileParam ProfileParam::Mine() { return LookOf(OutGameClient::Role()); }

ProfileParam LookOf(const GDRole& role) {
    return {.Nickname = role.userInfo.name,
            .Level = role.lv,
            .ProfileId = role.currentProfileId,
            .ProfileFrameId = FrameOf(role.currentFrameId),
            .IsVIP = role.HasVIP(),
            .IsVVIP = role.HasVVIP(),
            .AvatarUrl = role.GetAvatarUrl(true)};
}

// The values are positional and must follow ProfileParam's field order; swapped flags would still
// compile. The final true is isOpenFromRankPage.
ProfileParam LookOf(const GDSimpleRole& player) {
    return {player.name, player.lv,   player.profileId, FrameOf(player.frameId),
            player.vIP,  player.vVIP, player.avatar,    true};
}

ProfileParam LookOf(const GDRankingPlayerData& player) {
    return {player.nickname, player.level,   player.profileId, FrameOf(player.frameId),
            player.hasVIP,   player.hasVVIP, player.avatarUrl, true};
}

ProfileParam LookOf(const GDPlayerContext& player) {
    return {player.nickName, player.level,   player.profileId, FrameOf(player.frameId),
            player.hasVIP,   player.hasVVIP, player.avatarUrl, true};
}

ProfileParam LookOf(const GDBattleHistoryPlayerData& player) {
    return {player.nickName, player.level, player.profileId, FrameOf(player.frameId),
            false,           false,        player.avatarUrl, true};
}

Task<std::shared_ptr<Picture>> LoadAvatar(std::string url) {
    if (!IsWithin(HostOf(url), Settings<AvatarSettings>().hosts)) co_return nullptr;
    co_return co_await RemoteImgHelper::LoadRemoteUrl(std::move(url));
}

// ---- ProfileView ----------------------------------------------------------------------------------------------------

void ProfileView::OnRefresh(const Param& param) {
    ShowIcon(param.ProfileId);
    // Clearing shownUrl also makes a download that is still pending discard its picture.
    if (param.AvatarUrl.empty())
        wxAvatar.Show(false), shownUrl.clear();
    else
        showing.Start(ShowAvatar(param.AvatarUrl));
    const auto* frame = Table::ProfileFrame::Get(param.ProfileFrameId);
    if (param.ProfileFrameId != -1) frameImage.Show(frame != nullptr);
    if (frame) frameImage.Load(frame->AssetPath());
    nameText.SetText(param.Nickname);
    levelRoot.Show(param.Level > 0);
    levelText.Set("{0}", param.Level);
    idText.Set("{0}", param.ProfileId);
    limitTime.SetText(
        frame && frame->GradeType == EFrameGradeType::Limit ? TimeHelper::GetLimitTimeString(frame->LimitTime) : "");
    vipRoot.Show(param.IsVIP);
    vvipRoot.Show(param.IsVVIP);
    frameEdge.Show(param.isOpenFromRankPage);
    auto& group = node.GetOrAdd<TransparencyGroup>();
    group.interactable = group.catchesHits = !param.isOpenFromRankPage;
}

// Keeps all copies of an animated avatar in sync.
static void Join(int profileId, Animator& animator) {
    struct Copies {
        std::map<int, std::vector<Ref<Animator>>> of;
    };
    auto& copies = Service<Copies>().of[profileId];
    // Refs of destroyed animators read as null and must go before the search below dereferences
    // them.
    std::erase(copies, nullptr);
    auto leader = std::ranges::find_if(copies, [](const auto& copy) { return copy->Running(); });
    constexpr int CommonVariantPercent = 80;
    // Draws of 0 to 79 give variant 1, and 80 to 99 give 2. The draw counts only if no copy is
    // running; otherwise the leader's value is taken.
    float variant = Service<Random>().Below(100) < CommonVariantPercent ? 1 : 2;
    animator.Set("Random", leader != copies.end() ? (*leader)->Get("Random") : variant);
    if (leader != copies.end()) animator.Play((*leader)->State(), (*leader)->NormalizedTime());
    copies.emplace_back(animator);
}

void ProfileView::ShowIcon(int profileId) {
    // shownId starts empty, so the first call gets past this even for id 0. The same id again
    // leaves a running animation undisturbed.
    if (std::exchange(shownId, profileId) == profileId) return;
    iconTrans.DestroyChildren();
    moveIconTrans.DestroyChildren();
    const auto* row = Table::Profile::Get(profileId);
    if (!row) row = Table::Profile::Get(PlaceholderProfileId);
    // A profile whose asset path names a layout is animated: the still image is emptied and the
    // layout is built instead, with hidden profiles under moveIconTrans.
    bool moves = row && Service<Assets>().Has<Layout>(row->AssetPath());
    iconImage.Load(!row || moves ? "" : row->IconPath());
    Ref<Node> picture = moves ? Build(row->AssetPath(), row->IsHidden() ? moveIconTrans : iconTrans) : nullptr;
    if (auto* animator = picture ? picture->GetBelow<Animator>() : nullptr) Join(profileId, *animator);
}

// The URL is taken by value because it is compared again after the await, when the caller's param
// may have changed.
Task<> ProfileView::ShowAvatar(std::string url) {
    // A new URL hides the old picture during the download, so a failed one leaves the built-in
    // icon visible. The same URL keeps its picture on screen.
    if (std::exchange(shownUrl, url) != url) wxAvatar.Show(false);
    auto picture = co_await LoadAvatar(url);
    if (!picture || shownUrl != url) co_return;  // A newer request superseded this one.
    wxAvatar.picture = picture;
    wxAvatar.Show();
}

Task<> ProfileView::OnClickProfile() {
    if (openProfile && !Data.isOpenFromRankPage) co_await Open(ProfilePopupParam{});
}

// ---- HeadFrameItemView ----------------------------------------------------------------------------------------------

HeadFrameItemParam HeadFrameItemParam::Example() { return {.TableData = &Table::ProfileFrame::Items().back()}; }

void HeadFrameItemView::OnRefresh(const Param& param) {
    if (!param.TableData) return iconImage.Load({});
    headFrameImage.Load(param.TableData->AssetPath());
    iconImage.Load("Icon/PlayerUnit/profile_200001");
}

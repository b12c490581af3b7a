#include "Screens/Common/ProfileView.h"

#include "Data/Tables/Players.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Framework/RemoteImgHelper.h"
#include "Framework/TimeHelper.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(ProfileView);
REGISTER_SCREEN(HeadFrameItemView);

ProfileParam ProfileParam::Mine() {
    const GDRole& role = OutGameClient::Role();
    return {.Nickname = role.userInfo.name,
            .Level = role.lv,
            .ProfileId = role.currentProfileId,
            .ProfileFrameId = role.currentFrameId,
            .IsVIP = role.HasVIP(),
            .IsVVIP = role.HasVVIP(),
            .AvatarUrl = role.GetAvatarUrl(true)};
}

void ProfileView::OnRefresh(const Param& param) {
    ShowIcon(param.ProfileId);
    if (param.AvatarUrl.empty())
        wxAvatar.Show(false), shownUrl.clear();
    else
        showing.Start(ShowAvatar(param.AvatarUrl));
    const auto* frame = Table::ProfileFrame::Get(param.ProfileFrameId);
    if (frame) frameImage.Show(), frameImage.Load(frame->AssetPath());
    nameText.SetText(param.Nickname);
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
    std::erase(copies, nullptr);
    auto leader = std::ranges::find_if(copies, [](const auto& copy) { return copy->Running(); });
    animator.Set("Random", leader != copies.end()              ? (*leader)->Get("Random")
                           : Service<Random>().Below(100) < 80 ? 1
                                                               : 2);
    if (leader != copies.end()) animator.Play((*leader)->State(), (*leader)->NormalizedTime());
    copies.emplace_back(animator);
}

void ProfileView::ShowIcon(int profileId) {
    if (std::exchange(shownId, profileId) == profileId) return;
    iconTrans.DestroyChildren();
    const auto* row = Table::Profile::Get(profileId);
    bool moves = row && Service<Assets>().Has<Layout>(row->AssetPath());
    iconImage.Load(!row || moves ? "" : row->IconPath());
    Node* picture = moves ? Build(row->AssetPath(), iconTrans) : nullptr;
    if (auto* animator = picture ? picture->GetBelow<Animator>() : nullptr) Join(profileId, *animator);
}

Task<> ProfileView::ShowAvatar(std::string url) {
    if (std::exchange(shownUrl, url) != url) wxAvatar.Show(false);
    auto picture = co_await RemoteImgHelper::LoadRemoteUrl(url);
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

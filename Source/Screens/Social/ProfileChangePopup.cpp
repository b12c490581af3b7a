/*
 * Lets the player try on avatars and frames, and asks the server to change what is worn.
 * ProfileChangeParam carries the sorted rows and the current choice, and its methods decide from
 * the role when the confirm button is locked and what the description says. A tap on a cell edits
 * that choice, and the redraw refills the open tab's cells and the preview from it. The role's
 * worn ids are left alone until a confirm button sends the choice through Confirm(). An expiring
 * frame is the exception: OnFrameExpired() changes the role locally.
 */
#include "Screens/Social/ProfileChangePopup.h"

#include "Engine/Scene/Arranger.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Framework/TimerInstance.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Screens/Common/Grow.h"
#include "Screens/Common/ScrollTo.h"
#include "Screens/Lobby/Lobby.h"

using Controller::Reddot;

// ---- the rules ------------------------------------------------------------------------------------------------------

namespace {

bool IsOwned(const auto* record) { return record && record->isRewarded; }
// An expired frame can still have its record and count as owned, so wearing needs this stricter
// test.
bool CanWear(const GDFrameItem* frame) { return IsOwned(frame) && !frame->IsExpired(); }

// Pointers into the table are collected, not copies of rows. The lookup may return null, which
// counts as not owned.
template <class Row>
std::vector<const Row*> OwnedFirst(const auto& recordOf) {
    std::vector<const Row*> rows;
    for (const Row& row : Row::Items()) rows.push_back(&row);
    // False sorts before true, hence the negation: an owned row with SortOrder 9 gives (false, 9)
    // and comes before an unowned one with (true, 1). Rows with equal keys keep their table order.
    std::ranges::stable_sort(rows, {},
                             [&](const Row* row) { return std::pair(!IsOwned(recordOf(row->Id)), row->SortOrder); });
    return rows;
}

}  // namespace

ProfileChangeParam ProfileChangeParam::For(const GDRole& role) {
    return {OwnedFirst<Table::Profile>([&](int id) { return role.GetProfileItem(id); }),
            OwnedFirst<Table::ProfileFrame>([&](int id) { return role.GetFrameItem(id); })};
}

bool ProfileChangeParam::IsConfirmBtnLock(const GDRole& role) const {
    // The custom avatar needs no ownership record, so its button locks only while it is already
    // worn.
    if (SelectWXProfile) return role.UseAvatarUrl();
    // The role keeps its currentProfileId while the custom avatar is worn. That id then does not
    // count as worn, so the player can switch back to it.
    bool isWorn = SelectProfileId == role.currentProfileId && !role.UseAvatarUrl();
    return isWorn || !IsOwned(role.GetProfileItem(SelectProfileId));
}

bool ProfileChangeParam::IsFrameConfirmBtnLock(const GDRole& role) const {
    // Locks for the frame already worn, and for one that is not owned or has expired.
    return SelectProfileFrameId == role.currentFrameId || !CanWear(role.GetFrameItem(SelectProfileFrameId));
}

// Builds the description and, in brackets, either the "rewarded" text or the progress. With a
// count of 3 and a NeedCount of 10 it ends in "(3/10)"; without a record the count reads 0.
std::string ProfileChangeParam::ProfileDescText(const GDRole& role) const {
    if (SelectProfileId == -1) return LocalizationManager::GetText("profile_own_picture");
    const auto* row = Table::Profile::Get(SelectProfileId);
    if (!row) return {};
    const GDProfileItem* record = role.GetProfileItem(row->Id);
    // A hidden avatar keeps its description secret until it is owned, but its progress is still
    // shown.
    bool isSecret = Table::HiddenProfile::Has(row->Id) && !IsOwned(record);
    return Format("{0} ({1})", isSecret ? "???" : LocalizationManager::GetText(row->Desc),
                  IsOwned(record) ? LocalizationManager::GetText("quest_item_give_rewarded")
                                  : Format("{0}/{1}", record ? record->count : 0, row->NeedCount));
}

std::string ProfileChangeParam::ProfileFrameDescText() const {
    const auto* row = Table::ProfileFrame::Get(SelectProfileFrameId);
    // An id without a row, such as the initial -1, gets the default frame's text.
    return row ? LocalizationManager::GetText(row->Desc) : LocalizationManager::GetText("profile_frame_default");
}

// ---- the cells ------------------------------------------------------------------------------------------------------

REGISTER_SCREEN(SelectableProfileView);

void SelectableProfileView::OnRefresh(const Param& param) {
    constexpr Color Owned{1, 1, 1, 1}, Locked{0.55f, 0.55f, 0.55f, 1};
    constexpr std::string_view SharedName = "profile_name0";  // It would read the same under every avatar.
    const auto* frame = param.profileFrameData;
    // A frame takes precedence if both rows are set. The preview then uses the placeholder avatar,
    // so that only the frame differs between cells.
    const auto* avatar = frame ? nullptr : param.ProfileTableData;
    profileView.Refresh({.ProfileId = avatar ? avatar->Id : PlaceholderProfileId,
                         .ProfileFrameId = frame ? frame->Id : -1,
                         .isOpenFromRankPage = true});
    std::string name = frame ? frame->Name : avatar ? avatar->Name : "";
    nameText.Show(!name.empty() && name != SharedName);
    if (!name.empty()) nameText.Say(name);
    bool isNew = frame ? Reddot::CanNewFrame(frame->Id) : avatar && Reddot::CanNewProfile(avatar->Id);
    // What is worn or selected shows no dot, even while it still counts as new.
    reddot.Show(isNew && !param.IsEquipped && !param.IsSelected);
    lockObj.Show(!param.IsRewarded);
    maskObj.Show(!param.IsRewarded);
    frameImage.color = param.IsRewarded ? Owned : Locked;
    equippedObj.Show(param.IsEquipped);
    // At most one of the two marks is visible; the equipped mark wins over the check.
    checkObj.Show(param.IsSelected && !param.IsEquipped);
}

// The cell of the player's custom avatar. It appears once that has been downloaded.
struct SelectableProfileWXParam {
    bool IsEquipped = false, IsSelected = false;
    Action<> OnClick;
};

// Keeps the downloaded picture for as long as the URL stays the same, so selecting another cell
// redraws the marks without a new download.
class SelectableProfileWXView final : public View<SelectableProfileWXParam> {
    TRAIT(ActiveWhileVisible());  // It leaves no gap in the grid.
    WIDGET(Image, avatarImage);
    WIDGET(Node, checkObj);
    WIDGET(Node, equippedObj);
    OPERATION(OnClick);
    std::optional<std::string> loadedUrl;  // Of the last finished download, successful or not.

    void OnRefresh(const Param& param) override {
        equippedObj.Show(param.IsEquipped);
        checkObj.Show(param.IsSelected && !param.IsEquipped);
        std::string url = OutGameClient::Role().GetAvatarUrl(false);
        // Before the first download loadedUrl holds nothing and equals no string, not even an
        // empty one. After a failed download the URL matches but there is no picture, so the cell
        // stays inactive.
        if (url == loadedUrl) return node.SetActive(avatarImage.picture != nullptr);
        // The picture of a previous URL must not show while the new one loads.
        avatarImage.Show(false);
        if (!url.empty()) showing.Start(Download(url));
    }
    // Forgetting the URL makes the next showing load the picture again, which also gives a failed
    // download another try.
    void OnAfterHide() override { loadedUrl.reset(); }

    Task<> Download(std::string url) {
        avatarImage.picture = co_await LoadAvatar(url);
        // Set even when no picture came back; otherwise each refresh would request the same
        // failing URL again.
        loadedUrl = url;
        avatarImage.Show();
        node.SetActive(avatarImage.picture != nullptr);
    }
    void OnClick() { Data.OnClick(); }
};
REGISTER_SCREEN(SelectableProfileWXView);

// ---- the popup ------------------------------------------------------------------------------------------------------

class ProfileChangePopup final : public Popup<ProfileChangeParam> {
    // The values are the tab strip's indices, and OnClickTab() receives them as plain integers.
    enum Tab { Avatars, Frames };

    void OnShow() override;
    void OnOpen(const Param&) override;
    void OnHide() override { timer.Stop(); }
    void OnRefresh(const Param& param) override;
    void RefreshAvatars();
    void RefreshFrames();
    void RefreshProfile();
    void ShowFrameTime();
    void OnFrameExpired(int frameId);

    void OnClickTab(int);
    void OnSelectProfile(int id);
    void OnSelectFrame(int id);
    void OnSelectWXProfile();
    Task<> OnClickProfileConfirm();
    Task<> OnClickProfileFrameConfirm();
    // Unlike OnClickProfileFrameConfirm(), this shows no toast on success.
    Task<> OnClickFrameConfirm() { return Confirm(Controller::User::ChangeFrame(Data.SelectProfileFrameId)); }
    Task<> Confirm(Task<bool> change, std::string toast = {});

    WIDGET(TabStrip, tabButtons);
    WIDGET(ReddotView, FrameRedDot);
    WIDGET(ScrollArea, profileScroll);
    WIDGET(Node, frameGrid);
    WIDGET(SelectableProfileWXView, WXProfileView);
    WIDGET(ProfileView, curProfileView);
    WIDGET(Label, unlockDescText);
    WIDGET(ButtonView, changeBtnView);
    OPERATION(OnClickTab);
    OPERATION(OnClickFrameConfirm);
    WidgetList<SelectableProfileView> profileViews, frameViews;
    TimerInstance timer;  // Counts down the selected frame.
};
REGISTER_SCREEN(ProfileChangePopup);

void ProfileChangePopup::OnShow() {
    const GDRole& role = OutGameClient::Role();
    // Rows with isCanView set leave the list, so they get no cell. List and cells share their
    // indices, which OnOpen() uses to find the worn avatar.
    std::erase_if(Data.Profile, [](const Table::Profile* row) { return row->isCanView; });
    Data.SelectWXProfile = role.UseAvatarUrl();
    // The pair must agree: -1 goes with the custom avatar, and a table id with SelectWXProfile
    // being false.
    Data.SelectProfileId = Data.SelectWXProfile ? -1 : role.currentProfileId;
    Data.SelectProfileFrameId = role.currentFrameId;
    tabButtons.SelectSilently(Avatars);
}

// Scrolls the avatar grid to the row of the role's currentProfileId. If that row is not in the
// list, it scrolls to the top.
void ProfileChangePopup::OnOpen(const Param& param) {
    auto worn = std::ranges::find(param.Profile, OutGameClient::Role().currentProfileId, &Table::Profile::Id);
    // The cell positions read below are only right once the layout has been worked out.
    ArrangeNow(node);
    float top = 0;
    if (worn != param.Profile.end()) {
        const Node& cell = profileViews[static_cast<size_t>(worn - param.Profile.begin())].node;
        // Measured from the first cell, so that padding above the grid does not count: cells at
        // 620 and 20 give 600, and the first row gives 0.
        top = PositionInContent(profileScroll, cell).y - PositionInContent(profileScroll, profileViews[0].node).y;
    }
    ScrollTo(profileScroll, top).During(showing);
}

void ProfileChangePopup::OnRefresh(const Param&) {
    // RefreshFrames() starts the countdown again if the selected frame needs one. Left running, it
    // would write the frame's text over an avatar's description.
    timer.Stop();
    FrameRedDot.Show(Reddot::CanNewFrame());
    tabButtons.Index() == Avatars ? RefreshAvatars() : RefreshFrames();
    RefreshProfile();
}

void ProfileChangePopup::RefreshAvatars() {
    const GDRole& role = OutGameClient::Role();
    changeBtnView.Refresh({.IsLock = Data.IsConfirmBtnLock(role),
                           .OnClick = {this, &ProfileChangePopup::OnClickProfileConfirm},
                           .UseColockLock = true});
    unlockDescText.SetText(Data.ProfileDescText(role));
    Grow(profileViews, Data.Profile.size(), profileScroll.content);
    profileViews.Fill(Data.Profile, [&](const Table::Profile* row) {
        // Avatar 0 counts as owned even without a record.
        bool isOwned = row->Id == 0 || IsOwned(role.GetProfileItem(row->Id));
        // Only owned avatars get the check mark. Tapping a locked one still changes the preview
        // and the description.
        return SelectableProfileParam{.ProfileTableData = row,
                                      .IsRewarded = isOwned,
                                      .IsEquipped = !role.UseAvatarUrl() && row->Id == role.currentProfileId,
                                      .IsSelected = isOwned && row->Id == Data.SelectProfileId,
                                      .OnClick = {this, &ProfileChangePopup::OnSelectProfile, row->Id}};
    });
    // The cell is refreshed only if the role has a custom avatar URL, whether or not that avatar
    // is worn.
    WXProfileView.RefreshIf(
        !role.GetAvatarUrl(false).empty(),
        {role.UseAvatarUrl(), Data.SelectWXProfile, {this, &ProfileChangePopup::OnSelectWXProfile}});
}

void ProfileChangePopup::RefreshFrames() {
    const GDRole& role = OutGameClient::Role();
    changeBtnView.Refresh({.IsLock = Data.IsFrameConfirmBtnLock(role),
                           .OnClick = {this, &ProfileChangePopup::OnClickProfileFrameConfirm},
                           .UseColockLock = true});
    unlockDescText.SetText(Data.ProfileFrameDescText());
    const GDFrameItem* selected = role.GetFrameItem(Data.SelectProfileFrameId);
    // An expireTime of 0 means no countdown, so the plain description set above stays. For a
    // limited frame, ShowFrameTime() replaces it with one that includes the remaining time.
    if (selected && selected->expireTime > 0 && !selected->IsExpired()) {
        // The frame's id goes along with the callback, so the expiry concerns the frame that was
        // timed, whatever is selected by then.
        timer.Start(DateTime::FromUnixSeconds(selected->expireTime).ToChina(),
                    {this, &ProfileChangePopup::ShowFrameTime},
                    {this, &ProfileChangePopup::OnFrameExpired, selected->id});
    }
    Grow(frameViews, Data.ProfileFrame.size(), frameGrid);
    frameViews.Fill(Data.ProfileFrame, [&](const Table::ProfileFrame* row) {
        const GDFrameItem* record = role.GetFrameItem(row->Id);
        return SelectableProfileParam{
            .profileFrameData = row,
            .IsRewarded = CanWear(record),
            .IsEquipped = row->Id == role.currentFrameId,
            .IsSelected = (row->Id == 0 || IsOwned(record)) && row->Id == Data.SelectProfileFrameId,
            .OnClick = {this, &ProfileChangePopup::OnSelectFrame, row->Id}};
    });
}

// Previews the chosen avatar and frame together, whichever tab is open. It starts from the
// player's own look and overrides only what the popup can change or leaves out.
void ProfileChangePopup::RefreshProfile() {
    ProfileParam preview = ProfileParam::Mine();
    preview.Nickname.clear();
    // The -1 of the custom avatar, or of an unset choice, becomes 0 here and in the next line. In
    // the first case the AvatarUrl below carries the picture.
    preview.ProfileId = std::max(0, Data.SelectProfileId);
    preview.ProfileFrameId = std::max(0, Data.SelectProfileFrameId);
    preview.AvatarUrl = Data.SelectWXProfile ? OutGameClient::Role().GetAvatarUrl(false) : "";
    preview.isOpenFromRankPage = true;
    curProfileView.Refresh(preview);
}

void ProfileChangePopup::ShowFrameTime() {
    // A late tick must not overwrite a description that has been set since the timer stopped.
    if (!timer.IsRunning()) return;
    unlockDescText.Set("{0}({1})", Data.ProfileFrameDescText(),
                       LocalizationManager::GetText("reset_time", TimeHelper::ToLocalTextFull(timer.RemainTime())));
}

// The server drops the frame in the same way before it handles the next command.
void ProfileChangePopup::OnFrameExpired(int frameId) {
    GDRole& role = OutGameClient::Role();
    // The role changes before the signal and the edit, so that both redraws already find the frame
    // gone. A frame that was only selected, not worn, leaves currentFrameId as it is.
    if (role.currentFrameId == frameId) role.currentFrameId = 0;
    std::erase_if(role.frameList, [=](const GDFrameItem& frame) { return frame.id == frameId; });
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    // The expired frame can no longer be chosen, so the choice falls back to frame 0, and the
    // redraw replaces the countdown text.
    Edit([](Param& param) { param.SelectProfileFrameId = 0; });
}

// ---- choosing -------------------------------------------------------------------------------------------------------

void ProfileChangePopup::OnClickTab(int tab) {
    // The preview shows both choices, so a frame that was tried on but not confirmed is dropped on
    // the way back to the avatars. An unconfirmed avatar survives a visit to the frames.
    if (tab == Avatars) Data.SelectProfileFrameId = OutGameClient::Role().currentFrameId;
    Redraw();
}

// A tap marks a cell as seen even if it is already selected, as what the player wears is from the start.
void ProfileChangePopup::OnSelectProfile(int id) {
    // Marked before the edit, so that the redraw already finds the avatar seen.
    if (IsUnseen(SeenKind::Profile, id)) MarkSeen(SeenKind::Profile, id);
    Edit([id](Param& param) { param.SelectProfileId = id, param.SelectWXProfile = false; });
    Lobby::RefreshProfile();
}

void ProfileChangePopup::OnSelectFrame(int id) {
    if (IsUnseen(SeenKind::Frame, id)) MarkSeen(SeenKind::Frame, id);
    Edit([id](Param& param) { param.SelectProfileFrameId = id; });
    Lobby::RefreshProfile();
}

void ProfileChangePopup::OnSelectWXProfile() {
    // Both fields change in one edit, so no redraw sees a table id together with the custom
    // avatar.
    Edit([](Param& param) { param.SelectProfileId = -1, param.SelectWXProfile = true; });
}

Task<> ProfileChangePopup::OnClickProfileConfirm() {
    // The custom avatar has no table id to send, so it has a request of its own.
    return Confirm(Data.SelectWXProfile ? Controller::Succeeds(Role_UseSyncAvatar{}, Controller::OnRefusal::Nothing)
                                        : Controller::User::ChangeProfile(Data.SelectProfileId),
                   "toast_profile_change_success");
}

Task<> ProfileChangePopup::OnClickProfileFrameConfirm() {
    return Confirm(Controller::User::ChangeFrame(Data.SelectProfileFrameId), "popup_frame_tips_1");
}

// The avatars elsewhere are redrawn even if the player has closed the popup meanwhile.
Task<> ProfileChangePopup::Confirm(Task<bool> change, std::string toast) {
    // Taken before the wait, because the popup may be closed and opened again during it. Hide()
    // would then close the new showing.
    Token asked = showing.Token();
    // After a refusal the popup stays open with the choice intact, and nothing is announced.
    if (!co_await std::move(change)) co_return;
    EventManager::emit(GlobalSignal::Event_RefreshAvatar);
    if (!toast.empty()) Toast::Show(LocalizationManager::GetText(toast));
    if (!asked.Ended()) Hide();
}

// ---- examples -------------------------------------------------------------------------------------------------------

ProfileChangeParam ProfileChangeParam::Example() { return For(OutGameClient::Role()); }

SelectableProfileParam SelectableProfileParam::Example() {
    return {.profileFrameData = &Table::ProfileFrame::Items().back(), .IsRewarded = true, .IsSelected = true};
}

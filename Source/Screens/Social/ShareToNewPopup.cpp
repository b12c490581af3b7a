/*
 * Lists the share quests with their progress and rewards, and starts the sharing of invitations.
 * The popup makes a row for each entry of the quest table and hands it its own Redraw(), so a
 * claim in one row updates the whole list. A row stores no claim state but derives it from the
 * role whenever it is needed. ClaimRow runs the claim with the request, celebration and redraw
 * that the row passes in.
 */
#include "Screens/Social/ShareToNewPopup.h"

#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "Screens/Common/ClaimRow.h"
#include "Screens/Common/Grow.h"

struct ShareToNewItemParam {
    // Must be set: the row dereferences it without a check. It points into the quest table and
    // isn't a copy.
    const Table::ShareQuest* TableData = nullptr;
    Action<> OnClick;  // Called after a claim.
    static ShareToNewItemParam Example() { return {.TableData = &Table::ShareQuest::Items().front()}; }
};

class ShareToNewItemView final : public View<ShareToNewItemParam> {
    static constexpr int FrameQuestId = 2;  // Its reward is no currency, so it has no counter to fly to.

    ClaimRow& row = node.GetOrAdd<ClaimRow>();
    OPERATION(OnClickComplete);
    OPERATION(OnClickGoTo);

    // Used for drawing as well as for taps, so a tap acts on the role's current state even if the
    // row was drawn earlier.
    ClaimState State() const {
        const GDRole& role = OutGameClient::Role();
        int id = Data.TableData->Id;
        return ClaimStateOf(role.ShareQuestCanReward(id), role.ShareQuestIsRewarded(id));
    }

    // The count is a single number for all quests. If it is 2, a quest that needs 1 and a quest
    // that needs 3 both get 2, with their own targets.
    void OnRefresh(const Param& param) override {
        const Table::ShareQuest& quest = *param.TableData;
        row.Draw({.title = Format(LocalizationManager::GetText(quest.Text), quest.NeedCount),
                  .reward = quest.Reward_1.GetFixedReward(),
                  .count = OutGameClient::Role().GetShareQuestCurrent(),
                  .target = quest.NeedCount,
                  .state = State()});
    }

    // A row that is ready has a reward to claim, so the tap does nothing here. In any other state
    // it starts a share.
    void OnClickGoTo() {
        if (State() != ClaimState::Ready)
            ShareToNewPlayerManager::Completes(ShareToNewPlayerManager::TryShareToWx_NewerGift()).Detach();
    }

    Task<> OnClickComplete() {
        return ClaimRow::Claim(
            State(),
            {.request = [this] { return Request(); }, .celebrate = [this] { Celebrate(); }, .redraw = Data.OnClick});
    }

    Task<bool> Request() { co_return co_await showing.During(Controller::Quest::ShareQuestReward(Data.TableData->Id)); }

    // The signals go out for both kinds of reward, after the toast or the row's own celebration
    // has been started.
    void Celebrate() {
        if (Data.TableData->Id == FrameQuestId)
            Toast::Show(LocalizationManager::GetText("toast_reward_taken"));
        else
            row.Celebrate(Data.TableData->Reward_1.GetFixedReward());
        EventManager::emit(GlobalSignal::Event_ShareToNewRewarded);
        EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    }
};
REGISTER_SCREEN(ShareToNewItemView);

class ShareToNewPopup final : public Popup<ShareToNewParam> {
    WIDGET(ButtonView, gameCircleButton);  // The invite button.
    WIDGET(Node, questRoot);
    WIDGETS(Node, tabViews, 1);
    OPERATION(OnClickTab);
    WidgetList<ShareToNewItemView> shareToNewItemViews;
    int currentTabIndex = 0;

    void OnRefresh(const Param&) override {
        tabViews.Only(currentTabIndex);
        // Tab 0 is the only one with content. Any other index is logged, and the rows stay as they
        // were.
        if (currentTabIndex != 0) return Log::Error("[GameBenefitsPopup] unknown index:{}", currentTabIndex);
        gameCircleButton.Refresh({.OnClick = {this, &ShareToNewPopup::InviteWxFriends_ToGame}});
        const auto& quests = Table::ShareQuest::Items();
        Grow(shareToNewItemViews, quests.size(), questRoot);
        shareToNewItemViews.Fill(quests, [this](const Table::ShareQuest& quest) {
            return ShareToNewItemParam{&quest, {this, &ShareToNewPopup::Redraw}};
        });
    }

    void OnClickTab(int index) {
        // The exchange stores the new index and yields the old one, so a tap on the current tab
        // redraws nothing.
        if (std::exchange(currentTabIndex, index) != index) Redraw();
    }

    // Nothing here waits for the share or redraws the rows after it.
    void InviteWxFriends_ToGame() {
        ShareToNewPlayerManager::Completes(ShareToNewPlayerManager::TryShareToWx_NewerGift()).Detach();
    }
};
REGISTER_SCREEN(ShareToNewPopup);

SCREEN_EXAMPLE(ShareToNewPopup, Underway) {
    OutGameClient::Role().SetStatistics("share_quest_1", 1);
    return {};
}

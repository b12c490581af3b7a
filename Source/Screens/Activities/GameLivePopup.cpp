/*
 * Shows the live-stream tasks in a popup with three tabs: a weekly check-in card and two sorted
 * task lists. Each draw works out a task's state afresh from its table row and the role's progress
 * record, so the views keep no claim state of their own. A tap on a claim button goes through
 * ClaimTask, which on success calls back into the popup's Redraw. That one redraw sorts the list
 * again, updates the tab dots and refreshes the lobby's dot.
 */
#include "Screens/Activities/GameLivePopup.h"

#include "Engine/Ui/ScrollArea.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/SettingController.h"
#include "Platform/Platform.h"
#include "Screens/Common/ClaimRow.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Grow.h"
#include "Screens/Lobby/Lobby.h"

using Table::GameLiveQuest;
using Table::GameliveQuestMode;

namespace {

// Both ids must exist in the GameLiveQuest table, because the views dereference the row without a
// null test.
constexpr int NewcomerCheckInId = 1, WeeklyCheckInId = 2;

// Null means that the role has no record of the quest yet. StateOf, the sort and the row view each
// handle that case.
const GDLiveQuest* ProgressOf(int questId) { return OutGameClient::Role().liveQuest.Get(questId); }

// A quest without a record counts as Open, so Ready and Done can only come from an existing
// record.
ClaimState StateOf(const GameLiveQuest& quest) {
    const GDLiveQuest* progress = ProgressOf(quest.id);
    return progress ? ClaimStateOf(progress->count >= quest.needCount, progress->isRewarded) : ClaimState::Open;
}

// The claimable tasks come first, then those in progress, those not begun and those claimed.
std::vector<const GameLiveQuest*> SortedTasks(GameliveQuestMode mode) {
    std::vector<const GameLiveQuest*> tasks;
    for (const GameLiveQuest& quest : GameLiveQuest::Items()) {
        if (quest.questMode == mode) tasks.push_back(&quest);
    }
    // Descending order makes the numeric order of the ClaimState values decide the list, so moving
    // an enumerator moves the tasks. The second half of the pair splits equal states: of two Open
    // tasks, the one with a record (true) precedes the one without (false). The stable sort keeps
    // table order among the rest.
    std::ranges::stable_sort(tasks, std::greater(), [](const GameLiveQuest* quest) {
        return std::pair(StateOf(*quest), ProgressOf(quest->id) != nullptr);
    });
    return tasks;
}

// The newcomers' check-in stays until the end of the week in which it was claimed.
bool IsFirstWeek() {
    const GDLiveQuest* first = ProgressOf(NewcomerCheckInId);
    // An unclaimed check-in keeps the newcomer card however old it is. Once claimed on a
    // Wednesday, it stays until that week is over, and the weekly card follows. The tests run left
    // to right, so a missing record is never dereferenced.
    return !first || !first->isRewarded || TimeHelper::IsSameWeek(first->lastResetTime, TimeHelper::ClientTimestamp());
}

}  // namespace

// ---- tasks ----------------------------------------------------------------------------------------------------------

struct GameLiveItemParam {
    // Points at the table row and must be set, since the views and ClaimTask use it unchecked.
    const GameLiveQuest* TableData = nullptr;
    Action<> OnClick;  // Called after a claim.
    static GameLiveItemParam Example() { return {.TableData = GameLiveQuest::Get(NewcomerCheckInId)}; }
};

// It must not block input: the action waits until the player has closed the rewards.
static Task<> ClaimTask(GameLiveItemParam task) {
    // The state is read again at the tap, so a second tap after a successful claim ends here. The
    // parameter is a copy, which keeps the row and the callback usable across the await even if
    // the view is given other data meanwhile.
    if (StateOf(*task.TableData) != ClaimState::Ready) co_return;
    Log::Info("Completed TaskId: {}", task.TableData->id);
    // A failed claim plays no sound and triggers no redraw, so the row stays as it was.
    if (!co_await Controller::Quest::LiveReward(task.TableData->id)) co_return;
    SoundController::Play("outgame_quest_thumb", {.Volume = 0.5f});
    task.OnClick();
}

// One row of the two task lists. It only gathers the values; ClaimRow does the drawing.
class GameLiveItem final : public View<GameLiveItemParam> {
    ClaimRow& row = node.GetOrAdd<ClaimRow>();
    OPERATION(OnCompleteTap);
    OPERATION(OnGoToTap);

    void OnRefresh(const Param& param) override {
        const GameLiveQuest& quest = *param.TableData;
        const GDLiveQuest* progress = ProgressOf(quest.id);
        row.Draw({.title = Format(LocalizationManager::GetText(quest.name), quest.needCount),
                  .reward = quest.Reward_1.GetFixedReward(),
                  .count = progress ? progress->count : 0,
                  .target = quest.needCount,
                  .state = StateOf(quest)});
    }
    Task<> OnCompleteTap() { return ClaimTask(Data); }
    void OnGoToTap() { Log::Info("Tap Go To."); }
};
REGISTER_SCREEN(GameLiveItem);

// The check-in card, used for both the newcomers' and the weekly quest. Unlike the rows it shows
// three rewards.
class GameLiveWeeklyItem final : public View<GameLiveItemParam> {
    WIDGET(Label, titleText);
    WIDGETS(ItemResourceView, rewardItemView, 3);
    WIDGET(Label, targetCountText);
    WIDGET(Node, claimButton);
    WIDGET(Node, unCompletedMask);
    WIDGET(Node, completedMask);
    OPERATION(OnCompleteTap);

    void OnRefresh(const Param& param) override {
        const GameLiveQuest& quest = *param.TableData;
        ClaimState state = StateOf(quest);
        titleText.Say(quest.name, quest.needCount);
        rewardItemView.Fill(std::array{&quest.Reward_1, &quest.Reward_2, &quest.Reward_3}, [](const Reward* reward) {
            return ItemResourceViewParam::FromFixedReward(reward->GetFixedReward());
        });
        // Done implies a record, because StateOf answers Open without one. The text therefore
        // reads 1/1 only after the claim; a check-in that is ready but unclaimed still reads 0/1.
        bool counts = state == ClaimState::Done && ProgressOf(quest.id)->count >= quest.needCount;
        targetCountText.Say("live_claimed", counts ? 1 : 0, 1);
        claimButton.Show(state == ClaimState::Ready);
        unCompletedMask.Show(state == ClaimState::Open);
        completedMask.Show(state == ClaimState::Done);
    }
    Task<> OnCompleteTap() { return ClaimTask(Data); }
};
REGISTER_SCREEN(GameLiveWeeklyItem);

// ---- the popup ------------------------------------------------------------------------------------------------------

class GameLivePopup final : public Popup<GameLiveParam> {
    // The tab index picks the entry, so the order here must match the order of the tabs in the
    // layout.
    static constexpr GameliveQuestMode Modes[] = {GameliveQuestMode::WeeklyLiveQuest, GameliveQuestMode::LiveQuest,
                                                  GameliveQuestMode::ChainLiveQuest};  // By tab.

    WIDGET(TabStrip, tabs);
    WIDGET(Label, checkInTabText);
    WIDGET(Node, weeklyDotView);
    WIDGET(Node, liveDotView);
    WIDGET(Node, chainLiveDotView);
    WIDGET(Label, todayLiveTime);
    WIDGET(GameLiveWeeklyItem, checkIn);
    WIDGET(Node, taskList);
    WIDGET(Node, taskRoot);
    WIDGET(ButtonView, startGameLiveButton);
    WIDGET(ButtonView, openLiveChannelButton);
    WIDGET(ButtonView, liveInfoButton);
    WIDGET(ActivityDescriptionPopup, activityDescriptionPopup);
    OPERATION(OnClickTab);
    WidgetList<GameLiveItem> taskViews;

    void OnLoad() override {
        // Subscribed on load rather than on refresh, because every Redraw would otherwise add
        // another listener.
        life.Listen(EventManager::Of(GlobalSignal::Event_GameLiveStatusChanged), {this, &GameLivePopup::Redraw});
    }

    void OnRefresh(const Param&) override {
        liveInfoButton.Refresh({.OnClick = {this, &GameLivePopup::OnClickInfo}});
        startGameLiveButton.Refresh({.OnClick = StartLive});
        openLiveChannelButton.Refresh({.OnClick = OpenLiveCollection});
        todayLiveTime.Say("live_today", GDRoleHelper::GetTodayGameLiveTime());
        RefreshPage(Modes[tabs.Index()]);

        // All three dots are updated whichever tab is open, since a claim or a status change can
        // affect a tab that is not showing.
        weeklyDotView.Show(Controller::Reddot::CanWeekLiveReward());
        liveDotView.Show(Controller::Reddot::CanLiveReward());
        chainLiveDotView.Show(Controller::Reddot::CanChainLiveReward());
        Lobby::RefreshGameLiveReddot();
        SettingController::UpdateGameLiveInfo();
    }

    void RefreshPage(GameliveQuestMode mode) {
        // Check-in card and rows share this parameter, so a claim from either ends in a redraw of
        // the whole popup.
        auto paramOf = [this](const GameLiveQuest* quest) {
            return GameLiveItemParam{quest, {this, &GameLivePopup::Redraw}};
        };
        bool isCheckIn = mode == GameliveQuestMode::WeeklyLiveQuest, isFirstWeek = IsFirstWeek();
        // Set before the early return below, because the caption of the check-in tab is visible
        // from the other tabs too.
        checkInTabText.Say(isFirstWeek ? "live_tab_newcomer" : "live_tab_weekly");
        // The argument is evaluated even on the other tabs, so the row is looked up on every
        // redraw.
        checkIn.RefreshIf(isCheckIn, paramOf(GameLiveQuest::Get(isFirstWeek ? NewcomerCheckInId : WeeklyCheckInId)));
        taskList.Show(!isCheckIn);
        if (isCheckIn) return;
        auto tasks = SortedTasks(mode);
        // The number of tasks differs by tab, so there must be enough views before Fill hands out
        // the tasks.
        Grow(taskViews, tasks.size(), taskRoot);
        taskViews.Fill(tasks, paramOf);
    }

    // The index argument is ignored because the redraw reads the strip's own index. Only a tab
    // change resets the scroll position; a claim calls Redraw directly and leaves the list where
    // the player had it.
    void OnClickTab(int) {
        Redraw();
        taskList.GetOrAdd<ScrollArea>().SetPosition({0, 1});
    }
    void OnClickInfo() { activityDescriptionPopup.Show({.Position = liveInfoButton.node.WorldPosition()}); }

    static void StartLive() {
        if (PlatformController::IsPcOrMac) return Toast::Show(LocalizationManager::GetText("live_needs_phone"));
        if (Vemmel::Platform::CheckInGameLive()) return Toast::Show(LocalizationManager::GetText("live_running"));
        // The log gets the platform's error text, while the player sees only the general message.
        Vemmel::Platform::StartGameLive({}, [](const std::string& error) {
            Log::Info("StartGameLive {}", error);
            Toast::Show(LocalizationManager::GetText("live_failed"));
        });
    }

    static void OpenLiveCollection() {
        if (PlatformController::IsPcOrMac) return Toast::Show(LocalizationManager::GetText("live_hall_needs_phone"));
        Vemmel::Platform::OpenLiveCollection({}, {});
    }
};
REGISTER_SCREEN(GameLivePopup);

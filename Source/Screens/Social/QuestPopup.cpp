/*
 * Draws the quest popup: two lists with claimable rows, and a bar of daily points with boxes that
 * open at point thresholds. The popup hands its own claim handler down to both lists and the bar;
 * a row or box sends its request through Controller::Quest and then runs that handler, which
 * redraws the popup and the lobby's battle tab. Progress is read from the role data at every draw
 * and click rather than stored in the views, so a changed count or a claim becomes visible only
 * through a redraw. The StateOf overloads decide sorting, looks and clicks alike, which keeps the
 * three in agreement.
 */
#include "Screens/Social/QuestPopup.h"

#include "Data/Tables/Quests.h"
#include "Engine/Ui/ScrollArea.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "Screens/Common/ClaimRow.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/Grow.h"
#include "Screens/Lobby/Lobby.h"

using Controller::Reddot;

namespace {

const GDDailyQuest& Daily() { return OutGameClient::Role().dailyQuest; }
const GDAchievementQuest& Achievements() { return OutGameClient::Role().achievementQuest; }

// The first argument tells whether the reward can be taken, the second whether it is finished
// with. The other overloads keep this order.
ClaimState StateOf(const Table::DailyQuest& quest) {
    return ClaimStateOf(Daily().CanReward(quest.Id), Daily().IsRewarded(quest.Id));
}

ClaimState StateOf(const Table::AchievementQuest& achievement) {
    // An achievement has several steps, so one claim does not finish it. IsEnd takes the place
    // that IsRewarded has for a daily quest.
    return ClaimStateOf(Achievements().CanReward(achievement.Id), Achievements().IsEnd(achievement.Id));
}

// A box is reached at exactly NeedPoint: 50 points open a box that needs 50. A missing record
// means that it was not taken. A taken box usually passes true for both arguments, because
// claiming does not lower the points here.
ClaimState StateOf(const Table::DailyQuestReward& box) {
    const GDDailyQuestBoxItem* record = Daily().GetQuestBox(box.Id);
    return ClaimStateOf(Daily().point >= box.NeedPoint, record && record->isRewarded);
}

// The rows of a table: claimable ones first and finished ones last, then by `order`, then as in the table.
template <class Row, class Order>
std::vector<const Row*> ByState(Order order) {
    std::vector<const Row*> rows;
    // Pointers are sorted, not copies, and the views keep them after the list is gone. The table
    // must therefore leave its rows in place.
    for (const Row& row : Row::Items()) rows.push_back(&row);
    // The minus sign puts the highest ClaimState first, so the order of the rows rests on the
    // numbering of that enum. Rows with an equal state and order compare as equal, and the stable
    // sort then leaves them in table order.
    std::ranges::stable_sort(rows, {},
                             [&](const Row* row) { return std::pair(-static_cast<int>(StateOf(*row)), order(*row)); });
    return rows;
}

}  // namespace

// ---- the daily quests -----------------------------------------------------------------------------------------------

struct DailyQuestItemParam {
    // Must be set before the first draw, since drawing and clicks both dereference it.
    const Table::DailyQuest* TableData = nullptr;
    Action<> OnClick;  // Called after a claim.
    static DailyQuestItemParam Example() { return {.TableData = Table::DailyQuest::Get(EQuest::KillMonster)}; }
};

// One daily quest with two buttons. The claim button runs the request and celebration through
// ClaimRow; the other one has an action only for the share quest.
class DailyQuestItemView final : public View<DailyQuestItemParam> {
    ClaimRow& row = node.GetOrAdd<ClaimRow>();
    WIDGET(Button, goButton);
    WIDGET(Label, goText);
    OPERATION(OnClickComplete);
    OPERATION(OnClickGoTo);

    bool IsShare() const { return Data.TableData->Id == EQuest::TryShare; }

    void OnRefresh(const Param& param) override {
        const Table::DailyQuest& quest = *param.TableData;
        // The record is null for a quest without progress, which then draws a count of 0. The
        // count is also capped, so 7 done of 5 needed is drawn as 5 of 5.
        const GDDailyQuestItem* record = Daily().GetQuest(quest.Id);
        row.Draw({.title = LocalizationManager::GetText(quest.Text, quest.NeedCount),
                  .reward = quest.Reward_1.GetFixedReward(),
                  .count = std::min(record ? record->count : 0, quest.NeedCount),
                  .target = quest.NeedCount,
                  .state = StateOf(quest)});
        goText.Say(IsShare() ? "quest_invite" : "quest_open");
        goButton.node.GetOrAdd<Image>().Load(IsShare() ? "UI/Button/blue" : "UI/Button/gray");
    }

    Task<> OnClickComplete() {
        const Table::DailyQuest& quest = *Data.TableData;
        // The lambdas refer to the table row and not to Data. If a redraw gives this view another
        // quest while the request runs, the claim and its celebration still belong to the quest
        // that was clicked.
        co_await ClaimRow::Claim(StateOf(quest),
                                 {.request = [&quest] { return Controller::Quest::DailyReward(quest.Id); },
                                  .celebrate = [this, &quest] { row.Celebrate(quest.Reward_1.GetFixedReward()); },
                                  .redraw = Data.OnClick});
    }

    void OnClickGoTo() {
        // A share quest whose reward is waiting does not start another share.
        if (IsShare() && StateOf(*Data.TableData) != ClaimState::Ready) ShareIt().Detach();
    }

    Task<> ShareIt() {
        using namespace ShareToNewPlayerManager;
        // Nothing was claimed here, but the same action is what redraws the popup, so that the new
        // count appears and the list is sorted again. A share that does not complete leaves
        // everything as it is.
        if (co_await Completes(TryShareToWx_DailyTask())) Data.OnClick();
    }
};
REGISTER_SCREEN(DailyQuestItemView);

struct QuestListParam {
    Action<> OnClaimed;
};

class DailyQuestView final : public View<QuestListParam> {
  public:
    // Public because the popup resets its scroll position on show.
    WIDGET(ScrollArea, list);

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(CountDown, remainingTimeText);
    WidgetList<DailyQuestItemView> rows;

    void OnRefresh(const Param& param) override {
        // When the time runs out, the redraw reads the new day's quests and starts the countdown
        // to the day after.
        remainingTimeText.Start(ResetCalculator::NextDay(), {this, &DailyQuestView::Redraw});
        // ByState passes pointers to rows, and mem_fn makes the Order member callable on them.
        auto quests = ByState<Table::DailyQuest>(std::mem_fn(&Table::DailyQuest::Order));
        Grow(rows, quests.size(), list.content);
        // A view belongs to a place in the list, not to a quest. After a claim the new order may
        // give the same view another quest.
        rows.Fill(quests, [&](const Table::DailyQuest* quest) { return DailyQuestItemParam{quest, param.OnClaimed}; });
    }
};
REGISTER_SCREEN(DailyQuestView);

// ---- the point bar and its boxes ------------------------------------------------------------------------------------

struct QuestRewardPreviewParam {
    const Table::DailyQuestReward* TableData = nullptr;
    static QuestRewardPreviewParam Example() { return {.TableData = Table::DailyQuestReward::Last()}; }
};

// Lists the contents of a box, until the next press outside it.
class QuestRewardPreviewView final : public AnimationView<QuestRewardPreviewParam> {
  public:
    // Both positions are set before Show, so the preview does not appear at the previous box
    // first. The parameter keeps the address of `box`, which must be a table row and not a
    // temporary.
    void ShowAt(const Table::DailyQuestReward& box, Vec2 position) {
        node.SetWorldPosition(position);
        PlaceInView(root, position, {0, 0});
        Show({&box});
    }

    void OnOpen(const Param&) override { BackManager::CloseFirst(*this); }
    // Polls for a new press every update. The point is converted to the panel's own space, so the
    // test holds wherever ShowAt has put the panel. A drag that began inside does not close it,
    // because only the moment of pressing counts.
    void OnUpdate() override {
        const Pointer& pointer = Service<Pointer>();
        if (IsShow() && pointer.WentDown() && !panel.LocalRect().Contains(panel.ToLocal(pointer.World())))
            SetActive(false);
    }

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, root);
    WIDGET(Node, panel);
    WIDGETS(ItemView, itemViews, 3);

    void OnRefresh(const Param& param) override {
        itemViews.Fill(param.TableData->Rewards, [](ItemView& view, const Reward& reward) {
            ItemParam item = ItemParam::ToItem(reward.GetFixedReward());
            // The item is captured by value because it is local to this callback, while the view
            // lives on as a widget of the preview and can be held by reference.
            view.Refresh({.IconSpritePath = item.IconPath(), .CountText = item.CountText(), .OnClick = [item, &view] {
                              ShowItemDescription(item, view.node.WorldPosition()).Detach();
                          }});
        });
    }
};
REGISTER_SCREEN(QuestRewardPreviewView);

// Declared early, because the parameter below names the view in its action and the view in turn
// needs the complete parameter.
class DailyQuestBoxItemView;

struct DailyQuestBoxItemParam {
    const Table::DailyQuestReward* TableData = nullptr;
    bool lastOne = false;  // The last box is larger, and is never raised.
    Action<DailyQuestBoxItemView*> OnClick;
    static DailyQuestBoxItemParam Example() { return {.TableData = &Table::DailyQuestReward::Items().front()}; }
};

// One box on the point bar. A box that can be claimed stands raised under a bubble and the others
// rest on the bar; the click is passed on with the view itself, so that the bar can run ShowReward
// on it.
class DailyQuestBoxItemView final : public View<DailyQuestBoxItemParam> {
  public:
    WIDGET(Node, box);

    // Plays the opening after a successful claim. It ends at the scale and height that OnRefresh
    // gives to a taken box, so the redraw that follows causes no jump.
    Task<> ShowReward() {
        anim.Restart("QuestBoxItem@Open");
        co_await Delay(GameMs(200));
        if (!Data.lastOne) {
            // The box may still be rising from Place, and that tween would pull against the one
            // that lowers it.
            Tween::KillAll(box);
            Tween::Scale(box, LoweredScale, GameMs(500));
            // The scale tween runs alongside and is equally long, so waiting for the move covers
            // both. Tween::Same leaves the x position alone.
            co_await Tween::MoveAnchored(box, {Tween::Same, 0}, GameMs(500)).Ease(Ease::OutQuint);
        }
        bubbleBg.Show(false);
    }

  private:
    static constexpr float LoweredScale = 0.6f, RaisedScale = 0.8f, RaisedHeight = 70;

    Animator& anim = node.GetOrAdd<Animator>();
    WIDGET(Node, bubbleBg);
    WIDGET(Label, needPointText);
    OPERATION(OnClick);
    // False until the first draw, which puts the box in place at once instead of animating it
    // there.
    bool inited = false;

    void OnRefresh(const Param& param) override {
        ClaimState state = StateOf(*param.TableData);
        bool raised = state == ClaimState::Ready && !param.lastOne;
        needPointText.Set("{0}", param.TableData->NeedPoint);
        anim.Play(state == ClaimState::Done   ? "QuestBoxItem@Idle2"
                  : state == ClaimState::Open ? "QuestBoxItem@Lock"
                                              : "QuestBoxItem@Idle");
        bubbleBg.Show(raised);
        // A claimable box gets scale 0.8 and height 70, the last box 0.8 and 0 in any state, and
        // all others 0.6 and 0.
        Place(raised || param.lastOne ? RaisedScale : LoweredScale, raised ? RaisedHeight : 0);
        inited = true;
    }

    // Stops running tweens first, as two draws in quick succession would otherwise leave two of
    // them moving the box to different places.
    void Place(float scale, float height) {
        Tween::KillAll(box);
        if (inited) {
            Tween::Scale(box, scale, GameMs(1000)).Ease(Ease::OutBack);
            Tween::MoveAnchored(box, {Tween::Same, height}, GameMs(1000)).Ease(Ease::OutBack);
        } else {
            box.SetScale(scale);
            box.SetAnchoredPosition({box.AnchoredPosition().x, height});
        }
    }

    void OnClick() { Data.OnClick(this); }
};
REGISTER_SCREEN(DailyQuestBoxItemView);

struct QuestPointBarParam {
    Action<> OnClaimed;
    Action<DailyQuestBoxItemView*> OnPreview;
};

// The day's quest points and the boxes that they open. It stays in view on both tabs.
class QuestPointBar final : public View<QuestPointBarParam> {
    TRAIT(ActiveWhileVisible());
    Animator& anim = node.GetOrAdd<Animator>();
    WIDGET(Node, pointRoot);
    WIDGET(Label, pointText);
    WIDGET(Gauge, pointGauge);
    WIDGET(Node, boxRow);
    WidgetList<DailyQuestBoxItemView> boxes;
    std::optional<bool> isRaised;  // Empty until the first draw of a showing.
    // The claim in progress, shared by all boxes, so that only one can be claimed at a time.
    Task<> claiming;

    void OnLoad() override {
        GoodsController::SetTarget(ItemType::QuestPoint, pointRoot, {this, &QuestPointBar::Redraw});
    }

    void OnRefresh(const Param&) override {
        const auto& rows = Table::DailyQuestReward::Items();
        const Table::DailyQuestReward* last = Table::DailyQuestReward::Last();
        pointText.Set("{0}", Daily().point);
        // The last box marks the full length of the gauge: with a last threshold of 100, 50 points
        // fill half. An empty table gives a maximum of 0.
        pointGauge.Set(static_cast<float>(Daily().point), static_cast<float>(last ? last->NeedPoint : 0));
        Grow(boxes, rows.size(), boxRow);
        boxes.Fill(rows, [&](const Table::DailyQuestReward& row) {
            // The last row is recognised by its address, which works because the rows are passed
            // by reference and not copied.
            return DailyQuestBoxItemParam{&row, &row == &rows.back(), {this, &QuestPointBar::OnClickBox}};
        });
        PlayBottomBgAni(Reddot::CanDailyQuestBox());
    }

    // The bar grows to make room for the raised boxes.
    void PlayBottomBgAni(bool raised) {
        // Stores the new position and compares it with the old one. On the first draw there is no
        // old one, value_or supplies the new value, and the bar takes an idle pose without moving.
        // A later change from false to true plays "Up"; a redraw without a change plays the idle
        // pose again.
        bool changed = std::exchange(isRaised, raised).value_or(raised) != raised;
        if (changed)
            anim.Play(raised ? "QuestPopupBottomSliderBG@Up" : "QuestPopupBottomSliderBG@Down");
        else
            anim.Play(raised ? "QuestPopupBottomSliderBG@Idle2" : "QuestPopupBottomSliderBG@Idle");
    }

    // The next showing then starts in an idle pose, even if the boxes have changed in the
    // meantime.
    void OnAfterHide() override { isRaised.reset(); }

    // Boxes that are locked or already taken open the preview. A claimable one starts a claim,
    // unless an earlier claim is still running, its opening animation included.
    void OnClickBox(DailyQuestBoxItemView* box) {
        if (StateOf(*box->Data.TableData) != ClaimState::Ready)
            Data.OnPreview(box);
        else if (claiming && !claiming.Finished())
            Log::Info("正在领取奖励，不能连续快速领取");
        else
            life.Start(claiming = ClaimBox(box));
    }

    Task<> ClaimBox(Ref<DailyQuestBoxItemView> box) {
        // A failed request ends here with no animation and no redraw, and the box stays claimable.
        // After a success the redraw waits for ShowReward, because Place would stop its tweens
        // halfway.
        if (!co_await Controller::Quest::DailyBoxReward(*box->Data.TableData)) co_return;
        co_await box->ShowReward();
        Data.OnClaimed();
    }
};
REGISTER_SCREEN(QuestPointBar);

// ---- the achievements -----------------------------------------------------------------------------------------------

struct AchievementQuestItemParam {
    const Table::AchievementQuest* TableData = nullptr;
    Action<> OnClick;  // Called after a claim.
    static AchievementQuestItemParam Example() {
        return {.TableData = Table::AchievementQuest::Get(EQuest::KillMonster)};
    }
};

// One achievement, drawn at its current step. Unlike a daily quest, it celebrates what the request
// returned and not the reward in the table, so `granted` carries the result from Request to
// Celebrate.
class AchievementQuestItemView final : public View<AchievementQuestItemParam> {
    ClaimRow& row = node.GetOrAdd<ClaimRow>();
    OPERATION(OnClickComplete);
    OPERATION(OnClickGoTo);
    std::vector<FixedReward> granted;  // By the running claim.

    void OnRefresh(const Param& param) override {
        const Table::AchievementQuest& achievement = *param.TableData;
        const GDAchievementQuestItem* record = Achievements().GetQuest(achievement.Id);
        ClaimState state = StateOf(achievement);
        // The step is capped at the last one, so a record that has gone past it still finds a
        // target. Without a record, step 0 is used.
        int target = achievement.GetNeedCount(std::min(record ? record->step : 0, achievement.GetMaxStep()));
        int count = record ? record->count : 0;
        // A finished achievement shows its target as the count and so always looks full. Before
        // that the count is not capped and may exceed the target.
        row.Draw({.title = LocalizationManager::GetText(achievement.Text),
                  .reward = achievement.Reward_1.GetFixedReward(),
                  .count = state == ClaimState::Done ? target : count,
                  .target = target,
                  .state = state,
                  .shortNumbers = true});
    }

    Task<> OnClickComplete() {
        co_await ClaimRow::Claim(
            StateOf(*Data.TableData),
            {.request = [this] { return Request(); }, .celebrate = [this] { Celebrate(); }, .redraw = Data.OnClick});
    }

    // An empty list of rewards counts as a failed claim.
    Task<bool> Request() {
        granted = co_await Controller::Quest::AchievementReward(Data.TableData->Id);
        co_return !granted.empty();
    }

    void Celebrate() {
        // Taking the list out of the member makes each reward fly once. The flights are detached,
        // so they start together and do not hold up the check mark.
        for (FixedReward reward : std::exchange(granted, {})) FlyHome(reward).Detach();
        row.PlayCheck();
        // The state is read after the request, so it is Done only if this claim finished the last
        // step.
        if (StateOf(*Data.TableData) != ClaimState::Done) return;
        showing.Start([this]() -> Task<> {
            co_await Delay(ClaimRow::StampTime * 0.5);  // Half of the time until the redraw brings the next claim.
            row.PlayCompleted();
        });
    }

    // Static and with its own copy of the reward, so the flight can go on after the row is redrawn
    // or gone. The amounts are refreshed after it lands.
    static Task<> FlyHome(FixedReward reward) {
        co_await CurrencyEffect::Fly(reward);
        GoodsController::Changed(reward.ItemType);
        GoodsParam{reward.ItemType}.OnRefresh();
    }

    void OnClickGoTo() {
        constexpr int Hard = static_cast<int>(EWaveGroup::Hard);
        // Hard mode counts as locked while the role has fewer wave groups than the number of
        // EWaveGroup::Hard. Achievements of other types do not get this message.
        bool isLocked = Data.TableData->Type == Hard && std::ssize(OutGameClient::Role().waveGroupList) < Hard;
        if (isLocked && StateOf(*Data.TableData) != ClaimState::Ready)
            Toast::Show(LocalizationManager::GetText("tips_hardmode"));
    }
};
REGISTER_SCREEN(AchievementQuestItemView);

class AchievementQuestView final : public View<QuestListParam> {
  public:
    WIDGET(ScrollArea, list);

  private:
    TRAIT(ActiveWhileVisible());
    OPERATION(OnClickCompleteAll);
    WidgetList<AchievementQuestItemView> rows;

    void OnRefresh(const Param& param) override {
        // A constant order makes all rows of one state equal, which leaves them in table order.
        auto achievements = ByState<Table::AchievementQuest>([](const auto&) { return 0; });
        Grow(rows, achievements.size(), list.content);
        rows.Fill(achievements, [&](const Table::AchievementQuest* achievement) {
            return AchievementQuestItemParam{achievement, param.OnClaimed};
        });
    }

    Task<> OnClickCompleteAll() {
        // With nothing to claim, no request is sent and nothing is redrawn.
        if (!Reddot::CanAchievementQuest()) co_return;
        co_await Controller::Quest::AchievementRewardAll();
        Data.OnClaimed();
    }
};
REGISTER_SCREEN(AchievementQuestView);

// ---- the popup ------------------------------------------------------------------------------------------------------

class QuestPopup final : public Popup<QuestParam> {
    // These are both the indices of the tab strip and the values of QuestParam::CurrentTabIndex.
    static constexpr int DailyTab = 0, AchievementTab = 1;

    WIDGET(TabStrip, tabs);
    WIDGET(Node, dailyReddot);
    WIDGET(Node, achievementReddot);
    WIDGET(DailyQuestView, dailyQuestView);
    WIDGET(AchievementQuestView, achievementQuestView);
    WIDGET(QuestPointBar, pointBar);
    WIDGET(Node, completeAllBar);
    WIDGET(QuestRewardPreviewView, rewardPreview);
    OPERATION(OnClickTab);

    void OnRefresh(const Param& param) override {
        int tab = param.CurrentTabIndex;
        Action<> onClaimed{this, &QuestPopup::OnClaimed};
        // Silent, because reporting the selection would lead back to OnClickTab and edit the
        // parameter during its own redraw.
        tabs.SelectSilently(tab);
        dailyQuestView.RefreshIf(tab == DailyTab, {onClaimed});
        achievementQuestView.RefreshIf(tab == AchievementTab, {onClaimed});
        dailyReddot.Show(Reddot::CanDailyQuest());
        achievementReddot.Show(Reddot::CanAchievementQuest());

        // The claim-all bar and the point bar take turns. On the achievement tab the points give
        // way while something can be claimed, and return with the redraw after the last claim.
        bool claimsAll = tab == AchievementTab && Reddot::CanAchievementQuest();
        completeAllBar.Show(claimsAll);
        pointBar.RefreshIf(!claimsAll, {onClaimed, {this, &QuestPopup::OnPreview}});
    }

    void OnShow() override {
        // Both lists go back to their start, as the hidden one may be opened later. This happens
        // on show and not on redraw, so a claim does not move the list under the player's finger.
        for (ScrollArea* list : {&dailyQuestView.list, &achievementQuestView.list}) list->SetPosition({0, 1});
    }

    void OnClickTab(int index) {
        // The tab is kept in the parameter, so later redraws stay on it.
        Edit([index](Param& param) { param.CurrentTabIndex = index; });
    }

    void OnPreview(DailyQuestBoxItemView* box) { rewardPreview.ShowAt(*box->Data.TableData, box->box.WorldPosition()); }

    void OnClaimed() {
        // Redraws everything and not just the claimed row, since one claim can change the order,
        // the points, the red dots and which bar is shown.
        Redraw();
        Lobby::RefreshTab(MainTabIndex::Battle);
    }
};
REGISTER_SCREEN(QuestPopup);

// ---- examples -------------------------------------------------------------------------------------------------------

SCREEN_EXAMPLE(QuestPopup, Daily) {
    // The example fills the role data because the views read from there and not from the
    // parameter. Quests without an entry draw as not started.
    OutGameClient::Role().dailyQuest = {
        .point = 50,
        .questList = {{EQuest::Login, 1, true}, {EQuest::GamePlay, 4}, {EQuest::KillMonster, 186}},
        .questBoxList = {{1, true}}};
    return {};
}
SCREEN_EXAMPLE(QuestPopup, Achievements) {
    OutGameClient::Role().achievementQuest.questList = {{EQuest::Login, 1, 5}, {EQuest::KillMonster, 1, 7320}};
    return {.CurrentTabIndex = 1};
}

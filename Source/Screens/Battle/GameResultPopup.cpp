/*
 * Shows a battle's result with its rewards and leads the player back to the lobby, into another
 * battle or to a chat with the partner. The popup lives on the persistent canvas, so it can stay
 * open from the battle into the lobby, and many steps depend on which scene is current. Showing
 * resets the state, drawing fills the cards and buttons, and animation events then reveal the
 * newcomer and video bonuses. The rewards are also kept outside the popup for the lobby to present
 * after it closes, so a claimed bonus must update both copies.
 */
#include "Screens/Battle/GameResultPopup.h"

#include "Battle/ClientSession.h"
#include "Data/NewcomerBonus.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Items.h"
#include "Engine/Numbers.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/NetworkHelper.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/AdsController.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Report.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/EventLogger.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Lobby/MatchingPopups.h"
#include "Screens/Social/ChatRoomView.h"
#include "Screens/Social/ProfilePopups.h"

REGISTER_COMPONENT(GameResultReward);
REGISTER_SCREEN(GameResultPopup);

SCREEN_EXAMPLE(ItemView, GameResultReward) { return ItemViewParam::FromItemParam({ItemType::Gold, 0, 12400}); }
SCREEN_EXAMPLE(GameResultPopup, GameResultClear) {
    auto result = GameResultParam::Example();
    result.IsClear = true;
    result.Wave = 80;
    return result;
}
SCREEN_EXAMPLE(GameResultPopup, GameResultEnd) {  // A battle alone.
    auto result = GameResultParam::Example();
    result.Player_2.reset();
    result.ContributionAmount = 1;
    result.IsBestWave = false;
    return result;
}
SCREEN_EXAMPLE(GameResultPopup, GameResultTutorial) {
    auto result = GameResultParam::Example();
    result.IsTutorialA = true;
    result.gameMode = 1;
    result.Wave = 10;
    return result;
}
SCREEN_EXAMPLE(GameResultPopup, GameResultTutorialB) {
    auto result = GameResultParam::Example();
    result.IsTutorialB = true;
    result.gameMode = 1;
    result.Wave = 10;
    return result;
}

constexpr int LastTutorial = 3;
constexpr float WideBar = 798, NarrowBar = 469;  // Widths for two buttons and for one.

// The result can be closed, claimed or left in either scene, so this is asked again at each step
// rather than remembered.
static bool InLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene); }

// ---- a reward's card ------------------------------------------------------------------------------------------------

void GameResultReward::SetShow(bool on) {
    SetFxShow(on);
    // Must come after SetFxShow(), which hides this text in either case.
    multiText.Show(on);
}

void GameResultReward::SetFxShow(bool on) {
    animaRoot.Show(on);
    fxBurstRoot.Show(on);
    fxRoot.Show(on);
    multiText.Show(false);
}

// The number is swapped at the peak of the pop: 300 ms of waiting, 200 ms of growing to 1.2, the
// new text, then 200 ms of shrinking.
Task<> GameResultReward::PlayPopNumAnim(int finalNum) {
    SetShow(true);
    animaRoot.Restart("NumShow");
    co_await Delay(RealMs(300));
    // Restores the scale however the task ends; if it were stopped halfway, the text would stay
    // enlarged.
    Subscription back([this] { countText.node.SetScale(1); });
    co_await Tween::Scale(countText.node, 1.2f, RealMs(200)).Ease(Ease::InOutQuad);
    countText.Set("{0}", finalNum);
    co_await Tween::Scale(countText.node, 1, RealMs(200)).Ease(Ease::InOutQuad);
}

// ---- popups queued for the lobby ------------------------------------------------------------------------------------

static Task<> UntilResultIsClosed() {  // The lobby's queue doesn't see the persistent canvas.
    co_await Until([] { return PersistantCanvas::Popups().GetCount() == 0; });
    co_await Delay(RealMs(200));
}

static Task<> ShowRewardsInLobby() {
    co_await UntilResultIsClosed();
    // Read only after the wait, so that a bonus claimed while the result was open is included. The
    // exchange empties the store, so the same rewards aren't shown twice.
    auto rewards = std::exchange(Service<DataHelper>().FixedRewards, {});
    if (!rewards.empty()) co_await RewardController::ShowRewardSingle(std::move(rewards), true);
}

static Task<> ShowPrivateChat(int64_t roleId) {
    co_await UntilResultIsClosed();
    // The player may have left the lobby during the wait; the chat is then dropped.
    if (InLobby()) co_await Open(ChatRoomParam{.PrivateTalkId = roleId});
}

// ---- the record -----------------------------------------------------------------------------------------------------

std::string_view GameResultParam::LayoutName() const {
    // A cleared battle takes this layout even in a tutorial.
    if (IsClear) return "GameResultClear";
    return IsTutorialA ? "GameResultTutorial" : IsTutorialB ? "GameResultTutorialB" : "GameResultEnd";
}

GameResultParam GameResultParam::Example() {
    return {.Player_1 = GDPlayerContext{.userId = "1", .nickName = "小守卫", .level = 18, .profileId = 150010},
            .Player_2 = GDPlayerContext{.userId = "2", .nickName = "滚滚", .level = 7, .profileId = 120010},
            .gameMode = 2,
            .Wave = 47,
            .ContributionAmount = 0.62f,
            .IsBestWave = true,
            .FixedRewards = {{ItemType::Gold, 0, 940}, {ItemType::Scroll, 0, 14}, {ItemType::Exp, 0, 470}},
            .Records = GameResultRecordParam::Example().Players};
}

GameResultPopup& GameResultPopup::For(const Param& result) {
    // The result only selects the layout here; it isn't stored in the popup.
    return PersistantCanvas::Popups().Get<GameResultPopup>(result.LayoutName());
}

// ---- showing and hiding ---------------------------------------------------------------------------------------------

void GameResultPopup::OnLoad() {
    // The persistent canvas outlives a change of scene, so the popup has to close itself when the
    // next battle starts.
    life.Listen(EventManager::Of(GlobalSignal::Event_LobbyToGame), [this] { Hide(); });
}

void GameResultPopup::OnBeforeShow() {
    if (auto* upgrades = CanvasRoot::IsValid() ? CanvasRoot::Popups().Find<InGameUnitUpgradePopup>() : nullptr) {
        upgrades->Hide();
    }
    SoundController::Play(Data.IsClear ? "ingame_result_popup_clear" : "ingame_result_popup_fail", {.Volume = 0.5f});
    // The stage of tutorial B, kept within 1 to 3: a mode two above TutorialA is stage 2. It is 0
    // for other battles.
    tutorial = Data.IsTutorialB ? std::clamp(ClientSession::Config().gameMode - TutorialA, 1, LastTutorial) : 0;
    // Set before the cards are drawn, because RefreshRewards() divides the counts while it holds.
    // OnNewerBgShow1() ends it.
    halved = HasNewOpponent();
    claims = false;

    DoubleRewardRoot.Show(false);  // The show animation reveals these.
    skeletonGraphics.First(0);
    rewardsLight.Show(false);
    newerTipAnim.Show(false);
    gameResultRouletteView.Show(false);
    for (size_t card = 0; card < itemViews.size(); ++card) {
        itemViews[card].initialize();
        Effects(card).SetShow(false);
    }
}

void GameResultPopup::OnOpen(const Param& param) {
    ShowContribution(0.5f);
    // A negative share stands for no known value, and the gauge then stays in the middle.
    float amount = param.ContributionAmount < 0 ? 0.5f : param.ContributionAmount;
    showing.Start([this, amount]() -> Task<> {
        co_await Until([this] { return contributionGauge.node.Active(); });  // The animation activates it.
        co_await Tween::Number(this, 0.5f, amount, RealMs(500), [this](float part) { ShowContribution(part); });
    });
    ShowTutorialBox();

    const auto& kept = Service<DataHelper>();
    // Nothing is queued without rewards, nor after tutorial B while its own rewards are still
    // kept.
    if (kept.FixedRewards.empty() || (param.IsTutorialB && !kept.TutorialRewards.empty())) return;
    // It may be queued while this popup is open, since ShowRewardsInLobby() waits for it to close.
    LobbyPopupScheduler::Instance().InsertQueue(&ShowRewardsInLobby, PopupPriority::Reward, 0, InLobby());
}

void GameResultPopup::OnHide() { muted.End(); }

void GameResultPopup::MuteUntilHidden() {
    // The button stays away on later redraws too, as RefreshButtons() checks for the silence.
    // PlayAgain() also takes the silence as a sign that the player is already leaving.
    recordButton.Refresh(std::nullopt);
    if (!muted) muted = SoundController::Silence();
}

// ---- drawing --------------------------------------------------------------------------------------------------------

static void ShowPlayer(ProfileView& view, const std::optional<GDPlayerContext>& player, bool wanted) {
    // A battle alone has no second player, and its view is hidden.
    if (!player || !wanted) return view.Show(false);
    view.Refresh(LookOf(*player));
}

void GameResultPopup::OnRefresh(const Param& param) {
    ShowPlayer(player1_ProfileView, param.Player_1, !param.IsTutorialA);
    ShowPlayer(player2_ProfileView, param.Player_2, !param.IsTutorialA);
    // Tutorial B shows its stage in place of the wave.
    waveText.Set("{0}", param.IsTutorialB ? tutorial : param.Wave);
    bestScoreRoot.Show(param.IsBestWave && !param.IsTutorialB);
    contributionRoot.Show(!param.IsTutorialA);
    RefreshRewards();
    RefreshButtons();
}

bool GameResultPopup::HasNewOpponent() const {
    return !Data.IsTutorial() && (Data.HadNewOpponet || (Data.Player_2 && Data.Player_2->isFirstEnter));
}

void GameResultPopup::RefreshRewards() {
    size_t card = 0;
    itemViews.Fill(Data.FixedRewards, [&](FixedReward reward) {
        // The reward is a copy, so only the drawing is reduced and Data keeps the full count. With
        // a factor of 2, 940 gold first appears as 470.
        if (halved && NewcomerBonus::Covers(reward.ItemType)) reward.Count /= NewcomerBonus::Factor;
        auto shown = ItemViewParam::FromItemParam(ItemParam::ToItem(reward));
        // Type and id add up to the item's key, as in OnClickReward().
        shown.IsBoost = Data.IsPassBoost && reward.ItemType + reward.ItemId == ItemType::PassPoint;
        // Captures the position and not the reward, so a tap after the video bonus reads the
        // raised count.
        shown.OnClick = [this, index = card++] { OnClickReward(index); };
        return shown;
    });
    auto unit = std::ranges::find(Data.FixedRewards, ItemType::Unit, &FixedReward::ItemType);
    // Without a unit this equals the number of rewards, which card can't exceed, so the check
    // below fails.
    auto index = static_cast<size_t>(unit - Data.FixedRewards.begin());
    if (Data.IsTutorialB && index < card) Effects(index).SetFxShow(true);
}

void GameResultPopup::RefreshButtons() {
    // Each button made here shares the same guard against hasty taps, so new buttons should go
    // through it as well.
    auto offer = [this](ButtonView& button, bool wanted, void (GameResultPopup::*click)(), bool isLock = false) {
        auto press = [this, click] {  // The battle's last taps must not press it unseen.
            if (!Service<LastTap>().IsHasty()) (this->*click)();
        };
        button.RefreshIf(wanted, {.IsLock = isLock, .OnClick = press, .UseColockLock = true});
    };
    doubleRewardText.SetText(BonusesLeftText());
    offer(doubleRewardButton, true, &GameResultPopup::OnClickDoubleReward);
    offer(recordButton, !Data.IsTutorialA && !muted, &GameResultPopup::OnClickRecord);

    bool person = Data.Player_2 && !Data.IsAIPlayer;
    chatRoot.Show(person);
    offer(reportButton, person && !Data.IsTutorial(), &GameResultPopup::OnClickReport,
          person && Controller::Report::IsAlreadyReport(Data.Player_2->userId));

    bool fit = OutGameClient::Role().GetItemCount(ItemType::Stamina) >= Table::CostConfig::Get().StaminaCost;
    // Another battle is offered only if the stamina covers its cost. Two buttons then share the
    // wide bar; otherwise a single button to continue fills the narrow one.
    bool again = fit && !Data.IsTutorial();
    offer(againButton, again, &GameResultPopup::OnClickButtonAgain);
    offer(closeButton, again, &GameResultPopup::OnClickButton);
    offer(continueButton, !again, &GameResultPopup::OnClickButton);
    lowerBar.SetWidth(again ? WideBar : NarrowBar);
}

void GameResultPopup::ShowContribution(float amount) {
    // The amount is the first player's share from 0 to 1: 0.62 gives 62% and 38%.
    contributionGauge.SetAmount(amount);
    player1_ContributionPercentageText.Set("{0}%", RoundToInt(100 * amount));
    player2_ContributionPercentageText.Set("{0}%", RoundToInt(100 * (1 - amount)));
}

void GameResultPopup::ShowTutorialBox() {
    // In the lobby the box is skipped and the rewards show directly.
    bool boxed = Data.IsTutorialB && !InLobby();
    tutorialBox.node.Show(boxed);
    rewardsRoot.Show(!boxed);
    if (!boxed) return;
    // The rewards take the place of the box once it has opened.
    tutorialBox.PlayUnlock(tutorial, {}, [this] {
        tutorialBox.node.Show(false);
        rewardsRoot.Show();
    });
}

// ---- animation events -----------------------------------------------------------------------------------------------

void GameResultPopup::OnPlayResultSound() {
    if (InLobby()) return;  // The player left early, and the battle's sounds are released.
    SoundController::Play("ingame_result_popup_vox{0}", Data.IsClear ? 4 : 1, Data.IsClear ? 6 : 3);
}

void GameResultPopup::PlaySkeleton() {
    for (Skeleton& model : skeletonGraphics) {
        model.Show();
        model.Play({{"show"}, {"idle", true}});
    }
}

// Pops the counts from half to full; the second half is the bonus for a new partner.
void GameResultPopup::OnNewerBgShow1() {
    // Cleared on the first call, so the pop plays once per showing and later redraws use the full
    // counts.
    if (!std::exchange(halved, false)) return;
    // There may be more rewards than cards, or fewer.
    for (size_t card = 0; card < std::min(Data.FixedRewards.size(), itemViews.size()); ++card) {
        const FixedReward& reward = Data.FixedRewards[card];
        if (NewcomerBonus::Covers(reward.ItemType)) showing.Start(Effects(card).PlayPopNumAnim(reward.Count));
    }
}

void GameResultPopup::OnNewerTipShow() {
    if (Data.IsTutorial()) return;  // The wave groups of plan B are numbered above the hard one.
    // Below Hard the tip is about newcomers; from Hard on its place goes to the video offer, if
    // the player has bonuses left today.
    if (Data.gameMode < static_cast<int>(EWaveGroup::Hard)) {
        rewardsLight.Show();
        newerTipAnim.Show();
        newerTipAnim.Restart(HasNewOpponent() ? "GameResultEndTips@Show" : "GameResultEndTips@Idle");
    } else if (BonusesLeftToday() > 0) {
        rewardsLight.Show();
        DoubleRewardRoot.Show();
        DoubleRewardRoot.Restart("GameResultEndTips@Show");
    }
}

// ---- the video bonus ------------------------------------------------------------------------------------------------

static std::vector<FixedReward> Multiplied(std::vector<FixedReward> rewards, float ratio) {
    for (FixedReward& reward : rewards) {
        reward.flag = 0;
        // Rewards whose type isn't listed for the bonus keep their count.
        if (std::ranges::count(Table::GameConfig::Get().BonusItemId, reward.ItemType) == 0) continue;
        // The ratio is the extra part, and fractions round up: 0.5 turns 470 into 705, and 5 into
        // 8.
        reward.Count = ToWhole<int>(std::ceil((ratio + 1) * static_cast<float>(reward.Count)));
    }
    return rewards;
}

Task<> GameResultPopup::ClaimBonus() {
    // Blocks further taps while a claim is running and after one was paid.
    if (std::exchange(claims, true)) co_return;
    // Identifies this showing. The popup may be closed or reused for another result during the
    // waits below, so the token is checked before its state is touched.
    Token shown = showing.Token();
    bool paid = false;
    // Runs on each way out: a failed video or request allows another try, a paid one doesn't.
    // After the showing has ended, the flag may already belong to the next result.
    Subscription over([&] {
        if (!shown.Ended()) claims = paid;
    });
    const std::vector<float>& ratios = Table::GameConfig::Get().BonusRatioValues;
    // The pick and the rewards are taken before the first wait, because Data may hold another
    // battle's result afterwards.
    int pick = Data.doubleIndex;
    float ratio = ratios.at(static_cast<size_t>(pick));
    auto granted = Data.FixedRewards, rewards = Multiplied(granted, ratio);
    AdResult video = co_await AdsController::LoadAndShowRewardVideo(SAdvertPlacement::GameResultBonus);
    // No claim is sent unless the video was completed successfully.
    if (!video.Success) {
        co_return EventLogger::C_Error("LoadAndShowWXAdErr", Format("code: {0}", static_cast<int>(video.ErrorCode)));
    }
    if (!shown.Ended()) skeletonGraphics.First(0);
    auto claim = [] { return Send(InGame_ClaimBonusReward{}); };
    auto reply = co_await NetworkHelper::RequestWithRetry(claim, {.EventName = "ClaimBonusRewardErr"});
    if (!reply.Ok()) co_return Controller::HandleRefusal(Controller::OnRefusal::Toast, reply.code, reply.error);
    // Set before the wheel is shown, so that closing the popup during its animation doesn't count
    // as a failed claim.
    paid = true;

    auto& kept = Service<DataHelper>().FixedRewards;
    // After the popup has closed, the kept list is replaced only if it still equals what this
    // battle granted. A list that was emptied would otherwise be shown again, and one from a newer
    // battle would be lost.
    if (!shown.Ended() || Equal(kept, granted)) kept = rewards;  // The lobby may have shown them already.
    // Only drawing follows, so the kept rewards had to be updated before this can end the task.
    shown.ThrowIfEnded();
    doubleRewardText.SetText(BonusesLeftText());
    // The wheel merely presents a pick that is already settled and paid.
    co_await gameResultRouletteView.ShowAndWait({
        .PickIndex = pick,
        .RatioList = ratios,
        .OnComplete = [=, this] { showing.Start(PlayRewardIncrease(rewards, ratio)); },
    });
}

Task<> GameResultPopup::PlayRewardIncrease(std::vector<FixedReward> rewards, float ratio) {
    co_await Delay(RealSeconds(1));
    SoundController::Play("ingame_result_popup_adreward_confirm");
    for (size_t card = 0; card < std::min(rewards.size(), itemViews.size()); ++card) {
        // Compares with the old counts in Data, so it has to run before they are replaced below.
        // Cards without a bonus don't move.
        if (rewards[card].Count > Data.FixedRewards[card].Count) itemViews[card].Play(rewards[card].Count, ratio, 0.6f);
    }
    Data.FixedRewards = std::move(rewards);  // Keeps the new counts on a redraw.
    co_await Delay(RealMs(300));
    SoundController::Play("ingame_result_popup_adreward_count");
    co_await Delay(RealMs(200));
    DoubleRewardRoot.Play("Hide");
}

// ---- taps -----------------------------------------------------------------------------------------------------------

void GameResultPopup::OnClickButton() {
    constexpr RealSeconds ClickInterval{1};
    // Ignores a second tap within one second, so that the player doesn't leave twice. The first
    // tap has no earlier time to compare with.
    if (lastClickTime && Loop().RealTime() < *lastClickTime + ClickInterval) return;
    lastClickTime = Loop().RealTime();
    if (InLobby()) return Hide();
    // A result with its own way of leaving handles the rest itself, including the closing of this
    // popup.
    if (Data.OnClick) {
        if (Data.IsTutorialB) MuteUntilHidden();
        return Data.OnClick();
    }
    Loading::Show<LoadingPage>();  // The popup fades over it instead of the empty battlefield.
    Hide();
}

Task<> GameResultPopup::PlayAgain() {
    if (!Data.OnClick2) co_return;
    // From a battle, the way back to the lobby comes first, and the room opens only once the lobby
    // is there. In the lobby it opens at once.
    if (!InLobby()) {
        if (muted) co_return;  // Already leaving.
        MuteUntilHidden();
        Data.OnClick2();
        co_await Until(InLobby);
        co_await Delay(RealMs(100));
    }
    MatchingParam room{
        .CurrentType = MatchingParam::EType::Invite, .FromBattleReuslt = true, .EndedBattle = Data.Battle};
    Open(room, *PersistantCanvas::Instance()).Detach();
}

Task<> GameResultPopup::Report() {
    // The button is offered only with a partner who is a person, so the value is present.
    GDPlayerContext other = Data.Player_2.value();
    if (Controller::Report::IsAlreadyReport(other.userId)) {
        co_return Toast::Show(LocalizationManager::GetText("errorcode_REPORT_ALREADY_REPORTED"));
    }
    co_await Open(ReportParam{other.userId, LookOf(other)}, *Host());
    // Redraws the button, which locks if the partner has now been reported.
    RefreshButtons();
}

void GameResultPopup::OnClickChat() {
    if (Service<LastTap>().IsHasty()) return;  // As for the other buttons; see RefreshButtons().
    // An id that isn't a number has no chat, and the tap does nothing.
    auto roleId = Data.Player_2 ? ParseNumber<int64_t>(Data.Player_2->userId) : std::nullopt;
    if (!roleId) return;
    if (ChatRoomCtr::IsShielded(*roleId)) return Toast::Show(LocalizationManager::GetText("popup_mute_des_2"));
    if (!ChatRoomCtr::Instance().CanAddPartner(*roleId))
        return Toast::Show(LocalizationManager::GetText("popup_chat_tips_3"));
    // Captures only the id, since the chat opens after this popup has closed.
    auto chat = [id = *roleId] { return ShowPrivateChat(id); };
    LobbyPopupScheduler::Instance().AddQueue(chat, PopupPriority::PrivateChat, InLobby());
    // Leaves as the ordinary button does. The chat is queued first and waits for the popup to
    // close.
    OnClickButton();
}

void GameResultPopup::OnClickReward(size_t card) {
    // Looked up at the time of the tap, so it matches the card after a bonus.
    const FixedReward& reward = Data.FixedRewards.at(card);
    const auto* item = Table::Item::Get(reward.ItemType + reward.ItemId);
    // Items without a table row or a description have nothing to show.
    if (!IsRunning() || !item || item->Description.empty()) return;
    Open(ItemDescriptionParam{item, itemViews[card].node.WorldCenter(), Vec2(0, 10)}, *Host()).Detach();
}

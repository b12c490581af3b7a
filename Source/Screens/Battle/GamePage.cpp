/*
 * Connects the battle's rules with its UI: it creates the views when the page loads, redraws them
 * from the page's parameters and the match, and passes changes of timers, health, messages and the
 * selected cell on to them. The hunt popup exists only in some battles, so calls for the hunt go
 * to the widget and, if there is one, to the popup. The challenge button is steered by two flags
 * that a refresh and a delayed hiding share. Messages are kept in a short queue that drops its
 * oldest line.
 */
#include "Screens/Battle/GamePage.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/TutorialController.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Framework/Constants.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/EventLogger.h"
#include "Screens/Battle/ChallengeViews.h"
#include "Screens/Battle/DungeonPopup.h"
#include "Screens/Battle/InGameMessageView.h"
#include "Screens/Battle/InGameMythicalUnitPopup.h"
#include "Screens/Battle/InGameUnitInformationView.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Battle/TutorialViews.h"
#include "Session/InGame.h"

REGISTER_SCREEN(GamePage);

BATTLE_EXAMPLE(GamePage, Playing) { return GamePage::Current()->Data; }

constexpr auto MessageAddress = "UI/Views/InGameMessageView";

// ---- life cycle -----------------------------------------------------------------------------------------------------

GamePage::GamePage() {
    // They stay inactive until a refresh has given them something to draw.
    std::initializer_list<ViewBase*> drawnLater{&topDisplayView,  &inGameBottomView, &huntWidgetView,
                                                &playerProfile_1, &playerProfile_2,  &challengeButton};
    for (ViewBase* view : drawnLater) view->SetActive(false);
}

// The canvas is checked first, so this can also be called while none exists.
GamePage* GamePage::Current() { return CanvasRoot::IsValid() ? CanvasRoot::Pages().Find<GamePage>() : nullptr; }

// It is part of the page, so that every banner covers it.
TutorialMissionView& GamePage::TutorialMission() { return Views().Get<TutorialMissionView>({}, &node); }

InGameMythicalUnitSpawnPopup& GamePage::MythicalUnitSpawnPopup() {
    auto& banner = Views().Get<InGameMythicalUnitSpawnPopup>({}, &Popups().layer);
    // Raised on each call, since popups opened in the meantime share the layer.
    banner.node.ToFront();
    return banner;
}

void GamePage::OnLoad() {
    if (ClientSession::IsTutorial()) EventLogger::LoginStep("FirstGame");

    // Creates the views that every battle needs now, to avoid a hitch later.
    topDisplayView.Load();  // After a rejoin, a boss may spawn before the first refresh.
    // Kept, as ShowUnitInformation() uses this view and the information view without a null check.
    interactionView = Views().Get<InteractionView>();
    inGameBottomView.GamblingPopup();
    unitInformationView = Views().Get<InGameUnitInformationView>({}, &Popups().layer);  // It may cover the hunt popup.
    Host()->canvas.AddRaycaster(unitInformationView->node.GetOrAdd<Raycaster>());
    // Without a dungeon in the wave group HuntPopup stays null, which the hunt methods below allow
    // for.
    if (Table::WaveGroup::Get(ClientSession::WaveGroup())->EnableDungeon) HuntPopup = Popups().Get<DungeonPopup>();
    background.huntPopup = HuntPopup;
    Views().Get<InGameUpgradeView>();
    Views().Get<InGameSpawnLottoView>();
    Views().Get<WaveStartView>();
    Views().Get<WaveBossStartView>();
    Views().Get<InGameStartView>();
    Views().Get<InGameDungeonStartView>();
    // More than the five lines that ShowMessage() keeps, because a removed line may still be
    // hiding when the next one is needed.
    life.Start(ResourceAsset::PreInstantiateAssetAsync(MessageAddress, 10));
    InGameAnimation::Instance().Initialize();

    Controller::InGame::IsReconnectFlag().clear();
    if (!ClientSession::IsReconnecting()) return;
    life.Start([]() -> Task<> {
        co_await Delay(GameMs(1000));
        Loading::HideReconnectLoading();
    });
}

void GamePage::Release() {
    // The member is emptied before the instances are freed, so a later RemoveMessage() for one of
    // them finds nothing to hide.
    for (const auto& line : std::exchange(messages, {})) {
        if (line) ResourceAsset::FreeInstance(line->node);
    }
    InGameAnimation::Release();
}

void GamePage::OnRefresh(const Param& param) {
    topDisplayView.Refresh();
    auto showProfile = [&](ProfileView& view, const Ref<NetPlayer>& player) {
        if (param.ShowProfile && player)
            view.Refresh(InGameProfile(player.Get()));
        else
            view.Refresh(std::nullopt);
    };
    showProfile(playerProfile_1, param.Player_1);
    showProfile(playerProfile_2, param.Player_2);
    playerChat_1.Show(param.ShowProfile);
    playerChat_2.Show(param.ShowProfile && param.Player_2);
    // In a tutorial this refresh leaves the bottom bar alone until isTutorialObjEnter is set.
    if (!ClientSession::IsTutorial() || TutorialController::Instance().isTutorialObjEnter) inGameBottomView.Refresh();
    messageRoot.Show(!ClientSession::IsTutorial());
    RefreshChallenge();
    const auto* match = InGameController::Instance();
    huntWidgetView.Show(param.ShowHuntWidget && match && match->HasDungeon());
}

// ---- the challenge --------------------------------------------------------------------------------------------------

void GamePage::RefreshChallenge() {
    const auto* match = InGameController::Instance();
    const NetPlayer* player = Data.Player_1.Get();
    // Before the match starts the button stays as it is, which is inactive after the constructor.
    if (!match || !match->IsStarted || !player) return;
    int group = match->WaveGroupTable().Id;
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(group, player->ChallengeTableDataId);
    isHideChallenge = !row || !player->CanChallengeBoss();
    // HideChallengeButton() is still playing its animation. Clearing the button here would cut
    // that short, and it clears the button itself at the end.
    if (isHideChallenge && challengeLeaves) return;
    // With ShowChallenge off, the button is hidden but isHideChallenge stays false, so
    // ChallengeButtonShown() still reports a challenge.
    if (isHideChallenge || !Data.ShowChallenge) return challengeButton.Refresh(std::nullopt);
    // A new challenge became available while the old button was leaving. Taking the flag back
    // stops the pending HideChallengeButton(), and the rebind undoes its animation.
    if (std::exchange(challengeLeaves, false)) challengeButtonAnim.Rebind();
    float reward = row->Parameters.empty() ? 0 : row->Parameters[0];  // The points, or the unit's grade.
    bool paysPoints = row->RewardType == EChallengeReward::SpecialPoint;
    // The same parameter has two uses: a 3 is the count shown for points, but for a unit it
    // selects the icon and the count is 1.
    challengeRewardImage.Load(paysPoints ? PointIcon(EPointType::SpecialPoint)
                                         : Format("Icon/Item/random_unit_{0}", reward));
    challengeButton.Refresh({.IconSpritePath = row->IconButtonName,
                             .CountText = Format("{0}", paysPoints ? reward : 1),
                             .OnClick = {this, &GamePage::OnClickChallengeBoss}});
}

Task<> GamePage::HideChallengeButton() {
    // Both flags are set before the wait: the first turns taps away at once, the second keeps
    // RefreshChallenge() from interrupting the animation.
    isHideChallenge = challengeLeaves = true;
    challengeButtonAnim.Play("Hide");
    co_await Delay(GameSeconds(3));
    // If the flag is already false, RefreshChallenge() has put a new challenge on the button,
    // which must not be cleared.
    if (!std::exchange(challengeLeaves, false)) co_return;
    challengeButton.Refresh(std::nullopt);
    challengeButtonAnim.Rebind();  // Visible again for the next challenge.
}

void GamePage::OnClickChallengeBoss() {
    // The button can still be tapped during its hide animation, hence an answer instead of the
    // popup.
    if (isHideChallenge) return Toast::Show(LocalizationManager::GetText("ingame_challenge_started"));
    if (!Data.Player_1) return;  // The battle has ended.
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    auto& detail = Popups().Get<ChallengeBossDetailPopup>();
    detail.Data = {Data.Player_1->ChallengeTableDataId};
    ToggleShown(detail);
}

void GamePage::RefreshChallengeMonsterTimer(float seconds) {
    // A time of zero or less hides the label.
    challengeMonsterTimerText.Show(seconds > 0);
    challengeMonsterTimerText.Set("보스 도전 : {0:0.#}", seconds);
}

// ---- the hunt -------------------------------------------------------------------------------------------------------

void GamePage::RefreshDungeonTimer(float seconds) {
    huntWidgetView.RefreshTimer(seconds);
    if (HuntPopup) HuntPopup->RefreshTimer(seconds);
}

void GamePage::RefreshHuntHp(int64_t hp, int64_t most) {
    // A last hit can exceed the remaining health: -120 of 5000 is drawn as 0 of 5000.
    hp = std::max<int64_t>(hp, 0);
    huntWidgetView.RefreshHp(hp, most);
    if (HuntPopup) HuntPopup->RefreshHp(hp, most);
}

void GamePage::RefreshHuntStep() {
    huntWidgetView.RefreshStep();
    if (HuntPopup) HuntPopup->Redraw();
}

void GamePage::OnClickHunt() {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    // OnRefresh() shows the widget only if the match has a dungeon, so a hidden widget also blocks
    // the popup.
    if (HuntPopup && huntWidgetView.IsShow()) ToggleShown(*HuntPopup);
}

// ---- the selected cell ----------------------------------------------------------------------------------------------

void GamePage::ShowUnitInformation(BoardCellObject& cell) {
    // It shares the layer with the popups, so it has to be raised to cover an open one.
    unitInformationView->node.ToFront();
    unitInformationView->Show({cell});
    EventManager::emit(GlobalSignal::Event_InteractionView_Show);
    BoardController* board = BoardController::Instance();
    interactionView->Show({.BoardCell = cell,
                           .OnUpgrade = {board, &BoardController::OnUpgrade},
                           .OnSell = {board, &BoardController::OnSell},
                           .OnHunt = {board, &BoardController::OnHunt}});
}

void GamePage::tryHideInGameUnitInformationView() {
    // The view is null until OnLoad() has run, and hiding then does nothing.
    if (unitInformationView) unitInformationView->Hide();
    tryHideInteractionView();
}

void GamePage::tryHideInteractionView() {
    if (interactionView) interactionView->Hide();
}

// ---- messages -------------------------------------------------------------------------------------------------------

void GamePage::ShowChatMessage(const NetPlayer& sender, const std::string& message) {
    bool own = sender.IsLocalPlayer();
    (own ? playerChat_1 : playerChat_2).ShowMessage(message, own);
}

void GamePage::ShowMessage(const std::string& markup) {
    constexpr size_t Most = 5;
    // Null references go first, so that they don't count towards the limit.
    std::erase(messages, nullptr);
    // This is the only place that adds lines, one at a time, so the count can't pass the limit and
    // an equality test is enough.
    if (messages.size() == Most) RemoveMessage(messages.front());
    auto line = ResourceAsset::InstantiateAsset<InGameMessageView>(MessageAddress);
    line->node.SetParent(messageRoot, Keep::Local);
    line->node.ToFront();
    line->Show(markup);
    messages.push_back(line);
    line->Expire(RealSeconds(4), {this, &GamePage::RemoveMessage, line});  // Old lines would hide the monsters.
}

void GamePage::ShowStall(std::string_view textKey) {
    // An empty key means that the wait is over; the hidden label keeps its last text.
    stallRoot.Show(!textKey.empty());
    if (!textKey.empty()) stallText.Say(textKey);
}

void GamePage::RemoveMessage(Ref<InGameMessageView> line) {
    // A line can be removed twice, by a newer line and by its own expiry. Only the call that still
    // finds it in the queue hides it. The hiding runs on its own, so the queue has room at once.
    if (std::erase(messages, line)) line->Hide().Detach();
}

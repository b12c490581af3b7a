#include "Screens/Battle/GamePage.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Framework/Constants.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/EventLogger.h"
#include "Screens/Battle/InteractionView.h"

REGISTER_SCREEN(GamePage);

BATTLE_EXAMPLE(GamePage, Playing) { return CanvasRoot::Pages().Find<GamePage>()->Data; }

constexpr auto MessageAddress = "UI/Views/InGameMessageView";

// ---- life cycle -----------------------------------------------------------------------------------------------------

GamePage::GamePage() {
    std::initializer_list<ViewBase*> drawnLater{&topDisplayView,  &inGameBottomView, &huntWidgetView,
                                                &playerProfile_1, &playerProfile_2,  &challengeButton};
    for (ViewBase* view : drawnLater) view->SetActive(false);
    huntButton.SetEnabled(HuntPopup.Exists());
}

void GamePage::OnLoad() {
    if (ClientSession::IsTutorial()) EventLogger::LoginStep("FirstGame");

    // Creates the views that every battle needs now, to avoid a hitch later.
    topDisplayView.Load();  // After a rejoin, a boss may spawn before the first refresh.
    interactionView = Views().Get<InteractionView>();
    inGameBottomView.GamblingPopup();
    if (UnitInfomationView.Exists()) UnitInfomationView.Get();
    Views().Get<InGameSpawnLottoView>();
    Views().Get<WaveStartView>();
    Views().Get<WaveBossStartView>();
    Views().Get<InGameStartView>();
    Views().Get<InGameDungeonStartView>();
    life.Start(ResourceAsset::PreInstantiateAssetAsync(MessageAddress, 10));
    InGameAnimation::Instance().Initialize();

    if (std::exchange(Controller::InGame::IsReconnectFlag(), {}) != Constants::ingame_reconnect) return;
    life.Start([]() -> Task<> {
        co_await Delay(GameMs(1000));
        Loading::HideReconnectLoading();
    });
}

void GamePage::Release() {
    for (const Ref<Node>& line : std::exchange(messages, {})) ResourceAsset::FreeInstance(line);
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
    if (!match || !match->IsStarted || !player) return;
    int group = match->WaveGroupTable().Id;
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(group, player->ChallengeTableDataId);
    isHideChallenge = !row || !player->CanChallengeBoss();
    if (isHideChallenge && challengeLeaves) return;
    if (isHideChallenge || !Data.ShowChallenge || !challengeBossDetailPopup.Exists()) {
        return challengeButton.Refresh(std::nullopt);
    }
    if (std::exchange(challengeLeaves, false)) challengeButtonAnim.Rebind();
    challengeButton.Refresh({.IconSpritePath = row->IconButtonName,
                             .CountText = Format("{0}", row->Parameters.empty() ? 0 : row->Parameters[0]),
                             .OnClick = {this, &GamePage::OnClickChallengeBoss}});
}

Task<> GamePage::HideChallengeButton() {
    isHideChallenge = challengeLeaves = true;
    challengeButtonAnim.Play("Hide");
    co_await Delay(GameSeconds(3));
    if (std::exchange(challengeLeaves, false)) challengeButton.Refresh(std::nullopt);
}

void GamePage::OnClickChallengeBoss() {
    if (isHideChallenge) return Toast::Show("挑战已开启.");
    challengeBossDetailPopup.Toggle(ChallengeBossDetailParam{Data.Player_1->ChallengeTableDataId});
}

void GamePage::RefreshChallengeMonsterTimer(float seconds) {
    challengeMonsterTimerText.Show(seconds > 0);
    challengeMonsterTimerText.Set("보스 도전 : {0:0.#}", seconds);
}

// ---- the hunt -------------------------------------------------------------------------------------------------------

void GamePage::RefreshDungeonTimer(float seconds) {
    huntWidgetView.RefreshTimer(seconds);
    HuntPopup.Edit([&](DungeonParam& hunt) { hunt.RemainingTime = seconds; });
}

void GamePage::RefreshHuntHp(int64_t hp, int64_t most) {
    hp = std::max<int64_t>(hp, 0);
    huntWidgetView.RefreshHp(hp, most);
    HuntPopup.Edit([&](DungeonParam& hunt) {
        hunt.Hp = hp;
        hunt.MaxHp = most;
    });
}

void GamePage::RefreshDeal(int64_t own, int64_t other) {
    HuntPopup.Edit([&](DungeonParam& hunt) {
        hunt.Deal = own;
        hunt.OtherDeal = other;
    });
}

// ---- the selected cell ----------------------------------------------------------------------------------------------

void GamePage::ShowUnitInformation(BoardCellObject& cell) {
    UnitInfomationView.Show(InGameUnitInformationParam{cell});
    EventManager::emit(GlobalSignal::Event_InteractionView_Show);
    BoardController* board = BoardController::Instance();
    interactionView->Show({.BoardCell = cell,
                           .OnUpgrade = {board, &BoardController::OnUpgrade},
                           .OnSell = {board, &BoardController::OnSell},
                           .OnHunt = {board, &BoardController::OnHunt}});
}

void GamePage::tryHideInGameUnitInformationView() {
    UnitInfomationView.Hide();
    tryHideInteractionView();
}

void GamePage::tryHideInteractionView() {
    if (interactionView) interactionView->Hide();
}

// ---- messages -------------------------------------------------------------------------------------------------------

void GamePage::ShowChatMessage(const NetPlayer& sender, const std::string& message) {
    bool own = sender.IsLocalPlayer();
    (own ? playerChat_1 : playerChat_2).Show(InGameChatGroupParam{message, own});
}

void GamePage::ShowMessage(const std::string& markup) {
    constexpr size_t Most = 5;
    std::erase(messages, nullptr);
    if (messages.size() == Most) {
        ResourceAsset::FreeInstance(messages.front());
        messages.pop_front();
    }
    Ref<Node> line = ResourceAsset::InstantiateAsset(MessageAddress);
    line->SetParent(messageRoot, Keep::Local);
    line->ToFront();
    line->GetBelow<Label>()->SetText(markup, true);
    messages.push_back(line);
    life.Start([this, line]() -> Task<> {
        co_await Delay(RealSeconds(4));
        if (std::erase(messages, line)) ResourceAsset::FreeInstance(line);
    });
}

/*
 * Passes the reports of the match rules on to the battle page, its popups and the banners. Load
 * fetches the page and Show hands it the two players; until there is a page, calls that need one
 * do nothing or return a fallback value. Banner methods return a task, so that the rules can wait
 * for the show or let it run. A wave reward popup is remembered once offered, because later calls
 * refresh it, read its mark and hide it.
 */
#include "Screens/Battle/ClientScreens.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "OutGame/BattleEntry.h"
#include "Screens/Battle/DungeonPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Battle/InGameMenuView.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Battle/MissionViews.h"
#include "Screens/Battle/UnitChoices.h"

// ---- the page -------------------------------------------------------------------------------------------------------

Task<> ClientScreens::Load() {
    // This is no coroutine: the page is set during the call itself, and the returned task covers
    // just the preparation of the floating numbers. Loaded() therefore turns true before that task
    // is done.
    page = CanvasRoot::Instance()->Get<GamePage>();
    page->SetActive(false);
    if (ClientSession::IsTutorial()) Build("UI/Tutorial/Overlay", *CanvasRoot::Instance()->node.Parent());
    return numbers.Initialize();
}

Task<> ClientScreens::Show() {
    // A caller may skip Load, since the page is fetched here if it isn't there yet.
    if (!page) co_await Load();
    // The players are read at each Show and not in Load, so the page gets those of the moment it
    // appears.
    page->Data.Player_1 = PlayerContainer::LocalPlayer();
    page->Data.Player_2 = PlayerContainer::OtherPlayer();
    // The scripts of plan B reveal the page after their start banner.
    if (ClientSession::IsTutorialB() && Service<BattleEntry>().isTutorialDue()) page->node.SetScale(0);
    // The scale has to be set before this call, or the page would be seen ahead of its banner.
    co_await page->ShowAsnyc();
}

void ClientScreens::Refresh() {
    if (page) page->Redraw();
}

// ---- the bottom -----------------------------------------------------------------------------------------------------

void ClientScreens::RefreshButtons() {
    if (page) page->inGameBottomView.RefreshButtons();
}
void ClientScreens::RefreshPoint() {
    if (page) page->inGameBottomView.RefreshPoint();
}
void ClientScreens::RefreshMissions() {
    // Find gives null if the popup doesn't exist, so a report about missions doesn't create one
    // just to redraw it.
    if (auto* missions = page ? page->Popups().Find<InGameMissionPopup>() : nullptr) missions->Redraw();
}
void ClientScreens::RefreshGlobalBuff(std::string_view name) {
    if (page) page->inGameBottomView.RefreshGlobalBuff(name);
}
void ClientScreens::PlayFullPopulation() {
    if (page) page->inGameBottomView.PlayFullPopulation();
}
void ClientScreens::PlayPlusPointEffect(float point) {
    if (page) page->inGameBottomView.PlayPlusPointEffect(point);
}
void ClientScreens::PlayPlusCoinEffect(float point) {
    if (page) page->inGameBottomView.PlayPlusCoinEffect(point);
}
void ClientScreens::ShowPerformanceTip(bool show) {
    if (page) page->inGameBottomView.ShowPerformanceTip(show);
}

void ClientScreens::PlayNotEnouphPoint(EPointType type) {
    if (page) page->inGameBottomView.PlayNotEnouphPoint(type);
}

Vec2 ClientScreens::SpawnTrallPosition() const {
    // Without a page this is the world origin, which a caller can't tell from a real position.
    return page ? page->inGameBottomView.SpawnTrallPosition.WorldCenter() : Vec2(0, 0);
}

// ---- the top --------------------------------------------------------------------------------------------------------

void ClientScreens::RefreshTopDisplay() {
    if (page) page->topDisplayView.Redraw();
}
void ClientScreens::RefreshTimer(float seconds, bool isBossWave) {
    if (page) page->topDisplayView.RefreshTimer(seconds, isBossWave);
}
void ClientScreens::ShowBossTimer(bool on) {
    if (page) on ? page->topDisplayView.ShowBossTimer() : page->topDisplayView.HideBossTimer();
}
void ClientScreens::HideEmergency() {
    if (page) page->topDisplayView.HideEmergency();
}
void ClientScreens::RefreshChallenge() {
    if (page) page->RefreshChallenge();
}
void ClientScreens::HideChallengeButton() {
    // The page hides the button in a task of its own. It is detached, so the rules go on without
    // waiting for it.
    if (page) page->HideChallengeButton().Detach();
}
// Without a page the answer is true, unlike HuntPopupShown, which then answers false.
bool ClientScreens::ChallengeButtonShown() const { return !page || page->ChallengeButtonShown(); }

// ---- the hunt -------------------------------------------------------------------------------------------------------

void ClientScreens::ShowHuntButton(bool on) {
    if (page) page->Interaction().ShowHuntButton = on;
}
void ClientScreens::RefreshDungeonTimer(float seconds) {
    if (page) page->RefreshDungeonTimer(seconds);
}
void ClientScreens::RefreshHuntStep() {
    if (page) page->RefreshHuntStep();
}
// The unnamed last argument, isNew in the header, makes no difference here.
void ClientScreens::RefreshHuntHp(int64_t hp, int64_t most, bool) {
    if (page) page->RefreshHuntHp(hp, most);
}
void ClientScreens::RefreshDeal(int64_t own, int64_t other) {
    // HuntPopupShown has checked both page and HuntPopup, so they can be used without another
    // test.
    if (HuntPopupShown()) page->HuntPopup->RefreshDeal(own, other);
}
bool ClientScreens::HuntPopupShown() const { return page && page->HuntPopup && page->HuntPopup->IsShow(); }
void ClientScreens::SuccessHunt() {
    if (page) page->huntWidgetView.Success();
}
void ClientScreens::ClearHunt() {
    if (page) page->huntWidgetView.Clear();
    // The popup reads the current step from the match when it redraws, so the match must have
    // moved on to the next step before this call.
    if (HuntPopupShown()) page->HuntPopup->Redraw();
}
Vec2 ClientScreens::HuntPosition() const { return page ? page->huntWidgetView.node.WorldCenter() : Vec2(0, 0); }

// ---- banners --------------------------------------------------------------------------------------------------------

Task<> ClientScreens::Started(bool withNewcomer) {
    // The local player is used without a test, but the other one may be missing. Player_2 then
    // keeps its default.
    InGameStartParam start{.Player_1 = InGameProfile(PlayerContainer::LocalPlayer()), .HasNewer = withNewcomer};
    if (const NetPlayer* other = PlayerContainer::OtherPlayer()) start.Player_2 = InGameProfile(other);
    return Banner<InGameStartView>().PlayAsync(std::move(start));
}

Task<> ClientScreens::DungeonStarted(float seconds) { return Banner<InGameDungeonStartView>().PlayAsync({seconds}); }

Task<> ClientScreens::WaveStarted(int wave, bool isBoss) {
    // The boss banner goes through PlayAlone, as the mythical unit popup does, while an ordinary
    // wave plays its banner directly.
    return isBoss ? PlayAlone(Banner<WaveBossStartView>(), {wave}) : Banner<WaveStartView>().PlayAsync({wave});
}

Task<> ClientScreens::MythSpawned(NetPlayer& player, const Table::PlayerUnit& unit, int changeId) {
    const auto* recipe = Table::MythicalUnit::Get(unit.Id);
    // A unit without a row in MythicalUnit has no recipe to show, so the task ends at once.
    if (page && recipe) co_await PlayAlone(page->MythicalUnitSpawnPopup(), {recipe, changeId, player});
}

Task<> ClientScreens::LuckySpawned(NetPlayer& player, EUnitGradeType grade, float percentage) {
    // Relies on the order of the enum: grades declared below Epic get no banner, Epic and those
    // above it do.
    if (grade < EUnitGradeType::Epic) return {};
    auto& banner = Banner<InGameSpawnLottoView>();
    banner.Play({grade, player.NickName, player.IsLocalPlayer(), percentage});
    // Play only starts the banner. The wait for its end is a separate task, which a caller may
    // await or drop.
    return banner.UntilGone();
}

Task<> ClientScreens::Cleared(std::string title, EPointType type, int count, bool isRecord) {
    auto& banner = Banner<ClearAnimationView>();
    // A record differs just in how the banner is played. The values are the same, and both ways
    // end in the same wait.
    if (isRecord)
        banner.PlaySpecial({std::move(title), type, count});
    else
        banner.Play({std::move(title), type, count});
    return banner.UntilGone();
}

Task<> ClientScreens::MissionCleared(const Table::Mission& mission, EPointType type, int count, int plus) {
    auto& banner = Banner<MissionClearBallonView>();
    banner.Play({mission.TitleName, type, count, plus});
    return banner.UntilGone();
}

Task<> ClientScreens::DungeonRewarded(EPointType type, int count, int plus) {
    auto& banner = Banner<DungeonRewardBallonView>();
    // The first value stays empty where MissionCleared passes the mission's title.
    banner.Play({{}, type, count, plus});
    return banner.UntilGone();
}

Task<> ClientScreens::GameOver(std::string view, const Table::Monster* boss, int deadCount) {
    return Banner<GameOverReasonView>(view).PlayAsync({boss, deadCount});
}

// ---- messages and choices -------------------------------------------------------------------------------------------

void ClientScreens::Message(const std::string& markup) {
    if (page) page->ShowMessage(markup);
}

void ClientScreens::Chat(NetPlayer& sender, const std::string& message) {
    if (page) page->ShowChatMessage(sender, message);
}

void ClientScreens::Wait(float seconds) {
    if (!page) return;
    auto& popup = page->Popups().Get<InGameWaitPopup>();
    // A negative time means the wait is over: -1 hides the popup, while 0 and 5 both refresh it
    // with that number.
    seconds < 0 ? popup.Hide() : popup.Refresh({seconds});
}

void ClientScreens::ShowStall(std::string_view textKey) {
    if (page) page->ShowStall(textKey);
}

Task<> ClientScreens::GambleRolled(EUnitGradeType grade, const Table::PlayerUnit* won,
                                   const Table::PlayerUnit* consolation, bool isReward) {
    // A roll is shown in one of two places. A reward spins in the random unit popup; a roll of the
    // player's own turns the slot of its grade in the gambling popup.
    if (!page) co_return;
    if (isReward) co_return co_await page->Popups().Get<InGameRandomUnitPopup>().Spin({grade}, won, consolation);
    GamblingSpawnPopup& gamble = page->inGameBottomView.GamblingPopup();
    // The gambling popup isn't opened for this. If it is closed or has no slot for the grade, the
    // task ends at once and the roll isn't shown.
    if (auto* slot = gamble.IsShow() ? gamble.GetSlot(grade) : nullptr) co_await slot->Turn(won, consolation);
}

Task<> ClientScreens::RandomUnitDrawn(const Table::PlayerUnit& unit) {
    // The unit is already drawn, so it goes in as the one won, with no consolation. It is passed
    // by address and must outlive the spin.
    if (page) co_await page->Popups().Get<InGameRandomUnitPopup>().Spin({unit.Grade, true}, &unit, nullptr);
}

Task<int> ClientScreens::SelectUnit(std::vector<const Table::PlayerUnit*> choice) {
    // The size must be read before choice is moved into the param. It doubles as the answer for no
    // choice: of three units the result is 0, 1 or 2, and 3 if the screen closes without a value.
    int none = static_cast<int>(choice.size());
    co_return (co_await Open(InGameUnitSelectParam{std::move(choice)})).value_or(none);
}

void ClientScreens::OfferWaveReward(NetPlayer& player, const Table::WaveReward& reward,
                                    std::vector<const Table::PlayerUnit*> choice) {
    if (!page) return;
    // Kept for RefreshWaveReward, MarkedWaveReward, HideWaveReward and RefreshSelection, which all
    // act on this popup.
    waveReward = page->Popups().Get<WaveRewardPopup>();
    // The callbacks run after this method has returned, so they capture this Ref by value and not
    // the parameter. The reward goes in by address and has to live as long as the popup uses it.
    Ref<NetPlayer> who = player;
    waveReward->Show({
        .Player = who,
        .TableData = &reward,
        .UnitPool = std::move(choice),
        .OnClickSelectUnit = [who](int index) { WaveRewardController::Instance()->Rpc_SelectUnitReward(who, index); },
        .OnClickGamble = [who] { WaveRewardController::Instance()->Rpc_SelectGamble(who); },
    });
}

void ClientScreens::RefreshWaveReward(float seconds) {
    if (waveReward) waveReward->RefreshTimer(seconds);
}
// -1 means that no reward has been offered yet. HideWaveReward leaves the reference in place, so
// the last mark can still be read after the popup is hidden.
int ClientScreens::MarkedWaveReward() const { return waveReward ? waveReward->Data.SelectedIndex : -1; }
void ClientScreens::HideWaveReward() {
    if (waveReward) waveReward->Hide();
}

void ClientScreens::AwaitResult(bool isLate) {
    if (!page) return;
    auto& popup = page->Popups().Get<InGameResultWaitPopup>();
    // Called with true when the result is late and with false once the wait is over; the same
    // popup serves both.
    isLate ? popup.Show() : popup.Hide();
}

Task<> ClientScreens::ShowResult(const GameResult& result) {
    GameResultParam param{
        .IsClear = result.IsClear,
        .IsAIPlayer = result.withComputer,
        .gameMode = result.waveGroup,
        .doubleIndex = Saturate<int>(result.doubleIndex),
        .Wave = result.Wave,
        .ContributionAmount = result.ContributionAmount,
        .IsBestWave = result.IsBestWave,
        .IsPassBoost = result.IsPassBoost,
        .FixedRewards = result.FixedRewards,
        .Records = result.Records,
        .Battle = result.roomName,
        .IsTutorialA = ClientSession::Config().gameMode == TutorialA,
        .IsTutorialB = ClientSession::IsTutorialB(),
        .OnClick2 = [] { InGameController::GoToLobby().Detach(); },
    };
    // Players are taken by their place in the result. With one player Player_2 keeps its default,
    // and with none both do.
    if (result.Players.size() > 0) param.Player_1 = result.Players[0];
    if (result.Players.size() > 1) param.Player_2 = result.Players[1];
    // Closing the popup returns to the lobby. Between two tutorials the popup stays open and covers the scene change.
    if (param.IsTutorialB && ClientSession::Config().gameMode != TutorialB3) param.OnClick = param.OnClick2;
    return GameResultPopup::For(param).ShowAndWait(param);
}

// ---- the field ------------------------------------------------------------------------------------------------------

void ClientScreens::Select(BoardCellObject* cell) {
    if (!page) return;
    // The description is hidden for each selection, also when another unit is picked. A null cell
    // and an empty one both mean that nothing is selected.
    page->inGameBottomView.HideDescription();
    if (cell && !cell->IsEmpty())
        page->ShowUnitInformation(*cell);
    else
        page->tryHideInGameUnitInformationView();
}

void ClientScreens::RefreshSelection() {
    if (page) page->Interaction().Redraw();
    if (waveReward) waveReward->Redraw();  // It marks the units that complete a cell.
}
void ClientScreens::HideUnitInformation() {
    if (page) page->tryHideInGameUnitInformationView();
}

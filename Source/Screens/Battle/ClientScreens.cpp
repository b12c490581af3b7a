#include "Screens/Battle/ClientScreens.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Battle/InteractionView.h"

static InteractionView& Interaction() { return Banner<InteractionView>(); }

void ClientScreens::Later(std::string_view operation) { Log::Once(LogLevel::Info, fmt::format("a battle has no screen for {} yet", operation)); }

// ---- the page --------------------------------------------------------------------------------------------------------------

Task<> ClientScreens::Load() {
    page = CanvasRoot::Instance()->Get<GamePage>();
    page->SetActive(false);
    gathered = 0;
    co_return;
}
Task<> ClientScreens::Show() {
    if (!page) co_await Load();
    co_await page->ShowAsnyc();
}
void ClientScreens::Refresh() { if (page) page->Redraw(); }

// ---- the bottom ------------------------------------------------------------------------------------------------------------

void ClientScreens::RefreshButtons() { if (page) page->inGameBottomView.RefreshButtons(); }
void ClientScreens::RefreshPoint() {
    if (!page) return;
    page->inGameBottomView.RefreshPoint();
    if (auto* gamble = CanvasRoot::Popups().Find<GamblingSpawnPopup>()) gamble->Redraw();
}
void ClientScreens::PlayFullPopulation() { if (page) page->inGameBottomView.populationText.NotEnouphEffect(); }
void ClientScreens::PlayNotEnouphPoint(EPointType type) {
    if (!page) return;
    auto* gamble = type == EPointType::Point ? nullptr : CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    if (gamble && gamble->IsShow()) gamble->PlayNotEnouphPoint();
    else (type == EPointType::Point ? page->inGameBottomView.pointText : page->inGameBottomView.specialPointText).NotEnouphEffect();
}
void ClientScreens::ShowGained(ValueTextView& counter, EPointType type, float count) {
    numbers.ShowGain(counter.node.WorldCenter() + Vec2(0.9f, 0.1f), type, count, counter.node.Parent());
}
void ClientScreens::PlayPlusPointEffect(float point) {  // for every monster that falls: those of a moment are told together
    if (!page || std::exchange(gathered, gathered + point) > 0) return;
    page->Showing().Start([this]() -> Task<> {
        co_await Delay(RealMs(350));
        ShowGained(page->inGameBottomView.pointText, EPointType::Point, std::exchange(gathered, 0));
    });
}
void ClientScreens::PlayPlusCoinEffect(float point) { if (page) ShowGained(page->inGameBottomView.specialPointText, EPointType::SpecialPoint, point); }
void ClientScreens::ShowPerformanceTip(bool show) { if (page) page->inGameBottomView.ShowPerformanceTip(show); }
Vec2 ClientScreens::SpawnTrallPosition() const { return page ? page->inGameBottomView.spawnButton.node.WorldCenter() : Vec2(0, 0); }

// ---- the top ---------------------------------------------------------------------------------------------------------------

void ClientScreens::RefreshTopDisplay() { if (page) page->topDisplayView.Redraw(); }
void ClientScreens::RefreshTimer(float seconds, bool isBossWave) { if (page) page->topDisplayView.RefreshTimer(seconds, isBossWave); }
void ClientScreens::ShowBossTimer(bool on) { if (page) on ? page->topDisplayView.ShowBossTimer() : page->topDisplayView.HideBossTimer(); }
void ClientScreens::HideEmergency() { if (page) page->topDisplayView.HideEmergency(); }
void ClientScreens::RefreshChallenge() { if (page) page->RefreshChallenge(); }
void ClientScreens::HideChallengeButton() { if (page) page->HideChallengeButton().Detach(); }
bool ClientScreens::ChallengeButtonShown() const { return !page || page->ChallengeButtonShown(); }

// ---- the hunt --------------------------------------------------------------------------------------------------------------

void ClientScreens::ShowHuntButton(bool on) { Interaction().ShowHuntButton = on; }
void ClientScreens::RefreshDungeonTimer(float seconds) { if (page) page->huntWidgetView.RefreshTimer(seconds); }
void ClientScreens::RefreshHuntStep() { if (page) page->huntWidgetView.RefreshStep(); }
void ClientScreens::RefreshHuntHp(int64_t hp, int64_t most, bool) { if (page) page->huntWidgetView.RefreshHp(hp, most); }
void ClientScreens::SuccessHunt() { if (page) page->huntWidgetView.Success(); }
void ClientScreens::ClearHunt() { if (page) page->huntWidgetView.Clear(); }
Vec2 ClientScreens::HuntPosition() const { return page ? page->huntWidgetView.node.WorldCenter() : Vec2(0, 0); }

// ---- banners ---------------------------------------------------------------------------------------------------------------

Task<> ClientScreens::Started(bool withNewcomer) { return Banner<InGameStartView>().Play({.HasNewer = withNewcomer}); }
Task<> ClientScreens::DungeonStarted(float seconds) { return Banner<InGameDungeonStartView>().Play({seconds}); }
Task<> ClientScreens::WaveStarted(int wave, bool isBoss) {
    return isBoss ? Banner<WaveBossStartView>().Play({wave}) : Banner<WaveStartView>().Play({wave});
}
Task<> ClientScreens::LuckySpawned(NetPlayer& player, EUnitGradeType grade, float percentage) {
    if (grade >= EUnitGradeType::Epic) co_await Banner<InGameSpawnLottoView>().Play({grade, player.NickName, player.IsLocalPlayer(), percentage});
}
Task<> ClientScreens::Cleared(std::string title, EPointType type, int count, bool isRecord) {
    return Banner<ClearAnimationView>().Play({std::move(title), type, count}, isRecord);
}
Task<> ClientScreens::GameOver(std::string view, const Table::Monster* boss, int deadCount) {
    return Banner<GameOverReasonView>(view).Play({boss, deadCount});
}

// ---- messages and choices --------------------------------------------------------------------------------------------------

void ClientScreens::Message(const std::string& markup) { if (page) page->ShowMessage(markup); }

Task<> ClientScreens::GambleRolled(EUnitGradeType grade, const Table::PlayerUnit* won, const Table::PlayerUnit* comfort, bool isReward) {
    if (isReward) co_return Later("GambleRolled for a reward");
    auto* gamble = CanvasRoot::Popups().Find<GamblingSpawnPopup>();
    GamblingSpawnSlotView* slot = gamble && gamble->IsShow() ? gamble->GetSlot(grade) : nullptr;
    try {
        if (slot) co_await slot->Turn(won, comfort);
    } catch (const Cancelled&) {  // the player has closed it: the unit comes all the same
    }
}

Task<> ClientScreens::ShowResult(const GameResult& result) { return GameResultPopup::Show(result); }

// ---- the field -------------------------------------------------------------------------------------------------------------

void ClientScreens::Select(BoardCellObject* cell) {
    if (cell && !cell->IsEmpty()) Interaction().Show({.BoardCell = cell});
    else if (Interaction().IsShow()) Interaction().Hide();
}
void ClientScreens::RefreshSelection() { Interaction().Redraw(); }

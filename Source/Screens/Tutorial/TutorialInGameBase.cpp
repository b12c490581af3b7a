/*
 * Connects a tutorial script to the running battle and implements the guided actions on its board.
 * OnEnter() installs hooks in the shared TutorialController; they note the time of each roll,
 * which the idle checks read, and then ask the script's virtual methods for the result. Opening a
 * locking overlay locks the board through OnOverlay(), so Drag() has to unlock it for as long as
 * it asks for a drag. The accessors look up the battle's objects at each use, because a coroutine
 * may resume when the match is already gone.
 */
#include "Screens/Tutorial/TutorialInGameBase.h"

#include "Battle/Field/BoardCellPicker.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Battle/Units/UnitModules.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Ui/Pointer.h"
#include "Screens/Battle/InGameUnitInformationView.h"
#include "Screens/Battle/InteractionView.h"

Task<> TutorialInGameBase::OnEnter() {
    auto& rules = TutorialController::Instance();
    rules.TutorialLevel.reset();
    rules.TutorialUnitId.reset();
    rules.OnTutorialSpawn = [this] {
        lastRoll = Loop().RealTime();
        // Counted even if the script returns null and the battle rolls by itself.
        // TapDictatedSummon() waits for this number to change.
        ++summons;
        return TutorialSpawn();
    };
    rules.OnTutorialUpgradeSpawn = [this](EUnitGradeType grade) {
        lastRoll = Loop().RealTime();
        return TutorialUpgrade(grade);
    };
    rules.OnTutorialGamblingSpawn = [this](EUnitGradeType grade) {
        lastRoll = Loop().RealTime();
        return TutorialGamble(grade);
    };
    // Refreshed in every frame of a touch, so after the release it holds the time when the touch
    // ended.
    run.Add(Loop().On(Phase::Update, [this] {
        if (Service<Pointer>().Held()) lastTouch = Loop().RealTime();
    }));
    // The hooks capture `this` and must not outlive the script. `run` also ends after a failure or
    // a cancellation, when OnExit() is skipped.
    run.Add(Subscription([&rules] {
        rules.OnTutorialSpawn = nullptr;
        rules.OnTutorialUpgradeSpawn = nullptr;
        rules.OnTutorialGamblingSpawn = nullptr;
    }));
    Page().Interaction().ShowSellButton = Page().Interaction().ShowHuntButton = false;
    co_return;
}

auto TutorialInGameBase::Row(int unitId) -> UnitRow { return Table::PlayerUnit::Get(unitId); }

// The exclusions must leave at least one spawnable unit of the grade to draw from.
auto TutorialInGameBase::RandomUnit(EUnitGradeType grade, std::initializer_list<int> except) -> UnitRow {
    auto rows = Table::PlayerUnit::GetSpawnable(grade);
    std::erase_if(rows, [&](UnitRow row) { return std::ranges::count(except, row->Id) > 0; });
    return RandomExtensions::Random(rows, UnitSpawnHelper::NewSeed());
}

constexpr std::initializer_list<int> RaresOfTheRecipe{2003, 2005};  // A third of them would be merged away.

// Indexes 0, 1 and 2 give 2003, 2002 and 2004. From index 3 on it is a random rare unit other than
// 2003 and 2005.
auto TutorialInGameBase::FirstBattleMerge(size_t index) -> UnitRow {
    constexpr std::array Merges{2003, 2002, 2004};
    return index < Merges.size() ? Row(Merges[index]) : RandomUnit(EUnitGradeType::Rare, RaresOfTheRecipe);
}

// The table covers the first three gambles: index 0 gives 2002 with true, index 2 gives 2004 with
// false. Later ones give a random rare unit with true.
auto TutorialInGameBase::FirstBattleGamble(size_t index) -> std::pair<UnitRow, bool> {
    if (index >= FirstBattleGambles.size()) return {RandomUnit(EUnitGradeType::Rare, RaresOfTheRecipe), true};
    return {Row(FirstBattleGambles[index].first), FirstBattleGambles[index].second};
}

// ---- the battle -----------------------------------------------------------------------------------------------------

GamePage& TutorialInGameBase::Page() { return *Ref(GamePage::Current()); }
NetPlayer& TutorialInGameBase::Player() { return *Ref(PlayerContainer::LocalPlayer()); }
WaveController& TutorialInGameBase::Waves() { return *Ref(WaveController::Instance()); }

MonsterContainer& TutorialInGameBase::Monsters() {
    Waves();  // Throws if the match is gone.
    // GetOrNew() would make a new container if there were none, which is why the check comes
    // first.
    return Controllers::GetOrNew<MonsterContainer>();
}

Ref<PlayerUnit> TutorialInGameBase::FirstUnit(int unitId) {
    auto units = Player().GetPlayerUnits(unitId);
    return units.empty() ? nullptr : units.front();
}

// Changes only the first unit with this id, and does nothing if there is none. A second call adds
// to the first.
void TutorialInGameBase::Strengthen(int unitId, float attackDamage, float attackSpeed) {
    Ref<PlayerUnit> unit = FirstUnit(unitId);
    if (!unit) return;
    unit->Status_AttackDamage.Edit([=](UnitStatusData& status) { status.AddMultiply(attackDamage); });
    unit->Status_AttackSpeed.Edit([=](UnitStatusData& status) { status.AddMultiply(attackSpeed); });
}

void TutorialInGameBase::SetMonsterHpFactor(float factor) { TutorialController::Instance().TutorialWeak = factor; }

Task<> TutorialInGameBase::UntilNoMonsters() {
    return Until([] { return Monsters().GetWaveCount() == 0; });
}

Task<> TutorialInGameBase::UntilMoreMonstersThan(int count) {
    constexpr RealSeconds Patience(40), Interval(0.5);
    RealSeconds end = Loop().RealTime() + Patience;
    // For 40 seconds this only checks the count twice a second. After that each check that still
    // finds too few monsters sends one more than the check before: 1, 2, 3, 4, which makes 10
    // extra after four checks. So the count is reached even if the player kills quickly.
    for (int more = 0; Monsters().GetWaveCount() <= count; co_await Delay(Interval)) {
        if (Loop().RealTime() > end) ++more;
        for (int i = 0; i < more; ++i) Waves().SpawnOneMore();
    }
}

Task<> TutorialInGameBase::LetThePlayerClearTheField() {
    constexpr int64_t WeakHp = 1000;
    // Without this, new waves could keep the count from reaching zero. It happens at the call, not
    // when the returned task is awaited, as this is no coroutine.
    Waves().IsPauseWave = true;
    for (Monster* monster : Monsters().All()) {
        monster->MaxHp = WeakHp;
        monster->CurrentHp = WeakHp;
    }
    return UntilNoMonsters();
}

// At a cost of 20 the player needs 30 points, so 10 are left after the summon.
bool TutorialInGameBase::CanSpareASummon() {
    return Player().Point >= 1.5f * static_cast<float>(Player().GetSpawnCost());
}

constexpr RealSeconds HintDelay{5}, LockDelay{20};

bool TutorialInGameBase::IsIdle() const { return Loop().RealTime() > lastRoll + HintDelay; }

// Say the last roll was at 100 s. If the player last touched the screen at 108 s and no unit panel
// is open, locking is allowed from 113 s. If they keep touching or leave the panel open, it is
// allowed after 120 s, but still not while the pointer is held.
bool TutorialInGameBase::MayLock() const {
    const auto* panel = Page().Views().Find<InGameUnitInformationView>();
    const bool isBusy = Loop().RealTime() < lastTouch + HintDelay || (panel && panel->IsShow());
    return IsIdle() && !Service<Pointer>().Held() && (!isBusy || Loop().RealTime() > lastRoll + LockDelay);
}

void TutorialInGameBase::FinishBattle(int wave) {
    Ref(InGameController::Instance())->GameFinish({.Wave = wave, .IsForce = true});
}

void TutorialInGameBase::SetAllBoardLock(bool isLock) {
    const BoardObject* board = PlayerContainer::LocalBoard();
    // CloseOverlay() also gets here when the match may be gone, so a missing board is no error.
    if (!board) return;
    for (BoardCellObject* cell : board->GetAllBoardCell()) cell->IsDownLock = cell->IsUpLock = isLock;
}

// Open and a closed overlay both unlock the board. Page() throws once the battle is gone, so it is
// used only on the locking path.
void TutorialInGameBase::OnOverlay(std::optional<Overlay> opened) {
    const bool isLocked = opened && opened != Overlay::Open;
    if (isLocked) {
        // Ends a touch that is still in progress before the cells are locked under it.
        if (const BoardObject* board = PlayerContainer::LocalBoard()) board->Picker().ForceUp();
        // The buttons and the panel of a selected unit would cover what the script speaks of, and couldn't be closed.
        Page().tryHideInGameUnitInformationView();
    }
    SetAllBoardLock(isLocked);
}

// ---- the page -------------------------------------------------------------------------------------------------------

void TutorialInGameBase::ClosePopups() {
    Page().Popups().CloseAll();
    Page().tryHideInGameUnitInformationView();
}

void TutorialInGameBase::ShowBasicPage(bool withGamblingAndUpgrade) {
    TutorialController::Instance().isTutorialObjEnter = true;
    Page().Edit([](GamePageParam& page) { page.ShowProfile = page.ShowHuntWidget = page.ShowChallenge = false; });
    Bottom().Refresh({.ShowGamblingButton = withGamblingAndUpgrade,
                      .ShowShopButton = false,
                      .ShowUpgradeButton = withGamblingAndUpgrade,
                      .ShowMythicalButton = false,
                      .ShowMissionButton = false,
                      .ShowChatButton = false});
}

Task<> TutorialInGameBase::HideGamePage() {
    co_await Until([] { return Page().IsShow(); });
    // At scale 0 the page stays shown but can't be seen. ShowGamePage() sets the scale back to 1.
    Page().node.SetScale(0);
}

Task<> TutorialInGameBase::ShowGamePage(int step) {
    constexpr int LastStep = 3;
    Page().Edit([step](GamePageParam& page) {
        page.ShowProfile = true;
        page.ShowHuntWidget = page.ShowChallenge = false;
        page.TutorialBStep = step;
    });
    Bottom().Refresh({.ShowGamblingButton = step == LastStep,
                      .ShowShopButton = false,
                      .ShowUpgradeButton = step == LastStep,
                      .ShowMythicalButton = false,
                      .ShowMissionButton = false,
                      .ShowChatButton = false,
                      .ShowMenuButton = false});
    // The animation restarts while the scale is still 0 and gets a frame to take effect. In the
    // other order the page could flash up in its old pose.
    if (auto* animator = Page().node.Get<Animator>()) {
        animator->Rebind();
        animator->Restart("Show");
    }
    co_await NextFrame();
    Page().node.SetScale(1);
    // Counts game time, so a hard pause would hold this up.
    co_await Delay(GameMs(1000));
}

// The member pointer says which flag of the bar to set, so one body serves all three buttons. The
// flag is set after the banner, so a run cancelled during the banner leaves the button hidden.
Task<> TutorialInGameBase::UnlockButton(std::string titleKey, ButtonView& button, std::string icon,
                                        bool InGameBottomParam::* shown) {
    co_await Unlock(titleKey, button.node, std::move(icon));
    Bottom().Edit([shown](InGameBottomParam& bar) { bar.*shown = true; });
}

Task<> TutorialInGameBase::UnlockGambling() {
    return UnlockButton("ingame_tab_gambling", Bottom().gamblingButton, "Tutorial/icon_dianjiang",
                        &InGameBottomParam::ShowGamblingButton);
}

Task<> TutorialInGameBase::UnlockUpgrade() {
    return UnlockButton("ingame_tab_upgrade", Bottom().upgradeButton, "Tutorial/icon_qianghua",
                        &InGameBottomParam::ShowUpgradeButton);
}

Task<> TutorialInGameBase::UnlockMyth() {
    return UnlockButton("ingame_tab_myth", Bottom().mythicalButton, "Tutorial/icon_zuhe",
                        &InGameBottomParam::ShowMythicalButton);
}

// ---- guided actions -------------------------------------------------------------------------------------------------

Task<> TutorialInGameBase::AskForASummon() {
    auto overlay = Start(Overlay::Paused);
    co_await SayDuring("tutorial_1_description2", EPivotType::Center, Tap(Bottom().spawnButton));
    // `overlay` lives until the coroutine ends, so the battle stays paused for this half second
    // too.
    co_await Wait(0.5);
}

// Sells units of the lowest grade until there is room. It spares the player's myth units and
// whatever their recipes need; if nothing else is left, it gives up and the board stays full.
void TutorialInGameBase::MakeRoom() {
    auto isNeeded = [](const PlayerUnit* unit) {
        return std::ranges::any_of(Player().GetMythicalUnitIds(), [&](int myth) {
            const auto& recipe = *Table::MythicalUnit::Get(myth);
            // Recipes hold pointers to table rows, so this compares addresses. It relies on
            // TableData() returning the table's own row and not a copy.
            return unit->UnitId == myth || std::ranges::count(recipe.NeedUnits, &unit->TableData()) > 0;
        });
    };
    while (Player().IsFull()) {
        auto spare = Player().Units();
        std::erase_if(spare, isNeeded);
        if (spare.empty()) return;
        auto cheapest = std::ranges::min_element(spare, {}, [](auto* unit) { return unit->TableData().Grade; });
        BoardController::Instance()->OnSell(*(*cheapest)->GetBoardCell());
    }
}

// A tap need not lead to a summon, so it asks again until the hook from OnEnter() has counted one.
// Coins and room are checked anew each time, as both may have changed during the wait.
Task<> TutorialInGameBase::TapDictatedSummon() {
    for (int before = summons; summons == before;) {
        float missing = static_cast<float>(Player().GetSpawnCost()) - Player().Point;
        // Rounded up so that the sum can't fall short: with 37.5 points and a cost of 50, 12.5 are
        // missing and 13 are added.
        if (missing > 0) Player().AddPoint(std::ceil(missing));
        MakeRoom();
        co_await Tap(Bottom().spawnButton);
    }
}

// Opens no overlay itself, so the caller must hold one. The unit must exist.
Task<> TutorialInGameBase::TapMerge(Ref<PlayerUnit> unit) {
    Page().Interaction().Show(
        {.BoardCell = unit->GetBoardCell(), .OnUpgrade = {BoardController::Instance(), &BoardController::OnUpgrade}});
    // The button has only just been shown, so it gets a frame to take its place before the overlay
    // points at it.
    co_await NextFrame();
    co_await Tap(Page().Interaction().upgradeButton);
}

// The caller must hold a locking overlay. The request ends with the player's drag or as soon as
// isDone() holds.
Task<> TutorialInGameBase::Drag(Ref<PlayerUnit> unit, int cellIndex, std::function<bool()> isObsolete) {
    Ref<BoardCellObject> target = unit->GetBoard()->GetBoardCell(cellIndex);
    auto isDone = [=] {
        // In a paused battle a unit that is on its way to the cell never arrives, and it blocks the drop.
        const PlayerUnit* occupant = target->GetUnit();
        return (isObsolete && isObsolete()) || unit->IsMoving() || (occupant && occupant->IsMoving());
    };
    // The caller's overlay has locked all cells, which would stop this drag as well.
    SetAllBoardLock(false);
    co_await Tutorial().WaitTutorialDrag(unit->BoardCenterPosition(), target->GetCenterPosition(), RealSeconds(1),
                                         isDone);
    // The overlay is still open here. If the drag is cancelled instead, closing the overlay
    // unlocks the board through OnOverlay().
    SetAllBoardLock(true);
}

Task<> TutorialInGameBase::HoldUnitToDstCell(int unitId, int dstCellIndex, std::function<bool()> isObsolete) {
    co_await Until([&] { return FirstUnit(unitId) || (isObsolete && isObsolete()); });
    Ref<PlayerUnit> unit = FirstUnit(unitId);
    // The wait may have ended because the request is obsolete, with no unit on the board. Then, or
    // if the unit is already in place, no overlay opens.
    if (!unit || unit->CellIndex == dstCellIndex) co_return;
    auto overlay = Start(Overlay::Paused);
    ClosePopups();
    co_await Drag(unit, dstCellIndex, isObsolete);
}

// Looks once a second and asks for a drag to cell 0 whenever the unit isn't on an outer cell. The
// player must have the unit for as long as isWanted() holds. The overlay belongs to a single
// round, so the battle runs on during the next wait.
Task<> TutorialInGameBase::HoldUnit(int unitId, std::function<bool()> isWanted) {
    while (isWanted()) {
        co_await Wait(1);
        Ref<PlayerUnit> unit = FirstUnit(unitId);
        if (unit->GetBoard()->IsFullOutSide(unit->CellIndex)) continue;

        auto overlay = Start(Overlay::Paused);
        ClosePopups();
        Ref<InteractionView> range = Page().Interaction();
        // Shows the range without the buttons. The view is shared with TapMerge(), which needs its
        // buttons, so the flag is set back after the drag.
        range->ShowRoot = false;
        range->ShowAttackRange = true;
        range->Show({.BoardCell = unit->GetBoardCell()});
        co_await Tutorial().ShowTutorialLocalDescription("tutorial_1_description6", EPivotType::Bottom);
        Tutorial().HideTutorialDescription();
        co_await Drag(unit, 0);
        range->Hide();
        range->ShowRoot = true;
    }
}

// Returns the cell of the board that is nearest to a point of the path, if any is within a unit's reach of it.
static const BoardCellObject* NearestCell(const BoardObject& board, Vec2 point) {
    constexpr float Reach = 2.5f;
    auto cells = board.Picker().PickBoardCellCircle(point, Reach);
    // The picker may also return cells of another board, where this unit can't go.
    std::erase_if(cells, [&](const BoardCellObject* cell) { return cell->Board != &board; });
    auto nearest = std::ranges::min_element(
        cells, {}, [&](const BoardCellObject* cell) { return glm::distance(cell->GetCenterPosition(), point); });
    // With no cell in reach the result is null, and KillBossUnit() tries again in its next round.
    return nearest == cells.end() ? nullptr : *nearest;
}

// Checks every three seconds and asks for a move only if the unit stands still and has no target.
// Between the requests the battle goes on, so the unit can walk and fight.
Task<> TutorialInGameBase::KillBossUnit(int unitId) {
    constexpr float Ahead = 0.1f;  // Of a lap.
    auto bosses = Waves().GetBosses();
    Ref<Monster> boss = bosses.empty() ? nullptr : bosses.front();
    while (Waves().HasBoss()) {
        co_await Wait(3);
        Ref<PlayerUnit> unit = FirstUnit(unitId);
        if (unit->IsMoving()) continue;
        // HasBoss() may still hold because of another boss when the one followed here is gone.
        // Then there is no path position left to aim at.
        if (!IsValid(boss.Get())) co_return;
        if (unit->Target().Current()) continue;

        // Aims ahead of the boss, which walks on while the unit is on its way: at 0.45 of the lap
        // the point is at 0.55.
        Vec2 point = InGameController::Instance()->GetPath(boss->PathIndex)->GetPosition(boss->PathAmount + Ahead);
        const BoardCellObject* cell = NearestCell(*unit->GetBoard(), point);
        // If the unit already stands on the best cell there is nothing to drag, so the overlay
        // stays closed.
        if (!cell || cell->CellIndex == unit->CellIndex) continue;
        auto overlay = Start(Overlay::Paused);
        ClosePopups();
        co_await Drag(unit, cell->CellIndex);
    }
}

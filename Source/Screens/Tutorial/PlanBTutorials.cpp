// The three short battles of plan B, with the computer as the partner. They teach merging, gambling and myth units.
#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Waves.h"
#include "Data/Well512.h"
#include "Framework/Signals.h"
#include "OutGame/EventLogger.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/InGameMythicalUnitPopup.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Battle/TutorialViews.h"
#include "Screens/Tutorial/TutorialInGameBase.h"
#include "Session/InGame.h"

namespace {

using enum EUnitGradeType;

// ---- what the three share -------------------------------------------------------------------------------------------

class PlanBTutorial : public TutorialInGameBase {
  protected:
    static TutorialMissionView& Mission() { return Page().TutorialMission(); }
    static std::string LegendsText(int have, int need) {
        return LocalizationManager::GetText("tutorialb_mission_text1", have, need);
    }
    static std::string DefendText() { return LocalizationManager::GetText("tutorialb_mission_text2"); }

    // Shows the stage's banner, the page and the first mission. It leaves the waves paused.
    Task<> Enter(int step, std::string mission) {
        co_await TutorialInGameBase::OnEnter();
        Controller::InGame::skipAchiveNotice() = true;
        // Clears the flag that OpenTheGates sets once run is over, so that it doesn't outlast this
        // battle.
        run.Add(Subscription([] { TutorialController::Instance().tutorialBStart = false; }));
        co_await HideGamePage();
        Waves().IsPauseWave = true;
        co_await Banner<InGameStartView>().PlayAsync({.Player_1 = InGameProfile(&Player()),
                                                      .Player_2 = InGameProfile(PlayerContainer::OtherPlayer()),
                                                      .TutorialBstep = step});
        co_await ShowGamePage(step);
        co_await Wait(1);
        co_await Mission().PlayShow(std::move(mission));
        TutorialController::Instance().isTutorialObjEnter = true;
    }

    static void Grant(InGameResourceType type, float amount) {
        // Any type other than Point is paid out as special points. The animation below is
        // detached, so Grant needn't be awaited and the script goes on while it plays.
        type == InGameResourceType::Point ? Player().AddPoint(amount) : Player().AddSpecialPoint(amount);
        Bottom().PlayPlusResAndNotice(type, amount, true).Detach();
    }

    static void OpenTheGates() {
        InGameController::Instance()->Map().ShowGate();
        Waves().IsPauseWave = false;
        TutorialController::Instance().tutorialBStart = true;
    }

    // Returns a unit of the highest grade that can be merged, or null.
    static Ref<PlayerUnit> MergeableUnit() {
        // Only a strictly higher grade replaces the pick, so among equals the first cell in board
        // order stays: of a common and two rares that can merge, the first rare is returned.
        Ref<PlayerUnit> best;
        for (const BoardCellObject* cell : Player().Board()->GetAllBoardCell()) {
            if (!cell->CanMerge()) continue;
            if (!best || cell->GetUnit()->TableData().Grade > best->TableData().Grade) best = cell->GetUnit();
        }
        return best;
    }

    // The tap hint runs beside the wait instead of being awaited, so the suggestion also ends when
    // isObsolete turns true and the player hasn't tapped. The predicate is taken by value, so the
    // coroutine owns it while suspended.
    Task<> SuggestSummon(std::function<bool()> isObsolete) {  // The player keeps their freedom meanwhile.
        auto overlay = Start(Overlay::Open);
        Scope hint;
        Task<> tap = Tap(Bottom().spawnButton);
        hint.Start(tap);
        co_await Until([&] { return tap.Finished() || isObsolete(); });
        co_await Wait(1);
    }

    // The unit has to stand on a cell that can merge, or the merge step has nothing to work on.
    // Popups are closed first because the next tap goes to a point on the board.
    Task<> GuideMerge(Ref<PlayerUnit> unit) {
        auto overlay = Start(Overlay::Locked);
        ClosePopups();
        co_await TapAt(unit->BoardCenterPosition());
        co_await TapMerge(unit);
    }

    // Monsters that have yet to spawn count too; a wave that has only just started isn't cleared.
    static Task<> UntilWaveIsCleared(int wave) {
        // The number is compared exactly, so waiting for a wave that the battle has already passed
        // wouldn't end. The lambda copies wave because it is called after this function has
        // returned.
        return Until(
            [wave] { return Waves().Wave == wave && Waves().GetRemainingWaveCount() == 0 && !Waves().HasBoss(); });
    }

    Task<> Finish(std::string event) {
        {
            auto overlay = Start(Overlay::Paused);
            co_await Mission().PlayHide();
            auto waiting = BlockInput();
            // Awaited here with the input blocked, so FinishBattle comes only after the save has
            // ended.
            co_await OnSave();
        }
        EventLogger::TutorialLog(event);
        FinishBattle(0);
    }
};

// ---- 1: summon and merge up to a legend -----------------------------------------------------------------------------

class TutorialSample_1_b1 final : public PlanBTutorial {
    static constexpr int MergedCommon = 1001, MergedRare = 2002, Hero = 3006, Goal = 4005;
    // The first nine rolls. The three 1001 merge into a 2002, which joins the two 2002 dealt here,
    // and those three merge into the hero 3006. The lesson in merging starts once all nine are
    // out.
    static constexpr std::array Summons{1005, 1002, 1003, 1004, 2002, 2002, 1001, 1001, 1001};

    Task<> OnEnter() override {
        EventLogger::TutorialLog("tutorialb1_enter");
        return Enter(1, LegendsText(0, 1));
    }

    Task<bool> OnTutorial() override {
        co_await Wait(1);
        Grant(InGameResourceType::Point, 3000);
        co_await Wait(1);
        OpenTheGates();
        co_await Wait(1);

        // Each pass looks at what the player has reached and offers the next lesson that is still
        // open. The merge flags are set by the merges themselves, not by the lessons, so a player
        // who merges unasked skips ahead.
        for (; !updateLegend; co_await NextFrame()) {
            co_await Wait(1);
            if (spawnCount >= Summons.size() && !updateRare) co_await TeachMerging(MergedCommon);
            if (updateRare && !updateEpic) co_await TeachMerging(MergedRare);
            if (updateRare && updateEpic && !isDraged) co_await TeachDragging();
            // The lessons above can take long, and the legend may have been made meanwhile; the
            // suggestions below would then be out of date.
            if (updateLegend) break;
            // With nothing to merge it suggests a summon. With a mergeable unit but MayLock false
            // it does nothing, and the next pass tries again.
            if (Ref<PlayerUnit> unit = MergeableUnit(); !unit)
                co_await SuggestSummon([this] { return updateLegend; });
            else if (MayLock())
                co_await GuideMerge(unit);
        }

        Mission().ChangeTutorialMission(LegendsText(1, 1));
        co_await Wait(0.2);
        Strengthen(Goal, 0, 1);
        EventLogger::TutorialLog("tutorialb1_job1");
        co_await Mission().PlayChange(DefendText());

        // The endless wave is stopped and its monsters are gone before wave 3 starts, so the
        // clearing awaited below is that of wave 3 alone.
        Waves().StopInfiniteWave = true;
        co_await UntilNoMonsters();
        Waves().StartWave(3);
        co_await UntilWaveIsCleared(3);
        EventLogger::TutorialLog("tutorialb1_job2");
        co_await Finish("tutorialb1_finish");
        co_return true;
    }

    Task<> TeachMerging(int unitId) {
        auto units = Player().GetPlayerUnits(unitId);
        auto full = std::ranges::find_if(units, [](const PlayerUnit* unit) { return unit->GetBoardCell()->IsFull(); });
        // Without a full cell nothing is shown: the flag stays down, and the loop in OnTutorial
        // comes back after the wait below.
        if (full != units.end()) co_await GuideMerge(*full);
        co_await Wait(1);
    }

    Task<> TeachDragging() {
        constexpr int FirstCell = 0, FarCorner = 15;
        // Three heroes can merge into the legend while the lesson runs, and then there may be no
        // hero left to drag, so both holds get this as their way out.
        auto hasLegend = [this] { return updateLegend; };
        co_await HoldUnitToDstCell(Hero, FirstCell, hasLegend);
        SetMonsterHpFactor(3);
        co_await Delay(GameMs(5000));
        co_await HoldUnitToDstCell(Hero, FarCorner, hasLegend);
        SetMonsterHpFactor(1);
        isDraged = true;
    }

    UnitRow TutorialSpawn() override {
        size_t index = spawnCount++;
        if (index < Summons.size()) return Row(Summons[index]);
        // The weights give index 0, a common, in 80 percent of the rolls and index 1, a rare, in
        // 20. The excluded ids cover both grades, so one list serves either result.
        bool isRare = RandomExtensions::RandomRatio({0.8f, 0.2f}, UnitSpawnHelper::NewSeed()) == 1;
        return RandomUnit(isRare ? Rare : Common, {1001, 2001});
    }

    UnitRow TutorialUpgrade(EUnitGradeType merged) override {
        // The first two common merges give 2002, later ones a random rare other than 2001. Each
        // rare merge gives 3006, so three of those fill a cell, and merging them gives the goal
        // 4005.
        switch (merged) {
            case Common: updateRare = true; return upgradeCommon++ < 2 ? Row(MergedRare) : RandomUnit(Rare, {2001});
            case Rare: updateEpic = true; return Row(Hero);
            case Epic:
                updateLegend = true;
                Tutorial().HideTutorialClick();
                return Row(Goal);
            default: return nullptr;
        }
    }

    size_t spawnCount = 0;
    int upgradeCommon = 0;
    bool updateRare = false, updateEpic = false, updateLegend = false;  // A merge has made a unit of this grade.
    bool isDraged = false;
};
REGISTER_TUTORIAL(TutorialSample_1_b1, TutorialStep_5);

// ---- 2: gamble for three legends ------------------------------------------------------------------------------------

class TutorialSample_1_b2 final : public PlanBTutorial {
    static constexpr int NeededLegends = 3;
    // One gambling slot and its luck. isUsed has two readers: OnTutorial picks the first unused
    // wheel as the next lesson, and TutorialGamble lets the first gamble on a wheel win.
    struct Wheel {
        EUnitGradeType grade;
        int firstUnit;  // The first gamble always wins it.
        float chance;   // Of the later gambles, in percent.
        bool isUsed = false;
        int losses = 0;  // In a row.
    };

    Task<> OnEnter() override {
        EventLogger::TutorialLog("tutorialb2_enter");
        return Enter(2, LegendsText(0, NeededLegends));
    }

    Task<bool> OnTutorial() override {
        co_await Wait(1);
        Grant(InGameResourceType::SpecialPoint, 1000);
        co_await Wait(1);
        OpenTheGates();
        co_await Wait(2);
        {
            auto overlay = Start(Overlay::Open);
            co_await UnlockGambling();
        }

        for (; legendNumber < NeededLegends; co_await Wait(0.5)) {
            // Wheels are taught in array order, rare, epic, legend; the end iterator means that
            // all three have been used.
            auto next = std::ranges::find(wheels, false, &Wheel::isUsed);
            bool isLearning = next != wheels.end();
            Ref<PlayerUnit> unit = MergeableUnit();
            bool isGambling = isLearning || Bottom().GamblingPopup().IsShow();
            // With a mergeable unit and an open popup the merge is put off while the board has a
            // free place; once the board is full the merge comes first.
            bool shouldMerge = unit && (!isGambling || Player().IsFull());  // A gamble needs room.
            if (shouldMerge && (isLearning || MayLock())) {
                co_await GuideMerge(unit);
            } else if (isLearning) {
                co_await WatchPlayLotto(next->grade);
            } else if (!shouldMerge && IsIdle()) {
                co_await SuggestGamble();
            }
        }
        co_await Wait(0.5);
        // Raised before the text changes, because CountLegend would otherwise write the tally of
        // legends over the new mission.
        finishMission1 = true;
        co_await Mission().PlayChange(DefendText());

        Waves().StopInfiniteWave = true;
        // The script waits for wave 3 and starts 4 itself; 5 then follows from the battle, and its
        // clearing ends the defence.
        co_await Until([] { return Waves().Wave == 3; });
        Waves().StartWave(4);
        co_await UntilWaveIsCleared(5);
        EventLogger::TutorialLog("tutorialb2_job4");
        co_await Finish("tutorialb2_finish");
        co_return true;
    }

    Task<> WatchPlayLotto(EUnitGradeType grade) {
        auto overlay = Start(Overlay::Open);
        Ref<GamblingSpawnPopup> popup = Bottom().GamblingPopup();
        if (!popup->IsShow()) co_await Tap(Bottom().gamblingButton);
        auto isTurning = [&](const Wheel& wheel) { return popup->GetSlot(wheel.grade)->IsRunningGambling(); };
        // All three slots have to stand still, not just the one to be tapped.
        auto isReady = [&] { return popup->IsRunning() && std::ranges::none_of(wheels, isTurning); };
        co_await Until([&] { return isReady() || !popup->IsShow(); });
        if (!popup->IsShow()) co_return;  // The player has closed it again.
        // Takes the click hint away if the popup is closed while the tap is awaited. The variable
        // keeps the subscription alive until the coroutine ends.
        auto closing = EventManager::Of(GlobalSignal::Event_Close_GambleSpawnPopup)
                           .Subscribe({&Tutorial(), &TutorialObject::HideTutorialClick});
        co_await TapAt(popup->GetSlot(grade)->node.GetBelow<Button>()->node.WorldCenter());
    }

    Task<> SuggestGamble() {
        Scope hint;
        Task<> gamble = WatchPlayLotto(Legend);
        hint.Start(gamble);
        // A legend can also come from merging epics, so the count is watched beside the gamble.
        co_await Until([&] { return gamble.Finished() || legendNumber >= NeededLegends; });
    }

    void CountLegend() {
        // Both epic merges and won legend gambles come here. Events are logged for legends 1 to 3
        // only, which leaves tutorialb2_job4 to the defence in OnTutorial.
        if (++legendNumber <= NeededLegends) EventLogger::TutorialLog(fmt::format("tutorialb2_job{}", legendNumber));
        if (!finishMission1) Mission().ChangeTutorialMission(LegendsText(legendNumber, NeededLegends));
    }

    static UnitRow RandomPrize(EUnitGradeType grade) { return RandomUnit(grade, {2003, 2005, 3003, 3005}); }

    // Every summon is a 1001 and every common merge a 2001, so three summons, or three such
    // merges, make a cell that can merge.
    UnitRow TutorialSpawn() override { return Row(1001); }

    UnitRow TutorialUpgrade(EUnitGradeType merged) override {
        // An epic merge counts as a legend although the script doesn't choose the unit.
        if (merged == Epic) CountLegend();
        return merged == Common ? Row(2001) : merged == Rare ? RandomPrize(Epic) : nullptr;
    }

    std::pair<UnitRow, bool> TutorialGamble(EUnitGradeType grade) override {
        Tutorial().HideTutorialClick();
        auto wheel = std::ranges::find(wheels, grade, &Wheel::grade);
        if (wheel == wheels.end()) return {RandomUnit(grade), true};
        bool isFirst = !std::exchange(wheel->isUsed, true);
        constexpr int MostLosses = 20;  // An unlucky player would otherwise gamble for minutes.
        // The draw is skipped on the first gamble and after 20 losses in a row, so the 21st wins
        // for certain. Otherwise the legend wheel with its chance of 10 wins if the percentage
        // drawn is below 10.
        bool wins = isFirst || wheel->losses >= MostLosses ||
                    Well512(UnitSpawnHelper::NewSeed()).NextPercentage() < wheel->chance;
        wheel->losses = wins ? 0 : wheel->losses + 1;
        if (wins && grade == Legend) CountLegend();
        return {isFirst ? Row(wheel->firstUnit) : RandomPrize(grade), wins};
    }

    std::array<Wheel, 3> wheels{{{Rare, 2002, 60}, {Epic, 3006, 30}, {Legend, 4003, 10}}};
    int legendNumber = 0;
    bool finishMission1 = false;
};
REGISTER_TUTORIAL(TutorialSample_1_b2, TutorialStep_5_1);

// ---- 3: summon a myth unit and change its form ----------------------------------------------------------------------

class TutorialSample_1_b3 final : public PlanBTutorial {
    static constexpr int Myth = 5004, ChangedMyth = 5104;
    static constexpr std::array Recipe{4003, 1005, 1005};

    std::vector<FixedReward> GetFakeRewards() override { return {FirstMythReward}; }

    Task<> OnEnter() override {
        TutorialController::Instance().isTutorialObjEnter = true;
        co_await Enter(3, DefendText());
        Waves().IsPauseWave = false;
    }

    Task<bool> OnTutorial() override {
        co_await Wait(1);
        EventLogger::TutorialLog("tutorial_1b3_start");
        OpenTheGates();
        co_await Wait(1);

        co_await CallForHelp();
        co_await TeachTheRecipe();
        co_await GiveTheRecipe();
        co_await SummonTheMyth();

        // CallForHelp has stopped the endless wave, so the field can empty and wave 3 starts on a
        // clear one.
        co_await UntilNoMonsters();
        Waves().StartWave(3);
        co_await Wait(2);
        co_await Until([] { return Waves().Wave > 4; });
        co_await TeachTheChange();

        co_await UntilWaveIsCleared(Table::Wave::GetMaxWave(TableData->UsedWaveGroup));
        EventLogger::TutorialLog("tutorial_1b3_missonOk");
        co_await Finish("tutorial_1b3_end");
        EventManager::emit(GlobalSignal::Event_TutorialOver);
        co_return true;
    }

    Task<> CallForHelp() {
        constexpr auto Line = "tutorialb_5_2_description1";
        // AlertAmount scales DeadCount: 0.5 of 100 would give 50, and the wait would end with the
        // 51st monster.
        float alert =
            Table::GameConfig::Get().AlertAmount * static_cast<float>(InGameController::Instance()->DeadCount());
        // Polled in the loop below and not awaited, so that summons can be suggested until the
        // crowd is there.
        Task<> crowd = UntilMoreMonstersThan(ToWhole<int>(alert));
        auto isBusy = [] { return Page().Popups().GetCount() > 0 || !CanSpareASummon() || Player().IsFull(); };
        for (; !crowd.Finished(); co_await NextFrame()) {
            if (IsIdle() && !isBusy()) co_await SuggestSummon([=] { return crowd.Finished() || isBusy(); });
        }
        Waves().StopInfiniteWave = true;

        auto overlay = Start(Overlay::Open);
        co_await Wait(2);
        Completion<> guideLeft;
        // Subscribed before the description starts, because its callback plays the animation that
        // makes the guide leave, and an earlier event would be missed.
        auto leaving = EventManager::Of(InGameSignal::Event_TutorialBMoveRoleDone).Subscribe([=] { guideLeft.Set(); });
        co_await Tutorial().ShowTutorialDescription(LocalizationManager::GetText(Line), EPivotType::TopHigh, Line, 2.5f,
                                                    {&Tutorial(), &TutorialObject::PlayHideRoleAnimation});
        co_await guideLeft;
        ShowQuickButton(ETutorialBStatus::Disable);
        Tutorial().HideTutorialDescription();
        co_await Wait(1);
    }

    Task<> TeachTheRecipe() {
        auto overlay = Start(Overlay::Paused);
        ClosePopups();
        co_await UnlockMyth();
        co_await Wait(0.5);
        Ref<InGameMythicalUnitPopup> popup = Bottom().MythicalUnitPopup();
        co_await TapToOpen(Bottom().mythicalButton, *popup);
        co_await Wait(0.5);
        popup->detailView.guideButton.Show();
        co_await Tap(popup->detailView.guideButton);
        popup->detailView.ForceToggle();
        co_await Tap(popup->closeButton);
    }

    Task<> GiveTheRecipe() {
        Grant(InGameResourceType::Point, 2000);
        auto overlay = Start(Overlay::Locked);
        ClosePopups();
        // HasMythPiece is asked after each summon, a frame later so that the new unit counts. A
        // player who has already rolled two 1005 needs only the 4003, and the loop ends after one
        // pass.
        for (int unitId : Recipe) {
            nextSummon = unitId;
            co_await TapDictatedSummon();
            co_await NextFrame();
            if (HasMythPiece()) break;
        }
    }

    Task<> SummonTheMyth() {
        co_await Until(HasMythPiece);
        ShowQuickButton(ETutorialBStatus::CanSummon);
        {
            auto overlay = Start(Overlay::Paused);
            Ref<InGameMythicalUnitPopup> popup = Bottom().MythicalUnitPopup();
            co_await TapToOpen(Bottom().mythicalButton, *popup);
            co_await Wait(0.5);
            co_await Tap(popup->detailView.spawnButton);
        }
        co_await Until([] { return FirstUnit(Myth) != nullptr; });
        ShowQuickButton(ETutorialBStatus::AfterSummon);
        SignedMyth::Set(0);
        EventLogger::TutorialLog("tutorial_1b3_summonOk");
        Strengthen(Myth, 220, 1.5f);
        co_await HoldUnitToDstCell(Myth, 0);
    }

    Task<> TeachTheChange() {
        Grant(InGameResourceType::SpecialPoint, 20);
        // Has to be asked first in the wait below: after the change FirstUnit(Myth) can be null,
        // and the short circuit keeps it from being used.
        auto hasChanged = [] { return FirstUnit(ChangedMyth) != nullptr; };
        // The player may have found the button alone.
        co_await Until([=] { return hasChanged() || FirstUnit(Myth)->CanMove(); });
        if (!hasChanged()) {
            {
                auto overlay = Start(Overlay::Paused);
                ClosePopups();
                Page().Interaction().Show({.BoardCell = FirstUnit(Myth)->GetBoardCell()});
                co_await NextFrame();
                co_await Tap(Page().Interaction().specialButton);
                co_await Wait(0.5);
                Page().MythicalUnitSpawnPopup().Play(
                    {.TableData = Table::MythicalUnit::Get(Myth), .ChangeId = ChangedMyth});
            }
            Page().tryHideInteractionView();
            co_await Until(hasChanged);
        }
        EventLogger::TutorialLog("tutorial_1b3_changeOk");
        Strengthen(ChangedMyth, 300, 0.2f);
    }

    static void ShowQuickButton(ETutorialBStatus status) {
        EventManager::emit(GlobalSignal::Event_ReadyMyth, static_cast<int>(status));
    }
    static bool HasMythPiece() { return Table::MythicalUnit::Get(Myth)->IsCompleted(Player().UnitIds()); }

    UnitRow TutorialSpawn() override { return nextSummon ? Row(std::exchange(nextSummon, 0)) : RandomUnit(Common); }

    int nextSummon = 0;  // A unit id; 0 leaves it to chance.
};
REGISTER_TUTORIAL(TutorialSample_1_b3, TutorialStep_5_2);

}  // namespace

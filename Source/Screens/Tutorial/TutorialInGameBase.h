// The base of the battle's tutorial scripts. It lets a script dictate summons, merges and gambles, locks the board
// while the overlay is open, and has the guided actions that several scripts teach.
#pragma once

#include "Battle/Rules/WaveController.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Tutorial/TutorialBase.h"

class MonsterContainer;

class TutorialInGameBase : public TutorialBase {
  protected:
    using UnitRow = const Table::PlayerUnit*;

    Task<> OnEnter() override;  // An override must await it.

    // The result of the player's next summon, merge or gamble; null keeps the battle's own roll.
    virtual UnitRow TutorialSpawn() { return nullptr; }
    virtual UnitRow TutorialUpgrade(EUnitGradeType /*merged*/) { return nullptr; }
    virtual std::pair<UnitRow, bool> TutorialGamble(EUnitGradeType) { return {nullptr, false}; }
    static UnitRow Row(int unitId);
    static UnitRow RandomUnit(EUnitGradeType grade, std::initializer_list<int> except = {});
    // The results of plan A's merges of common units and of its rare gambles, by the number of earlier ones.
    static UnitRow FirstBattleMerge(size_t index);
    static std::pair<UnitRow, bool> FirstBattleGamble(size_t index);
    static constexpr std::array<std::pair<int, bool>, 3> FirstBattleGambles{
        {{2002, true}, {2001, true}, {2004, false}}};
    static constexpr float ToughMonsters = 20;  // The hit-point factor that makes them pile up.

    // ---- the battle; these throw once it is gone
    static GamePage& Page();
    static InGameBottomView& Bottom() { return Page().inGameBottomView; }
    static NetPlayer& Player();
    static WaveController& Waves();
    static MonsterContainer& Monsters();
    static Ref<PlayerUnit> FirstUnit(int unitId);  // Of the local player; null if there is none.
    static void Strengthen(int unitId, float attackDamage, float attackSpeed);  // Adds to its multipliers.
    static void SetMonsterHpFactor(float factor);                               // For those that spawn from now on.
    static Task<> UntilNoMonsters();                                            // Bosses don't count.
    Task<> UntilMoreMonstersThan(int count);    // After a while it sends ever more of them.
    static Task<> LetThePlayerClearTheField();  // Weakens the monsters, and leaves the waves paused.
    static bool CanSpareASummon();              // The player has coins for one and a half.
    static void FinishBattle(int wave);

    // ---- the page
    static void ClosePopups();
    static void ShowBasicPage(bool withGamblingAndUpgrade);  // Hides all else but the summon button and the menu.
    Task<> HideGamePage();
    Task<> ShowGamePage(int step);  // For a stage of plan B.
    // Shows the unlock banner of a button of the bottom bar, and then the button.
    Task<> UnlockGambling();
    Task<> UnlockUpgrade();
    Task<> UnlockMyth();

    // ---- guided actions
    Task<> AskForASummon();  // Opens the overlay itself.
    // Asks for a summon that the script depends on. The player gets the missing coins, and sells a unit if there is no
    // room.
    Task<> TapDictatedSummon();
    Task<> TapMerge(Ref<PlayerUnit> unit);  // Shows the buttons of its cell and asks for the merge.
    // Once the player has this unit, asks them to drag it to the cell. The request also ends when `isObsolete` holds.
    Task<> HoldUnitToDstCell(int unitId, int dstCellIndex, std::function<bool()> isObsolete = {});
    Task<> HoldUnit(int unitId, std::function<bool()> isWanted);  // Has the player keep the unit on a border cell.
    Task<> KillBossUnit(int unitId);  // Has the player move the unit into the boss's way, until the boss is dead.

    // Whether the player may need a hint: they haven't summoned, merged or gambled for a few seconds.
    bool IsIdle() const;
    // The same for a hint that locks the board. It gives them more time while they arrange units or read.
    bool MayLock() const;

  private:
    void OnOverlay(std::optional<Overlay> opened) override;
    static void SetAllBoardLock(bool isLock);
    static void MakeRoom();
    Task<> UnlockButton(std::string titleKey, ButtonView& button, std::string icon, bool InGameBottomParam::* shown);
    Task<> Drag(Ref<PlayerUnit> unit, int cellIndex, std::function<bool()> isObsolete = {});

    int summons = 0;
    RealSeconds lastRoll, lastTouch;  // The former is the last summon, merge or gamble.
};

// The myth unit that digs up treasures. Its active skill marks a cell; the player moves it there and starts the dig
// with its special. It holds one treasure at a time, whose bonuses go to its player.
// Only the owner changes its state. Every peer, including one that rejoins, derives the visuals from that state.
#pragma once

#include "Battle/Units/MythUnits.h"

class PlayerUnit_5012 final : public MythUnit, public ISpecialSkill {
  public:
    using Treasure = Table::Skill_5012_Ability;
    enum class EStateType { Idle, Excavate, ExcavateComplete };
    enum class ETreasureBuffType {
        None,
        Def,
        Atk,
        AtkSpeed,
        SpRegen,
        WavePoint,
        WaveSpecialPoint,
        Point,
        SpecialPoint
    };

    Net<int> ExcavationCellIndex{this, "ExcavationCellIndex", -1};  // The marked cell of its player's board.
    Net<int> OwnedTreasureId{this, "OwnedTreasureId", -1};
    Net<int> ExcavationTreasureId{this, "ExcavationTreasureId", -1};  // Drawn when the dig starts.
    Net<EStateType> StateType{this, "StateType"};
    Net<TavrinTimer> StateTimer{this, "StateTimer"};

    using MythUnit::MythUnit;
    const Treasure* TreasureTableData() const { return Treasure::Get(OwnedTreasureId); }  // Null without a treasure.
    // Draws any treasure but the owned one. Returns null if there is none to draw.
    static const Treasure* Draw(const Treasure* owned, bool noDowngrade, int seed);
    void SetExtractionField(int cellIndex);  // Also switches its skill-point gauge off until the dig is done.
    void PlayActionTextAnim(EUnitAnimation state);

    bool CanExcavate() const;  // It stands on the marked cell.
    bool IsExcavating() const { return StateType != EStateType::Idle; }
    bool CanMove() const override { return MythUnit::CanMove() && !IsExcavating(); }
    bool IsRun() const override { return MythUnit::IsRun() && !IsExcavating(); }
    bool Condition() const override { return CanExcavate() && !IsExcavating(); }
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {}; }

  private:
    void Enter(EStateType state, float seconds = 0);
    void Complete();
    void AddBonuses(const Treasure& treasure, float sign);  // A sign of -1 withdraws them.
    void ShowField();
    void ShowState();
    void ShowTreasure();
    void StopDiggingSound();

    void OnMoved(bool isTeleport) override;
    void OnUpdate() override;
    void Frame() override;
    void Despawned() override;

    // What this peer shows.
    EStateType shownState = EStateType::Idle;
    const Treasure* shownTreasure = nullptr;
    int shownField = -1;
    bool shownReady = false;
    PooledRef<FieldEffect> fieldMark;
    Ref<AudioSource> diggingSound;
};

/*
 * Runs the dig as a small state machine: SetExtractionField marks a cell, SpecialSkill draws a
 * treasure and starts the timer, and OnUpdate calls Complete when the time is up. Complete swaps
 * the bonuses of the old treasure for those of the new one and enters a closing state, which leads
 * back to Idle. The Show methods compare the replicated fields with what this peer showed last and
 * act on a difference, so they need no events.
 */
#include "Battle/Units/PlayerUnit_5012.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Framework/LocalizationManager.h"
#include "Framework/SoundController.h"

// ---- digging --------------------------------------------------------------------------------------------------------

const PlayerUnit_5012::Treasure* PlayerUnit_5012::Draw(const Treasure* owned, bool noDowngrade, int seed) {
    // One weighted draw, limited to a grade if one is given. Rows and weights are filled in step,
    // so the index drawn from the weights also picks the row.
    auto among = [&](std::optional<int> grade) -> const Treasure* {
        std::vector<const Treasure*> rows;
        std::vector<float> weights;
        for (const Treasure& row : Treasure::Items()) {
            // The owned row is recognised by its address, so `owned` must point at the table's own
            // row and not at a copy.
            if (&row == owned || (grade && row.Grade != *grade)) continue;
            rows.push_back(&row);
            weights.push_back(row.ExcavatePercentage);
        }
        return rows.empty() ? nullptr : rows[static_cast<size_t>(RandomExtensions::RandomRatio(weights, seed))];
    };
    const Treasure* drawn = among({});
    // A worse find is replaced by a second draw within the owned grade. Owning grade 2 and drawing
    // grade 0 leads to another row of grade 2, or to null if the owned one is the only row of that
    // grade. Equal and higher grades stand.
    return drawn && owned && noDowngrade && drawn->Grade < owned->Grade ? among(owned->Grade) : drawn;
}

void PlayerUnit_5012::SetExtractionField(int cellIndex) {
    if (!Mine()) return;
    ExcavationCellIndex = cellIndex;
    // At 0 AttackAction adds no points and RunSkill does not count the unit as charged, so no
    // active skill can come up before Complete restores the gauge.
    MaxSp = 0;
}

bool PlayerUnit_5012::CanExcavate() const {
    return ExcavationCellIndex == CellIndex.Get() && !IsHunting && !IsMoving();
}

// Idle needs no duration, because OnUpdate returns before it looks at the timer in that state.
void PlayerUnit_5012::Enter(EStateType state, float seconds) {
    StateType = state;
    StateTimer = TavrinTimer::Create(seconds);
}

void PlayerUnit_5012::SpecialSkill() {
    if (!Mine() || !Condition()) return;
    // The draw comes first because the treasure itself decides how long the dig takes. Without a
    // draw the state stays Idle.
    const Treasure* drawn = Draw(TreasureTableData(), GetAbilityValue(0) > 0, Seed());
    if (!drawn) return;
    ExcavationTreasureId = drawn->TreasureId;
    Enter(EStateType::Excavate, drawn->ExcavationDuration);
    Interrupt();
}

// The player cannot move it while it digs, but the rules can. The dig is then abandoned and the cell stays marked.
void PlayerUnit_5012::OnMoved(bool) {
    // The abandoned draw stays in ExcavationTreasureId until the next dig overwrites it. A move
    // during ExcavateComplete merely cuts that state short, since the treasure has changed hands
    // by then.
    if (Mine()) Enter(EStateType::Idle);
}

void PlayerUnit_5012::OnUpdate() {
    MythUnit::OnUpdate();
    if (!IsExcavating()) return;
    StateTimer.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
    if (!StateTimer->IsExpiredOrNotRunning()) return;
    // If the player is not ours in this tick, the state stays Excavate and the next update tries
    // again.
    if (StateType != EStateType::Excavate)
        Enter(EStateType::Idle);
    else if (Player->IsMine())  // During a handover the player may belong to the other peer for a moment.
        Complete();
}

void PlayerUnit_5012::Complete() {
    Enter(EStateType::ExcavateComplete, ClipLength(EUnitAnimation::Action_1));
    // Must run before OwnedTreasureId changes, because TreasureTableData looks the old row up by
    // that id.
    if (const Treasure* old = TreasureTableData()) AddBonuses(*old, -1);
    OwnedTreasureId = ExcavationTreasureId;
    ExcavationTreasureId = -1;
    if (const Treasure* found = TreasureTableData()) AddBonuses(*found, 1);
    ExcavationCellIndex = -1;
    MaxSp = FullSp();
    CurrentSp = 0;
}

// Called with 1 and later with -1 for the same row, so both calls must compute the same amounts.
// Surplus entries of the longer list are ignored.
void PlayerUnit_5012::AddBonuses(const Treasure& treasure, float sign) {
    NetPlayer& player = *Player.Get();
    for (size_t i = 0; i < std::min(treasure.BuffIds.size(), treasure.BuffValues.size()); ++i) {
        // Attack, attack speed and regeneration are percentages in the table and fractions on the
        // player; defence is added as it stands. An Atk value of 15 adds 0.15, and with a sign of
        // -1 it adds -0.15.
        float value = sign * treasure.BuffValues[i], part = value * 0.01f;
        switch (static_cast<ETreasureBuffType>(treasure.BuffIds[i])) {
            case ETreasureBuffType::None: break;
            case ETreasureBuffType::Def: NetPlayer::AddShare(player.GlobalDefense, value); break;
            case ETreasureBuffType::Atk: NetPlayer::AddShare(player.GlobalAttackDamage, part); break;
            case ETreasureBuffType::AtkSpeed: NetPlayer::AddShare(player.GlobalAttackSpeed, part); break;
            case ETreasureBuffType::SpRegen: NetPlayer::AddShare(player.GlobalRegenSp, part); break;
            case ETreasureBuffType::WavePoint: player.Rpc_AddWaveAddPoint(value); break;
            case ETreasureBuffType::WaveSpecialPoint: player.Rpc_AddWaveAddSpecialPoint(value); break;
            // What is paid at once is never taken back.
            case ETreasureBuffType::Point: player.AddPoint(std::max(value, 0.0f)); break;
            case ETreasureBuffType::SpecialPoint: player.AddSpecialPoint(std::max(value, 0.0f)); break;
        }
    }
}

// The bonuses lie on the player and would outlast the unit, so its owner withdraws them here.
void PlayerUnit_5012::Despawned() {
    const Treasure* owned = TreasureTableData();
    if (owned && ClientSession::IsRunning() && Player.Get() && Player->IsMine()) AddBonuses(*owned, -1);
    if (fieldMark) fieldMark->HideEffect();
    StopDiggingSound();
    MythUnit::Despawned();
}

// ---- visuals and sound ----------------------------------------------------------------------------------------------

class TreasureAura final : public Component {  // Sits on the root of the unit's template.
  public:
    struct Authored {
        std::vector<Color> auraColors;  // The unit's outline, by the grade of its treasure.
    };
    void Apply(const Authored& value) { authored = value; }
    Authored authored;
};
REGISTER_COMPONENT(TreasureAura);

void PlayerUnit_5012::Frame() {
    MythUnit::Frame();
    // While nobody watches, the shown fields keep their old values, so the next watched frame
    // catches up with whatever has changed.
    if (!Screens().Watched()) return;
    ShowField();
    ShowTreasure();
    ShowState();
    // ShowState stops the loop only when the state changes, which a dig cut off by the end of the
    // match may not do.
    if (InGameController::Instance()->IsFinished()) StopDiggingSound();
}

void PlayerUnit_5012::PlayActionTextAnim(EUnitAnimation state) {
    // Action_2 belongs to the closing state, and by then Complete has stored the find as the owned
    // treasure.
    const Treasure* found = state == EUnitAnimation::Action_2 ? TreasureTableData() : nullptr;
    ShowBadge(LocalizationManager::GetText(found ? found->TreasureName
                                                 : fmt::format("player_unit_5012_{}", EnumName(state))));
    PlayBadge(EnumName(state));
}

void PlayerUnit_5012::ShowField() {
    const BoardCellObject* field = Player->Board()->GetBoardCell(ExcavationCellIndex);
    if (std::exchange(shownField, ExcavationCellIndex.Get()) != shownField) {
        if (fieldMark) fieldMark->HideEffect();
        if (field)
            fieldMark = EffectManager::Spawn("Fx_5012_Skill_Noty_Field", field->GetCenterPosition(), {.lifeTime = 0});
    }
    // The cue plays once, when Condition turns from false to true, and again after it has been
    // false in between.
    bool wasReady = std::exchange(shownReady, Condition());
    if (wasReady || !shownReady) return;
    PlayActionTextAnim(EUnitAnimation::Skill_1);
    PlayUnitSound("ingame_units_tolvar_ultimate_06");
    EffectManager::Spawn("Fx_5012_Skill_Noty", BoardCenterPosition());
}

void PlayerUnit_5012::ShowState() {
    // A peer that joins during a dig starts from Idle, sees the difference and starts the clip and
    // the loop.
    EStateType before = std::exchange(shownState, StateType.Get());
    if (before == shownState) return;
    StopDiggingSound();
    if (shownState == EStateType::Idle) {
        // Idle straight after Excavate is an abandoned dig, whose clip and badge must be reset.
        // After the closing state both are left alone.
        if (before != EStateType::Excavate) return;
        Animation().Rebind();
        return ShowBadge("");
    }
    bool digs = shownState == EStateType::Excavate;
    EUnitAnimation clip = digs ? EUnitAnimation::Action_1_Loop : EUnitAnimation::Action_2;
    Animation().Play(clip, true);
    PlayActionTextAnim(clip);
    if (digs)
        diggingSound = PlayUnitSoundLoop("ingame_units_tolvar_ultimate_04");
    else
        PlayUnitSound("ingame_units_tolvar_ultimate_05");
}

void PlayerUnit_5012::ShowTreasure() {
    const Treasure* before = std::exchange(shownTreasure, TreasureTableData());
    if (before == shownTreasure) return;
    // Grades count from 0 and the effects from 1, so grade 2 shows Fx_5012_body_03.
    auto aura = [](const Treasure& treasure) { return fmt::format("Fx_5012_body_0{}", treasure.Grade + 1); };
    if (before) HideBodyEffect(aura(*before));
    body->ResetMaterial();
    if (!shownTreasure) return;
    ShowBodyEffect(aura(*shownTreasure));
    const auto& colors = SceneObject()->GetOrAdd<TreasureAura>().authored.auraColors;
    // A grade beyond the authored colours gets no outline.
    if (auto grade = static_cast<size_t>(shownTreasure->Grade); grade < colors.size()) body->SetOutline(colors[grade]);
}

void PlayerUnit_5012::StopDiggingSound() {
    // The handle is cleared as it is used, so repeated calls, such as those in each frame after
    // the match, do nothing.
    if (diggingSound) SoundController::StopLoop(std::exchange(diggingSound, nullptr));
}

REGISTER_UNIT(PlayerUnit_5012);

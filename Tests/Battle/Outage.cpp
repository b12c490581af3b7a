/*
 * Cuts a client off, lets its session end on its own side, then has it rejoin. Update is a small
 * state machine polled between match steps, in which gaveUp and rejoined each turn true once.
 * PlayThrough drives it to the end, and ExpectFreshStats then compares what came back with newly
 * summoned units.
 */
#include "Outage.h"

#include <gtest/gtest.h>

#include "Battle/Field/Buffs.h"
#include "Data/Tables/Battle.h"

Outage::Outage(match::Client& client, RealSeconds length, int incomingSteps)
    : client(client), begun(client.loop.RealTime()), length(length) {
    client.GoSilent(incomingSteps);
}

bool Outage::Update() {
    RealSeconds passed = client.loop.RealTime() - begun;
    return client.Do([&] {
        // The client plays on alone. Just before its own timeout would open a dialog, the test ends the session.
        RealSeconds timeout(Table::MatchingConfig::Get().ConnectionTimeout - 1.5);
        // The outage's length or the timeout ends the session, whichever comes first. The exchange
        // starts the shutdown only once, though this runs after each step.
        if (passed >= std::min(length, timeout) && !std::exchange(gaveUp, true)) GameSession::TryShutdown().Detach();
        // The shutdown is detached, so the old session may outlive the length. Rejoining waits
        // until it is gone.
        if (!rejoined && passed >= length && !GameSession::Current()) {
            rejoined = true;
            client.Rejoin();
        }
        const NetPlayer* player = rejoined ? PlayerContainer::LocalPlayer() : nullptr;
        return player && player->CanReceiveUnits();
    });
}

void Outage::PlayThrough(CoOp& battle) {
    // Leaves ten spare seconds for the rejoin: a length of 20 gives 30 * DefaultSpeed.
    float limit = static_cast<float>(length.value + 10) * DefaultSpeed;
    if (!battle.RunUntil([this] { return Update(); }, limit)) throw std::runtime_error("the player has not rejoined");
}

namespace {

std::vector<float> StatsWithoutBuffs(const PlayerUnit& unit) {
    BuffTotals held = unit.Buff().Weigh();
    UnitStatusData damage = unit.Status_AttackDamage, speed = unit.Status_AttackSpeed;
    return {damage.baseValue,
            damage.increaseMultiply - held.attackDamage,
            speed.baseValue,
            speed.increaseMultiply - held.attackSpeed,
            unit.Status_CriticalChance - held.criticalChance,
            unit.Status_AttackRange};
}

std::vector<float> GlobalBonuses(const NetPlayer& player) {
    return {player.GlobalAttackDamage, player.GlobalAttackSpeed, player.GlobalRegenSp, player.GlobalSlow,
            player.GlobalDefense};
}

void ExpectNear(const std::vector<float>& actual, const std::vector<float>& expected, const std::string& what) {
    for (size_t i = 0; i < actual.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 0.001) << what << ", value " << i;
}

}  // namespace

void ExpectFreshStats(match::Client& client) {
    client.Do([&] {
        NetPlayer& player = client.Player();
        std::vector<float> globals = GlobalBonuses(player), summed(globals.size());
        // Loops over a copy, since summoning and despawning change the player's units.
        for (const PlayerUnit* unit : std::vector(player.Units())) {
            PlayerUnit& fresh = client.Summon(unit->UnitId);
            ExpectNear(StatsWithoutBuffs(*unit), StatsWithoutBuffs(fresh), fmt::format("unit {}", unit->UnitId.Get()));
            // Measured while the fresh unit stands. The baseline dates from before the first
            // summon, so each despawn must take its unit's bonus back.
            for (size_t i = 0; i < globals.size(); ++i) summed[i] += GlobalBonuses(player)[i] - globals[i];
            UnitSpawnHelper::DespawnPlayer(fresh);
        }
        ExpectNear(globals, summed, "global bonuses");
    });
}

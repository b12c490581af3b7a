// Puts units and monsters on the field. A player's units come from the peer that owns him, monsters from the match's
// own; on all others these answer none.
#pragma once

#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"

class BoardCellObject;

namespace UnitGradeExtensions {
std::string_view ToLocaliazedString(EUnitGradeType grade);  // its name, in its colour
}

class UnitSpawnHelper {
  public:
    static int NewSeed();  // for what a player does now; everything that he rolls for it follows from it
    static int Offset(int seed, int by) {  // for a second roll of the same action; it wraps around
        return static_cast<int>(static_cast<uint32_t>(seed) + static_cast<uint32_t>(by));
    }
    static Task<Ref<PlayerUnit>> Spawn(NetPlayer& player, int seed);  // whatever the seed rolls
    static Task<Ref<PlayerUnit>> SpawnGrade(NetPlayer& player, EUnitGradeType grade, int seed);
    struct At {
        int cell = -1;            // none: wherever it fits
        int mergeCellIndex = -1;  // it was merged there
        bool showTrail = true;
    };
    static Task<Ref<PlayerUnit>> SpawnPlayer(NetPlayer& player, int unitId, At at);
    static Task<Ref<PlayerUnit>> SpawnPlayer(NetPlayer& player, int unitId) {
        return SpawnPlayer(player, unitId, At{});
    }
    static Task<Ref<PlayerUnit>> SpawnPlayerAt(NetPlayer& player, int unitId, PlayerUnitSetUp place);  // just there
    // One that has changed its form stands where it stood; if others stand there, too, wherever it fits. False: there
    // was no place, and the old one stays.
    static Task<bool> ReplacePlayer(Ref<PlayerUnit> old, int unitId);
    static std::vector<float> SpawnRates(const NetPlayer& player);                   // weights of the four grades
    static void SpawnLottoNotice(NetPlayer& player, const Table::PlayerUnit& unit);  // tells everybody of his luck

    static void DespawnPlayer(PlayerUnit& unit);       // the others close their ranks
    static void MoveBoardCell(BoardCellObject& cell);  // its units close their ranks
    static void MoveBoardCell(const std::vector<PlayerUnit*>& units, BoardCellObject& cell, bool isTeleport);  // there

    static Task<Ref<Monster>> SpawnMonster(int wave, int monsterId, float level, int pathIndex,
                                           std::function<void(Monster&)> before = {});
    static Task<Ref<Monster>> SpawnHuntMonster(const Table::HuntMonster& row);
};

// Spawns units and monsters. Only a player's owner spawns their units and only the match's owner spawns monsters; on
// other peers these functions return null.
#pragma once

#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"

class BoardCellObject;

namespace UnitGradeExtensions {
std::string_view ToLocaliazedString(EUnitGradeType grade);  // The grade's name with colour markup.
}

class UnitSpawnHelper {
  public:
    static int NewSeed();                  // A seed for one player action; all of its rolls derive from it.
    static int Offset(int seed, int by) {  // Derives a seed for a further roll, wrapping on overflow.
        return static_cast<int>(static_cast<uint32_t>(seed) + static_cast<uint32_t>(by));
    }
    static Task<Ref<PlayerUnit>> Spawn(NetPlayer& player, int seed);  // Spawns a random unit.
    static Task<Ref<PlayerUnit>> SpawnGrade(NetPlayer& player, EUnitGradeType grade, int seed);
    struct At {
        int cell = -1;            // -1 picks any cell with room.
        int mergeCellIndex = -1;  // The cell that it was merged in.
        bool showTrail = true;
    };
    static Task<Ref<PlayerUnit>> SpawnPlayer(NetPlayer& player, int unitId, At at);
    static Task<Ref<PlayerUnit>> SpawnPlayer(NetPlayer& player, int unitId) {
        return SpawnPlayer(player, unitId, At{});
    }
    // Spawns a unit that the player won in a gamble. If the board has filled up since, they get the special points that
    // selling it would pay, at least one, and the result is null.
    static Task<Ref<PlayerUnit>> SpawnWon(NetPlayer& player, const Table::PlayerUnit& unit);
    // Does not check the cell.
    static Task<Ref<PlayerUnit>> SpawnPlayerAt(NetPlayer& player, int unitId, PlayerUnitSetUp place);
    // Where the unit's other form will stand: in its cell, unless it shares that. Empty if there is no room.
    static std::optional<PlayerUnitSetUp> PlaceOfOtherForm(const PlayerUnit& unit, int unitId);
    // Replaces a unit with its other form. Returns false, and keeps the old unit, if that fails.
    static Task<bool> ReplacePlayer(Ref<PlayerUnit> old, int unitId);
    static std::vector<float> SpawnRates(const NetPlayer& player);                   // The weights of the four grades.
    static void SpawnLottoNotice(NetPlayer& player, const Table::PlayerUnit& unit);  // Announces a lucky summon.

    static void DespawnPlayer(PlayerUnit& unit);       // Also rearranges its cell.
    static void MoveBoardCell(BoardCellObject& cell);  // Rearranges the units in the cell.
    static void MoveBoardCell(const std::vector<PlayerUnit*>& units, BoardCellObject& cell, bool isTeleport);

    static Task<Ref<Monster>> SpawnMonster(int wave, int monsterId, float level, int pathIndex,
                                           std::function<void(Monster&)> before = {});
    static Task<Ref<Monster>> SpawnHuntMonster(const Table::HuntMonster& row);
};

// Plays for a player who is the computer's, by the same calls as a person. The host has it, in that player's NetPlayer.
#pragma once

#include <array>

#include "Engine/Scope.h"

class BoardCellObject;
class NetPlayer;
namespace Table {
struct PlayerUnit;
}

class AIController {
  public:
    explicit AIController(NetPlayer& player);
    void Update();  // once a frame
    void Shop();    // buys the third of two epic units; no weight chooses it

  private:
    static float NextInterval();
    void AIBehaviour();  // one decision

    void Spawn();
    void Merge();
    void MoveEmpty();
    void Swap();
    void SpecialSpawn();
    void Challenge();
    void Hunt();
    void SpawnMythical();
    void Adjust();
    void Upgrade();
    Task<> TakeBestPositions();
    bool PlayScript();  // whether this summon is one of the script's

    NetPlayer& player;
    float intervalTimer = 0, intervalTime;  // game seconds
    // In some battles he shows what a myth unit can do: at these counts of summons he gets its recipe, and uses its
    // skill.
    bool SpecialMythicalFlag;
    std::array<int, 3> specialSpawnNum;
    bool NextSpawnMythicalFlag = false;
    Scope adjusting;
};

// Plays the computer's seat through the same calls that a person uses. It lives in that seat's NetPlayer on the host.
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
    void Update();  // Runs once per frame.
    void Shop();    // Buys a third copy of an epic unit. No behaviour weight selects it.

  private:
    static float NextInterval();
    void AIBehaviour();  // Makes one decision.

    void Spawn();
    // If the player is full and nothing can be merged, combines a myth unit or else sells the weakest unit.
    void MakeRoom();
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
    bool PlayScript();  // Returns whether this summon was scripted.

    NetPlayer& player;
    float intervalTimer = 0, intervalTime;  // Game seconds.
    // In some battles the computer demonstrates a myth unit: at the summon counts in specialSpawnNum it receives the
    // recipe's units and then uses the skill.
    bool SpecialMythicalFlag;
    std::array<int, 3> specialSpawnNum;
    bool NextSpawnMythicalFlag = false;
    Scope adjusting;
};

// Gives every replicated object of a battle its parts and its body on the field, by its address:
//     "Player/player_unit_5002"   the class PlayerUnit_5002 if there is one, and the body of that name, else the
//     general one "Monster/monster_1003"      its kind follows from the tables "NetController/InGameController",
//     "NetPlayer/NetPlayer"
// The session hands it to its runner.
#pragma once

#include "Battle/Units/PlayerUnit.h"

class BattleObjects final : public ObjectProvider {
  public:
    bool open = false;  // until the battlefield is there, everything waits

    Answer Acquire(NetObject& object) override;

    static const std::string& BodyOf(const std::string& address);  // the layout from which its body is copied
};

// A unit with abilities of its own. Its name tells which: PlayerUnit_5002, or PlayerUnit_5013_energy for a second form.
//     REGISTER_UNIT(PlayerUnit_5002);
namespace unit {
using Make = Own<PlayerUnit> (*)(Node& scene);
struct Registration {
    Registration(std::string_view name, Make make);
};
}  // namespace unit
#define REGISTER_UNIT(Class)                                                      \
    static const ::unit::Registration Class##Registration {                       \
        #Class, [](Node& scene) -> Own<PlayerUnit> { return Make<Class>(scene); } \
    }

// What the rules of a match say, shown to the player. The application's root makes it known:
//     BattleScreens::OfClient() = &screens;
#pragma once

#include "Battle/BattleScreens.h"
#include "Engine/Object.h"

class ClientScreens final : public BattleScreens {
  public:
    bool Watched() const override { return true; }
};

// An item that stands and runs as units do, for the lobby's recruits: "Player/item_unit". It never comes into a battle.
#pragma once

#include "Engine/Scene/Component.h"

class ItemUnit final : public Component {
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void SetItem(int itemId, int count);
};

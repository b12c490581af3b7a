// An item that is displayed and animated like a unit ("Player/item_unit"). Only the lobby's recruitment uses it.
#pragma once

#include "Engine/Scene/Component.h"

class ItemUnit final : public Component {
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void SetItem(int itemId, int count);
};

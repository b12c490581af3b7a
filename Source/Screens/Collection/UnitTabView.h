// The lobby's unit tab. The page creates it on first use; other screens reach it through Lobby.h.
#pragma once

#include "Framework/Ui/View.h"

struct UnitTabParam {};

class UnitTabView final : public View<UnitTabParam> {
    TRAIT(ActiveWhileVisible());
};

// The lobby's relic tab. The page creates it on first use; other screens reach it through Lobby.h.
#pragma once

#include "Framework/Ui/View.h"

struct RelicTabParam {};

class RelicTabView final : public View<RelicTabParam> {
    TRAIT(ActiveWhileVisible());
};

// The lobby's social tab. It is empty: its button in the tab bar only announces it.
#pragma once

#include "Framework/Ui/View.h"

struct SocialTabParam {};

class SocialTabView final : public View<SocialTabParam> {
    TRAIT(ActiveWhileVisible());
};

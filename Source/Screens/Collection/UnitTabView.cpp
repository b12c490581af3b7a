#include "Screens/Collection/UnitTabView.h"

REGISTER_SCREEN(UnitTabView);

#include "Screens/Collection/RelicTabView.h"

REGISTER_SCREEN(RelicTabView);

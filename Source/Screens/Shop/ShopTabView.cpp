#include "Screens/Shop/ShopTabView.h"

REGISTER_SCREEN(ShopTabView);

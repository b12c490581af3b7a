#include "Screens/Common/ReddotView.h"

REGISTER_SCREEN(ReddotView);

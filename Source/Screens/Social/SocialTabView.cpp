/*
 * Registers SocialTabView as a screen and adds no behavior itself.
 */
#include "Screens/Social/SocialTabView.h"

REGISTER_SCREEN(SocialTabView);

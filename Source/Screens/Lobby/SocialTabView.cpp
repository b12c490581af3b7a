/*
 * Registers the social tab as a screen without behaviour of its own.
 */
#include "Screens/Lobby/SocialTabView.h"

REGISTER_SCREEN(SocialTabView);

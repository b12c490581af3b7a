/*
 * Registers the ban popup, whose behaviour lives entirely in its header.
 */
#include "Screens/Lobby/BanPopup.h"

REGISTER_SCREEN(BanPopup);

/*
 * Registers the arrows' view, whose behaviour is inline in its header.
 */
#include "Screens/Collection/QuickArrows.h"

REGISTER_SCREEN(QuickArrows);

/*
 * Registers the two button components, whose code is in the header.
 */
#include "Platform/MiniGameButtons.h"

REGISTER_COMPONENT(WXAuthComp);
REGISTER_COMPONENT(WXGameCircleComp);

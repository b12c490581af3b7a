// How long the client waits between two chat lines, world and private ones alike. The server refuses faster ones.
#pragma once

#include "Engine/Time.h"

inline constexpr RealSeconds ChatPause{5};

// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include "Battle/Precompiled.h"

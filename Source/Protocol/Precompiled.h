// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include "Data/Precompiled.h"
#include "Data/ResetCalculator.h"
#include "Rpc/Kiv.h"

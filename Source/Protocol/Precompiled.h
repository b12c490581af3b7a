// The precompiled header of this library.
#pragma once

#include "Data/Precompiled.h"
#include "Data/ResetCalculator.h"
#include "Rpc/Kiv.h"

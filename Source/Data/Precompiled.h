// The precompiled header of this library.
#pragma once

#include "Data/TableInfo.h"
#include "Engine/Precompiled.h"

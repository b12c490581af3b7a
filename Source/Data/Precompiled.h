// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include "Data/TableInfo.h"
#include "Engine/Precompiled.h"

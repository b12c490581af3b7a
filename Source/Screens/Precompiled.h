// Headers that every screen needs; compiled once.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "Engine/Log.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/View.h"

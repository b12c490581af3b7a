// The precompiled header of this library.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Battle/Rules/InGameController.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/All.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Scene/Node.h"
#include "Engine/Task.h"
#include "Protocol/GDRole.h"
#include "Simulation/Net.h"

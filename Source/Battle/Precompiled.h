// The precompiled header of this library.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Scene/Node.h"
#include "Engine/Task.h"
#include "Simulation/Net.h"

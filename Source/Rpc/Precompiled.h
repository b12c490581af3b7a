// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Reflect.h"
#include "Engine/Task.h"

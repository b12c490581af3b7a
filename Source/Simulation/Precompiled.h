// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Json.h"
#include "Engine/Task.h"

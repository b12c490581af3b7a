// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Data/Tables/All.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"
#include "Protocol/GDRole.h"
#include "Rpc/Sender.h"

// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "Data/Tables/All.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"
#include "Framework/Ui/View.h"
#include "Protocol/GDRole.h"
#include "Rpc/Sender.h"

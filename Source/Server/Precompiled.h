// Headers that nearly every file of this library needs; compiled once.
#pragma once

#include <ranges>

#include "Data/Tables/All.h"
#include "Protocol/Commands.h"
#include "Rpc/RpcServer.h"

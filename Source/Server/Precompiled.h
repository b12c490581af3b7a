// The precompiled header of this library.
#pragma once

#include <ranges>

#include "Protocol/Commands.h"
#include "Rpc/RpcServer.h"

// The user id of the computer team mate, in battles and in the history.
#pragma once

inline constexpr auto ComputerId = "AIPlayer";

// Takes screenshots of an automatically played battle with the AI as mate. A moment is a game time in seconds, or one
// of these events with an optional delay in real seconds, as in "merge+0.4":
//     summon  select  merge  gamble  crowd  boss  kill  win  lose  wait
// A leading "hard" selects the hard difficulty, and "alone" (after it) plays without the AI.
#pragma once

#include <span>
#include <string>

// Returns false if a moment is impossible.
bool DrawBattle(const std::string& picture, std::span<const std::string> moments);

// Takes screenshots of an automatically played battle with the AI as mate. A moment is a game time in seconds, or one
// of these events with an optional delay in real seconds, as in "merge+0.4":
//     summon  select  merge  gamble  crowd  boss  kill  win  lose  wait
// and for a myth unit, which is summoned among tough monsters:
//     myth5010  special  skill50103
// "special" uses the special of the latest myth unit, with whatever that needs; "skill" makes it cast that row.
// A leading "hard" selects the hard difficulty, and "alone" (after it) plays without the AI.
#pragma once

#include <span>
#include <string>

// Returns false if a moment is impossible.
bool DrawBattle(const std::string& picture, std::span<const std::string> moments);

// Pictures of one battle beside the computer, played with some help. A moment is either so many game seconds after its
// start, or something that happens next, and is drawn so many real seconds later: "merge+0.4".
//     summon  select  merge  gamble  crowd  boss  kill  win  lose  wait
// "hard" before the first one plays on the hard road, and "alone" (after it) without the computer.
#pragma once

#include <span>
#include <string>

bool DrawBattle(const std::string& picture, std::span<const std::string> moments);  // false: one can't happen

// Pictures of one battle beside the computer, played with some help. A moment is either so many game seconds after its
// start, or something that happens next, and is drawn so many real seconds later: "merge+0.4".
//     summon  select  merge  crowd  boss  kill  win  lose
// "hard" before the first one plays on the hard road.
#pragma once

#include <span>
#include <string>

bool DrawBattle(const std::string& picture, std::span<const std::string> moments);  // false: one of them means nothing

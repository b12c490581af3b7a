// The purchase of stamina for diamonds or a video. A tap on the stamina counter opens it, and so does every battle
// button while the player can't afford a battle.
//     if (PassStaminaGate()) MatchingHelper::PlayPractice(waveGroup);
#pragma once

#include <string>

struct StaminaParam {};

bool PassStaminaGate();         // True if the player has the stamina for a battle. Otherwise it opens the popup.
std::string StaminaCostText();  // The cost of a battle, for its buttons.

// The purchase of stamina for diamonds or a video. A tap on the stamina counter opens it.
#pragma once

struct StaminaParam {};

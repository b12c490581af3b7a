// The game club and its rewards, opened from the battle tab.
#pragma once

struct GameBenefitParam {};

// The rewards for inviting new players, opened from the battle tab.
#pragma once

struct ShareToNewParam {};

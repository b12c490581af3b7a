// The list of videos about the game, opened from the lobby menu.
#pragma once

struct VideoParam {};

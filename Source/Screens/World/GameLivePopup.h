// The live-stream tasks.
#pragma once

struct GameLiveParam {};

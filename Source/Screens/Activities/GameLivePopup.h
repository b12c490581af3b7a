// The live-stream tasks. This edition hides the button that opens them.
#pragma once

struct GameLiveParam {};

// The wave pass. The battle tab opens the page behind the curtain.
#pragma once

struct WavePassParam {};

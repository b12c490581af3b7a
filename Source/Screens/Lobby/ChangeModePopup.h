// Names the current difficulty and leads to the choice of another. The lobby's difficulty switch opens it.
#pragma once

struct ChangeModeParam {};

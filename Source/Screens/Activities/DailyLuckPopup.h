// The daily luck draw, opened from the battle tab.
#pragma once

struct DailyLuckParam {};

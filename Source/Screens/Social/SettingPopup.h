// The settings, opened from the lobby menu.
#pragma once

struct SettingParam {};

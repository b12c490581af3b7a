// Schedules two local notifications: the free relic box is available, and stamina is full.
#pragma once

#include "Engine/Task.h"

namespace NotificationController {
Task<> Initialize();                  // Sets the icons.
bool IsPushEnable();                  // The player's option.
Task<> SetPushEnable(bool isEnable);  // Enabling also needs the device's permission.
void RegistAllNotification();         // Reschedules both.
}  // namespace NotificationController

// Two reminders for the time when the game is closed: the free relic box can be opened again, and the stamina is full.
#pragma once

#include "Engine/Task.h"

namespace NotificationController {
bool IsPushEnable();                  // the player's wish
Task<> SetPushEnable(bool isEnable);  // his device has a say, too
void RegistAllNotification();         // plans both anew
}  // namespace NotificationController

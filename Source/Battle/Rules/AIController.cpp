#include "Battle/Rules/AIController.h"

#include "Battle/Rules/NetPlayer.h"

void AIController::Update() { if (!player.IsMine()) return; }

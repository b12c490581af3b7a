#include "Battle/Rules/InGameController.h"

void InGameController::GameFinish(NetGameFinishContext context) {
    GameFinishContext = context;
    IsRunning = false;
    IsEnd = true;
}

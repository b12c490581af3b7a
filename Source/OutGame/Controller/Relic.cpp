/*
 * Sends a relic upgrade with input blocked until the answer, or for LongWait at most.
 */
#include "OutGame/Controller/Relic.h"

#include "OutGame/Controller/Requests.h"

Task<bool> Controller::Relic::UpgradeRelic(int tableDataId) {
    return BlockUntilAnswered(Succeeds(Relic_Upgrade{tableDataId}));
}

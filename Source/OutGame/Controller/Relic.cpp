#include "OutGame/Controller/Relic.h"

#include "OutGame/Controller/Controller.h"
#include "Protocol/Commands.h"

Task<bool> Controller::Relic::UpgradeRelic(int tableDataId) {
    return SendOrShowError(Relic_Upgrade{.configId = tableDataId});
}

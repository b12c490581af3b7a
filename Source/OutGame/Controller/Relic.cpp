#include "OutGame/Controller/Relic.h"

#include "OutGame/Controller/Requests.h"

Task<bool> Controller::Relic::UpgradeRelic(int tableDataId) { return Succeeds(Relic_Upgrade{tableDataId}); }

#include "OutGame/Controller/User.h"

#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

void Controller::User::TrySaveConfig(const std::function<bool(GDConfig&)>& change) {
    GDConfig& config = OutGameClient::Role().config;
    if (change(config)) Send(Role_SaveConfig{.config = config}).Detach();
}

void Controller::User::MarkSeen(std::vector<int> GDConfig::* list, int id) {
    TrySaveConfig([&](GDConfig& config) {
        std::vector<int>& seen = config.*list;
        if (std::ranges::find(seen, id) != seen.end()) return false;
        seen.push_back(id);
        return true;
    });
}

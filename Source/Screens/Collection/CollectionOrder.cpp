#include "Screens/Collection/CollectionOrder.h"

#include "OutGame/OutGameClient.h"

Table::Relic::List CollectionOrder::Relics(bool owned) {
    auto relics = Table::Relic::Availiable();
    std::erase_if(relics, [&](const auto* relic) { return OutGameClient::Role().RelicIsOwned(relic->Id) != owned; });
    return relics;
}

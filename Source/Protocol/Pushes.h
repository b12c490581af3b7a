// What the game server tells by itself:
//     scope.Add(Sender::Default().On<LevelUpNotify>({this, &Lobby::OnLevelUp}));
// They change nothing of the player's data; whoever listens does.
#pragma once

#include "Protocol/GDRole.h"

struct AchievementNotify {
    int configId = 0, step = 0;
};
struct CallBackSuccess {
    int configId = 0;
};  // paid; now the client may fetch the product
struct ItemIncrNotify {
    GDItem item;
    bool isIncr = false;
    int64_t beforeCount = 0;
};
struct LevelUpNotify {
    int beforeLevel = 0, afterLevel = 0;
    std::vector<GDRewardData> rewards;
};
struct ShopTriggerNotify {
    std::vector<GDShopTriggerItem> shopTriggers;
    std::vector<GDShopProductItem> shopProductItems;
    bool isReTrigger = false;
};
struct RMail_NewMailNotify {
    RMailUserMail mail;
};
struct RIM_NewMsgNotify {
    RIMMsg msg;
};
struct RPay_NewOrderFinishNotify {
    std::string orderId;
};

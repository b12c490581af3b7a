// Messages that the game server sends without a request:
//     scope.Add(Sender::Default().On<LevelUpNotify>({this, &Lobby::OnLevelUp}));
// A push doesn't change the player's record; its listener does.
#pragma once

#include "Protocol/GDRole.h"

struct AchievementNotify {
    int configId = 0, step = 0;
};
// A payment has arrived; the client may now fetch the product.
struct CallBackSuccess {
    int configId = 0;
};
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

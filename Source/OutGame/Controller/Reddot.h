// The rules of the red dots on cards, tabs and buttons: something is new, can be upgraded or can be claimed. They read
// the player's record at each call. A screen lists its dots in a ReddotTable, with a gate for buttons that it may hide.
#pragma once

#include <cstdint>

#include "Engine/Task.h"

namespace Controller {

class Reddot {
  public:
    static void Refresh();  // Emits Event_Refresh_Lobby_Tab_Reddot, for the lobby's tab bar to redraw its dots.

    // ---- the collection. Seen.h clears the "new" marks. Unit marks and upgrade marks are off during a tutorial.
    static bool CanNewUnit(int unitId);
    static bool CanNewUnit();
    static bool CanNewUnitSkin(int unitId);
    static bool CanNewUnitSkin();
    static bool CanNewRelic(int relicId);
    static bool CanNewRelic();
    static bool CanNewProfile(int profileId);
    static bool CanNewProfile();
    static bool CanNewFrame(int frameId);
    static bool CanNewFrame();
    static bool CanUpgardeUnit();
    static bool CanUpgardeRelic();

    // ---- the shop and offers
    static bool CanShop();  // The daily gift, a relic box for a key or the free gold; off during a tutorial.
    static bool CanDailyShopFreeProduct();
    static bool CanRelicProduct();
    static bool CanRelicAdsProduct();
    static bool CanFreeGoldProduct();
    static bool CanTriggerShop();  // A live package has not been looked at; off during a tutorial.
    static bool CanShowSkinOnly();
    static bool CanNewSkinPresent();
    static bool CanGrowingReward();        // The growing package's next step is free.
    static bool CanFirstPurchaseReward();  // Off during a tutorial.
    static bool CanRecruit();
    static bool CanRecruitMany();

    // ---- rewards to claim
    static bool CanQuest();  // A daily quest, a daily box or an achievement.
    static bool CanDailyQuest();
    static bool CanDailyQuestItem();
    static bool CanDailyQuestBox();
    static bool CanAchievementQuest();
    static bool CanWavePass();
    static bool CanWaveRoad(int waveGroup);
    static bool CanWaveRoad();
    static bool CanOtherWaveRoad();
    static bool CanNewGameCircle();
    static bool HasShareToNew();
    static bool CanWeekLiveReward();
    static bool CanLiveReward();
    static bool CanChainLiveReward();

    // ---- the lobby menu
    static Task<bool> CanLobbyMenu();  // Mail or a web notice.
    static Task<bool> CanWebNotice();
    static bool CanMail();
    static bool CanVideo();
    static bool CanSetting() { return false; }

    // ---- the chat, which supplies its messages through LobbyHooks
    static bool ChatRoomHasMessage();
    static bool ChatWorldHashMessage();  // True from the start until CancelWorldMessageRedDot().
    static void CancelWorldMessageRedDot();
    static bool ChatPeerHashMessage();
    static bool ChatPeerByRoleId(int64_t roleId);
    static void SetPeerChatMaxId(int64_t roleId, int64_t chatId);  // Saves on this device how far the player has read.
};

}  // namespace Controller

// Sends analytics events to the publisher. It never throws: before login, or on any failure, the event is only logged.
//     EventLogger::LoginStep("Connect");
#pragma once

#include "Platform/Records.h"

namespace Table {
struct ShopProduct;
}

namespace TGAHelper {
void SendGameEvent(std::string eventName, Vemmel::Fields eventData);  // Adds the role id.
}

class EventLogger {
    using Text = const std::string&;
    using Ids = const std::vector<int>&;

  public:
    static void FavoriteHero(int unitId);
    static void LoginStep(std::string_view step);
    static void MaxWave(int waveNum, int waveGroup);
    static void Tutorial(int tutorialId);
    static void TutorialLog(Text process);
    static void AdClick(Text placement);
    static void Ad_Fail();
    static void Ad_Finish_Close();
    static void Ad_Not_Finish();
    static void Ad_Success();
    static void ShopImp(Text placement = "normal_shop");
    static void ShopImp(Text placement, Ids shown);
    static void ShopImp_TriggerOpen(bool isRetrigger, Ids shown);
    static void SendRpcData(float milliseconds);
    static void ShareSender(Text scene);
    static void ShareReceiver(Text scene);
    static void FightWaveReward(int wave, const std::vector<std::string>& rewards);
    struct Battle {
        int wave = 0, wg = 0;
        bool isWin = false;
        std::string record;
        float r_rare = 0, r_epic = 0, r_legend = 0;
        int totalGamble = 0;
    };
    static void BattleEnd(const Battle& battle);
    struct Match {
        int waveGroup = 0, level = 0;
        std::string otherPlayerId;
        int wave = 0, monsterCount = 0;
        std::vector<int> myUnitIds, otherUnitIds;
    };
    static void MatchReconnect(const Match& match);
    static void C_Error(Text eventName, std::string_view msg);  // Sent once per event name.
    // Reports a purchase through an app store to the attribution service. A product that the store doesn't sell isn't.
    static void AttributionPurchase(const Table::ShopProduct& row);
};

// The three conversion events that the publisher tracks.
namespace BusinessHelper {
void FisrtCreateRole();
void TutorialOver();
void PaySucess(const std::string& orderId);
}  // namespace BusinessHelper

/*
 * Turns moments in the game into named analytics events with a few fields each. Most EventLogger
 * methods only build the field list and pass it to TGAHelper::SendGameEvent(), which adds the role
 * id and posts the event to the platform. Purchases for attribution go through EventLoggerManager
 * instead, and BusinessHelper calls Platform::Business() directly. The only state kept here is the
 * set of error names that C_Error() has already reported.
 */
#include "OutGame/EventLogger.h"

#include <set>

#include "Data/Tables/Shops.h"
#include "Engine/Json.h"
#include "Engine/Utf8.h"
#include "Framework/GameLog.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/StoreServices.h"
#include "Platform/Platform.h"

// Takes both arguments by value, since they are moved on into the posted log. Any std::exception
// ends here as a log line, so a caller can't tell whether the event went out.
void TGAHelper::SendGameEvent(std::string eventName, Vemmel::Fields eventData) {
    try {
        // The assignment below would silently replace a caller's own field, so a clash is refused:
        // the throw is caught below and the event is dropped.
        if (eventData.contains("roleId")) throw std::logic_error("the event already has a roleId");
        eventData["roleId"] = OutGameClient::Role().id;
        Platform::PostGameLog({.eventName = std::move(eventName), .customData = std::move(eventData)});
    } catch (const std::exception& error) {
        Log::Info("An error occurred while sending game event: {}", error.what());
    }
}

using TGAHelper::SendGameEvent;

void EventLogger::FavoriteHero(int unitId) {
    SendGameEvent("C_Unit_favorite_id", {{"HeroId", std::to_string(unitId)}});
}
void EventLogger::LoginStep(std::string_view step) {
    // Logged first, because the early steps of a first login come before there is a role to
    // attach, and then this line is the only trace of the step.
    Log::Info("C_Login step: {}", step);
    SendGameEvent("C_Login", {{"type", 0}, {"curstep", std::string(step)}});
}
void EventLogger::MaxWave(int waveNum, int waveGroup) {
    SendGameEvent("C_MaxWave", {{"waveGroup", waveGroup}, {"waveNum", waveNum}});
}
void EventLogger::Tutorial(int tutorialId) { SendGameEvent("C_Funnel_insight", {{"type", 0}, {"id", tutorialId}}); }
// For the process "tutorial_1b_ai1Start" the event name is "C_tutorial_1b_ai1Start".
void EventLogger::TutorialLog(Text process) { SendGameEvent("C_" + process, {}); }

void EventLogger::AdClick(Text placement) {
    SendGameEvent("C_Ad_click", {{"placement", placement}, {"ad_type", "reward"}});
}
void EventLogger::Ad_Fail() { SendGameEvent("C_Ad_Fail", {{"ad_type", "reward"}}); }
void EventLogger::Ad_Finish_Close() { SendGameEvent("Ad_Finish_Close", {{"ad_type", "reward"}}); }
void EventLogger::Ad_Not_Finish() { SendGameEvent("Ad_Not_Finish", {{"ad_type", "reward"}}); }
void EventLogger::Ad_Success() { SendGameEvent("Ad_Success", {{"ad_type", "reward"}}); }

void EventLogger::ShopImp(Text placement) { SendGameEvent("C_Shop_imp", {{"placement", placement}}); }
void EventLogger::ShopImp(Text placement, Ids shown) {
    SendGameEvent("C_Shop_imp", {{"placement", placement}, {"shop_list", ToJson(shown)}});
}
void EventLogger::ShopImp_TriggerOpen(bool isRetrigger, Ids shown) {
    ShopImp(isRetrigger ? "trigger_reopen" : "trigger_firstopen", shown);
}

void EventLogger::SendRpcData(float milliseconds) { SendGameEvent("C_Rpc_stat", {{"rtt", milliseconds}}); }
void EventLogger::ShareSender(Text scene) {
    // The role is read here, outside the try block of SendGameEvent(), so it needs its own login
    // check.
    int level = OutGameClient::IsLoggedIn() ? OutGameClient::Role().lv : 0;
    SendGameEvent("C_Share_send", {{"curlvl", level}, {"curscene", scene}});
}
void EventLogger::ShareReceiver(Text scene) { SendGameEvent("C_Share_recieve", {{"curscene", scene}}); }

void EventLogger::FightWaveReward(int wave, const std::vector<std::string>& rewards) {
    SendGameEvent("C_Wave_road_claim", {{"wave", wave}, {"wave_reward", ToJson(rewards)}});
}
void EventLogger::BattleEnd(const Battle& battle) {
    SendGameEvent("C_Battle_end", {{"wave", battle.wave},
                                   {"wg", battle.wg},
                                   {"isWin", battle.isWin},
                                   {"record", battle.record},
                                   {"r_rare", battle.r_rare},
                                   {"r_epic", battle.r_epic},
                                   {"r_legend", battle.r_legend},
                                   {"totalGamble", battle.totalGamble}});
}
void EventLogger::MatchReconnect(const Match& match) {
    // The field game_mode carries the wave group here, not a mode number such as
    // GDRoleHelper::GetTutorialMode() returns.
    SendGameEvent("C_Match_reconnect", {{"game_mode", match.waveGroup},
                                        {"play_level", match.level},
                                        {"other_player_id", match.otherPlayerId},
                                        {"wave", match.wave},
                                        {"monster_count", match.monsterCount},
                                        {"my_unitIds", ToJson(match.myUnitIds)},
                                        {"other_unitIds", ToJson(match.otherUnitIds)}});
}

void EventLogger::C_Error(Text eventName, std::string_view msg) {
    struct Sent {
        std::set<std::string> names;
    };
    auto& names = Service<Sent>().names;
    // Before login the name isn't remembered either, so the same error can still be reported after
    // login.
    if (!OutGameClient::IsLoggedIn() || names.contains(eventName)) return;
    constexpr size_t Longest = 100;  // Characters.
    // Cut after decoding, so that the limit counts characters and doesn't split one: a hundred
    // bytes of three-byte Chinese characters would end inside the 34th.
    SendGameEvent("C_Error", {{"even_tname", eventName}, {"msg", Utf8::Encode(Utf8::Decode(msg).substr(0, Longest))}});
    // Reached even when the post failed, because SendGameEvent() swallows the failure; the event
    // isn't tried again.
    names.insert(eventName);
}

void EventLogger::AttributionPurchase(const Table::ShopProduct& row) {
    constexpr double OurShare = 0.7;  // What the store leaves of the price.
    const CorvaleProduct* product = IAPController::GetProduct(row.StoreProductId);
    if (!product) return;
    const std::string& currency = product->metadata.isoCurrencyCode;
    double price = product->metadata.localizedPrice;
    // Amounts go as text with two decimals, in the currency of the store product: a price of 9.99
    // gives af_revenue 9.99 and, as 9.99 * 0.7 = 6.993, af_net_rev 6.99.
    EventLoggerManager::SendGameEvent("af_purchase", {{"af_currency", currency},
                                                      {"af_revenue", fmt::format("{:.2f}", price)},
                                                      {"af_quantity", "1"},
                                                      {"af_item", product->definition.id}});
    EventLoggerManager::SendGameEvent(
        "af_net_rev", {{"af_currency", currency}, {"af_net_rev", fmt::format("{:.2f}", price * OurShare)}});
}

// ---- business -------------------------------------------------------------------------------------------------------

void BusinessHelper::FisrtCreateRole() {
    // The login code calls this after it has put the new record in place; any earlier, this check
    // would see no role or the previous record.
    if (!OutGameClient::IsLoggedIn() || OutGameClient::Role().GetStatistics("is_new_role") != 1) return;
    GameLog("FisrtCreateRole").Log("FisrtCreateRole");
    std::string roleId = std::to_string(OutGameClient::Role().id);
    Platform::Business({Vemmel::BusinessEventName::GameCharacterCreatedFistTime, {.roleId = roleId}});
}
void BusinessHelper::TutorialOver() {
    GameLog("TutorialOver").Log("TutorialOver");
    Platform::Business({Vemmel::BusinessEventName::TutorialFinish, {}});
}
// Keeps no list of reported orders, so the caller must see to it that an order is reported once.
void BusinessHelper::PaySucess(const std::string& orderId) {
    GameLog("PaySucess").Log("PaySucess");
    Platform::Business({Vemmel::BusinessEventName::PaySuccess, {.orderId = orderId}});
}

/*
 * Turns each JSON message into a typed notification and lets overload resolution pick the Apply
 * that writes it into the player's record. Values in the messages are mostly new totals, so they
 * replace the stored ones instead of being added. Where a counter on screen depends on the value,
 * the record is written first and the change is announced after, so listeners read the new state.
 * A notification type without an Apply doesn't compile.
 */
#include "OutGame/OutGameNotiHandler.h"

#include "Data/Tables/Progress.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "Protocol/Notifications.h"

// One Apply() per notification. Each updates an existing entry of the record or adds a missing one.
namespace {

void NotifyChanged(int item) { EventManager::emit(GlobalSignal::Event_Goods_Changed, item); }
// Going from 120 to 150 plays a gain of 30. The subtraction is done in 64 bits so it can't
// overflow. With the hook set no event is sent here, because the screen updates the counter itself
// when the animation arrives.
void NotifyGain(int item, int before, int after) {
    const auto& play = Service<GoodsFlight>().play;
    if (play)
        play(item, int64_t{after} - before);
    else
        NotifyChanged(item);
}
// A time at or before the Unix epoch means the message carries none, and the callers then keep the
// stored time.
bool IsGiven(DateTime time) { return time.UnixSeconds() > 0; }

// ---- the account

void Apply(GDRole& role, const DBLevelExpNoti& noti) {
    role.lv = noti.Level;
    role.exp = ToWhole<int64_t>(noti.Exp);
}
// Only queues the popup; the record's level is set by DBLevelExpNoti. The parameters are copied
// into the closure because the popup may open after the notification is gone.
void Apply(GDRole&, const DBLevelUpNoti& noti) {
    Log::Info("接到升级通知");
    LobbyPopupScheduler::Instance().AddQueue(
        [param = LevelUpParam{noti.AfterLevel, noti.LevelRewards}] { return Open(param); }, PopupPriority::LevelUp,
        GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene));
}
void Apply(GDRole& role, const DBTotalIAPCountNoti& noti) { role.totalIAPCount = noti.TotalIAPCount; }
void Apply(GDRole& role, const DBTutorialCompleteNoti& noti) {
    // The check keeps the list free of duplicates when a completion is reported twice.
    if (!Has(role.tutorialList, noti.TutorialId)) role.tutorialList.push_back(noti.TutorialId);
}
void Apply(GDRole& role, const DBUserDailyResetNoti& noti) {
    role.lastResetTime = noti.LastResetTime.UnixSeconds();
    role.adsStaminaCount = noti.AdsStaminaCount;
    role.isDailyLuckRewarded = noti.IsDailyLuckRewarded;
}
void Apply(GDRole& role, const DBGameResultNoti& noti) {
    const DBWaveGroupItem& best = noti.DBWaveGroup;
    GDWaveGroupItem* known = Find(role.waveGroupList, &GDWaveGroupItem::waveGroup, best.WaveGroup);
    if (!known) {
        // The pointer into the list stays valid because nothing else is added before its last use
        // below.
        known = &role.waveGroupList.emplace_back(best.WaveGroup);
        known->bestWaveFailCount = best.BestWaveFailCount;
        known->bestWaveUpdateTime = best.BestWaveUpdateTime.UnixSeconds();
    }
    // These three are written for new and known groups alike.
    known->bestWave = best.BestWave;
    known->bestScore = best.BestScore;
    known->clearCount = best.ClearCount;
}
void Apply(GDRole& role, const DBBattleHistoryNoti& noti) {
    const DBBattleHistory& battle = noti.BattleHistory;
    GDBattleHistory entry{battle.WaveGroup, battle.Wave, battle.Score, battle.Amount, {}};
    for (const DBBattleHistoryPlayerData& player : battle.Players) {
        entry.players.push_back({.userId = player.UserId,
                                 .profileId = player.ProfileId,
                                 .nickName = player.Nickname,
                                 .level = player.Level,
                                 .myths = player.Mythicals});
    }
    role.AddBattleHistory(std::move(entry));
}
void Apply(GDRole& role, const DBProfileNoti& noti) {
    // One event after the loop covers all the added items, so avatars refresh once.
    for (const DBProfileItem& item : noti.AddedProfileItems) role.SetUnlockCount(item.TableDataId, item.CurrentCount);
    EventManager::emit(GlobalSignal::Event_RefreshAvatar);
}
// Detach lets the load run on its own, so the mail list is still the old one when this returns.
void Apply(GDRole&, const DBMailNoti&) { Controller::Mail::LoadMail().Detach(); }  // Reloads from the game server.
void Apply(GDRole&, const DBToastNoticeNoti& noti) {
    // Without the hook the notice is dropped, not kept for later.
    if (const auto& play = Service<ServerToast>().play) play(noti);
}

// ---- inventory

void Apply(GDRole& role, const DBItemNoti& noti) {
    // The lookup creates a missing item, which is why the id is written as well.
    GDItem& item = role.items[noti.Item.Id];
    item.id = noti.Item.Id;
    item.quantity = noti.Item.Count;
    if (IsGiven(noti.Item.LastResetTime)) item.lastResetTime = noti.Item.LastResetTime.UnixSeconds();
    // The gain is measured from the server's BeforeCount, not from the stored quantity, which has
    // just been overwritten. A decrease has no animation and only refreshes the counter.
    if (noti.IsIncrease)
        NotifyGain(item.id, noti.BeforeCount, noti.Item.Count);
    else
        NotifyChanged(item.id);
}
// Relics and units share this because their records and messages use the same field names. A first
// copy creates the entry.
template <class Owned>
void Set(OrderedMap<int, Owned>& all, const auto& noti) {
    Owned& owned = all[noti.TableDataId];
    owned.id = noti.TableDataId;
    owned.level = noti.Level;
    owned.quantity = noti.Count;
}
void Apply(GDRole& role, const DBRelicItemNoti& noti) { Set(role.relics, noti.RelicItem); }
void Apply(GDRole& role, const DBUnitItemNoti& noti) { Set(role.units, noti.UnitItem); }

// ---- the shop

void Apply(GDRole&, const DBShopNoti&) {}
void Apply(GDRole&, const DBDailyShopChangeItemNoti&) {}  // The game server's reply carries this.
void Apply(GDRole& role, const DBShopProductItemNoti& noti) {
    const DBShopProductItem& item = noti.ShopProduct;
    role.AddOrSetShopProduct({item.TableDataId, item.BuyCount, item.LastResetTime.UnixSeconds()});
}
void Apply(GDRole& role, const DBShopTriggerItemNoti& noti) {
    Log::Info("扳机 : {}", noti.ShopTriggers.size());
    for (const DBShopTriggerItem& item : noti.ShopTriggers) {
        role.AddOrSetShopTrigger({item.TableDataId, item.BuyLimit, item.LastTriggeredTime.UnixSeconds()});
        Log::Info("{} : 扳机!", item.TableDataId);
        // Marks only new triggers, not repeated ones. Inside the loop, it also stays untouched
        // when the list is empty.
        if (!noti.IsRetrigger) role.config.isTriggered = true;
    }
    // Products sent along with the triggers take the same path as a product notification of their
    // own.
    for (const DBShopProductItem& item : noti.ShopProductItems) Apply(role, DBShopProductItemNoti{item});
}
void Apply(GDRole& role, const DBDailyShopResetNoti& noti) {
    role.dailyShopAdsResetCount = noti.DailyShopAdsResetCount;
    role.dailyShopCostResetCount = noti.DailyShopCostResetCount;
}
void Apply(GDRole& role, const DBWeeklyMythPackageNoti& noti) {
    // The id and its reset time are replaced together, so the countdown can't belong to another
    // week's offer.
    role.weekShop = {noti.WeeklyMythId, noti.LastResetTime.UnixSeconds()};
}

// ---- the wave pass and the wave road

void Apply(GDRole& role, const DBWavePassPointNoti& noti) {
    role.wavePass.wavePassLevel = noti.Level;
    // The exchange stores the new points and hands back the old ones before NotifyGain runs. From
    // 40 to 55, the record already says 55 when a gain of 15 is announced.
    NotifyGain(ItemType::PassPoint, std::exchange(role.wavePass.wavePassPoint, noti.PassPoint), noti.PassPoint);
}
void Apply(GDRole& role, const DBWavePassNoti& noti) {
    // The whole entry is assigned, id included, so an added one is complete.
    FindOrAdd(role.wavePass.wavePassRewarded, noti.Item.TableDataId, &GDWavePassItem::configId) = {
        noti.Item.TableDataId, noti.Item.IsFreeRewarded, noti.Item.IsPaidRewarded};
}
void Apply(GDRole& role, const DBWavePassResetNoti& noti) {
    // Without the flag the message changes nothing.
    if (!noti.IsReset) return;
    role.wavePass.lastResetTime = ResetCalculator::Now().UnixMs();
    role.wavePass.OnReset();
}
void Apply(GDRole& role, const DBWavePassBoostNoti& noti) {  // A boost lasts a number of battles.
    role.wavePassAdsCount = noti.WavePassAdsCount;
    role.SetStatisticsToday("wave_pass_ads", noti.WavePassAdsCount);
    // Sets the number of battles instead of adding to it, so a second boost starts the count
    // afresh.
    role.wavePass.boostTimes = Table::WavePassConfig::Get().WavePassBoostTimeNew;
}
void Apply(GDRole& role, const DBPaidWavePassNoti& noti) { role.wavePass.isPaidWavePass = noti.IsPaidWavePass; }
void Apply(GDRole& role, const DBWaveRoadNoti& noti) {
    // Group 2 is the hard road; any other group goes to the normal one. The reference matters,
    // since a copy would lose the change.
    auto& road = noti.WaveGroup == 2 ? role.waveRoadHardRewarded : role.waveRoadRewarded;
    FindOrAdd(road, noti.Item.TableDataId, &GDWaveRoadItem::configId).isRewarded = noti.Item.IsRewarded;
}

// ---- quests

void Apply(GDRole& role, const DBQuestNoti& noti) {
    GDDailyQuest& today = role.dailyQuest;
    // Must come before the new values are stored, or a due reset would wipe what this message
    // brings.
    ResetCalculator::Reset(today);
    if (IsGiven(noti.DailyQuestLastResetTime)) today.lastResetTime = noti.DailyQuestLastResetTime.UnixSeconds();
    for (const auto& item : noti.DailyQuestItems) {
        // Entries can be null and are skipped. Quests the message doesn't list keep their
        // progress.
        if (item) FindOrAdd(today.questList, item->TableDataId) = {item->TableDataId, item->Count, item->IsRewarded};
    }
    // Null when the message is about daily quests alone; achievements then stay as they are.
    if (const auto& item = noti.AchievementQuestItem) {
        GDAchievementQuestItem& quest = FindOrAdd(role.achievementQuest.questList, item->TableDataId);
        quest.step = item->Step;
        quest.count = item->Count;
    }
}
void Apply(GDRole& role, const DBDailyQuestPointNoti& noti) {
    // As with the pass points, the old value is taken out while the new one goes in.
    NotifyGain(ItemType::QuestPoint, std::exchange(role.dailyQuest.point, noti.DailyQuestPoint), noti.DailyQuestPoint);
}
void Apply(GDRole& role, const DBDailyQuestBoxNoti& noti) {
    FindOrAdd(role.dailyQuest.questBoxList, noti.DailyQuestBoxItem.TableDataId).isRewarded =
        noti.DailyQuestBoxItem.IsRewarded;
}

}  // namespace

void OutGameNotiHandler::OnNotify(const std::string& json) {
    // The JSON is read before the visitor asks for the role, so a malformed message throws before
    // anything is written. Role() throws as well if nobody is logged in.
    std::visit([](const auto& noti) { Apply(OutGameClient::Role(), noti); }, DBNotify::Read(json));
}

#include "OutGame/OutGameNotiHandler.h"

#include "Data/Tables/Progress.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Notifications.h"

// One for each notification. What they find in the record they change; what is missing they add.
namespace {

void TellOf(int item) { EventManager::emit(GlobalSignal::Event_Goods_Changed, item); }
void TellOfGain(int item, int before, int after) {
    const auto& play = Service<GoodsFlight>().play;
    if (play)
        play(item, int64_t{after} - before);
    else
        TellOf(item);
}
bool IsGiven(DateTime time) { return time.UnixSeconds() > 0; }

// ---- the account

void Apply(GDRole& role, const DBLevelExpNoti& news) {
    role.lv = news.Level;
    role.exp = ToWhole<int64_t>(news.Exp);
}
void Apply(GDRole&, const DBLevelUpNoti& news) {
    Log::Info("接到升级通知");
    LobbyPopupScheduler::Instance().AddQueue(
        [param = LevelUpParam{news.AfterLevel, news.LevelRewards}] { return Open(param); }, PopupPriority::LevelUp,
        GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene));
}
void Apply(GDRole& role, const DBTotalIAPCountNoti& news) { role.totalIAPCount = news.TotalIAPCount; }
void Apply(GDRole& role, const DBTutorialCompleteNoti& news) {
    if (!Has(role.tutorialList, news.TutorialId)) role.tutorialList.push_back(news.TutorialId);
}
void Apply(GDRole& role, const DBUserDailyResetNoti& news) {
    role.lastResetTime = news.LastResetTime.UnixSeconds();
    role.adsStaminaCount = news.AdsStaminaCount;
    role.isDailyLuckRewarded = news.IsDailyLuckRewarded;
}
void Apply(GDRole& role, const DBGameResultNoti& news) {
    const DBWaveGroupItem& best = news.DBWaveGroup;
    GDWaveGroupItem* known = Find(role.waveGroupList, &GDWaveGroupItem::waveGroup, best.WaveGroup);
    if (!known) {
        known = &role.waveGroupList.emplace_back(best.WaveGroup);
        known->bestWaveFailCount = best.BestWaveFailCount;
        known->bestWaveUpdateTime = best.BestWaveUpdateTime.UnixSeconds();
    }
    known->bestWave = best.BestWave;
    known->bestScore = best.BestScore;
    known->clearCount = best.ClearCount;
}
void Apply(GDRole& role, const DBBattleHistoryNoti& news) {
    const DBBattleHistory& battle = news.BattleHistory;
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
void Apply(GDRole& role, const DBProfileNoti& news) {
    for (const DBProfileItem& item : news.AddedProfileItems) role.SetUnlockCount(item.TableDataId, item.CurrentCount);
    EventManager::emit(GlobalSignal::Event_RefreshAvatar);
}
void Apply(GDRole&, const DBMailNoti&) { Controller::Mail::LoadMail().Detach(); }  // the game server has them, too
void Apply(GDRole&, const DBToastNoticeNoti& news) {
    Start([news]() -> Task<> { co_await Open(news); }).Detach();
}

// ---- what the player has

void Apply(GDRole& role, const DBItemNoti& news) {
    GDItem& item = role.items[news.Item.Id];
    item.id = news.Item.Id;
    item.quantity = news.Item.Count;
    if (IsGiven(news.Item.LastResetTime)) item.lastResetTime = news.Item.LastResetTime.UnixSeconds();
    if (news.IsIncrease)
        TellOfGain(item.id, news.BeforeCount, news.Item.Count);
    else
        TellOf(item.id);
}
template <class Owned>
void Set(OrderedMap<int, Owned>& all, const auto& news) {
    Owned& owned = all[news.TableDataId];
    owned.id = news.TableDataId;
    owned.level = news.Level;
    owned.quantity = news.Count;
}
void Apply(GDRole& role, const DBRelicItemNoti& news) { Set(role.relics, news.RelicItem); }
void Apply(GDRole& role, const DBUnitItemNoti& news) { Set(role.units, news.UnitItem); }

// ---- the shop

void Apply(GDRole&, const DBShopNoti&) {}
void Apply(GDRole&, const DBDailyShopChangeItemNoti&) {}  // comes with the game server's answer
void Apply(GDRole& role, const DBShopProductItemNoti& news) {
    const DBShopProductItem& item = news.ShopProduct;
    role.AddOrSetShopProduct({item.TableDataId, item.BuyCount, item.LastResetTime.UnixSeconds()});
}
void Apply(GDRole& role, const DBShopTriggerItemNoti& news) {
    Log::Info("扳机 : {}", news.ShopTriggers.size());
    for (const DBShopTriggerItem& item : news.ShopTriggers) {
        role.AddOrSetShopTrigger({item.TableDataId, item.BuyLimit, item.LastTriggeredTime.UnixSeconds()});
        Log::Info("{} : 扳机!", item.TableDataId);
        if (!news.IsRetrigger) role.config.isTriggered = true;
    }
    for (const DBShopProductItem& item : news.ShopProductItems) Apply(role, DBShopProductItemNoti{item});
}
void Apply(GDRole& role, const DBDailyShopResetNoti& news) {
    role.dailyShopAdsResetCount = news.DailyShopAdsResetCount;
    role.dailyShopCostResetCount = news.DailyShopCostResetCount;
}
void Apply(GDRole& role, const DBWeeklyMythPackageNoti& news) {
    role.weekShop = {news.WeeklyMythId, news.LastResetTime.UnixSeconds()};
}

// ---- the pass and the road

void Apply(GDRole& role, const DBWavePassPointNoti& news) {
    role.wavePass.wavePassLevel = news.Level;
    TellOfGain(ItemType::PassPoint, std::exchange(role.wavePass.wavePassPoint, news.PassPoint), news.PassPoint);
}
void Apply(GDRole& role, const DBWavePassNoti& news) {
    FindOrAdd(role.wavePass.wavePassRewarded, news.Item.TableDataId, &GDWavePassItem::configId) = {
        news.Item.TableDataId, news.Item.IsFreeRewarded, news.Item.IsPaidRewarded};
}
void Apply(GDRole& role, const DBWavePassResetNoti& news) {
    if (!news.IsReset) return;
    role.wavePass.lastResetTime = ResetCalculator::Now().UnixMs();
    role.wavePass.OnReset();
}
void Apply(GDRole& role, const DBWavePassBoostNoti& news) {  // which lasts for so many battles
    role.wavePassAdsCount = news.WavePassAdsCount;
    role.SetStatisticsToday("wave_pass_ads", news.WavePassAdsCount);
    role.wavePass.boostTimes = Table::WavePassConfig::Get().WavePassBoostTimeNew;
}
void Apply(GDRole& role, const DBPaidWavePassNoti& news) { role.wavePass.isPaidWavePass = news.IsPaidWavePass; }
void Apply(GDRole& role, const DBWaveRoadNoti& news) {
    auto& road = news.WaveGroup == 2 ? role.waveRoadHardRewarded : role.waveRoadRewarded;
    FindOrAdd(road, news.Item.TableDataId, &GDWaveRoadItem::configId).isRewarded = news.Item.IsRewarded;
}

// ---- quests

void Apply(GDRole& role, const DBQuestNoti& news) {
    GDDailyQuest& today = role.dailyQuest;
    ResetCalculator::Reset(today);
    if (IsGiven(news.DailyQuestLastResetTime)) today.lastResetTime = news.DailyQuestLastResetTime.UnixSeconds();
    for (const auto& item : news.DailyQuestItems) {
        if (item) FindOrAdd(today.questList, item->TableDataId) = {item->TableDataId, item->Count, item->IsRewarded};
    }
    if (const auto& item = news.AchievementQuestItem) {
        GDAchievementQuestItem& quest = FindOrAdd(role.achievementQuest.questList, item->TableDataId);
        quest.step = item->Step;
        quest.count = item->Count;
    }
}
void Apply(GDRole& role, const DBDailyQuestPointNoti& news) {
    TellOfGain(ItemType::QuestPoint, std::exchange(role.dailyQuest.point, news.DailyQuestPoint), news.DailyQuestPoint);
}
void Apply(GDRole& role, const DBDailyQuestBoxNoti& news) {
    FindOrAdd(role.dailyQuest.questBoxList, news.DailyQuestBoxItem.TableDataId).isRewarded =
        news.DailyQuestBoxItem.IsRewarded;
}

}  // namespace

void OutGameNotiHandler::OnNotify(const std::string& json) {
    std::visit([](const auto& news) { Apply(OutGameClient::Role(), news); }, DBNotify::Read(json));
}

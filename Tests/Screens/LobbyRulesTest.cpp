// The lobby page's decisions, on a fixed clock.
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Data/Tables/All.h"
#include "Engine/Assets/Assets.h"
#include "Engine/MainLoop.h"
#include "Protocol/GDRole.h"
#include "Screens/Lobby/LobbyRules.h"

namespace {

using namespace LobbyRules;
constexpr int64_t Hour = 3600, Day = 24 * Hour;

struct LobbyRulesTest : testing::Test {
    MainLoop loop;
    // Must stay declared before clock: it is computed from the real current day, and the clock's
    // lambda then returns it for the rest of the test.
    DateTime noon = ResetCalculator::Now().Midnight() + TimeSpan::Hours(12);
    int64_t now = noon.UnixSeconds();
    ResetCalculator::ClockScope clock{[this] { return noon; }};
    GDRole role{.currentWaveGroup = 1};

    LobbyRulesTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    // Edits a copy and then replaces the whole list, so group 1 is the only group with a recorded
    // wave afterwards.
    void SetBestWave(int wave) {
        GDWaveGroupItem group = role.GetOrNewWaveGroup(1);
        group.bestWave = wave;
        role.waveGroupList = {group};
    }
};

TEST_F(LobbyRulesTest, StaminaRechargesByWholeIntervals) {
    RechargeStamina(role);
    EXPECT_EQ(role.GetItem(ItemType::Stamina), nullptr);

    const auto step = static_cast<int64_t>(Table::ChargeItem::Get(ItemType::Stamina)->Cooltime);
    struct Case {
        int64_t before, elapsed, after, stillRunning;
    };
    // One second short of a step gives nothing and the countdown goes on. Two steps and 7 s turn
    // 10 into 12 and keep the 7 s. From 29 the charge stops at 30 and the countdown restarts from
    // now. An amount above that, 45, keeps both its quantity and its old time, and so does a reset
    // time that lies a day in the future.
    for (Case one : {Case{10, step - 1, 10, step - 1}, Case{10, step, 11, 0}, Case{10, 2 * step + 7, 12, 7},
                     Case{29, 5 * step, 30, 0}, Case{45, 5 * step, 45, 5 * step}, Case{10, -Day, 10, -Day}}) {
        SCOPED_TRACE(fmt::format("{} after {} s", one.before, one.elapsed));
        GDItem& stamina = role.items[ItemType::Stamina] = {ItemType::Stamina, one.before, now - one.elapsed};
        RechargeStamina(role);
        RechargeStamina(role);  // Two counters may both report the end of one countdown.
        EXPECT_EQ(stamina.quantity, one.after);
        EXPECT_EQ(now - stamina.lastResetTime, one.stillRunning);
    }
}

TEST_F(LobbyRulesTest, RenewalIsOfferedNearTheEndOnceADay) {
    const int vip = Table::ShopConfig::Get().VIPProductId;
    const int64_t early = Table::ShopConfig::Get().VipEarlyBuyDays * Day;
    EXPECT_FALSE(IsRenewalDue(role, vip, "")) << "never subscribed";

    GDShopProductItem bought{.configId = vip, .buyCount = 1, .lastResetTime = now};
    // The length of a subscription is measured rather than assumed: a purchase made now ends this
    // many seconds from now.
    const int64_t term = ResetCalculator::GetEndDate(bought).UnixSeconds() - now;
    struct Case {
        int64_t left;
        std::string lastShown;
        bool due;
    };
    // Exactly the early limit is not yet due, one hour less is, and a subscription that ended a
    // day ago still is. The clock stands at noon, so 12 hours back is today's midnight and counts
    // as shown today, while one second earlier belongs to yesterday. Text that is no number, or an
    // absurdly large one, does not suppress the offer.
    for (const Case& one :
         {Case{early, "", false}, Case{early - Hour, "", true}, Case{-Day, "", true},
          Case{Hour, std::to_string(now - 12 * Hour), false}, Case{Hour, std::to_string(now - 12 * Hour - 1), true},
          Case{Hour, "yesterday", true}, Case{Hour, "9223372036854775807", true}}) {
        // Shifts the purchase so that it ends in the wanted time: with one hour left, it was made
        // one term less an hour ago.
        bought.lastResetTime = now + one.left - term;
        role.AddOrSetShopProduct(bought);
        EXPECT_EQ(IsRenewalDue(role, vip, one.lastShown), one.due) << one.left << " s left, shown " << one.lastShown;
    }
}

TEST_F(LobbyRulesTest, NewHeroIsShownOnceAfterWave80) {
    SetBestWave(79);
    EXPECT_EQ(NewHeroToShow(role), nullptr);
    SetBestWave(80);
    const Table::PlayerUnit* hero = NewHeroToShow(role);
    ASSERT_NE(hero, nullptr);
    role.customData[fmt::format("{}_newHero", hero->Id)] = "1";
    EXPECT_EQ(NewHeroToShow(role), nullptr);
}

TEST_F(LobbyRulesTest, DifficultyOpensWithAClaimedRoadOrAnEarlierChange) {
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::Locked);
    SetBestWave(79);
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::Locked);
    role.customData["has_changed_difficult"] = "true";
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::Open);
    // The earlier change was enough at wave 79, but from wave 80 unclaimed road rewards take
    // precedence over it.
    SetBestWave(80);
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::RewardsUnclaimed);

    // Clearing the custom data removes the earlier change, so the claimed rewards alone must open
    // the switch.
    role.customData = {};
    for (const auto& stop : Table::WaveRoad::Items()) role.waveRoadRewarded.push_back({stop.Id, true});
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::Open);

    role.currentWaveGroup = 2;
    role.isActiveDeror = true;
    EXPECT_EQ(CheckModeSwitch(role), ModeSwitch::Open) << "the connection was lost before the custom data was saved";
}

}  // namespace

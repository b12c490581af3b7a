// Hurried players tap at a steady pace, at a local server and at one that answers after a tenth of a second. Every tap
// that they mean counts, and none that they don't.
#include <gtest/gtest.h>

#include "Data/RecruitRoll.h"
#include "Data/Tables/All.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/View.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "Screens/Lobby/Lobby.h"
#include "Server/GameServer.h"
#include "Server/Player.h"
#include "Support/TestPlayer.h"

namespace {

constexpr int Squirrel = 1001;

struct PaceTest : testing::TestWithParam<double> {
    TestWorld world;
    TestPlayer player{world};

    int Count(int item) { return player.Role().GetItemCount(item); }
    // The parameter is the whole round trip in seconds, so 0.1 delays each direction by 50 ms.
    // Tests call this after their preparations, which then run without delay.
    void SlowDown() { player.SetFault({.delay = RealSeconds(GetParam() / 2)}); }  // Of what is sent and received.
    void ShowReward() {
        player.Do([] { RewardController::ShowRewardSingle({{ItemType::Gold, 0, 30}}).Detach(); });
        player.WaitFor("RewardResultPopup/Btn");
    }
    // Waits until the node has come to rest and returns a fixed point. Taps there hit whatever
    // lies on top at that moment, like a finger that doesn't move, whereas a tap by name follows
    // its node.
    Vec2 PlaceOf(std::string_view node) {
        player.WaitFor(node);
        world.Run(1);
        return player.Do([=] { return Vec2(CanvasRoot::Instance()->node.FindBelow(node)->WorldCenter()); });
    }
    Vec2 OpenSquirrel() {  // Returns the place of its upgrade button.
        // The squirrel is the only unit, so the first item of the tab is the right one. Its copies
        // and the gold are plenty, so that only the pace decides how many upgrades succeed.
        player.EditRole([](GDRole& role) {
            role.units.clear();
            role.units[Squirrel] = {.id = Squirrel, .level = 1, .quantity = 100'000};
        });
        player.SetItemCount(ItemType::Gold, 1'000'000);
        player.Tap("LobbyTabMenuView/伙伴");
        player.Tap("UnitTabView/UnitItemView");
        return PlaceOf("upgradeButton");
    }
    // A gap runs from the start of one tap to the start of the next, so the three frames of 25 ms
    // are taken off: 0.325 leaves a pause of 0.25. The gaps repeat in turn, and each must be
    // longer than 0.075.
    void TapQuickly(Vec2 finger, size_t taps = 8, const std::vector<double>& gaps = {0.325}) {
        for (size_t tap = 0; tap < taps; ++tap) {
            player.TapAt(finger);  // This takes three frames.
            world.Run(gaps[tap % gaps.size()] - 0.075);
        }
    }
};

TEST_P(PaceTest, TenQuestsAreClaimedByTenTaps) {
    player.EditRole([](GDRole& role) {
        role.dailyQuest = {.lastResetTime = role.dailyQuest.lastResetTime};  // Without it, the server renews the list.
        for (const auto& quest : Table::DailyQuest::Items())
            if (role.dailyQuest.questList.size() < 10) role.dailyQuest.questList.push_back({quest.Id, quest.NeedCount});
    });
    player.Tap("questButton");
    SlowDown();
    int taps = player.TapSteadily(3, {"DailyQuestItemView/claimButton"}, [] {
        return std::ranges::count(OutGameClient::Role().dailyQuest.questList, true, &GDDailyQuestItem::isRewarded) ==
               10;
    });
    // Ten claims and one tap to spare.
    EXPECT_LE(taps, 11);
}

TEST_P(PaceTest, LastStepsOfTenAchievementsAreClaimedByTenTaps) {
    player.EditRole([](GDRole& role) {
        role.achievementQuest = {};
        for (const auto& quest : Table::AchievementQuest::Items()) {
            // At its last step a quest ends with the claim. At an earlier one it would go on to
            // the next step, and IsEnd would stay false.
            int last = quest.GetMaxStep();
            if (role.achievementQuest.questList.size() < 10)
                role.achievementQuest.questList.push_back({quest.Id, last, quest.GetNeedCount(last)});
        }
    });
    player.Tap("questButton");
    player.Tap("QuestPopup/成就");
    SlowDown();
    int taps = player.TapSteadily(3, {"AchievementQuestItemView/claimButton"}, [] {
        const GDAchievementQuest& achievements = OutGameClient::Role().achievementQuest;
        return std::ranges::all_of(achievements.questList, [&](auto& quest) { return achievements.IsEnd(quest.id); });
    });
    EXPECT_LE(taps, 11);
}

TEST_P(PaceTest, EveryUpgradeCountsAtAnyPaceButADoubleTapOnce) {
    constexpr int Taps = 10;
    struct Pace {
        std::vector<double> gaps;  // Between the taps, again and again.
        int most, least = most;
    };
    const Vec2 finger = OpenSquirrel();
    SlowDown();
    // Each pace gives ten taps. Gaps of 0.175 and 0.8 make five pairs, and each pair counts once:
    // 10 / 2. Gaps of 0.1, 0.1 and 0.8 make three groups of three and a single tap: 10 / 3 + 1 =
    // 4. Where `least` is left out it equals `most`, so the count must be exact.
    for (const auto& [gaps, most, least] :
         {Pace{{1}, Taps},
          {{0.5}, Taps},
          {{0.4}, Taps},
          {{0.325}, Taps},
          {{0.45, 0.275}, Taps},
          {{0.275, 0.325, 0.3, 0.475, 0.275}, Taps - 1},  // The second tap may be the rest of a double tap.
          {{0.25}, Taps - 1},
          // At a slow server, one tap may fall into the wait for the previous answer.
          {{0.2}, Taps - 1, GetParam() > 0 ? Taps - 2 : Taps - 1},
          {{0.175, 0.8}, Taps / 2},
          {{0.1, 0.1, 0.8}, Taps / 3 + 1}}) {
        // Every pace starts again from level 1, so the level less one is the number of upgrades.
        player.EditRole([](GDRole& role) { role.units[Squirrel].level = 1; });
        TapQuickly(finger, Taps, gaps);
        world.Run(1);
        const int upgrades = player.Role().GetUnitLevel(Squirrel) - 1;
        EXPECT_TRUE(least <= upgrades && upgrades <= most) << upgrades << " at " << testing::PrintToString(gaps);
    }
}

TEST_P(PaceTest, EachMailTakesATapToClaimOneToSkipAndOneToClose) {
    constexpr int Mails = 6, Diamonds = 50;
    player.OnServer([](Player& stored) {
        stored.file.mail.clear();
        for (int i = 0; i < Mails; ++i) {
            stored.Send({.title = "维护补偿", .expireAt = ResetCalculator::Now().AddDays(5).UnixMs()},
                        {{ItemType::Diamond, 0, Diamonds}});
        }
    });
    player.Restart();
    player.Tap("menuButton");
    player.Tap("LobbyMenuPopup/邮件");
    SlowDown();
    const int before = Count(ItemType::Diamond);
    int taps = player.TapSteadily(3, {"RewardResultPopup/Btn", "MaillItemView/领取"},
                                  [&] { return Count(ItemType::Diamond) == before + Mails * Diamonds; });
    // Six mails at three taps each allow 18. The count ends as soon as all 300 diamonds are there.
    EXPECT_LE(taps, 3 * Mails);
}

TEST_P(PaceTest, LobbyTakesTheTapAfterTheOneThatClosesSevenRewards) {
    player.Do([] {
        using namespace ItemType;
        std::vector<FixedReward> rewards;
        for (int item : {Gold, Diamond, Stamina, Scroll, MythPoint, MythReset, RelicKey})
            rewards.push_back({item, 0, 30});
        RewardController::ShowRewardSingle(rewards).Detach();
    });
    player.WaitFor("RewardResultPopup/Btn");
    int taps = player.TapSteadily(2, {"RewardResultPopup/Btn", "LobbyPage/menuButton"},
                                  [&] { return player.Sees("LobbyMenuPopup"); });
    // One tap closes all seven rewards together, and the very next one must open the menu.
    EXPECT_EQ(taps, 2);
}

TEST_P(PaceTest, TapsThatHurryTheRelicShowNeitherCloseTheRelicUnseenNorBuyAnother) {
    player.SetItemCount(ItemType::RelicKey, 10);
    player.Do(Lobby::MoveToFishPool);
    world.Run(1.5);
    SlowDown();
    int seen = 0, after = 0;  // In frames of 25 ms.
    player.TapSteadily(5, {"BoxShopView/keyButton"}, [&] {
        auto* popup = CanvasRoot::Popups().GetCurrent();
        bool isRelic = popup && popup->Type().name == "GiveRelicPopup";
        seen += isRelic;
        after += seen > 0 && !isRelic;
        // Goes on tapping for about 2.5 s after the relic has been seen and closed, long enough
        // for a stray tap to buy another. The relic must have been in view for at least 20 frames,
        // half a second, and one key of ten spent.
        return after > 100;
    });
    EXPECT_GE(seen, 20);
    EXPECT_EQ(Count(ItemType::RelicKey), 9);
}

TEST_P(PaceTest, HurriedPlayerOpensOneRelicBoxAfterTheOther) {
    player.SetItemCount(ItemType::RelicKey, 3);
    player.Do(Lobby::MoveToFishPool);
    world.Run(1.5);
    SlowDown();
    player.Tap("BoxShopView/keyButton");
    int taps = player.TapSteadily(3, {"GiveRelicPopup/MoreBtn", "RelicOpenPopup/shade"},
                                  [] { return OutGameClient::Role().GetItemCount(ItemType::RelicKey) == 0; });
    EXPECT_LE(taps, 10);
}

struct RecruitPaceTest : PaceTest {
    int after = 0;  // In frames of 25 ms, since the last day.

    void Recruit(size_t days) {
        player.SetItemCount(ItemType::Scroll, 1000);
        player.OnServer([=](Player& stored) {
            // Looks for a seed whose roll lasts the wanted number of days and makes the server use
            // it for every recruit.
            int32_t seed = 1;
            while (RollRecruit(seed, 1).size() != days) ++seed;
            stored.server.newSeed = [=] { return seed; };
        });
        player.Tap("RecruitWidgetView");
        SlowDown();
        player.Tap("RecruitGivePage/recruitButton");
        // Until the run has begun, the page may still show its hide button. IsOver takes that
        // button for the end of the run, so it must be gone first.
        player.WaitUntilGone("RecruitGivePage/hideButton");
    }
    // Starts to count when the hide button is first seen and then adds one at each call, whether
    // or not the button stays. The test thus goes on for some 100 frames, 2.5 s, in which a wrong
    // purchase would show.
    bool IsOver() { return (after += after > 0 || player.Sees("RecruitGivePage/hideButton")) > 100; }
};

TEST_P(RecruitPaceTest, CalmTapsForTheNextFreeDayDontBuyAnotherRecruit) {
    Recruit(2);
    player.TapSteadily(1.5, {"RecruitGivePage/freeButton"}, [this] { return IsOver(); });
    EXPECT_EQ(Count(ItemType::Scroll), 990);
}

TEST_P(RecruitPaceTest, LateTapToSkipDoesntBuyAnotherRecruit) {
    Recruit(1);
    player.WaitFor("RecruitGivePage/skipButton");
    // The place is taken while the skip button is there, and tapped once the hide button has come.
    // One recruit costs 10 of the 1000 scrolls, so 990 means that the late tap bought nothing.
    const Vec2 finger =
        player.Do([] { return Vec2(CanvasRoot::Instance()->node.FindBelow("skipButton")->WorldCenter()); });
    player.WaitFor("RecruitGivePage/hideButton");
    player.TapAt(finger);
    world.Run(1);
    EXPECT_EQ(Count(ItemType::Scroll), 990);
}

TEST_P(RecruitPaceTest, HurriedTapsDuringTheRunDontBuyAnotherRecruit) {
    Recruit(1);
    // The pointer still rests where the recruit button was tapped, so the finger goes on tapping
    // that very place during the run.
    const Vec2 finger = player.Do([] { return Service<Pointer>().World(); });
    while (!world.RunUntil([this] { return IsOver(); }, 0.33)) player.TapAt(finger);
    EXPECT_EQ(Count(ItemType::Scroll), 990);
}

TEST_P(PaceTest, TapsThatCloseARewardDontPayForNewGoodsBehindIt) {
    player.Tap("LobbyTabMenuView/商店");
    player.Tap("dailyFreeProductView");
    SlowDown();
    player.WaitFor("RewardResultPopup");
    const int diamonds = Count(ItemType::Diamond);
    // The button is found in the tree although the reward covers it. The taps that close the
    // reward land on the same spot, where a reset would cost diamonds.
    Vec2 finger =
        player.Do([] { return Vec2(CanvasRoot::Instance()->node.FindBelow("costResetButton")->WorldCenter()); });
    TapQuickly(finger);
    EXPECT_FALSE(player.Sees("RewardResultPopup"));
    EXPECT_EQ(Count(ItemType::Diamond), diamonds);
}

TEST_P(PaceTest, TapsThatCloseARewardInviteNobody) {
    ShowReward();
    const Vec2 finger = player.Do([] {  // On the battle button, and on an invitation in the popup that it opens.
        const Node& button = *CanvasRoot::Instance()->node.FindBelow("quickButton");
        return button.World().Apply(button.LocalRect().Max() - Vec2(20, 9));
    });
    TapQuickly(finger);
    // One of the eight taps may open this popup after the reward has closed, but those that follow
    // must not hit the invitation that now lies under the finger.
    EXPECT_EQ(player.OpenScreens().back(), "MatchingStartPopup");
}

struct PracticePaceTest : PaceTest {
    // Positive heights miss the button above its edge, negative ones hit it. The check before each
    // tap makes sure that no earlier one has started a battle.
    void TapAround(std::initializer_list<float> heights) {  // In layout units above the practice button's upper edge.
        for (float above : heights) {
            EXPECT_EQ(player.OpenScreens().front(), "LobbyPage");
            player.TapAt(player.Do([=] {
                const Node& button = *CanvasRoot::Instance()->node.FindBelow("customButton");
                return button.World().Apply({button.LocalRect().Center().x, button.LocalRect().Max().y + above});
            }));
            world.Run(0.35);
        }
    }
};

TEST_P(PracticePaceTest, TapsThatCloseARewardStartABattleOnlyAfterASecond) {
    ShowReward();
    world.Run(1);
    SlowDown();
    // The first tap misses the button and the other three hit it, but too soon after the reward to
    // count. Only the fifth, below, starts the battle.
    TapAround({20, -30, -20, -30});
    EXPECT_EQ(player.OpenScreens(), std::vector<std::string>{"LobbyPage"});
    TapAround({-20});
    player.WaitForBattle();
}

TEST_P(PracticePaceTest, TapsThatJustMissTheBattleButtonDontSilenceIt) {
    SlowDown();
    // No popup has been closed here, so two near misses must not delay the tap that hits.
    TapAround({10, 15, -30});
    player.WaitForBattle();
}

struct SlowPaceTest : PaceTest {};

TEST_P(SlowPaceTest, UpgradesGoOnWithTheTapAfterTheAnswer) {
    const Vec2 finger = OpenSquirrel();
    SlowDown();
    TapQuickly(finger, 9);
    world.Run(2);
    // With a round trip of 0.15 s, every answer is back before the next tap, and all nine count.
    // With 1 s, the first tap is answered at about 1.0, so the fifth at 1.3 counts, and then the
    // ninth at 2.6: three upgrades.
    EXPECT_EQ(player.Role().GetUnitLevel(Squirrel), 1 + (GetParam() < 0.3 ? 9 : 3));
}

TEST_P(SlowPaceTest, ImpatientTapsPayForOneResetOnceTheWaitIsSeen) {
    player.SetItemCount(ItemType::Diamond, 10'000);
    player.Tap("LobbyTabMenuView/商店");
    player.Tap("costResetButton");
    const Vec2 finger = PlaceOf("costResetButton");
    SlowDown();
    TapQuickly(finger, 4);
    world.Run(2);
    // The 1 is the reset before the slowdown. The four taps span about a second, so at the slow
    // server the last three fall into the wait for the first.
    EXPECT_EQ(player.Role().dailyShopCostResetCount, 1 + (GetParam() < 0.3 ? 4 : 1));
}

// GoogleTest doesn't pass an instantiation on to derived fixtures, so each one needs its own line.
// This one takes longer round trips, on both sides of the 0.3 s at which its tests change their
// expectation.
INSTANTIATE_TEST_SUITE_P(RoundTrip, SlowPaceTest, testing::Values(0.15, 1.0));
INSTANTIATE_TEST_SUITE_P(RoundTrip, PaceTest, testing::Values(0.0, 0.1));
INSTANTIATE_TEST_SUITE_P(RoundTrip, PracticePaceTest, testing::Values(0.0, 0.1));
INSTANTIATE_TEST_SUITE_P(RoundTrip, RecruitPaceTest, testing::Values(0.0, 0.1));

}  // namespace

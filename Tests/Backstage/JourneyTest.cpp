// A player's whole life, from a fresh install to the second day, by real input against the real servers.
#include <gtest/gtest.h>

#include "Backstage/Newcomer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/Tables/Units.h"
#include "Framework/LocalizationManager.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/LobbyPlayer.h"
#include "Screens/Lobby/LobbyRules.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/Lobby/WaveRoad.h"
#include "Server/Player.h"

namespace {

// Leads a new player through the tutorials and then through rewards, recruiting, upgrades, a
// purchase, quests, mail and a battle with a friend. The steps build on one account, so each
// starts by returning to an idle lobby and opening its tab. They act by taps and then wait for the
// role in the client to change. At the end, the client's copy is compared with the servers'
// record, before and after a restart.
struct JourneyTest : testing::Test {
    Newcomer newcomer{Accounts::TutorialB};
    TestWorld& world = newcomer.world;
    TestPlayer& player = newcomer.player;

    JourneyTest() { newcomer.BeEager(); }

    int Count(int item) { return player.Role().GetItemCount(item); }
    void ReturnToTheLobby() {  // Closes results, rewards and offers.
        // Gives a popup that is about to open time to appear, since the lobby might look idle just
        // before it.
        world.Run(1);
        newcomer.driver.PlayUntil(IsLobbyIdle, 1500);
    }
    void Open(const std::string& tab) {
        ReturnToTheLobby();
        player.Tap("LobbyTabMenuView/" + tab);
        world.Run(0.5);
    }

    void ClaimTheRoadsRewards() {
        // Looks the road up anew on each call, so no pointer is kept while the lobby changes
        // between two rows.
        auto road = [] { return Lobby::MainTab()->Road(); };
        for (int row : {101, 102, 103}) {
            Open("战斗");
            player.WaitUntil([&] { return !road()->Avatar().IsWalking(); });
            world.Run(1.5);  // The camera follows.
            // The reward's place on the screen is read only after the avatar and the camera have
            // come to rest. A position taken earlier would make the tap miss.
            player.TapAt(player.Do([&] { return Vec2(road()->GetWaveRoadRewardView(row)->node.WorldPosition()); }));
            player.WaitUntil([&] { return OutGameClient::Role().IsWaveRoadRewarded(1, row); });
        }
    }
    void Recruit() {
        Open("战斗");
        int scrolls = Count(ItemType::Scroll);
        player.Tap("RecruitWidgetView");
        player.Tap("RecruitGivePage/recruitButton");
        player.Tap("RecruitGivePage/skipButton");
        ReturnToTheLobby();
        // A recruitment costs ten scrolls. They are counted after the results are closed and the
        // lobby is idle again.
        EXPECT_EQ(Count(ItemType::Scroll), scrolls - 10);
    }
    void UpgradeAUnit() {
        const auto& [unit, name] = player.Do([] {
            auto units = Table::PlayerUnit::GetOwnable();
            // Takes the first unit that the role can upgrade now, so the test doesn't depend on
            // which units the recruitment brought.
            auto unit =
                std::ranges::find_if(units, [](auto* one) { return OutGameClient::Role().CanUpgrade(one->Id); });
            // Without this, the next line would read past the end of the list.
            if (unit == units.end()) throw std::runtime_error("no unit can be upgraded");
            return std::pair((*unit)->Id, LocalizationManager::GetText((*unit)->Name));
        });
        int level = player.Role().GetUnitLevel(unit);
        Open("伙伴");
        player.Tap("UnitTabView/" + name);
        player.Tap("upgradeButton");
        // Exactly one level more, so a tap that counted twice would not pass.
        player.WaitUntil([&] { return OutGameClient::Role().GetUnitLevel(unit) == level + 1; });
        player.Back();
    }
    void BuyDiamonds() {
        int diamonds = Count(ItemType::Diamond);
        Open("商店");
        player.Tap("diamondProductViews/6元");
        // The purchase arrives some time after the tap, so the test stays in the shop until the
        // diamonds have grown.
        player.WaitUntil([&] { return OutGameClient::Role().GetItemCount(ItemType::Diamond) > diamonds; });
        ReturnToTheLobby();
        EXPECT_EQ(player.Role().totalIAPCount, 1);
    }
    void FinishQuests() {
        Open("战斗");
        player.Tap("questButton");
        // Claims one quest after another until 20 points are reached for the box below. The wait
        // in each pass ensures that the next one reads the new points instead of the old.
        while (player.Role().dailyQuest.point < 20) {
            int points = player.Role().dailyQuest.point;
            player.Tap("DailyQuestItemView/claimButton");
            player.WaitUntil([&] { return OutGameClient::Role().dailyQuest.point > points; });
        }
        player.Tap("DailyQuestBoxItemView/box");
        player.TakeRewards();
        player.Back();
    }
    void ReadMail() {
        Open("战斗");
        player.Tap("menuButton");
        player.Tap("LobbyMenuPopup/邮件");
        player.Tap("receiveAllButton");
        player.TakeRewards();
        player.Tap("MailPopup/close");
        // The mail lies over the menu, so the menu must be back before the back key can close it.
        player.WaitFor("LobbyMenuPopup");
        player.Back();
    }
    void OpenRoom(TestPlayer& one, const std::string& button) {
        one.Tap("quickButton");
        world.Run(0.5);  // The popup starts nothing during its show animation.
        one.Tap("MatchingStartPopup/createBtn");
        one.Tap("MatchingStartPopup/" + button);
    }
    void FightWith(TestPlayer& mate) {
        Open("战斗");
        OpenRoom(player, "createSubBtn");
        // The room's code is read from the host's screen and typed by the mate digit by digit, as
        // two people would do it.
        std::string code = player.Text("MatchingPopup/sessionNameText");
        OpenRoom(mate, "joinBtn");
        for (char digit : code) mate.Tap(std::string("MatchingPopup/numberRoot/") + digit);
        mate.Tap("MatchingPopup/joinBtnRoot");
        player.WaitForBattle();
        // A computer can take the partner's place, so this makes sure that it is the mate who
        // joined.
        EXPECT_FALSE(player.Do([] { return PlayerContainer::OtherPlayer()->IsAIPlayer(); }));
        ReturnToTheLobby();
        // The battle must also count for the quest of playing with a friend.
        EXPECT_TRUE(player.Do([] { return OutGameClient::Role().dailyQuest.CanReward(EQuest::WithFriend); }));
    }

    void ExpectTheServersRecord(TestPlayer& one) {
        GDRole known = one.Role(), stored;
        one.OnServer([&](Player& server) { stored = server.role; });
        one.Do([&] {  // The lobby recharges its copy's stamina ahead of the server.
            // Both copies are recharged in one call on the client, so the time between reading
            // them can't make their stamina differ.
            for (GDRole* role : {&known, &stored}) LobbyRules::RechargeStamina(*role);
        });
        EXPECT_EQ(ToText(known), ToText(stored));
    }
};

TEST_F(JourneyTest, LeadsFromAFreshInstallToTheSecondDay) {
    newcomer.driver.PlayUntil(HasLearnedAll, 4000);
    newcomer.ExpectFreeLobby();
    EXPECT_EQ(player.Role().userInfo.name, "滚滚");
    EXPECT_GT(player.Role().bestWave, 10);

    ClaimTheRoadsRewards();
    Recruit();
    UpgradeAUnit();
    BuyDiamonds();
    FinishQuests();
    ReadMail();

    // The mate skips the tutorials from the first start, because only the main player's are of
    // interest here.
    TestPlayer mate(world, {.name = "second", .beforeBoot = TurnOffTutorials});
    mate.ChooseName("团团");
    mate.OnServer([](Player& stored) { stored.role.totalGameCount = 5; });  // Newer players only meet the computer.
    // The count was changed on the server alone, and the restart makes the mate's client load it.
    mate.Restart();
    mate.WaitForLobby();
    FightWith(mate);

    world.MoveClock(TimeSpan::Days(1));
    ReturnToTheLobby();
    // The running client gets time to notice the new day without a restart.
    world.Run(150);
    ReturnToTheLobby();
    // At least 20 points were earned the day before, so 0 shows that the quests were reset.
    EXPECT_EQ(player.Role().dailyQuest.point, 0);
    ExpectTheServersRecord(player);

    GDRole before = newcomer.Stored();
    player.Restart();
    player.WaitForLobby();
    ReturnToTheLobby();
    // Logging in again must neither grant nor take items, so the stored ones are compared across
    // the restart.
    EXPECT_EQ(ToText(before.items), ToText(newcomer.Stored().items));
    ExpectTheServersRecord(player);
    newcomer.ExpectNoWarnings();
}

}  // namespace

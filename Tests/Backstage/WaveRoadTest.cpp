// The wave road in a whole client: claims, the avatar's walks, the camera and the flight to the hard difficulty.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/UnitModel.h"
#include "Data/Tables/All.h"
#include "Engine/Draw/Screen.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/LobbyPlayer.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/Lobby/RoadPath.h"
#include "Screens/Lobby/WaveRoad.h"
#include "Server/Player.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

// The sample player has reached wave 42 and claimed six stops, so stops 7 and 8 are claimable.
struct WaveRoadTest : testing::Test {
    // Declared before the player, which is built from it and, as the later member, is destroyed
    // first.
    TestWorld world;
    TestPlayer player{world};

    // Looks the road up afresh on each call, so no reference is kept across a restart, and is
    // static so that lambdas without a capture can call it.
    static WaveRoad& Road() { return *Lobby::MainTab()->Road(); }
    float CameraY() {
        return player.Do([] { return CamController::Instance()->PositionY(); });
    }
    size_t Monsters() {
        return player.Do([] { return Road().node.GetAllBelow<UnitModel>().size(); });
    }
    Vec2 MarkerOf(int rowId) {
        return player.Do([&] { return Vec2(Road().GetWaveRoadRewardView(rowId)->node.WorldPosition()); });
    }

    // Rewrites the saved state on the server, then restarts so that the client loads it. A stop
    // counts as claimed when its wave is at most claimedWave: with 80 and 75, just the stops above
    // wave 75 stay open. The comparison with 80 gives a clear count of 1 or 0.
    void SetProgress(int bestWave, int claimedWave) {
        player.OnServer([&](Player& saved) {
            saved.role.waveGroupList = {{.waveGroup = 1, .bestWave = bestWave, .clearCount = bestWave == 80}};
            saved.role.waveRoadRewarded.clear();
            for (const auto* row : Table::WaveRoad::All(1))
                if (row->Wave <= claimedWave) saved.role.waveRoadRewarded.push_back({row->Id, true});
        });
        player.Restart();
        player.WaitForLobby();
    }

    // Waits first for something to cover the lobby; otherwise the loop could find LobbyPage on top
    // before a popup has opened, and return too early. The loop is limited to 30 rounds so that a
    // popup that stays open can't hang the test.
    void CloseRewards() {
        player.WaitUntil([&] { return player.OpenScreens().back() != "LobbyPage"; });
        for (int i = 0; i < 30 && player.OpenScreens().back() != "LobbyPage"; ++i) {
            if (player.Sees("RewardResultPopup/Btn"))
                player.Tap("RewardResultPopup/Btn");
            else if (player.Sees("点击屏幕继续"))
                player.Tap("点击屏幕继续");
            world.Run(1);
        }
    }
    void Claim(int rowId) {
        player.TapAt(MarkerOf(rowId));
        CloseRewards();
        EXPECT_TRUE(player.Role().IsWaveRoadRewarded(1, rowId));
    }

    // Waits for the stop, then for the end of the walk, then a little longer for the camera to let
    // go. The stop is compared again at the end, so an unwanted further walk is noticed. At rest
    // the avatar stands 3 below the stop's height, while the camera is exactly at that height.
    void ExpectRestAt(int stop) {
        player.WaitUntil([&] { return Road().Avatar().Stop() == stop && player.Sees("LobbyPlayer/bestWaveText"); });
        player.WaitUntil([&] { return !Road().Avatar().IsWalking(); });
        world.Run(1.2);
        player.Do([&] {
            EXPECT_EQ(Road().Avatar().Stop(), stop);
            EXPECT_NEAR(Road().Avatar().node.Position().y, RoadPath::Height(stop) - 3, 0.01f);
            EXPECT_FALSE(CamController::Instance()->IsDisable || CamController::Instance()->followTarget);
        });
        EXPECT_NEAR(CameraY(), RoadPath::Height(stop), 0.01f);
    }
};

TEST_F(WaveRoadTest, ABattleUnlocksAMarkerAndItsClaimMovesTheAvatarOn) {
    SetProgress(0, 0);
    ExpectRestAt(1);
    // Nothing has been won yet, so the tap must describe the reward instead of claiming it.
    player.TapAt(MarkerOf(101));
    player.WaitFor("ItemDescriptionPopup");
    EXPECT_FALSE(player.Role().IsWaveRoadRewarded(1, 101));

    player.Do([] { MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    for (int i = 0; i < 4; ++i) player.Tap("GamePage/InGameSpawnButtonView");
    player.WaitUntil([] { return WaveController::Instance()->GetWaveCnt() == 5; }, 200);
    world.Run(1);
    // Ends the battle directly, so the test doesn't depend on how the units fight.
    player.Do([] { InGameController::Instance()->GameFinish({.Wave = 5, .Reason = EGameOverReason::Wave}); });
    player.WaitUntil([&] { return player.Sees("GameResultPopup/closeButton") || player.Sees("continueButton"); });
    player.Tap(player.Sees("continueButton") ? "continueButton" : "GameResultPopup/closeButton");
    player.WaitFor("RewardResultPopup", 60);
    CloseRewards();

    // Winning waves doesn't move the avatar; it leaves stop 1 after the claim below.
    ExpectRestAt(1);
    EXPECT_EQ(player.Text("LobbyPlayer/bestWaveText"), "5");
    // One monster stands for each of the 16 unclaimed stops, so the claim of stop 101 leaves 15.
    EXPECT_EQ(Monsters(), 16u);
    // Read after the battle's own rewards, so that the difference of 5 comes from the claim alone.
    int points = player.Role().GetItemCount(ItemType::MythPoint);
    Claim(101);
    ExpectRestAt(2);
    EXPECT_EQ(Monsters(), 15u);
    EXPECT_EQ(player.Role().GetItemCount(ItemType::MythPoint), points + 5);
}

TEST_F(WaveRoadTest, AClaimAheadWaitsForTheAvatarsOwnStopAndRefreshesDontDisturbTheWalk) {
    ExpectRestAt(7);
    Ref<WaveRoad> road = player.Do([] { return Ref(Road()); });
    // Dragging down by 4 moves the camera up the road, towards stop 8.
    player.Drag(Vec2(0, CameraY() + 2), Vec2(0, CameraY() - 2));
    world.Run(1);
    const float dragged = CameraY();
    player.Do([] { Service<Pointer>().Turn(1); });
    world.Run(1);
    EXPECT_NEAR(CameraY(), dragged + 3, 0.1f) << "the wheel moves the road too";
    // Stop 8 is claimed while the avatar still waits at 7. The avatar must stay, and the camera,
    // moved by the drag and the wheel, must be back at stop 7.
    Claim(108);
    world.Run(2);
    ExpectRestAt(7);

    Claim(107);
    // Starts at the resting height. The exchange returns the previous height and stores the new
    // one, so a jump of more than 0.1 between two polls fails even though the lobby is refreshed
    // at each poll.
    float before = RoadPath::Height(7) - 3;
    player.WaitUntil([&] {
        Lobby::Refresh();
        float now = road->Avatar().node.Position().y;
        EXPECT_NEAR(now, std::exchange(before, now), 0.1f);
        return road->Avatar().Stop() == 9;
    });
    ExpectRestAt(9);
    // The six earlier claims and these two leave 16 - 8 = 8 monsters.
    EXPECT_EQ(Monsters(), 8u);
}

TEST_F(WaveRoadTest, ARefusedClaimChangesNothingAndCanBeRepeated) {
    ExpectRestAt(7);
    // Only the server's record is lowered. The client was loaded with wave 42 and still offers the
    // claim, which the server then refuses.
    player.OnServer([](Player& saved) { saved.role.waveGroupList.front().bestWave = 30; });
    player.TapAt(MarkerOf(107));
    world.Run(3);
    ExpectRestAt(7);
    player.OnServer([](Player& saved) { saved.role.waveGroupList.front().bestWave = 42; });
    Claim(107);
    ExpectRestAt(8);
    EXPECT_EQ(player.Text("scrollCountGauge"), Format("{0} / 10", player.Role().GetItemCount(ItemType::Scroll)));
}

TEST_F(WaveRoadTest, TheCameraIsDraggedWithinTheRoadButNotThroughTheInterface) {
    ExpectRestAt(7);
    const float rest = CameraY();
    player.Drag(Vec2(0, rest + 9), Vec2(0, rest));  // From the top bar.
    world.Run(1);
    EXPECT_EQ(CameraY(), rest);

    // The drag starts on a claimable marker: it must scroll the road and not count as a tap.
    Vec2 marker = MarkerOf(107);
    player.Drag(marker, marker - Vec2(0, 3));
    world.Run(2);
    EXPECT_GT(CameraY(), rest + 2.9f);
    EXPECT_FALSE(player.Role().IsWaveRoadRewarded(1, 107));

    // Twelve drags of 7 would go far past the end, so the camera must stop at its upper limit.
    for (int i = 0; i < 12; ++i) player.Drag(Vec2(0, CameraY() + 3), Vec2(0, CameraY() - 4));
    world.Run(1);
    EXPECT_FLOAT_EQ(CameraY(), 88.88f);
    player.Tap("airplaneButton");
    player.WaitFor("airplaneText");
    // The button for changing the mode isn't offered while stops are still unclaimed.
    EXPECT_FALSE(player.Sees("moveModeButton"));
}

TEST_F(WaveRoadTest, TheOffersLeaveMarkersFreeOnATallScreen) {
    // Seven stops are claimed and wave 42 is reached, so stop 8 is the one to claim.
    SetProgress(42, 35);
    player.Do([] { Service<Screen>().SetSize(1080, 2400); });
    ExpectRestAt(8);
    player.TapAt(MarkerOf(108) + Vec2(-0.6f, 0.6f));  // The edge of the card, next to the weekly offer.
    CloseRewards();
    EXPECT_TRUE(player.Role().IsWaveRoadRewarded(1, 108));
}

TEST_F(WaveRoadTest, TheLastClaimLeadsToTheAirplaneWhichFliesToTheHardRoad) {
    SetProgress(80, 75);
    player.Tap("VersionBannerPopup/close");  // A player who has come this far is shown the new hero.
    ExpectRestAt(16);
    Claim(116);
    ExpectRestAt(RoadPath::LastStop);
    EXPECT_EQ(Monsters(), 0u);

    player.Tap("moveModeButton");
    player.Tap("ChangeModePopup/合作模式");
    player.Tap("CooperationModePopup/困难");
    player.WaitUntil([&] { return player.Role().currentWaveGroup == 2; });
    // Nothing is claimed in wave group 2, so its road starts at stop 1 with all 16 monsters.
    ExpectRestAt(1);
    EXPECT_EQ(player.Text("LobbyPlayer/modeText"), "困难");
    EXPECT_EQ(Monsters(), 16u);
    // The road of the previous group must be gone, not merely covered by the new one.
    player.Do([] { EXPECT_EQ(Service<Stage>().Root().GetAllBelow<WaveRoad>().size(), 1u); });
}

}  // namespace

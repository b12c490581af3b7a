// One account on two devices: a person takes it over by starting the game. Whatever the device that was left does by
// itself yields to the one in use, and tells whoever returns to it.
#include <gtest/gtest.h>

#include "Battle/Session/SessionLauncher.h"
#include "Data/ResetCalculator.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Support/TestPlayer.h"

namespace {

constexpr const char* InUseElsewhere = "SystemPopup/你的账号在另一台设备上登录了。";

struct Devices {
    TestWorld world{Accounts::Fresh};
    TestPlayer left{world, {.name = "laptop", .account = "me"}};
    std::optional<TestPlayer> used;

    void UseTheOther() {
        used.emplace(world, TestPlayer::Options{.name = "pc", .account = "me"});
        used->Do([] { MatchingHelper::PlayPractice(1); });
        used->WaitForBattle();
    }
    void Cut(TestPlayer& one, bool isCut) {
        one.Do([=] { Service<Faults>().plan = [=](ConnectionStep, std::string_view) { return Fault{.cut = isCut}; }; });
    }
    void PassMidnight() {
        world.MoveClock(left.Do(ResetCalculator::GetRemainThisDay) - TimeSpan::Seconds(5));
        world.Run(150);  // The daily login waits up to two minutes.
    }
};

struct Absence {
    const char* name;
    void (*play)(Devices&);
};
const Absence Absences[] = {
    {"Awake", [](Devices& two) { two.UseTheOther(); }},
    {"AsleepForAMoment",
     [](Devices& two) {
         two.left.CloseLid();
         two.UseTheOther();
         two.left.OpenLid();
     }},
    {"AsleepLongerThanItsSession",
     [](Devices& two) {
         two.left.CloseLid();
         two.world.Run(70);
         two.UseTheOther();
         two.left.OpenLid();
     }},
    {"AsleepLongerThanItsToken",
     [](Devices& two) {
         two.left.CloseLid();
         two.world.Run(70);
         two.world.MoveClock(TimeSpan::Hours(8));
         two.UseTheOther();
         two.left.OpenLid();
     }},
    {"Minimised",
     [](Devices& two) {
         two.left.Do([] { Service<Stage>().AppPause(true); });
         two.UseTheOther();
         two.left.Do([] { Service<Stage>().AppPause(false); });
     }},
    {"MinimisedAtMidnight",
     [](Devices& two) {
         two.left.Do([] { Service<Stage>().AppPause(true); });
         two.UseTheOther();
         two.PassMidnight();
     }},
    {"Offline",
     [](Devices& two) {
         two.Cut(two.left, true);
         two.world.Run(30);
         two.UseTheOther();
         two.Cut(two.left, false);
     }},
    {"WakesDuringARestartOfTheServer",
     [](Devices& two) {
         two.left.CloseLid();
         two.UseTheOther();
         two.Cut(*two.used, true);
         two.world.RestartServers();
         two.left.OpenLid();
         two.world.Run(20);
         two.Cut(*two.used, false);
     }},
};

struct TwoDevicesTest : testing::TestWithParam<Absence> {};
INSTANTIATE_TEST_SUITE_P(, TwoDevicesTest, testing::ValuesIn(Absences), [](const auto& one) { return one.param.name; });

TEST_P(TwoDevicesTest, TheOneThatWasLeftYields) {
    Devices two;
    GetParam().play(two);
    two.left.WaitFor(InUseElsewhere, 60);
    two.world.Run(60);
    EXPECT_FALSE(two.used->Sees("SystemPopup"));
    two.used->WaitForBattle(0);
    auto answer = two.used->Do([] { return Send(Role_Ping{}); });
    EXPECT_TRUE(two.world.RunUntil([&] { return answer.Finished(); })) << "the device in use lost its session";

    two.left.Restart();  // Now a person uses it again.
    two.used->WaitFor(InUseElsewhere);
    two.left.WaitForLobby();
    two.world.Run(60);
    EXPECT_FALSE(two.left.Sees("SystemPopup"));
}

TEST(TwoDevicesBattleTest, BattleMovesToTheDeviceInUse) {
    TestWorld world{Accounts::Fresh};
    TestPlayer mate{world, "mate"}, left{world, {.name = "laptop", .account = "me"}};
    for (TestPlayer* player : {&mate, &left}) player->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    mate.WaitForBattle();
    left.WaitForBattle();
    left.CloseLid();
    TestPlayer used{world, {.name = "pc", .account = "me", .waitsForLobby = false}};
    used.WaitForBattle();
    left.OpenLid();
    left.WaitFor(InUseElsewhere);
    world.Run(20);
    EXPECT_FALSE(used.Sees("SystemPopup"));
    used.WaitForBattle(0);
}

}  // namespace

// One account on two devices: a person takes it over by starting the game. Whatever the device that was left does by
// itself yields to the one in use, and tells whoever returns to it.
#include <gtest/gtest.h>

#include "Data/ResetCalculator.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "Mutator.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Lobby/LobbyRules.h"
#include "Seeds.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

// The tests wait for this exact popup on the device that must yield, but check the device in use
// for the bare "SystemPopup", so that any system popup there fails them.
constexpr const char* InUseElsewhere = "SystemPopup/您的账号在其他地方重复登录，点击退出！！！";

// The second device stays empty until UseTheOther, because constructing a TestPlayer starts its
// game and thereby takes the account. The world comes first, so it outlives the players that refer
// to it.
struct Devices {
    TestWorld world{Accounts::Fresh};
    TestPlayer left{world, {.name = "laptop", .account = "me"}};
    std::optional<TestPlayer> used;

    void UseTheOther() {
        used.emplace(world, TestPlayer::Options{.name = "pc", .account = "me"});
        used->Do([] { MatchingHelper::PlayPractice(1); });
        used->WaitForBattle();
    }
    // Stops five seconds short of the day's end, so that midnight comes while the world runs
    // instead of being skipped by the jump. With three hours left, the clock moves by 2:59:55.
    void PassMidnight() {
        world.MoveClock(left.Do(ResetCalculator::GetRemainThisDay) - TimeSpan::Seconds(5));
        world.Run(150);  // The daily login waits up to two minutes.
    }
};

// A play has to call UseTheOther, since the test dereferences the second device right afterwards.
// The name becomes the test's suffix and must be unique.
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
         // The game is still minimised when the play ends, so the notice has to appear without
         // anyone returning to the window.
         two.PassMidnight();
     }},
    {"Offline",
     [](Devices& two) {
         two.left.SetFault({.cut = true});
         two.world.Run(30);
         two.UseTheOther();
         two.left.SetFault({});
     }},
    {"WakesDuringARestartOfTheServer",
     [](Devices& two) {
         two.left.CloseLid();
         two.UseTheOther();
         // The device in use is cut off across the restart, so for the next 20 seconds the waking
         // one is alone in reaching a server that has just started. It must not win the account by
         // being first.
         two.used->SetFault({.cut = true});
         two.world.RestartServers();
         two.left.OpenLid();
         two.world.Run(20);
         two.used->SetFault({});
     }},
};

struct TwoDevicesTest : testing::TestWithParam<Absence> {};
INSTANTIATE_TEST_SUITE_P(, TwoDevicesTest, testing::ValuesIn(Absences), [](const auto& one) { return one.param.name; });

TEST_P(TwoDevicesTest, TheOneThatWasLeftYields) {
    Devices two;
    GetParam().play(two);
    two.left.WaitFor(InUseElsewhere, 60);
    // The notice alone isn't enough: the yielding device gets another minute in which a retry of
    // its own could still throw out the other one.
    two.world.Run(60);
    EXPECT_FALSE(two.used->Sees("SystemPopup"));
    two.used->WaitForBattle(0);
    // A battle can stay on the screen after its session is gone, so a request has to make the
    // round trip too.
    auto answer = two.used->Do([] { return Send(Role_Ping{}); });
    EXPECT_TRUE(two.world.RunUntil([&] { return answer.Finished(); })) << "the device in use lost its session";

    // The same takeover in the opposite direction: a restart counts as a person's choice, so now
    // the second device must give way and the first must keep the account.
    two.left.Restart();  // Now a person uses it again.
    two.used->WaitFor(InUseElsewhere);
    two.left.WaitForLobby();
    two.world.Run(60);
    EXPECT_FALSE(two.left.Sees("SystemPopup"));
}

// Leaving and waking are separate steps because the test starts the other device between them.
// Both are called unconditionally, so a departure with nothing to do needs empty functions instead
// of null.
struct Departure {
    const char* name;
    void (*leave)(TestPlayer&);
    void (*wake)(TestPlayer&);
};
const Departure Departures[] = {
    {"Awake", [](TestPlayer&) {}, [](TestPlayer&) {}},
    {"Asleep", [](TestPlayer& left) { left.CloseLid(); }, [](TestPlayer& left) { left.OpenLid(); }},
    {"Minimised", [](TestPlayer& left) { left.Do([] { Service<Stage>().AppPause(true); }); },
     [](TestPlayer& left) { left.Do([] { Service<Stage>().AppPause(false); }); }},
    {"Offline", [](TestPlayer& left) { left.SetFault({.cut = true}); }, [](TestPlayer& left) { left.SetFault({}); }},
};

struct TwoDevicesBattleTest : testing::TestWithParam<Departure> {};
INSTANTIATE_TEST_SUITE_P(, TwoDevicesBattleTest, testing::ValuesIn(Departures),
                         [](const auto& one) { return one.param.name; });

TEST_P(TwoDevicesBattleTest, BattleMovesToTheDeviceInUse) {
    TestWorld world{Accounts::Fresh};
    TestPlayer mate{world, "mate"}, left{world, {.name = "laptop", .account = "me"}};
    // Both ask for a match before either is waited for; waiting for the first one's battle inside
    // the loop would leave it without a partner.
    for (TestPlayer* player : {&mate, &left}) player->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    mate.WaitForBattle();
    left.WaitForBattle();
    GetParam().leave(left);
    // This device doesn't ask for a match. It skips the wait for the lobby because it is expected
    // to land straight in the battle that the laptop started.
    TestPlayer used{world, {.name = "pc", .account = "me", .waitsForLobby = false}};
    used.WaitForBattle();
    world.Run(10);
    GetParam().wake(left);
    left.WaitFor(InUseElsewhere, 60);
    world.Run(40);
    EXPECT_FALSE(used.Sees("SystemPopup"));
    used.WaitForBattle(0);
    // The partner's battle must survive the takeover undisturbed as well.
    EXPECT_FALSE(mate.Sees("SystemPopup"));
    mate.WaitForBattle(0);
}

// An opened laptop needs some seconds to find its network, in which a person may answer the errors that it shows.
TEST(TwoDevicesErrorTest, AnsweredNetworkErrorsDontTakeTheAccountBack) {
    TestWorld world{Accounts::Fresh};
    TestPlayer mate{world, "mate"}, left{world, {.name = "laptop", .account = "me"}};
    for (TestPlayer* player : {&mate, &left}) player->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    left.WaitForBattle();
    left.SetFault({.cut = true});
    TestPlayer used{world, {.name = "pc", .account = "me", .waitsForLobby = false}};
    used.WaitForBattle();
    world.Run(25);
    // The second error is awaited only after the first was answered, and the network returns after
    // both, so each tap happens while the laptop is still cut off.
    for (const char* error : {"~与战场的连接中断了", "~目前网络"}) {
        left.WaitFor(std::string("SystemPopup/") + error);
        left.Tap("SystemPopup/okButton");
    }
    left.SetFault({});
    left.WaitFor(InUseElsewhere, 60);
    world.Run(20);
    EXPECT_FALSE(used.Sees("SystemPopup"));
    used.WaitForBattle(0);
}

// Somebody starts the game while the device has no network, and then uses another one.
TEST(TwoDevicesStartTest, StartThatWaitsForANetworkYields) {
    TestWorld world{Accounts::Fresh};
    // Installed before the game boots, so that even its first connection fails. SetFault needs a
    // constructed player and would come too late for that.
    auto isOffline = [] {
        Service<Faults>().plan = [](ConnectionStep, std::string_view) { return Fault{.cut = true}; };
    };
    TestPlayer left{world, {.name = "laptop", .account = "me", .waitsForLobby = false, .beforeBoot = isOffline}};
    world.Run(20);
    // The laptop was started first but reaches the server last. What counts is the order in which
    // the person started the games, so the laptop has to yield.
    TestPlayer used{world, {.name = "pc", .account = "me"}};
    world.Run(20);
    left.SetFault({});
    left.WaitFor(InUseElsewhere, 60);
    world.Run(20);
    EXPECT_FALSE(used.Sees("SystemPopup"));
}

// One person uses three devices in turn and leaves the others as people do: awake, asleep, minimised, offline, or
// started without a network. These also change by themselves, over midnights and restarts of the server.
class Household {
  public:
    explicit Household(uint32_t seed) {
        dice.random.seed(seed);
        for (const char* name : {"pc", "laptop", "tablet"}) devices.push_back(std::make_unique<Device>(world, name));
    }

    void Live() {
        // Device 0 is already the one in use and simply goes online; the other two start offline
        // and have to yield to it.
        for (size_t device = 0; device < devices.size(); ++device) StartWithoutNetwork(device);
        constexpr double Pauses[] = {0.1, 1, 5, 20, 70};
        for (int event = 0; event < 25; ++event) {
            size_t any = dice.Below(devices.size());
            // Of ten equally likely values, 6 to 9 fall to the default, so four events in ten
            // change how a device was left and two in ten are purchases.
            switch (dice.Below(10)) {
                case 0: world.RestartServers(); break;
                case 1: world.MoveClock(TimeSpan::Hours(static_cast<int>(dice.Below(30)))); break;
                case 2: StartWithoutNetwork(any); break;
                case 3: Use(any); break;
                case 4:
                case 5: Buy(); break;
                default: Change(*devices[any]);
            }
            world.Run(Pauses[dice.Below(std::size(Pauses))]);
        }
        // The list copies the device in use before the loop changes it. If that is 1, the order is
        // 1, 0, 1, 2: first the current device without a switch, then a takeover by each.
        for (size_t device : {used, size_t{0}, size_t{1}, size_t{2}}) {
            Use(device);
            ExpectConsistent();
        }
    }

  private:
    // The flags must stay above the game, because its constructor may already run Connect, which
    // reads isOffline. That callback also captures this, so a Device must not move; hence the
    // unique_ptr in the vector.
    struct Device {
        bool isAsleep = false, isMinimised = false, isOffline = true;
        TestPlayer game;

        Device(TestWorld& world, const char* name)
            : game(world,
                   {.name = name, .account = "me", .waitsForLobby = false, .beforeBoot = [this] { Connect(); }}) {}
        // Acts on the services of whichever game is running, so call it from within that game's Do
        // or its boot. The plan holds a copy of the flag and has to be installed again after each
        // change.
        void Connect() const {
            Service<Faults>().plan = [cut = isOffline](ConnectionStep, std::string_view) { return Fault{.cut = cut}; };
        }
        void Set(bool asleep, bool minimised, bool offline) {
            // The lid and the pause act only on a change, so setting the same state twice doesn't
            // send a second sleep or pause.
            if (std::exchange(isAsleep, asleep) != asleep) asleep ? game.CloseLid() : game.OpenLid();
            isOffline = offline;
            game.Do([&] {
                Connect();
                if (std::exchange(isMinimised, minimised) != minimised) Service<Stage>().AppPause(minimised);
            });
        }
    };

    void Change(Device& device) { device.Set(dice.Below(3) == 0, dice.Below(3) == 0, dice.Below(3) == 0); }

    void StartWithoutNetwork(size_t device) {  // And go back to the device in use.
        // There is no other device to go back to in this case, and waiting for the notice below
        // would be in vain.
        if (device == used) return Use(device);
        devices[device]->Set(false, false, true);
        devices[device]->game.Restart();
        // Gives the offline start time to run into its errors before the person turns back and the
        // network returns.
        world.Run(40);
        Use(used);
        devices[device]->Set(false, false, false);
        devices[device]->game.WaitFor(InUseElsewhere, 120);
    }

    // The person finds the game as they left it, or starts it again if they have played elsewhere since.
    void Use(size_t device) {
        TestPlayer& game = devices[device]->game;
        devices[device]->Set(false, false, false);
        // A switch from 0 to 2 makes the exchange return 0, so device 2 must first show that it
        // has yielded, and only its restart takes the account. Staying on the same device skips
        // both.
        if (std::exchange(used, device) != device) {
            game.WaitFor(InUseElsewhere, 120);
            game.Restart();
        }
        game.WaitForLobby(120);
        world.Run(15);
        // A failure here leaves only this function; the callers carry on.
        ASSERT_FALSE(game.Sees(InUseElsewhere)) << "the device in use was thrown out";
    }

    void Buy() {
        if (devices[used]->isAsleep) return;
        devices[used]->game.Do([] {
            // Detached, so the purchase is still under way when the next event strikes, be it a
            // restart of the server or a switch of devices.
            if (OutGameClient::IsLoggedIn()) Controller::Shop::BuyProduct(6001).Detach();
        });
    }

    // Compares copies of the device's and the server's record. Both get the same recharge, so that
    // only real differences remain, and an empty JSON object means none. The count of purchases
    // must equal that of paid orders, which catches goods delivered twice as well as lost ones.
    void ExpectConsistent() {
        TestPlayer& game = devices[used]->game;
        GDRole known = game.Role();
        game.OnServer([&](Player& player) {
            GDRole stored = player.role;
            game.Do([&] {  // The lobby recharges its copy's stamina ahead of the server.
                for (GDRole* role : {&known, &stored}) LobbyRules::RechargeStamina(*role);
            });
            EXPECT_EQ(KivUtils::B2J(KivUtils::Difference(known, stored)), "{}") << "the device's record differs";
            EXPECT_TRUE(stored.orderList.empty()) << "paid goods weren't delivered";
            EXPECT_EQ(stored.totalIAPCount, player.file.paidOrders.size());
        });
    }

    TestWorld world{Accounts::Fresh};
    Mutator dice;
    std::vector<std::unique_ptr<Device>> devices;
    // Starts at 0 so that the first Use(0) is no switch; otherwise it would wait for a notice that
    // nobody has caused.
    size_t used = 0;
};

struct DevicesInTurnTest : testing::TestWithParam<uint32_t> {};
TEST_P(DevicesInTurnTest, TheOneInUseKeepsTheAccount) { Household(GetParam()).Live(); }
INSTANTIATE_TEST_SUITE_P(Seed, DevicesInTurnTest, testing::ValuesIn(Seeds("DEVICES_SEEDS", {0, 1, 2, 3})),
                         testing::PrintToStringParamName());

}  // namespace

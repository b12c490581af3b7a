// Starting the game on somebody's own machine: whose ports and files it finds there, and that a player stays who they
// are.
#include <gtest/gtest.h>

#include "Backstage/Client.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/TempFolder.h"
#include "Engine/Web/Faults.h"
#include "Framework/LocalizationManager.h"
#include "OutGame/LoginController.h"

namespace {

// Programs of others that listen on two ports and never answer.
struct Strangers {
    // A loop of their own, which nothing here steps: the ports are taken, but a connection to them
    // gets no reply.
    std::unique_ptr<MainLoop> loop = NewLoop();
    std::vector<Own<WebServer>> listening;

    // Port 0 lets the system choose a free port, which Port then tells.
    void Take(uint16_t port = 0) {
        UseLoop mine(loop.get());
        listening.push_back(Make<WebServer>(port));
    }
    uint16_t Port(size_t i) const { return listening[i]->Port(); }
    ~Strangers() {
        // The servers are released here, while their own loop is current. Left to the member's
        // destructor, they would go after this scope had ended.
        UseLoop mine(loop.get());
        listening.clear();
    }
};

struct FirstStartTest : testing::Test {
    TempFolder home;
    std::string log;
    // Declared after the log, so the subscription ends before the string it writes to is
    // destroyed.
    Subscription listening = Log::Listen([this](LogLevel, const std::string& line) { log += line + "\n"; });
    std::vector<std::unique_ptr<Client>> windows;
    uint16_t gamePort = FreePort(), relayPort = FreePort();
    int64_t clock = 1'800'000'000'000'000;  // In Unix microseconds. It follows the frames, because logins compare both.

    // Binds a port chosen by the system, reads its number and releases it at once, so that a test
    // can hand it to a client or a stranger.
    static uint16_t FreePort() {
        MainLoop loop;
        return Make<WebServer>()->Port();
    }
    // Opens a client on the shared home folder and ports. The device name selects its subfolder,
    // so opening the same name again continues with the same files. Without a name in the
    // settings, the client has to find its own account.
    Client& Open(const std::string& device, bool isNamed = true) {
        auto settings = [&] {
            Service<Preferences>().Open(home.path / device / "preferences.json");
            TurnOffTutorials();
            Loop().SetUtcMicroseconds(clock);
            if (!isNamed) Settings<DesktopSdkSettings>().player.clear();
        };
        windows.push_back(std::make_unique<Client>(home.path, device, gamePort, relayPort, settings));
        return *windows.back();
    }
    bool Wait(double seconds, const std::function<bool()>& test) {
        // All windows advance by 25 ms per pass and the clock by 25,000 microseconds, so five
        // seconds take about 200 passes. The test is asked again at the end, for the last step's
        // effect.
        for (; seconds > 0 && !test(); seconds -= 0.025, clock += 25'000) {
            for (auto& window : windows) window->Do([&] { window->loop.Step(RealMs(25)); });
        }
        return test();
    }
    // Reaching the lobby doesn't prove that the servers still answer, so a ping follows.
    bool CanPlay(Client& window) {
        if (!Wait(60, [&] { return window.InLobby(); })) return false;
        constexpr int Seconds = 20;
        bool isAnswered = false;
        auto ask = [&]() -> Task<> { isAnswered = co_await LoginController::IsPingOk(Seconds); };
        window.Do([&] { ask().Detach(); });
        // One second more than the ping's own limit, because the detached task writes to a local
        // variable of this method.
        return Wait(Seconds + 1, [&] { return isAnswered; });
    }
    // Returns 0 if the client can't play. The windows are closed so that the next start reads
    // everything from the files again.
    int64_t RoleOfOwnAccount() {
        Client& window = Open("me", false);
        int64_t role = CanPlay(window) ? window.Role() : 0;
        windows.clear();
        return role;
    }
};

TEST_F(FirstStartTest, PortsOfStrangersAreLeftAlone) {
    Strangers strangers;
    strangers.Take(gamePort);
    strangers.Take(relayPort);
    Client& first = Open("first");
    EXPECT_TRUE(CanPlay(first)) << log;
    Client& second = Open("second");
    EXPECT_TRUE(CanPlay(second)) << log;
    // The second client plays on the servers of the first instead of starting its own.
    EXPECT_TRUE(first.backstage->servers && !second.backstage->servers);

    uint16_t used = first.backstage->Server().Web().Port();
    windows.erase(windows.begin());
    // With the old port taken by a stranger, the second client can't simply reopen the servers
    // where they were.
    strangers.Take(used);
    EXPECT_TRUE(Wait(5, [&] { return second.backstage->servers.has_value(); })) << log;
    EXPECT_TRUE(CanPlay(second)) << log;
}

TEST_F(FirstStartTest, PlayerStaysTheSameWhenTheSettingsAreLost) {
    int64_t role = RoleOfOwnAccount();
    ASSERT_NE(role, 0);
    home.Write("me/preferences.json", "{");
    EXPECT_EQ(RoleOfOwnAccount(), role);

    std::string account = home.Read("me/Accounts/local.key");
    // An empty key and a short one must both stop the start, because silently making a new account
    // would lose the player's progress.
    for (const char* damage : {"", "1b1f3dea-cf73-4f94"}) {
        home.Write("me/Accounts/local.key", damage);
        try {
            Open("me", false);
            ADD_FAILURE() << "a new account replaces the old one";
        } catch (const std::exception& error) {
            EXPECT_TRUE(std::string(error.what()).contains("me/Accounts/local.key is damaged")) << error.what();
        }
    }

    // Older versions kept the account in the settings.
    for (const char* settings : {"preferences.json", "preferences.json.broken"}) {
        // Removes the key file too, so the account can come from the settings alone.
        std::filesystem::remove_all(home.path / "me");
        // The closing brace is missing, so the account must be recovered even from settings that
        // aren't valid JSON.
        home.Write(std::string("me/") + settings, R"({"Language":4,"DesktopPlayer":")" + account + "\"");
        EXPECT_EQ(RoleOfOwnAccount(), role) << settings;
    }
}

TEST_F(FirstStartTest, FullDiskIsReported) {
    // The account is created while writing still works; only the second start meets the full disk.
    ASSERT_NE(RoleOfOwnAccount(), 0);
    Client& window = Open("me", false);
    window.Do([] { Service<Faults>().diskIsFull = true; });
    ASSERT_TRUE(Wait(30, [&] { return window.Asked(); }));
    window.Do([] { EXPECT_EQ(Client::Dialog()->Data.Message, LocalizationManager::GetText("refusal_not_saved")); });
}

}  // namespace

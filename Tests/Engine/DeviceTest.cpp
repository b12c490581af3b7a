/*
 * Covers what ties the game to its machine: stored preferences, browser, clipboard, network,
 * random numbers and the log file. The fixture supplies a main loop, the Device service, a
 * temporary folder and a list of the errors logged meanwhile. Tests replace the functions that
 * Device holds for browser and interfaces where the real ones would disturb the machine or vary,
 * and start real processes or sockets where that is the point.
 */
#include <gtest/gtest.h>
#include <signal.h>

#include <thread>

#include "Engine/Device.h"
#include "Engine/LogFile.h"
#include "Engine/MainLoop.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Engine/Web/WebServer.h"
#include "TempFolder.h"

namespace {

struct DeviceTest : testing::Test {
    MainLoop loop;
    Device& device = Service<Device>();
    TempFolder folder;
    std::vector<std::string> errors;
    // Declared after the list it writes to: members are destroyed in reverse order, so the
    // subscription goes first.
    Subscription log = Log::Listen([this](LogLevel level, const std::string& text) {
        if (level == LogLevel::Error) errors.push_back(text);
    });
};

TEST_F(DeviceTest, KeepsPreferences) {
    std::filesystem::path file = folder.path / "deep/settings.json";
    Preferences first;
    // The folder "deep" doesn't exist yet and has to be created on the way.
    first.Open(file);
    first.SetText("名字", "\"金\"\n");
    first.SetInt("Language", 4);
    first.SetFloat("EffectVolume", 1);
    first.SetFloat("BGMVolume", 0.1f);
    first.SetBool("IsMuteSound", true);
    first.SetBool("gone", true);
    first.Delete("gone");
    first.SetText("partner", "bad\xE9");

    Preferences second;
    // The first object is still alive and Save was not called, so every setter must have written
    // the file by itself.
    second.Open(file);
    EXPECT_EQ(second.GetText("名字"), "\"金\"\n");
    EXPECT_EQ(second.GetInt("Language"), 4);
    EXPECT_EQ(second.GetFloat("EffectVolume"), 1);
    EXPECT_EQ(second.GetFloat("BGMVolume"), 0.1f);
    // A bool is stored as the text "True", so it can also be read as text.
    EXPECT_EQ(second.GetText("IsMuteSound"), "True");
    EXPECT_TRUE(second.GetBool("IsMuteSound"));
    EXPECT_FALSE(second.Has("gone"));
    EXPECT_EQ(second.GetText("partner"), "bad\uFFFD") << "a text from outside must not break the file";
    // Asking for a number where a text is stored gives the default passed in.
    EXPECT_EQ(second.GetInt("名字", 7), 7) << "of another type";
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1)
        << "no temporary file is left";
}

TEST_F(DeviceTest, RenamesCorruptPreferences) {
    // The closing brace is missing. Open logs one error and starts empty, and the damaged content
    // survives under another name, so the next write can't destroy it.
    std::filesystem::path file = folder.Write("settings.json", "{\"Language\": 4");
    Preferences preferences;
    preferences.Open(file);
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_EQ(preferences.GetInt("Language"), 0);
    preferences.SetInt("Language", 1);
    EXPECT_EQ(folder.Read("settings.json"), R"({"Language":1})");
    EXPECT_EQ(folder.Read("settings.json.broken"), "{\"Language\": 4");
    // /dev/null is not a directory, so nothing can be created below it and each write fails.
    preferences.Open("/dev/null/settings.json");
    preferences.SetInt("Language", 2);
    EXPECT_EQ(preferences.GetInt("Language"), 2) << "a full disk must not change the game";
    EXPECT_FALSE(preferences.Save());
}

TEST_F(DeviceTest, OpensWebAddressesOnly) {
    std::vector<std::string> opened;
    device.browser = [&](const std::string& address) { opened.push_back(address); };
    for (const char* address : {"https://example.com/a", "file:///etc/passwd", "-help", ""})
        device.OpenAddress(address);
    EXPECT_EQ(opened, std::vector<std::string>{"https://example.com/a"});
    device.SetClipboard("金币");
    EXPECT_EQ(device.Clipboard(), "金币");
}

TEST_F(DeviceTest, DetectsANetwork) {
    using Kind = NetworkInterface::Kind;
    std::vector<NetworkInterface> real = device.interfaces(),
                                  list{{"lo", Kind::Loopback, true}, {"wlan0", Kind::Wireless, false}};
    // Asks the real machine once, before the function is replaced below.
    EXPECT_EQ(std::ranges::count(real, Kind::Loopback, &NetworkInterface::kind), 1);
    device.interfaces = [&] { return list; };
    // An interface that is up but only loops back doesn't count, and the wireless one is down.
    EXPECT_FALSE(device.Reachable());
    list[1].up = true;
    EXPECT_TRUE(device.Reachable());
    list[1].up = false;
    // With the server on the same machine no network is needed.
    device.serverIsHere = true;
    EXPECT_TRUE(device.Reachable());
}

TEST_F(DeviceTest, BrowserThatStaysOpenDoesNotHoldTheServersPort) {
    // Stands in for the system's browser. It writes down its process id, and exec keeps that id
    // for the sleep, so the kill at the end hits the right process.
    std::filesystem::permissions(folder.Write("xdg-open", "#!/bin/sh\necho $$ > \"$0.pid\"\nexec sleep 60\n"),
                                 std::filesystem::perms(0700));
    std::string path = std::getenv("PATH");
    // The folder comes first in the search path, so the script is found before an installed
    // xdg-open.
    setenv("PATH", (folder.path.string() + ":" + path).c_str(), 1);
    auto server = Make<WebServer>();
    uint16_t port = server->Port();
    Device::SystemBrowser("https://game.example");
    setenv("PATH", path.c_str(), 1);
    pid_t browser = 0;
    // The script runs in its own time, so its file is polled, at most 5000 times with a pause of 1
    // ms.
    for (int tries = 0; tries < 5000 && browser == 0; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        browser = std::atoi(folder.Read("xdg-open.pid").c_str());
    }
    ASSERT_NE(browser, 0);
    server.Reset();
    // If the browser had inherited the listening socket, the port would still be taken after the
    // server has gone, and this would throw.
    EXPECT_NO_THROW(Make<WebServer>(port));
    kill(browser, SIGKILL);
}

TEST_F(DeviceTest, PingsWithinItsLimit) {
    std::optional<bool> answer;
    auto ask = Start([&]() -> Task<> { answer = co_await device.Ping("127.0.0.1"); });
    // The coroutine goes on only when the loop is stepped. Sleeping 1 ms per step keeps loop time
    // close to real time, and the limit ends the test if no answer comes.
    for (int frame = 0; frame < 5000 && !ask.Finished(); ++frame) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        loop.Step(RealMs(1));
    }
    EXPECT_TRUE(answer.has_value()) << "either result is fine, as not every machine permits pings";
}

TEST_F(DeviceTest, RandomIsSeededAndInRange) {
    Random& random = Service<Random>();
    random.Seed(7);
    std::string guid = random.Guid();
    std::array<int, 3> seen{};
    for (int i = 0; i < 300; ++i) {
        // The upper bound of whole numbers is excluded: -1, 0 and 1 become the indices 0 to 2, and
        // at() throws on any other. Of 300 draws about 100 fall on each.
        ++seen.at(static_cast<size_t>(random.Range(-1, 2) + 1));
        float between = random.Range(2.0f, 3.0f);
        EXPECT_TRUE(between >= 2 && between <= 3);
        EXPECT_LE(glm::length(random.InCircle()), 1.0001f);
    }
    EXPECT_TRUE(std::ranges::all_of(seen, [](int count) { return count > 60; }));
    EXPECT_EQ(random.Range(5, 5), 5);
    EXPECT_EQ(guid.size(), 36u);
    // Position 14 holds the version of a random GUID, position 19 its variant, which is one of
    // four digits.
    EXPECT_EQ(guid[14], '4');
    EXPECT_TRUE(std::string_view("89ab").contains(guid[19])) << guid;
    EXPECT_NE(random.Guid(), guid);
    // The GUID comes from the same seeded sequence, so the seed brings back the first one.
    random.Seed(7);
    EXPECT_EQ(random.Guid(), guid);
}

TEST_F(DeviceTest, KeepsTheLogOfThePreviousRun) {
    // The LogFile lives for one call, so each call acts as one run of the game. Opening the next
    // moves the existing log to log.txt.old.
    auto run = [&](std::string_view text, size_t maxSize = 1000) {
        LogFile file(folder.path / "log.txt", maxSize);
        Log::Info("{}", text);
        Log::Warning("after {}", text);
    };
    run("a");
    run("b");
    EXPECT_TRUE(folder.Read("log.txt").ends_with(" Warning: after b\n"));
    EXPECT_FALSE(folder.Read("log.txt").contains("after a"));
    EXPECT_TRUE(folder.Read("log.txt.old").ends_with(" Warning: after a\n"));

    // The first line exceeds the limit of 1 byte, so it moves to the old file, replacing that of
    // run b, and the warning begins a new log.
    run("c", 1);  // Too large after its first line.
    EXPECT_TRUE(folder.Read("log.txt").ends_with(" Warning: after c\n"));
    EXPECT_TRUE(folder.Read("log.txt.old").ends_with(" c\n"));
}

}  // namespace

/*
 * Checks the framework's small helpers: repeated attempts, network requests and checks, saved
 * variables, colours, geometry, random numbers and logging. Tests that depend on time drive the
 * main loop themselves and compare its clock, so pauses of whole seconds don't slow them down.
 * Outcome turns a task's result or exception, and the seconds it took, into one string such as
 * "true 0s".
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Device.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/LayoutGroup.h"
#include "Framework/Extensions.h"
#include "Framework/GameLog.h"
#include "Framework/NetworkHelper.h"
#include "Framework/PlayerVariable.h"
#include "Framework/Settings.h"
#include "Framework/TryHelper.h"
#include "Framework/XRandom.h"

namespace {

struct HelpersTest : testing::Test {
    MainLoop loop;
    std::vector<int> failed;

    template <class T>
    std::string Outcome(Task<T> task) {  // The task's result or error, and how long it took.
        std::string outcome;
        double begin = loop.RealTime().value;
        // The wrapper catches the task's exception, so a failing task also finishes and the loop
        // below ends. A task that finishes without waiting takes no steps, hence "0s".
        auto watch = Start([&]() -> Task<> {
            try {
                outcome = fmt::format("{}", co_await task);
            } catch (const std::exception& error) {
                outcome = error.what();
            }
        });
        while (!watch.Finished()) loop.Step(RealMs(100));
        return fmt::format("{} {:.0f}s", outcome, loop.RealTime().value - begin);
    }
};

TEST_F(HelpersTest, TriesAgainAfterAPause) {
    int calls = 0;
    // The count of calls runs on through the whole test, and call 2 throws whichever run it falls
    // in.
    auto succeedsAt = [&](int good) {
        return [&calls, good]() -> Task<bool> {
            if (++calls == 2) throw std::runtime_error("no connection");
            co_return calls == good;
        };
    };
    auto note = [&](int i) { failed.push_back(i); };
    // With no attempts allowed, the function isn't called at all.
    EXPECT_EQ(Outcome(TryHelper::TryDo(0, 1, succeedsAt(1))), "false 0s");
    EXPECT_EQ(calls, 0);
    EXPECT_EQ(Outcome(TryHelper::TryDo(3, 1, succeedsAt(1), note)), "true 0s");
    // The run above used call 1, so this one makes calls 2, 3 and 4: one throws and two return
    // false. Both kinds of failure are noted by their index from 0, and a pause of 1 s follows
    // each, even the last.
    EXPECT_EQ(Outcome(TryHelper::TryDo(3, 1, succeedsAt(9), note)), "false 3s");
    EXPECT_EQ(failed, (std::vector{0, 1, 2}));
}

TEST_F(HelpersTest, TriesAgainOnExpectedErrorsOnly) {
    std::vector<std::string> answers;
    auto connect = [&]() -> Task<bool> {
        // Each attempt takes one answer, so a list needs an answer for every attempt that will be
        // made.
        std::string answer = answers.front();
        answers.erase(answers.begin());
        if (answer != "yes" && answer != "no") throw std::runtime_error(answer);
        co_return answer == "yes";
    };
    auto run = [&](std::vector<std::string> list) {
        answers = std::move(list);
        return Outcome(TryHelper::TryCatchDo({"connect failed", "-1"}, 3, 1, connect));
    };
    // The result is the index of the attempt that succeeded, counted from 0: two failures with a
    // pause of 1 s each, then index 2.
    EXPECT_EQ(run({"connect failed: x", "no", "yes"}), "2 2s");
    // An expected text may be just a part of the error, as "-1" is in "code -1". Another error,
    // here "refused", ends the attempts at once and reaches the caller.
    EXPECT_EQ(run({"code -1", "refused"}), "refused 1s");
    EXPECT_EQ(run({"no", "no", "no"}), "连接失败 3s");
}

TEST_F(HelpersTest, RetriesRequestsAfterConnectionErrors) {
    struct Reply {
        int code;
        std::string error;
    };
    std::vector<std::string> reports;
    Service<NetworkReports>().error = [&](const auto& name, const auto& message) {
        reports.push_back(name + " " + message);
    };
    auto run = [&](std::vector<int> codes) {
        return Outcome(Start([&, codes]() mutable -> Task<std::string> {
            auto reply = co_await NetworkHelper::RequestWithRetry(
                [&]() -> Task<Reply> {
                    int code = codes.front();
                    codes.erase(codes.begin());
                    co_return Reply{code, "late"};
                },
                {.MaxRetryCount = 2, .EventName = "Claim"});
            co_return std::to_string(reply.code);
        }));
    };
    // A positive code is an answer from the server, so it is neither repeated nor reported.
    EXPECT_EQ(run({1001}), "1001 0s");
    EXPECT_TRUE(reports.empty());
    EXPECT_EQ(run({-2, 0}), "0 1s");
    EXPECT_EQ(reports, std::vector<std::string>{"Claim networkType: , errCode: -2, errMsg: late;"});
    // Two retries mean three calls in all: -5, -1 and -2. The last reply is returned as it is, and
    // the 0 is never fetched.
    EXPECT_EQ(run({-5, -1, -2, 0}), "-2 2s");
}

TEST_F(HelpersTest, SavesPlayerVariables) {
    PlayerVariable<float> volume{"EffectVolume", 1};
    PlayerVariable<bool> mute{"IsMuteSound"};
    EXPECT_EQ(volume.Get(), 1);
    EXPECT_FALSE(mute.Get());
    volume.Set(0.5f);
    mute.Set(true);
    // A second variable with the same key reads the saved value, so its default of 1 isn't used.
    EXPECT_EQ(PlayerVariable<float>("EffectVolume", 1).Get(), 0.5f);
    EXPECT_TRUE(PlayerVariable<bool>("IsMuteSound").Get());
    EXPECT_EQ(Service<Preferences>().GetText("IsMuteSound"), "True");
}

TEST_F(HelpersTest, ComputesColoursAnglesAndArcs) {
    const Color colors[] = {{0, 0, 0, 1}, {1, 0, 0, 1}, {1, 1, 0, 0}};
    EXPECT_EQ(InterpolateColor(colors, -1).Html(), "000000FF");
    EXPECT_EQ(InterpolateColor(colors, 0.5f).Html(), "FF0000FF");
    // Three colours make two equal stretches, so 0.25 is halfway from the first to the second and
    // red is 0.5.
    EXPECT_FLOAT_EQ(InterpolateColor(colors, 0.25f).r, 0.5f);
    EXPECT_EQ(InterpolateColor(colors, 1).Html(), "FFFF0000");
    EXPECT_EQ(ToColorText("<b>", colors[1]), "<color=#FF0000FF>" + Label::Escape(std::string_view("<b>")) + "</color>");

    Node& node = Service<Stage>().Root().AddChild("unit");
    node.SetPosition(Vec2(3, 4));
    // The target is straight above the node, at 90 degrees, and the last argument is added: 90 +
    // 10 = 100. A target at the node itself counts as 0 degrees.
    EXPECT_FLOAT_EQ(GetLook(node, {3, 9}, 10), 100);
    EXPECT_FLOAT_EQ(GetLook(node, {3, 4}, 10), 10);
    // The vector is a direction, not a point to look at. Half a turn may come out as 180 or -180,
    // so the sign is ignored.
    LookAt2D(node, {-1, 0});
    EXPECT_FLOAT_EQ(std::abs(node.Rotation()), 180);

    EXPECT_EQ(Parabola2D({0, 0}, {10, 0}, 2, 0.5f), Vec2(5, 2));
    // Beyond the end x stays at 10, but the height follows the curve further down: 4 * 2 * 1.5 *
    // (1 - 1.5) = -6.
    EXPECT_EQ(Parabola2D({0, 0}, {10, 0}, 2, 1.5f), Vec2(10, -6));

    auto& grid = node.Add<Grid>();
    grid.cell = {100, 100};
    grid.spacing = {0, 10};
    node.SetSize({300, 1000});
    EXPECT_EQ(GetCellY(grid, node, 7), 0);
    grid.columns = 3;
    // Cell 7 of 3 columns is in row 2, and 2 * (100 + 10) = 220. Without columns the result is 0,
    // and the node's height is the upper limit, as the 200 below shows.
    EXPECT_EQ(GetCellY(grid, node, 7), 220);
    node.SetSize({300, 200});
    EXPECT_EQ(GetCellY(grid, node, 7), 200);
}

TEST_F(HelpersTest, RoundsNumbersAndPlacesNodes) {
    // Channels are cut off, not rounded: 0.5 * 255 = 127.5 becomes 7F.
    EXPECT_EQ(ToHex({1, 0.5f, 0, 1}), "FF7F00FF");
    for (uint32_t gray = 0; gray < 256; ++gray) EXPECT_EQ(ToHex(Color::Rgb(gray)), Color::Rgb(gray).Html());
    EXPECT_EQ(LimitToNDecimals(2.348f, 2), 2.35f);
    // With the bounds the wrong way round, the second one wins.
    EXPECT_EQ(NumInRange(7, 5, 3), 3);
    EXPECT_EQ(ToRight({2, 0}), Vec2(0, 1));
    EXPECT_EQ(ToRight({0, 0}), Vec2(0, 0));

    Node& panel = Service<Stage>().Root().AddChild("panel");
    panel.SetSize({300, 200});
    Node& made = AcquireChild(panel, "icon");
    made.SetScale(3);
    // Acquiring an existing child returns the same node and sets its scale back to 1.
    EXPECT_EQ(&AcquireChild(panel, "icon"), &made);
    EXPECT_EQ(made.Scale(), Vec2(1, 1));
    SetFullScreen(made);
    EXPECT_EQ(made.Size(), Vec2(300, 200));
}

TEST_F(HelpersTest, XRandomIsReproducible) {
    XRandom random(1);
    // The expected values depend on the seed and on the order of the calls, since each draw moves
    // the generator on.
    EXPECT_EQ(random.Next(), 1872743610);
    EXPECT_EQ(random.Next(10, 110), 23);
    // The integer is below 2^24, so a float holds it exactly and the values can be compared with
    // EXPECT_EQ.
    EXPECT_EQ(random.NextSingle(), 8519849 * 0x1p-24f);
    // Equal bounds don't return the bound but a number outside the range.
    EXPECT_EQ(random.Next(7, 7), 36002956);
    // The points lie in a square of side 4 around (10, 0), so x is from 8 to 12 and y from -2 to
    // 2.
    const Rect square{{8, -2}, {4, 4}};
    for (Vec2 point : random.GetStrewedPoints({10, 0}, 4, 50)) EXPECT_TRUE(square.Contains(point));
}

TEST_F(HelpersTest, EthernetAloneDoesNotCountAsNetwork) {
    using enum NetworkInterface::Kind;
    Settings<NetworkSettings>().pingHost = "";  // An empty host never answers.
    std::vector<NetworkInterface> adapters{
        {"lo", Loopback, true}, {"eth0", Ethernet, true}, {"wlan0", Wireless, false}};
    Service<Device>().interfaces = [&] { return adapters; };
    NetworkCheck found;
    auto check = [&]() -> Task<> { found = co_await NetworkHelper::EditorRealNetworkCheck(); };
    // The task finishes without a step of the loop, as ethernet alone is turned down before a ping
    // is sent.
    EXPECT_TRUE(Start(check).Finished()) << "without a ping";
    EXPECT_EQ(found, (NetworkCheck{false, "ethernet"}));

    adapters.back().up = true;
    for (auto checking = Start(check); !checking.Finished();) loop.Step(RealMs(1));
    EXPECT_EQ(found, (NetworkCheck{false, "wifi"}));
}

TEST_F(HelpersTest, GameLogIsSilentInRelease) {
    std::string logged;
    auto log = Log::Listen([&](LogLevel, const std::string& text) { logged += text + "\n"; });
    constexpr GameLog logger{"Tutorial"};
    logger.Log("step {}", 3);
    GameLog::SetRelease(true);
    logger.Log("step {}", 4);
    EXPECT_EQ(logged, "[Tutorial] : step 3\n");
    logged.clear();
    LogTimer::Time("load");
    // A second start keeps the running timer and logs a message. The first TimeEnd removes the
    // timer, so the next finds none. These lines are logged although release is set.
    LogTimer::Time("load");
    LogTimer::TimeEnd("load");
    LogTimer::TimeEnd("load");
    EXPECT_TRUE(logged.starts_with("Timer for 'load' is already running.\nExecution Time for 'load': ")) << logged;
    EXPECT_TRUE(logged.ends_with("No timer found for 'load'.\n")) << logged;
}

}  // namespace

/*
 * Checks the timed waits and keyed routines of RoutineHelper frame by frame. The fixture's
 * callbacks record each progress value and the frame in which a wait ends, and the tests compare
 * these records after stepping the loop in 20 ms frames. Waits with a key can be queried, replaced
 * and stopped by it, those without one only by AllStop().
 */
#include <gtest/gtest.h>

#include "Engine/MainLoop.h"
#include "Framework/RoutineHelper.h"

namespace {

struct RoutineHelperTest : testing::Test {
    MainLoop loop;
    std::vector<float> progress;
    std::vector<uint64_t> ends;
    Action<> end = [this] { ends.push_back(loop.Frame()); };
    Action<float> report = [this](float passed) { progress.push_back(passed); };

    // One frame passes first, so that waits start in frame 1 and not before the loop has run.
    RoutineHelperTest() { Frames(1); }
    void Frames(int count) {
        while (count-- > 0) loop.Step(RealMs(20));
    }
};

TEST_F(RoutineHelperTest, ReportsEveryFrameAndEndsAfterTheLast) {
    RoutineHelper::WaitCallEvent(GameSeconds(0.1), end, report);
    EXPECT_EQ(progress.size(), 1u) << "this frame counts";
    Frames(10);
    ASSERT_GE(progress.size(), 5u);
    EXPECT_TRUE(std::ranges::is_sorted(progress));
    // Progress is the passed share of the duration. The last report is the first one beyond 1, and
    // the one before it is still at most 1.
    EXPECT_GT(progress.back(), 1);
    EXPECT_LE(*(progress.end() - 2), 1);
    // The reports come in frames 1 to n, one each, and the end follows in frame n + 1.
    EXPECT_EQ(ends, std::vector<uint64_t>{1 + progress.size()});
}

TEST_F(RoutineHelperTest, WithoutDurationItEndsAtOnce) {
    RoutineHelper::WaitCallEvent(GameSeconds(0), end);
    EXPECT_EQ(ends.size(), 1u);
    // A zero duration still reports progress once, as 1, and calls the end before returning, so
    // the key is never left registered.
    RoutineHelper::WaitCallEvent("key", RealSeconds(0), end, report);
    EXPECT_EQ(ends.size(), 2u);
    EXPECT_EQ(progress, std::vector<float>{1});
    EXPECT_FALSE(RoutineHelper::IsStarted("key"));
}

TEST_F(RoutineHelperTest, PauseStopsOnlyGameTimeWaits) {
    loop.SetTimeScale(0);
    Frames(1);
    RoutineHelper::WaitCallEvent("game", GameSeconds(0.1), end, {}, GameSeconds(0.1));
    RoutineHelper::WaitCallEvent("real", RealSeconds(0.1), end, {}, RealSeconds(0.1));
    // 400 ms of real time, ample for the real wait, while game time stands still.
    Frames(20);
    EXPECT_EQ(ends.size(), 1u);
    EXPECT_TRUE(RoutineHelper::IsStarted("game"));
    EXPECT_FALSE(RoutineHelper::IsStarted("real"));
}

TEST_F(RoutineHelperTest, RunsACustomRoutineUntilStopped) {
    int frames = 0, calls = 0;
    auto count = [&]() -> Task<> {
        for (;; ++frames) co_await NextFrame();
    };
    RoutineHelper::MyStartRoutine("Count", Start(count));
    // Replaces the first routine under the same key; if both ran, frames would be 2 after one
    // step.
    RoutineHelper::MyStartRoutine("Count", Start(count));
    RoutineHelper::WaitForNextFrame([&] { ++calls; });
    EXPECT_EQ(calls, 0);
    loop.Step(RealMs(25));
    RoutineHelper::AllStop();
    loop.Step(RealMs(25));
    EXPECT_EQ(frames, 1);
    EXPECT_EQ(calls, 1);
}

TEST_F(RoutineHelperTest, NewWaitReplacesTheOneWithItsKey) {
    int first = 0, second = 0;
    RoutineHelper::WaitCallEvent("key", GameSeconds(0.1), [&] { ++first; });
    RoutineHelper::WaitCallEvent("key", GameSeconds(0.1), [&] {
        ++second;
        // Starting a wait from the end of the one with the same key must work: the finished wait
        // may not remove its successor's entry.
        RoutineHelper::WaitCallEvent("key", GameSeconds(0.1), end);
    });
    // 160 ms: enough for the second wait of 100 ms, but not for the one its callback starts.
    Frames(8);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 1);
    EXPECT_TRUE(RoutineHelper::IsStarted("key")) << "restarted by the previous wait's callback";
    RoutineHelper::Stop("key");
    Frames(10);
    EXPECT_TRUE(ends.empty());

    // The first report comes during the call itself, so the wait is stopped while it is still
    // being started.
    RoutineHelper::WaitCallEvent("key", GameSeconds(0.1), end, [](float) { RoutineHelper::Stop("key"); });
    RoutineHelper::WaitCallEvent("other", GameSeconds(0.1), end);
    RoutineHelper::WaitCallEvent(GameSeconds(0.1), end);
    RoutineHelper::AllStop();
    Frames(10);
    EXPECT_TRUE(ends.empty());
}

}  // namespace

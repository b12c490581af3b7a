/*
 * Checks when coroutines resume, how they are cancelled and where their failures go. Tasks wait
 * for a Completion, a delay, the next frame or one another, and go on when the loop is stepped or
 * settled. A Scope ends the tasks started in it, while a wait through During can end without
 * ending the work behind it. Most tests note events in `trace` and compare the order; lines saying
 * "never" mark code that must not be reached. The last test runs two loops side by side.
 */
#include <gtest/gtest.h>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Scope.h"
#include "Engine/Task.h"

namespace {

constexpr RealSeconds Frame{0.025};

struct TaskTest : testing::Test {
    MainLoop loop;
    std::vector<std::string> trace;

    void Note(std::string text) { trace.push_back(std::move(text)); }
    void Frames(int count) {
        while (count-- > 0) loop.Step(Frame);
    }
};

TEST_F(TaskTest, AwaitingAFinishedTaskDoesNotSuspend) {
    Completion<int> number;
    // The captures live in the lambda, not in the coroutine, so `add` has to outlive its tasks.
    auto add = [&](int n) -> Task<int> { co_return n + co_await number; };
    Task<int> early = add(1);
    EXPECT_FALSE(early.Finished());
    number.Set(10);
    EXPECT_FALSE(early.Finished()) << "resumes on the main loop only";
    // The number is already set, so the task runs to its end within the call.
    EXPECT_TRUE(add(2).Finished());
    loop.Settle();
    EXPECT_TRUE(early.Succeeded());
    // A completion takes one result; a second is refused.
    EXPECT_FALSE(number.Set(20));
}

TEST_F(TaskTest, ResumesInTheOrderOfWaiting) {
    Completion<> gate;
    for (std::string name : {"a", "b", "c"}) {
        // The coroutine reads `name` after a wait, so Start is given the lambda itself rather than
        // the task of a temporary one.
        Start([&, name]() -> Task<> {
            co_await gate;
            Note(name);
            co_await NextFrame();
            Note(name + "2");
        }).Detach();
    }
    gate.Set();
    Frames(2);
    EXPECT_EQ(trace, (std::vector<std::string>{"a", "b", "c", "a2", "b2", "c2"}));
}

TEST_F(TaskTest, DelaysFollowTheirClock) {
    auto wait = [&](std::string name, auto time) -> Task<> {
        co_await Delay(time);
        Note(name + std::to_string(loop.Frame()));
    };
    wait("zero", RealMs(0)).Detach();
    wait("real", RealMs(100)).Detach();
    wait("game", GameMs(100)).Detach();
    loop.SetTimeScale(0);
    Frames(4);
    // Four frames of 25 ms make 100 real ms, while game time stands still. A delay of zero still
    // waits for the first frame.
    EXPECT_EQ(trace, (std::vector<std::string>{"zero1", "real4"}));
    loop.SetTimeScale(2);
    Frames(2);
    // At double speed a frame adds 50 game ms, so two are enough.
    EXPECT_EQ(trace.back(), "game6");
}

struct Screen : Object {
    std::vector<std::string>& trace;
    explicit Screen(std::vector<std::string>& trace) : trace(trace) {}
    ~Screen() { trace.push_back("freed"); }

    Task<> Play() {
        // Its destructor shows when the cancelled coroutine is unwound, and reads the object to do
        // so.
        struct Leaving {
            Screen* screen;
            ~Leaving() { screen->trace.push_back("unwound"); }  // the object's memory is still valid
        } leaving{this};
        co_await Inner();
        trace.push_back("never");
    }
    Task<> Inner() {
        co_await Delay(RealMs(50));
        trace.push_back("never");
    }
};

TEST_F(TaskTest, MemberCoroutineEndsWithItsObject) {
    auto screen = Make<Screen>(trace);
    Ref<Screen> ref = *screen;
    Task<> playing = screen->Play();
    std::string outcome;
    Start([&]() -> Task<> {
        try {
            co_await playing;
        } catch (const Cancelled&) {
            outcome = "cancelled";
        }
    }).Detach();
    // Gives up the object while Play waits in it. References are empty at once, but the destructor
    // runs after the coroutine is unwound.
    screen.Reset();
    EXPECT_FALSE(ref);
    EXPECT_THROW(ref->Play().Detach(), std::runtime_error);
    EXPECT_TRUE(trace.empty()) << "the memory stays while a coroutine runs in it";
    // Three frames exceed the 50 ms delay, so Inner would have noted "never" had it gone on.
    Frames(3);
    EXPECT_EQ(trace, (std::vector<std::string>{"unwound", "freed"}));
    EXPECT_EQ(outcome, "cancelled");
}

TEST_F(TaskTest, AScopeCancelsItsTasksAndWaits) {
    Scope showing;
    Completion<> work;
    showing.Start([&]() -> Task<> {
        co_await Delay(RealMs(25));
        Note("never");
    });
    Start([&]() -> Task<> {
        try {
            co_await showing.During(work);
        } catch (const Cancelled&) {
            Note("wait ended");
        }
        // Ending the scope cancelled the wait, not `work`, so it can be awaited again.
        co_await work;
        Note("work went on");
    }).Detach();
    Token old = showing.Token();
    showing.End();
    EXPECT_TRUE(old.Ended());
    // End replaces the token: the old one stays ended, and later tasks get a fresh one.
    EXPECT_FALSE(showing.Token().Ended()) << "a scope can be reused";
    Frames(2);
    work.Set();
    Frames(1);
    EXPECT_EQ(trace, (std::vector<std::string>{"wait ended", "work went on"}));
}

TEST_F(TaskTest, ForgetsATaskWhoseWaitWasEnded) {
    Scope showing;
    auto work = [&]() -> Task<> {
        co_await Delay(RealMs(25));
        Note("work done");
    };
    Task<> outer = Start([&]() -> Task<> {
        try {
            co_await showing.During(work());
        } catch (const Cancelled&) {
            Note("wait ended");
        }
        co_await Delay(RealMs(1000));
        Note("never");
    });
    showing.End();
    Frames(3);  // the task finishes and its state is freed
    // By now `outer` is in its long delay; cancelling it must not reach for the finished task it
    // once waited for.
    outer.Cancel();
    Frames(1);
    EXPECT_TRUE(outer.Finished());
    EXPECT_EQ(trace, (std::vector<std::string>{"wait ended", "work done"}));
}

TEST_F(TaskTest, WhenAllThrowsTheFirstFailureAndLogsTheRest) {
    auto sink = Log::Listen([&](LogLevel, const std::string& line) { Note(line); });
    auto fail = [](std::string text) -> Task<> {
        co_await NextFrame();
        throw std::runtime_error(text);
    };
    Start([&]() -> Task<> {
        try {
            co_await WhenAll({fail("first"), fail("second")});
        } catch (const std::exception& error) {
            Note(error.what());
        }
    }).Detach();
    Frames(2);
    // WhenAll can throw one failure, so the second goes to the log, and does so before the waiter
    // gets the first.
    EXPECT_EQ(trace, (std::vector<std::string>{"unawaited task: second", "first"}));
}

TEST_F(TaskTest, AFailureReachesTheWaiterOrElseTheLog) {
    auto sink = Log::Listen([&](LogLevel, const std::string& line) { Note(line); });
    auto fail = [](std::string text) -> Task<> {
        co_await NextFrame();
        throw std::runtime_error(text);
    };
    fail("lost").Detach();
    Scope showing;
    showing.Start(fail("in a scope"));
    Start([&]() -> Task<> {
        try {
            co_await fail("caught");
        } catch (const std::exception& error) {
            Note(error.what());
        }
    }).Detach();
    Frames(1);
    {
        Completion<> answer;
        // The completion is captured by copy, and the copy shares its state: failing `answer`
        // reaches the task.
        showing.Start([=]() -> Task<> { co_await answer; });
        answer.Fail("refused");
        showing.End();  // Nobody is interested any more.
        Frames(1);
    }
    // "refused" is missing: the scope ended before the task could pass the failure on.
    EXPECT_EQ(trace, (std::vector<std::string>{"unawaited task: lost", "unawaited task: in a scope", "caught"}));
}

}  // namespace

TEST(Loops, ShareNoState) {
    struct Wallet {
        int coins = 0;
    };
    MainLoop first;
    std::vector<std::string> order;
    // Looks the wallet up after each delay, so the count shows which loop resumed the coroutine.
    auto wait = [&](const char* name) -> Task<> {
        for (int i = 0; i < 2; ++i) {
            co_await Delay(RealSeconds(1));
            order.push_back(name + std::to_string(++Service<Wallet>().coins));
        }
    };
    wait("first").Detach();
    {
        // Leaves no loop current while the second is made; at the end of the block the first is
        // current again.
        UseLoop none(nullptr);
        MainLoop second;
        Service<Wallet>().coins = 10;
        wait("second").Detach();
        second.Step(RealSeconds(1));
        {
            // Switches back for two steps, so the first loop's coroutine finishes while the
            // second's is still waiting.
            UseLoop back(&first);
            first.Step(RealSeconds(1));
            first.Step(RealSeconds(1));
        }
        second.Step(RealSeconds(1));
    }
    EXPECT_EQ(&Loop(), &first);
    // The second wallet counts on from 10 and the first from 0, although their steps interleave.
    EXPECT_EQ(order, (std::vector<std::string>{"second11", "first1", "first2", "second12"}));
    EXPECT_EQ(Service<Wallet>().coins, 2);
}

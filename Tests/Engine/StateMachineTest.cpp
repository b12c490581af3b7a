/*
 * Drives a small state machine by hand and checks which actions run, and in what order. Each
 * action appends a word to `log`; `expect` compares the log and empties it, so each check covers
 * the calls since the last one.
 */
#include <gtest/gtest.h>

#include "Engine/MainLoop.h"
#include "Engine/StateMachine.h"

namespace {

enum class Light { Off, Red, Green };

TEST(StateMachine, RunsActionsInOrder) {
    MainLoop loop;
    StateMachine<Light> states;
    std::string log;
    auto note = [&](std::string text) { return Action<>([&log, text] { log += text + " "; }); };
    auto expect = [&](std::string_view wanted) { EXPECT_EQ(std::exchange(log, {}), wanted); };
    states.Register(Light::Off, {.exit = note("off-"), .update = note("off")});
    // In order: enter, exit, update, fixed update.
    states.Register(Light::Red, {note("red+"), note("red-"), note("red"), note("red!")});
    states.Register(Light::Green,
                    {.enter =
                         [&] {
                             log += "green+ ";
                             states.ChangeStateNextFrame(Light::Off);  // Dropped: it was asked for too early.
                         },
                     .update =
                         [&] {
                             log += "green ";
                             states.ChangeStateNextFrame(Light::Red);
                         }});
    states.Update();
    expect("");  // The first state was never entered.

    states.ChangeState(Light::Red);
    EXPECT_TRUE(states.FirstUpdate() && states.FirstFixedUpdate());
    states.Update();
    states.FixedUpdate();
    EXPECT_FALSE(states.FirstUpdate() || states.FirstFixedUpdate());
    // Changing to the current state still runs its exit and enter.
    states.ChangeState(Light::Red);
    expect("red+ red red! red- red+ ");

    states.ChangeStateNextFrame(Light::Off);
    // Replaces the request for Off. FixedUpdate leaves it waiting, and Update makes the change
    // before it runs the new state's update.
    states.ChangeStateNextFrame(Light::Green);
    states.FixedUpdate();
    states.Update();
    expect("red! red- green+ green ");
    EXPECT_EQ(states.Text(), "[cur:Green] [pre:Red]");
    states.Update();
    // Green's update asked for Red; it has no exit action, so nothing is logged for leaving.
    expect("red+ red ");
}

}  // namespace

/*
 * Checks curves, tweens and sequences by stepping a main loop by hand, so that expected values
 * follow from a count of frames. The fixture holds the loop and one node below the stage's root. A
 * test starts tweens, calls Frames, then reads the node's values or what the callbacks have
 * recorded. The two curve tests need no loop and evaluate the curves directly.
 */
#include <gtest/gtest.h>

#include "Engine/Motion/Tween.h"
#include "Engine/Random.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Image.h"

namespace {

struct TweenTest : testing::Test {
    MainLoop loop;
    Node& node = Service<Stage>().Root().AddChild("node");

    // A frame lasts 25 ms of real time, so a tween of 100 ms ends in the fourth one.
    void Frames(int count) {
        while (count-- > 0) loop.Step(RealMs(25));
    }
};

TEST(CurveTest, ParsesKeysAndClampsAtItsEnds) {
    Curve arc;
    ASSERT_TRUE(arc.Parse("0 0, 0.5 1 Linear, 1 0 Linear"));
    // Times outside the keys give the value of the nearest key: -1 gives 0 and 1.5 gives the last
    // 0. At 0.25, halfway to the key at 0.5, a linear rise from 0 to 1 gives 0.5.
    for (auto [time, value] : {std::pair{-1.0f, 0.0f}, {0.0f, 0.0f}, {0.25f, 0.5f}, {0.5f, 1.0f}, {1.5f, 0.0f}}) {
        EXPECT_FLOAT_EQ(arc.At(time), value) << time;
    }
    ASSERT_TRUE(arc.Parse("OutBack"));
    EXPECT_GT(arc.At(0.7f), 1) << "its values may leave 0 to 1";
    EXPECT_FLOAT_EQ(Curve{}.At(0.5f), 0.75f) << "the default ease";
    // Among the rejected texts are an unknown name, a key without a value, times that run
    // backwards and a key of four numbers.
    for (const char* wrong : {"", "OutBock", "0 0, 1", "0.5 0, 0.2 1", "0 0 0 0"})
        EXPECT_FALSE(arc.Parse(wrong)) << wrong;
}

TEST(CurveTest, EveryEaseLeadsFromStartToEnd) {
    for (auto [value, name] : EnumOf<Ease>().values) {
        Ease ease = static_cast<Ease>(value);
        // The ends are compared exactly, since a tween must land on its target and not just near
        // it.
        EXPECT_EQ(Eased(ease, 0), 0) << name;
        EXPECT_EQ(Eased(ease, 1), 1) << name;
        for (float t = 0.001f; t <= 1; t += 0.001f) {  // no jumps, although the elastic curves are steep
            ASSERT_LT(std::abs(Eased(ease, t) - Eased(ease, t - 0.001f)), 0.06f) << name << " at " << t;
        }
    }
}

TEST_F(TweenTest, StartsFromTheCurrentValueOnItsClock) {
    node.SetPosition(Vec2(10, 5));
    int done = 0;
    Tween moving = Tween::Move(node, {110, Tween::Same}, GameMs(100)).Ease(Ease::Linear).Delay(0.05);
    moving.OnDone([&] { ++done; });
    Frames(1);
    // The node is moved during the delay of two frames. The tween must start from this x of 20 and
    // not from the 10 at its creation, and must leave y alone because of Tween::Same.
    node.SetPosition(Vec2(20, 7));
    loop.SetTimeScale(0);
    Frames(3);
    EXPECT_TRUE(moving.Playing());
    loop.SetTimeScale(1);
    // The first of these frames uses up the delay and the other two cover 50 of 100 ms: 20 + (110
    // - 20) / 2 = 65. The frames at time scale 0 count for nothing, as the duration is in game
    // time.
    Frames(3);
    EXPECT_NEAR(node.Position().x, 65, 0.01) << "it began after its delay";
    EXPECT_EQ(node.Position().y, 7);
    Frames(2);
    EXPECT_EQ(node.Position().x, 110);
    EXPECT_EQ(done, 1);
    EXPECT_FALSE(moving.Playing());
}

TEST_F(TweenTest, MovesAtASpeed) {
    int count = 0;
    const Tween tweens[] = {
        // Each takes a tenth of a second.
        Tween::Move(node, {30, 40}, RealSpeed(500)),
        Tween::Rotate(node, 50, RealSpeed(500)),
        Tween::Fade(node, 0, RealSpeed(10)),
        Tween::Fade(node.Add<Image>(), 0, RealSpeed(10)),
        Tween::Number(nullptr, 0, 50, RealSpeed(500), [&](int now) { count = now; }),
        Tween::Number(nullptr, Vec2(0, 0), {30, 40}, RealSpeed(500), [](Vec2) {}),
    };
    Frames(3);
    for (const Tween& tween : tweens) EXPECT_TRUE(tween.Playing()) << &tween - tweens;
    Frames(1);
    for (const Tween& tween : tweens) EXPECT_FALSE(tween.Playing()) << &tween - tweens;
    EXPECT_EQ(Vec2(node.Position()), Vec2(30, 40));
    EXPECT_EQ(count, 50);
}

TEST_F(TweenTest, Repeats) {
    struct Case {
        Repeat kind;
        float afterOneAndAHalf, atTheEnd;
    };
    // Six frames are 150 ms, the middle of the second round. Restart is at 50 again, Yoyo is at 50
    // on its way back to 0, and Add continues from 100 to 150.
    for (auto [kind, middle, end] : {Case{Repeat::Restart, 50, 100}, {Repeat::Yoyo, 50, 0}, {Repeat::Add, 150, 200}}) {
        float value = -1;
        Tween::Number(nullptr, 0.0f, 100, RealMs(100), [&](float v) { value = v; }).Ease(Ease::Linear).Loops(2, kind);
        Frames(6);
        EXPECT_NEAR(value, middle, 0.01);
        Frames(4);
        EXPECT_NEAR(value, end, 0.01);
    }
    Tween spinning = Tween::Rotate(node, 360, RealMs(100)).Ease(Ease::Linear).Loops(Tween::Endless, Repeat::Add);
    // A thousand full turns plus one frame, a quarter of a turn: the angle must not drift however
    // many rounds are added.
    Frames(4 * 1000 + 1);
    EXPECT_NEAR(node.Rotation(), 90, 0.01);
    EXPECT_TRUE(spinning.Playing());
}

TEST_F(TweenTest, KillStopsOrCompletes) {
    auto& image = node.Add<Image>();
    int done = 0;
    auto fade = [&] { return Tween::Fade(image, 0, RealMs(100)).Id("fade").OnDone([&] { ++done; }); };
    fade();
    Frames(2);
    EXPECT_TRUE(Tween::AnyPlaying(node));
    // Killed without completion, the fade leaves the alpha where it stood and OnDone is not
    // called.
    Tween::KillAll(node);
    float stood = image.color.a;
    Frames(4);
    EXPECT_EQ(image.color.a, stood);
    EXPECT_EQ(done, 0);
    fade();
    // With true, the tween jumps to its end value and calls OnDone at once, without any frame in
    // between.
    Tween::KillId("fade", true);
    EXPECT_EQ(image.color.a, 0);
    EXPECT_EQ(done, 1);
    fade();
    Tween::KillBelow(Service<Stage>().Root());
    EXPECT_FALSE(Tween::AnyPlaying(image));
}

TEST_F(TweenTest, EndsWithItsTargetAndItsScope) {
    int steps = 0;
    Scope showing;
    Node& other = Service<Stage>().Root().AddChild("other");
    // Two ways to end early: the first tween loses its node, the second loses its scope while its
    // node lives on. Each has made one step by then, so the total must stay at 2.
    Tween first = Tween::Scale(node, 2, RealMs(500)).OnStep([&] { ++steps; });
    Tween second = Tween::Scale(other, 2, RealMs(500)).OnStep([&] { ++steps; }).During(showing);
    Frames(1);
    node.Destroy();
    showing.End();
    EXPECT_FALSE(first.Playing() || second.Playing());
    Frames(1);
    EXPECT_EQ(steps, 2);
}

TEST_F(TweenTest, CanBeAwaitedAndEndsWithTheWait) {
    std::string trace;
    auto show = [&]() -> Task<> {
        co_await Tween::Scale(node, 2, RealMs(50)).From(1);
        trace += "a" + std::to_string(loop.Frame());
        // Starts in the frame in which the first tween ended. Cancelling the task during this wait
        // must also end the tween, or the scale would go on to 5.
        co_await Tween::Scale(node, 5, RealMs(100));
        trace += "never";
    };
    Task<> showing = show();
    Frames(2);
    EXPECT_EQ(trace, "a2") << "in the frame in which it ends";
    Frames(1);
    showing.Cancel();
    loop.Settle();
    EXPECT_FALSE(Tween::AnyPlaying(node));
    EXPECT_LT(node.Scale().x, 5);
    Frames(5);
    EXPECT_EQ(trace, "a2");
}

TEST_F(TweenTest, CountsInWholeNumbers) {
    std::vector<int> shown;
    Tween::Number(&node, 0, 3, RealMs(100), [&](int n) { shown.push_back(n); }).Ease(Ease::Linear);
    Frames(5);
    // Linear steps give 0.75, 1.5, 2.25 and 3, which are rounded. The callback runs in each frame
    // of the tween, so 2 comes twice, and the fifth frame adds nothing.
    EXPECT_EQ(shown, (std::vector<int>{1, 2, 2, 3}));
}

TEST_F(TweenTest, PunchAndShakeRestoreTheValue) {
    // A fixed seed makes the shake the same in each run, which the bounds below depend on.
    Service<Random>().Seed(7);
    float largest = 0, farthest = 0;
    for (int round = 0; round < 3; ++round) {  // each begins before the last has ended
        Tween::Punch(node, 0.3f, RealMs(300));
        Tween::Shake(node, 20, RealMs(300));
        // Five frames are 125 of 300 ms, so the next round begins in the middle of the motion; the
        // last gets 325 ms to finish. If a new punch took the current scale as its resting value,
        // the node would not return to 1.
        for (int i = 0; i < (round < 2 ? 5 : 13); ++i) {
            Frames(1);
            largest = std::max(largest, node.Scale().x);
            farthest = std::max(farthest, glm::length(Vec2(node.Position())));
        }
    }
    EXPECT_GT(largest, 1.15f);
    EXPECT_GT(farthest, 10);
    EXPECT_LT(farthest, 20.1f);
    EXPECT_EQ(node.Scale(), Vec2(1));
    EXPECT_EQ(Vec2(node.Position()), Vec2(0));
}

TEST_F(TweenTest, SequencesLoopAndRestart) {
    std::string trace;
    Sequence tips;
    // Then takes a function because each round needs a new tween.
    tips.Call([&] { trace += "["; }).Then([&] { return Tween::Scale(node, 2, RealMs(50)); });
    tips.Wait(RealMs(50)).Call([&] { trace += "]"; }).Endless();
    tips.Play();
    // A round takes 50 ms of scaling and 50 ms of waiting, four frames, so the ninth is in the
    // third round.
    Frames(9);
    EXPECT_EQ(trace, "[][][");
    // Play on a running sequence starts it over: the open round never gets its closing bracket.
    tips.Play();
    Frames(3);
    EXPECT_EQ(trace, "[][][[");
    tips.Stop();
    Frames(9);
    EXPECT_EQ(trace, "[][][[");
    EXPECT_FALSE(tips.Playing());
}

}  // namespace

/*
 * Steps the loop in frames of 25 ms and compares whole pictures, so each expected time can be
 * counted in frames. Particles and trails are checked against a dark picture taken when nothing is
 * left to see, and the unit animations by the state their animator reports. Equal pictures rely on
 * a fixed seed and on equal steps, so a different frame length would change the results.
 */
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Motion/Particles.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"

namespace {

struct ParticlesTest : testing::Test {
    MainLoop loop;
    Stage& stage = Service<Stage>();

    ParticlesTest() {
        stage.Root().AddChild("camera").Add<Camera>().size = 50;
        Service<Screen>().OpenHidden(100, 100);
    }
    Node& Build(std::string_view json) { return Layout::Decode(json, "test")->Build(stage.Root()); }
    using Pixels = std::vector<uint32_t>;
    // Counts the frames down and returns the picture after the last one.
    Pixels After(int frames) {
        while (frames-- > 0) loop.Step(RealMs(25));
        return Service<Screen>().ReadPixels();
    }
};

TEST_F(ParticlesTest, AreDeterministicAndCanBeStopped) {
    for (auto kind :
         {Particles::Kind::Burst, Particles::Kind::Ring, Particles::Kind::Fountain, Particles::Kind::Sparkle}) {
        SCOPED_TRACE(EnumName(kind));
        Node& node = Build(R"({"size": [60, 60], "Particles": {"reach": 40, "size": 14, "life": 0.5, "seed": 3}})");
        auto& particles = *node.Get<Particles>();
        particles.look.kind = kind;
        // 12 frames are 0.3 s, within the life of 0.5 s. The 30 frames that follow bring it to
        // 1.05 s, when the burst has ended.
        Pixels first = After(12);
        EXPECT_TRUE(particles.Playing()) << "plays as soon as it appears";
        EXPECT_NE(first, Pixels(first.size(), 0xFF000000));
        Pixels dark = After(30);
        EXPECT_FALSE(particles.Playing());
        EXPECT_EQ(dark, Pixels(dark.size(), 0xFF000000));
        particles.Play();
        // Playing again starts from the same seed, so the same moment gives the same pixels.
        EXPECT_EQ(After(12), first);
        particles.look.loop = true;
        particles.Play();
        // 1.25 s is well past one life, so the effect is still alive just because it loops.
        After(50);
        particles.Stop();
        EXPECT_TRUE(particles.Playing()) << "live particles finish";
        // Stop ends the supply but lets live particles finish: 21 frames are 0.525 s, slightly
        // more than one life.
        EXPECT_EQ(After(21), dark);
        particles.Play();
        // Unlike Stop, this removes live particles at once and also ends the loop.
        particles.Clear();
        EXPECT_EQ(After(3), dark);
        // Keeps the next kind's pictures free of this one.
        node.Destroy();
    }
}

TEST_F(ParticlesTest, TrailsFollowAndFade) {
    Node& node = Build(R"({"Trail": {"width": 10, "life": 0.2}})");
    // The node rests at the origin first, so the trail has a point from which the move can draw.
    Pixels dark = After(2);
    node.SetPosition(Vec2(40, 0));
    EXPECT_NE(After(1), dark);
    // The life of 0.2 s is 8 frames, so nothing is left after 9.
    EXPECT_EQ(After(9), dark);
    node.SetPosition(Vec2(-40, 0));
    // Clearing follows the move but comes before the next frame, so the trail starts anew at the
    // new place and doesn't cross the screen.
    node.Get<Trail>()->Clear();
    EXPECT_EQ(After(1), dark) << "no trail after a teleport";
}

TEST_F(ParticlesTest, UnitAnimationsExist) {
    // The path is relative, so the test has to run in the folder that holds it.
    Service<Assets>().AddRoot("Content");
    Node& body = Build(R"({"Animator": {"use": "Motion/Unit"},
                           "children": [{"name": "pose", "children": [{"name": "art", "Sprite": {}}]}]})");
    auto& animator = *body.Get<Animator>();
    for (const char* state : {"Idle", "Walk", "Attack_1", "Attack_2", "Attack_3", "Skill_1", "Skill_2", "Skill_3",
                              "Spawn", "Dead", "Action_1", "Action_2", "Action_1_Loop"}) {
        // A length above 0 shows that the state exists and has something to play.
        EXPECT_GT(animator.Length(state), 0) << state;
    }
    animator.Play("Attack_2");
    // 1.5 s are enough for the attack to end, after which the animator returns to Idle by itself.
    After(60);
    EXPECT_EQ(animator.State(), "Idle");
    // The parameter alone brings about the change to Walk, within a single frame.
    animator.Set("MoveSpeed", 1);
    After(1);
    EXPECT_EQ(animator.State(), "Walk");
}

}  // namespace

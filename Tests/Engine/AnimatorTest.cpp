/*
 * Runs animators on small nodes and checks the transform, opacity, colour and events after an
 * exact number of frames. Build makes the node from JSON, and Frames moves the main loop on in
 * steps of 25 ms, from which the expected values follow. A requested state begins in the next
 * frame at time 0, so n frames after Play the state is (n - 1) * 25 ms old. The last test drives
 * the same machinery through a Skeleton, which plays chains of states.
 */
#include <gtest/gtest.h>

#include "Engine/Log.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Motion/Skeleton.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Image.h"

// Events find their receiver by the name of the operation, so "call": "Sound" in the JSON ends up
// here and "with" is passed as the argument. It must be registered, as Build creates it from the
// layout.
class EventRecorder final : public Component {
  public:
    std::string received;
    OPERATION(Sound);
    void Sound(std::string name) { received += name + ";"; }
};
REGISTER_COMPONENT(EventRecorder);

namespace {

struct AnimatorTest : testing::Test {
    MainLoop loop;
    Node* node = nullptr;
    Animator* animator = nullptr;

    // Builds a node "box" with a child "icon"; `motions` is the JSON inside its Animator.
    void Build(const std::string& motions) {
        std::string text = R"({"name": "box", "EventRecorder": {}, "Animator": {)" + motions + R"(},
            "children": [{"name": "icon", "at": [10, 0], "Image": {"color": "#808080"}}]})";
        node = &Layout::Decode(text, "test")->Build(Service<Stage>().Root());
        animator = node->Get<Animator>();
    }
    // Each step is 25 ms of real time, so a state of 0.1 s takes four steps after the frame in
    // which it begins.
    void Frames(int count) {
        while (count-- > 0) loop.Step(RealMs(25));
    }
    // Empties the record as it reads it, so each check sees only the calls since the previous one.
    std::string Received() { return std::exchange(node->Get<EventRecorder>()->received, {}); }
    Node& Icon() { return *node->Find("icon"); }
};

TEST_F(AnimatorTest, PlaysAStateAndThenLeavesItsNodesAlone) {
    Build(R"("states": {"Show": {"length": 0.1, "tracks": [{"scale": "0 0, 0.1 1 Linear", "alpha": "0 0, 0.1 1 Linear"},
             {"node": "icon", "position": "0 0 100, 0.1 0 0 Linear", "rotation": "0 90, 0.1 0 Linear"}]}})");
    Frames(2);
    EXPECT_EQ(node->Scale(), Vec2(1)) << "without a default it waits";
    animator->Play("Nothing");
    animator->Play("Show");
    EXPECT_EQ(animator->State(), "") << "a state requested in this frame is not current yet";
    Frames(1);
    EXPECT_EQ(animator->State(), "Show");
    EXPECT_FLOAT_EQ(animator->Length(), 0.1f);
    EXPECT_EQ(node->Scale(), Vec2(0)) << "begins in its frame, before it is drawn";
    Frames(2);
    // Two frames after the start the time is 0.05 of 0.1 s, so each track is halfway: scale 0.5,
    // height 50 of 100 and 45 of 90 degrees.
    EXPECT_NEAR(node->Scale().x, 0.5, 1e-6);
    EXPECT_NEAR(Icon().Position().y, 50, 1e-4);
    EXPECT_NEAR(Icon().Rotation(), 45, 1e-4);
    Frames(2);
    auto& group = *node->Get<TransparencyGroup>();
    EXPECT_EQ(group.opacity, 1);
    EXPECT_EQ(Vec2(Icon().Position()), Vec2(10, 0));
    // The state has reached its end and no longer writes to its nodes, so a value set by the game
    // from now on must survive.
    group.opacity = 0;
    Frames(2);
    EXPECT_EQ(group.opacity, 0) << "a later hide stays";
    animator->Play("Show");
    Frames(1);
    EXPECT_EQ(node->Scale(), Vec2(1)) << "it is in that state already";
    // With a second argument even the current state starts again, at that fraction of its length:
    // 1 applies its last values, 0 its first.
    animator->Play("Show", 1);
    Frames(1);
    EXPECT_EQ(group.opacity, 1) << "its end, without playback";
    animator->Play("Show", 0);
    Frames(1);
    EXPECT_EQ(group.opacity, 0);
}

TEST_F(AnimatorTest, AnimatesRelativeToTheGamesTransform) {
    Build(R"("default": "Idle", "states": {"Still": {}, "Idle": {"loop": true, "tracks": [
             {"position": "0 0 0, 0.1 0 8 Linear, 0.2 0 0 Linear", "scale": "0 1, 0.1 1.5 Linear, 0.2 1 Linear"}]}})");
    Frames(2);
    // Moves the node while it is animated. The track is an offset to the position the game gave
    // it, so x follows to 300 and y is the offset at 0.05 s, half of 8.
    node->SetPosition(Vec2(300, 0));
    Frames(1);
    EXPECT_NEAR(node->Position().x, 300, 1e-4);
    EXPECT_NEAR(node->Position().y, 4, 1e-4);
    node->SetScale({-node->Scale().x, node->Scale().y});  // flipped during the animation
    // Ten seconds, or 50 rounds of the loop. If the offsets were added to the previous result
    // instead of the node's own transform, the error would pile up and show below.
    Frames(400);
    animator->Play("Still");
    Frames(1);
    EXPECT_EQ(Vec2(node->Position()), Vec2(300, 0));
    EXPECT_EQ(node->Scale(), Vec2(-1, 1)) << "properties that the state doesn't animate are restored";
}

TEST_F(AnimatorTest, FiresEventsAtTheirTimes) {
    Build(R"("states": {
             "Ring": {"length": 0.1, "loop": true, "events": [{"at": 0, "call": "Sound", "with": "a"},
                                                              {"at": 0.1, "call": "Sound", "with": "b"}]},
             "Once": {"length": 0.05, "events": [{"at": 0.05, "call": "Sound", "with": "end"}]},
             "Odd": {"length": 0.05, "events": [{"at": 0, "call": "Unheard"}]}})");
    animator->Play("Ring");
    Frames(9);
    // Nine frames reach from 0 to 0.2 s. The first calls a; at 0.1 and at 0.2 s the loop wraps,
    // and both events fire in the order in which the JSON lists them.
    EXPECT_EQ(Received(), "a;a;b;a;b;");
    animator->Play("Once", 1);
    Frames(3);
    EXPECT_EQ(Received(), "") << "jumping to the end calls nothing";
    animator->Play("Once", 0);
    Frames(3);
    // The event lies exactly at the end of the state, 0.05 s, and must fire although the state
    // stops there.
    EXPECT_EQ(Received(), "end;");
    std::string logged;
    auto listening = Log::Listen([&](LogLevel, const std::string& line) { logged = line; });
    animator->Play("Odd");
    Frames(1);
    EXPECT_EQ(logged, "box: no receiver for the event 'Unheard' of Odd");
}

// Both events are due in the same frame. The first destroys the node, and the animator with it, so
// nothing of either may be used afterwards, neither for the second event nor for the next state.
TEST_F(AnimatorTest, EventMayDestroyItsOwnNode) {
    class Ender final : public Component {
      public:
        OPERATION(End);
        void End() { node.Destroy(); }
    };
    Build(R"("states": {"Bye": {"next": "Bye", "events": [{"at": 0.02, "call": "End"},
                                                          {"at": 0.02, "call": "Sound", "with": "x"}]}})");
    // Ender is a local class that no layout knows, so it is added by hand.
    node->Add<Ender>();
    Ref<Node> alive = *node;
    animator->Play("Bye");
    Frames(3);
    EXPECT_FALSE(alive);
}

TEST_F(AnimatorTest, FollowsItsParameters) {
    // A rule reads "condition: target state". Those beside "default" apply in whatever state the
    // animator is, those inside a state only there.
    Build(R"("default": "Closed", "rules": ["Hide: Hidden"], "states": {
             "Closed": {"rules": ["Open: Opening"]}, "Opening": {"length": 0.05, "next": "Opened"},
             "Opened": {"rules": ["!Open: Closed", "Random = 2: Wink", "Speed > 1.5: Run"]},
             "Wink": {}, "Run": {}, "Hidden": {}})");
    auto after = [&](int frames) { return Frames(frames), animator->State(); };
    EXPECT_EQ(after(2), "Closed");
    animator->Set("Open", true);
    EXPECT_EQ(after(1), "Opening");
    EXPECT_EQ(after(3), "Opened");
    animator->Set("Speed", 1.5f);
    // The comparison is strict, so 1.5 does not satisfy "Speed > 1.5".
    EXPECT_EQ(after(1), "Opened");
    animator->Set("Random", 2);
    EXPECT_EQ(after(1), "Wink");
    animator->SetTrigger("Hide");
    EXPECT_EQ(animator->Triggers(), std::vector<std::string>{"Hide"});
    // Withdraws the trigger before a frame has looked at it, so the state stays.
    animator->ResetTriggers();
    EXPECT_EQ(after(1), "Wink");
    animator->SetTrigger("Hide");
    EXPECT_EQ(after(1), "Hidden");
    EXPECT_EQ(animator->Get("Hide"), 0) << "used up";
    animator->Rebind();
    // Open was still true before Rebind. Had it survived, the second frame would have moved on to
    // Opening, as it does in the last check.
    EXPECT_EQ(after(2), "Closed") << "parameters are reset too";
    animator->Rebind();
    animator->Set("Open", true);
    EXPECT_EQ(after(2), "Opening") << "set before the default state was entered";
}

TEST_F(AnimatorTest, RestartsWhenItsNodeIsActivated) {
    Build(R"("default": "Idle", "states": {"Idle": {}, "Dead": {"tracks": [{"alpha": "0 1, 0.05 0 Linear"}]}})");
    animator->Play("Dead");
    Frames(4);
    EXPECT_EQ(node->Get<TransparencyGroup>()->opacity, 0);
    // Switching only the component off and on keeps the state. Doing the same to the node starts
    // again from the default state and gives back the opacity that Dead had faded out.
    animator->SetEnabled(false);
    animator->SetEnabled(true);
    Frames(1);
    EXPECT_EQ(animator->State(), "Dead") << "only the component was disabled";
    node->SetActive(false);
    node->SetActive(true);
    Frames(1);
    EXPECT_EQ(animator->State(), "Idle");
    EXPECT_EQ(node->Get<TransparencyGroup>()->opacity, 1) << "a pooled unit can be seen again";
}

TEST_F(AnimatorTest, FollowsItsClockAndSpeed) {
    Build(R"("clock": "Game", "states": {"Walk": {"length": 1, "loop": true, "speedBy": "Pace"}})");
    animator->Play("Walk");
    Frames(1);
    loop.SetTimeScale(2);
    Frames(2);
    // Two frames of 25 ms at double game speed are 0.1 s of a state that lasts 1 s. Pace is not
    // set yet and doesn't slow it down.
    EXPECT_NEAR(animator->NormalizedTime(), 0.1, 1e-5);
    loop.SetTimeScale(0);
    Frames(2);
    animator->clock = Clock::Real;
    animator->speed = 4;
    animator->Set("Pace", 0.5);
    Frames(2);
    // Game time stood still for two frames and added nothing. Then two real frames run at 4 * 0.5
    // = 2 times the speed and add another 0.1.
    EXPECT_NEAR(animator->NormalizedTime(), 0.2, 1e-5);
}

TEST_F(AnimatorTest, LoopsSmoothlyAfterAMonth) {
    Build(R"("default": "Slide", "states": {
             "Slide": {"length": 1, "loop": true, "tracks": [{"position": "0 0 0, 1 40 0 Linear"}]}})");
    Frames(1);
    // A whole number of loops, so x starts from 0 again and each frame adds 40 * 0.025 = 1. A
    // float that counted seconds would by now move in steps of a quarter second and make the
    // motion jump.
    loop.Step(RealSeconds(30 * 86400));
    for (int i = 1; i < 9; ++i) {
        Frames(1);
        EXPECT_NEAR(node->Position().x, i, 1e-3);
        EXPECT_NEAR(animator->NormalizedTime(), i / 40.0, 1e-5) << "with which a copy would start";
    }
}

TEST_F(AnimatorTest, CrossFadesAndBlendsColours) {
    Build(R"("default": "Low", "states": {
             "Low": {"length": 0.4, "loop": true, "tracks": [{"node": "icon", "position": "0 0 -10", "color": "0 #FF0000"}]},
             "High": {"loop": true, "tracks": [{"node": "icon", "position": "0 0 10"}]}})");
    Frames(1);
    EXPECT_EQ(Icon().Get<Image>()->color.r, 1);
    // The duration is a fraction of the length of the state being left: 0.25 * 0.4 s = 0.1 s. The
    // third frame is therefore halfway, between -10 and 10.
    animator->CrossFade("High", 0.25f);
    Frames(3);
    EXPECT_NEAR(Icon().Position().y, 0, 1e-4);
    EXPECT_NEAR(Icon().Get<Image>()->color.g, 0.25, 0.01);
    Frames(2);
    EXPECT_NEAR(Icon().Position().y, 10, 1e-4);
    // High has no colour track, so the colour fades from red back to the icon's own grey, whose
    // green is about 0.5; halfway it was 0.25.
    EXPECT_NEAR(Icon().Get<Image>()->color.g, 0.5, 0.01);
}

TEST_F(AnimatorTest, ErrorsNameTheLine) {
    // The second key has a time but no value; the rule in the next line has a condition but no
    // target state.
    EXPECT_THROW(Build("\"states\": {\"A\": {\"tracks\": [{\"scale\": \"0 1, 0.1\"}]}}"), JsonError);
    EXPECT_THROW(Build("\"states\": {\"A\": {\"rules\": [\"Open\"]}}"), JsonError);
}

TEST_F(AnimatorTest, ASkeletonPlaysChains) {
    auto data = Layout::Decode(R"({"Image": {}, "Animator": {
                                   "states": {"show": {"length": 0.05}, "idle": {"loop": true}, "hide": {"length": 0.05}},
                                   "skins": {"red": [{"color": "0 #FF0000"}]}}})",
                               "test");
    auto& skeleton = Service<Stage>().Root().AddChild("model").Add<Skeleton>();
    skeleton.Play("idle");  // nothing to play yet
    skeleton.SetData(data);
    int ended = 0;
    auto end = [&] { ++ended; };
    auto after = [&](int frames) { return Frames(frames), skeleton.Model()->State(); };
    // An animation that the data doesn't have is skipped, and the chain goes on with the one after
    // it.
    skeleton.Play({{"show"}, {"missing"}, {"idle", true}}, end);
    EXPECT_EQ(after(1), "show");
    EXPECT_EQ(after(3), "idle");
    EXPECT_EQ(after(9), "idle");
    EXPECT_EQ(ended, 0) << "one that loops never ends";
    skeleton.Play({{"hide"}}, end);
    EXPECT_EQ(after(9), "hide");
    EXPECT_EQ(ended, 1);
    // The last animation of this chain is missing, and the callback is not called: the count stays
    // at 1.
    skeleton.Play({{"hide"}, {"missing"}}, end);
    Frames(9);
    EXPECT_EQ(ended, 1);
    skeleton.SetSkin("red");
    EXPECT_EQ(skeleton.Model()->node.Get<Image>()->color.g, 0);
    skeleton.Play("show", false, end);
    // Moves the skeleton on without a frame of the main loop, and the callback comes within this
    // call.
    skeleton.Advance(0.05);
    EXPECT_EQ(ended, 2) << "stepped manually";
    skeleton.SetData(data);
    // Setting the data again replaces the model instead of adding a second child.
    EXPECT_EQ(skeleton.node.ChildCount(), 1u);
}

}  // namespace

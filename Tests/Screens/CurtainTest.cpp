/*
 * Checks that the curtain closes, runs a task behind itself and opens again, whatever becomes of
 * the task. The tests step a MainLoop by hand in frames of 25 ms, so waits take simulated time.
 * They cover a task that throws, one that is cancelled, a caller whose scope ends, and calls that
 * overlap or nest.
 */
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/CurtainPopup.h"

TEST(CurtainTest, ClosesForATaskAndOpensEvenIfItFails) {
    MainLoop loop;
    Service<Assets>().AddContent();
    Rehearsal rehearsal;
    auto root = std::make_shared<DataRoot>();
    // Group 2 selects the mode named in the expected texts.
    root->role.currentWaveGroup = 2;
    OutGameClient::Instance().root = root;
    auto& curtain = CanvasRoot::Popups().Get<CurtainPopup>();
    auto& text = *curtain.node.FindBelow("modeText")->Get<Label>();
    auto step = [&](double seconds) {
        for (; seconds > 0; seconds -= 0.025) loop.Step(RealMs(25));
    };

    for (bool changesMode : {false, true}) {
        curtain.IsChangeMode = changesMode;
        std::vector<std::string> texts;
        bool ran = false;
        auto playing = curtain.DoPlay([&]() -> Task<> {
            ran = true;
            co_await Delay(GameSeconds(1));
            throw std::runtime_error("nothing there");
        });
        // The curtain is still closing, so the task must not have started.
        step(0.3);
        EXPECT_FALSE(ran);
        // Samples at 0.8, 1.3, 1.8 and 2.3 seconds, catching zero to three dots.
        for (int i = 0; i < 4; ++i) step(0.5), texts.push_back(text.Text());
        if (changesMode)
            EXPECT_EQ(texts, (std::vector<std::string>{"正在准备困难模式场景", "正在准备困难模式场景.",
                                                       "正在准备困难模式场景..", "正在准备困难模式场景..."}));
        step(2.5);
        EXPECT_TRUE(ran);
        // The task threw, yet the play itself counts as succeeded.
        EXPECT_TRUE(playing.Succeeded());
        EXPECT_FALSE(curtain.IsShow());
    }
}

TEST(CurtainTest, OpensWhenTheTaskOrTheCallerIsCancelled) {
    MainLoop loop;
    Service<Assets>().AddContent();
    Rehearsal rehearsal;
    auto& curtain = CanvasRoot::Popups().Get<CurtainPopup>();
    Scope page;
    bool finished = false;
    auto cancelled = []() -> Task<> {
        co_await NextFrame();
        throw Cancelled();
    };
    // Ends the scope that DoPlay was started on. The task must still reach its last line.
    auto hidesItsPage = [&]() -> Task<> {
        page.End();
        co_await Delay(RealMs(100));
        finished = true;
    };
    for (const auto& task : std::vector<std::function<Task<>()>>{cancelled, hidesItsPage}) {
        page.Start(curtain.DoPlay(task));
        for (int frame = 0; frame < 160; ++frame) loop.Step(RealMs(25));
        EXPECT_FALSE(curtain.IsShow());
    }
    EXPECT_TRUE(finished);
}

TEST(CurtainTest, OverlappingPlaysEachRunBehindTheClosedCurtain) {
    MainLoop loop;
    Service<Assets>().AddContent();
    Rehearsal rehearsal;
    auto& curtain = CanvasRoot::Popups().Get<CurtainPopup>();
    int covered = 0;
    auto work = [&]() -> Task<> {
        co_await Delay(RealMs(600));
        // Adds 1 if the curtain is up when the work ends, so two plays must give 2.
        covered += curtain.IsShow();
    };
    auto step = [&](int frames) {
        while (frames-- > 0) loop.Step(RealMs(25));
    };
    // Gaps run from 0 to 87 frames, or up to 2175 ms.
    for (int gap = 0; gap < 90; gap += 3) {  // The second call meets the curtain closing, closed and opening.
        covered = 0;
        Task<> first = curtain.DoPlay(work);
        step(gap);
        Task<> second = curtain.DoPlay(work);
        step(240);
        ASSERT_TRUE(first.Succeeded() && second.Succeeded() && !curtain.IsShow()) << gap;
        ASSERT_EQ(covered, 2) << gap;
    }

    // The outer play cannot end before the inner one, so the inner must not wait for it.
    Task<> nested = curtain.DoPlay([&] { return curtain.DoPlay(work); });
    step(240);
    EXPECT_TRUE(nested.Succeeded() && !curtain.IsShow());
}

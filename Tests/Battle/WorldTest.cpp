/*
 * Checks that controllers are created on demand inside a BattleWorld and released with it, and
 * that game seconds convert to ticks according to the loop's speed. Two small controllers write to
 * a shared log, whose order shows when each was made and released. Every test needs a MainLoop
 * before its Runner, and a Runner before any world.
 */
#include <gtest/gtest.h>

#include "Battle/World.h"

namespace {

struct Nothing final : ObjectProvider, RunnerEvents {
    Answer Acquire(NetObject&) override { return Answer::Failed; }
};

std::vector<std::string> log;

struct Score final : Controllers::Controller {
    int points = 0;
    void OnCreate() override { log.push_back("score made"); }
    void OnRelease() override { log.push_back("score released"); }
};
struct Referee final : Controllers::Controller {
    bool CanUpdate() const override { return true; }
    // Asks for Score from within its own creation, which works whether or not Score exists yet.
    void OnCreate() override { Controllers::GetOrNew<Score>().points = 1; }
    void OnUpdate() override { ++Controllers::GetOrNew<Score>().points; }
    void OnRelease() override {
        // Score must still be alive here, so controllers have to be released in the reverse order
        // of their creation.
        log.push_back("referee released at " + std::to_string(Controllers::GetOrNew<Score>().points));
    }
};

TEST(World, ControllersLiveAsLongAsTheirMatch) {
    MainLoop loop;
    Nothing nothing;
    auto runner = Make<Runner>(nothing, nothing);
    log.clear();
    {
        auto match = Make<BattleWorld>(*runner);
        Controllers::GetOrNew<Score>();
        Controllers::GetOrNew<Referee>();
        loop.Step(RealSeconds(0.025));
        loop.Step(RealSeconds(0.025));
    }
    // Points start at 1 in OnCreate and each of the two steps adds 1, giving 3.
    EXPECT_EQ(log, (std::vector<std::string>{"score made", "referee released at 3", "score released"}));
    // Without a world there is nothing to hold a controller, so the request throws instead of
    // creating one.
    EXPECT_THROW(Controllers::GetOrNew<Score>(), std::logic_error);
    auto next = Make<BattleWorld>(*runner);
    EXPECT_EQ(Controllers::GetOrNew<Score>().points, 0);
}

TEST(World, GameSecondsInTicksFollowTheSpeed) {
    MainLoop loop;
    Nothing nothing;
    auto runner = Make<Runner>(nothing, nothing);
    struct {
        double scale;
        int ticks;
        float delta;
    } rows[]{{1.5, 120, 1 / 40.0f}, {2.5, 72, 1 / 24.0f}, {0, std::numeric_limits<int>::min(), 0}};
    // A tick lasts scale / 60 game seconds: at 1.5 that is 1/40, so 3 seconds take 120 ticks. At
    // speed 0 no number of ticks would do, and the lowest int stands for that.
    for (auto& row : rows) {
        loop.SetTimeScale(row.scale);
        EXPECT_EQ(NetworkRunnerExtensions::GetTick(*runner, 3), row.ticks);
        EXPECT_FLOAT_EQ(NetworkRunnerExtensions::DeltaTime(*runner), row.delta);
    }
    EXPECT_FALSE(NetworkRunnerExtensions::IsTickInterval(*runner, 0));
}

}  // namespace

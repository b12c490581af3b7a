// The recruit show's phases and the timeline of a day, without widgets.
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/MainLoop.h"
#include "Screens/Shop/RecruitShow.h"

namespace {

using enum RecruitShow::Phase;
using Kind = RecruitEvent::Kind;

// The fourth value marks a fake reward: its runner starts with the others but has no arrival.
constexpr RecruitReward Real{2000, 1001, 1}, Fake{2000, 1002, 1, true};

struct RecruitShowTest : testing::Test {
    MainLoop loop;
    RecruitShowTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
};

TEST_F(RecruitShowTest, EachDayButTheLastLeadsToAFreeOne) {
    RecruitShow show;
    EXPECT_EQ(show.GetPhase(), Begin);
    EXPECT_EQ(show.FreeCount(), 4);
    // A day cannot start while there are no rewards for it.
    EXPECT_FALSE(show.StartDay(1));

    show.DayFixedRewards = RecruitDays(5, {Real, Fake});
    // Five days with one real and one fake reward each give five, so fakes are left out.
    EXPECT_EQ(show.Given().size(), 5u);
    for (int day = 1; day <= 5; ++day) {
        ASSERT_TRUE(show.StartDay(day));
        EXPECT_EQ(show.GetPhase(), Running);
        EXPECT_FALSE(show.StartDay(day));  // A second tap on the free button.
        // The count stays at 4 through the second day and becomes 5 once the third has started.
        EXPECT_EQ(show.FreeCount(), day < 3 ? 4 : 5);
        EXPECT_EQ(show.IsLastDay(), day == 5);
        show.EndDay();
        // The repeated call must not advance CurrentDays a second time.
        show.EndDay();  // Hiding the page ends the day again.
        EXPECT_EQ(show.CurrentDays, day + 1);
        EXPECT_EQ(show.GetPhase(), day < 5 ? Free : End);
    }
    EXPECT_FALSE(show.StartDay(6));
}

void ExpectPlan(const std::vector<RecruitEvent>& plan, const std::vector<RecruitEvent>& expected) {
    // Stops here on a size mismatch, because the loop indexes both lists with the same index.
    ASSERT_EQ(plan.size(), expected.size());
    for (size_t i = 0; i < plan.size(); ++i) {
        EXPECT_NEAR(plan[i].time, expected[i].time, 0.001f) << i;
        EXPECT_EQ(plan[i].kind, expected[i].kind) << i;
        EXPECT_EQ(plan[i].runner, expected[i].runner) << i;
    }
}

// Runners start 0.2 s apart and arrive 3.15 s after their own start, so runner 3 starts at 0.6 and
// arrives at 3.75. Close comes 0.4 s before Stop, and End one second after it.
TEST(RecruitDay, RunnersStartInTurnAndOnlyRealOnesArrive) {
    ExpectPlan(PlanRecruitDay({Real, Fake, Fake, Real}, {}), {{0, Kind::Start, 0},
                                                              {0.2f, Kind::Start, 1},
                                                              {0.4f, Kind::Start, 2},
                                                              {0.6f, Kind::Start, 3},
                                                              {3.15f, Kind::Arrive, 0},
                                                              {3.55f, Kind::Close},
                                                              {3.75f, Kind::Arrive, 3},
                                                              {3.95f, Kind::Stop},
                                                              {4.95f, Kind::End}});
    // With no runners the day still closes, stops and ends, just with an earlier stop.
    ExpectPlan(PlanRecruitDay({}, {}), {{2.75f, Kind::Close}, {3.15f, Kind::Stop}, {4.15f, Kind::End}});
}

// A duration of 20 puts the arrival at 20.35, later than the usual stop, so Stop moves to the same
// moment. Arrive must still be listed first, and Close keeps its 0.4 s lead.
TEST(RecruitDay, ASlowRunnerStillArrivesBeforeTheStop) {
    ExpectPlan(
        PlanRecruitDay({Real}, {.duration = 20}),
        {{0, Kind::Start}, {19.95f, Kind::Close}, {20.35f, Kind::Arrive}, {20.35f, Kind::Stop}, {21.35f, Kind::End}});
}

}  // namespace

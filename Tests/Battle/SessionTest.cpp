// Session starts that do not lead to a battle. Successful ones are tested with their scenes in Tests/Backstage.
#include <gtest/gtest.h>

#include "Data/Tables/Battle.h"
#include "Match.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "Session/SessionLauncher.h"

namespace {

struct SessionTest : testing::Test {
    // Declared before the clients, which take its address: members are destroyed in reverse order,
    // so it outlives them.
    Relay relay{std::string(match::RelayKey)};
    match::Client one{Of("1"), &relay}, two{Of("2"), &relay}, three{Of("3"), &relay};

    // Lists one participant for two seats, so the other seat is free for whoever joins the same
    // session.
    static match::Plan Of(std::string user) {
        return {.config = {.sessionName = "10001", .gameMode = NormalMode, .waveGroup = 1, .maxPlayers = 2},
                .players = {match::Participant(user)}};
    }
    // The relay is pumped after all three clients have acted in the frame. A rest shorter than a
    // frame still costs a whole one.
    void Run(double seconds) {
        for (; seconds > 0; seconds -= match::Frame.value) {
            for (match::Client* client : {&one, &two, &three}) client->Step();
            one.Do([&] { relay.Pump(match::Frame); });
        }
    }
    // The result stays empty while the start is running. It is shared because the detached
    // coroutine can outlive this call and writes to it later.
    std::shared_ptr<std::optional<ShutdownReason>> Launch(match::Client& client, GDSessionConfig config) {
        auto reason = std::make_shared<std::optional<ShutdownReason>>();
        client.Do([&] {
            Start([=]() -> Task<> {
                *reason = co_await SessionLauncher::StartSession(SessionMode::Shared, config);
            }).Detach();
        });
        return reason;
    }
    static bool ShowsError(match::Client& client) {
        return client.Do([] { return GameErrorHandler::IsAsking(); });
    }
};

TEST_F(SessionTest, RefusalReturnsItsReasonAndAnnouncesNoRoom) {
    int announced = 0;
    three.Do([&] { GameSession::OnGlobalJoinSession().Add([&](const SessionInfo&) { ++announced; }); });
    GDSessionConfig config = three.plan.config;
    config.isCreate = true;
    for (match::Client* client : {&one, &two})
        client->Do([&] {  // These two fill both seats and go no further.
            GameSession::Open(SessionMode::Shared, config).Start().Detach();
        });
    // Without this the third client might ask while a seat is still free.
    Run(1);
    auto reason = Launch(three, config);
    Run(1);
    EXPECT_EQ(*reason, ShutdownReason::GameFull);
    EXPECT_EQ(announced, 0);
    EXPECT_EQ(three.commands, std::vector<std::string>());
    EXPECT_FALSE(ShowsError(three));
    EXPECT_EQ(three.Do([] { return GameSession::Current(); }), nullptr);
}

TEST_F(SessionTest, ARelayThatCantBeReachedIsAnError) {
    one.Cut();
    auto reason = Launch(one, one.plan.config);
    Run(1);
    EXPECT_EQ(*reason, ShutdownReason::Error);
    // Unlike a full room, this failure is shown to the player.
    EXPECT_TRUE(ShowsError(one));
}

TEST_F(SessionTest, OneStartRunsAtATimeAndCancelsQuietly) {
    auto first = Launch(one, one.plan.config);
    Run(1);
    auto second = Launch(one, one.plan.config);
    // Checked without a Run in between: the second start has to be refused at once, while the
    // first still waits.
    EXPECT_EQ(*second, ShutdownReason::Error);
    EXPECT_EQ(*first, std::nullopt);
    one.Do([] { MatchingHelper::Cancel(); });
    // Twice the matching duration, so a search that ignored the cancellation would have had time
    // to show itself.
    Run(2 * one.Do([] { return Table::MatchingConfig::Get().MatchingDuration; }));
    EXPECT_EQ(*first, ShutdownReason::Error);
    EXPECT_FALSE(ShowsError(one));
    EXPECT_EQ(one.Do([] { return GameSession::Current(); }), nullptr) << "the search has stopped";
}

TEST_F(SessionTest, MatchmakingSearchesTheOwnLevelTierFirst) {
    struct Case {
        int level;
        const char* size;
        std::vector<int> tiers;
    };
    one.Do([] {
        // The upper bounds are inclusive: level 5 is in tier 0 and level 6 in tier 1. At level 6
        // with size 3 the pool climbs 1, 2, 3; level 60 is in the last tier and repeats 3; level
        // 61 lies above the last bound and starts from 0.
        const_cast<Table::MatchingConfig&>(Table::MatchingConfig::Get()).MatchingTiers = {5, 15, 30, 60};
        for (const auto& [level, size, tiers] :
             {Case{5, "2", {0, 1}}, Case{6, "2", {1, 2}}, Case{30, "2", {2, 2}}, Case{6, "3", {1, 2, 3}},
              Case{60, "3", {3, 3, 3}}, Case{61, "2", {0, 1}}}) {
            OutGameClient::Role().lv = level;
            Service<DynamicConfig>().values["matchTier"] = size;
            EXPECT_EQ(SessionLauncher::MakeMatchingIndexPools(), tiers) << level;
        }
        // The last case left a pool of two, so index 2 is the first one past its end.
        EXPECT_EQ(SessionLauncher::GetMatchingIndex(2), 0) << "beyond the pool";
    });
}

TEST(ReadyContainerTest, WaitsForOnePlayerOrForAll) {
    using enum PlayerReadyType;
    MainLoop loop;
    auto ready = Make<ReadyContainer>();
    ready->SetReady(SceneLoaded, "1");  // Reported before this peer knows the players.
    EXPECT_FALSE(ready->IsReady(SceneLoaded, "1"));
    // Both waits begin before the players are known, so the first must be released by SetUp
    // together with the early report.
    Task<> first = ready->WaitReady(SceneLoaded, "1"), all = ready->WaitAllReady(SceneLoaded);
    ready->SetUp({"1", "2"});
    loop.Step(match::Frame);
    EXPECT_TRUE(first.Succeeded());
    EXPECT_FALSE(all.Finished());
    ready->SetReady(SceneLoaded, "2");
    loop.Step(match::Frame);
    EXPECT_TRUE(all.Succeeded());
    EXPECT_FALSE(ready->IsAllReady(GameInitialize));
}

}  // namespace

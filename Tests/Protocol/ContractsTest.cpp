// Tests of the framework contracts and the account server's mail.
#include <gtest/gtest.h>

#include "Protocol/Contracts.h"
#include "Rpc/Sender.h"
#include "Sheets/Sheets.h"

namespace {

struct Contracts : testing::Test {
    MainLoop loop;
    int frames = 0;  // How many frames the last response took.

    // Steps the loop until the response arrives and leaves the number of frames in frames. It
    // gives up after 100 frames, or 2.5 seconds, and then returns a default response.
    template <class T>
    T Wait(Task<T> task) {
        T response;
        auto waiting = Start([&]() -> Task<> { response = co_await task; });
        for (frames = 0; !waiting.Finished() && frames < 100; ++frames) loop.Step(RealMs(25));
        return response;
    }
};

}  // namespace

TEST_F(Contracts, BattleCallsAreAnsweredOffline) {
    auto running = Wait(InGameRpcImpl::AlreadyGame({}));
    // 40 frames of 25 ms: this answer takes one second.
    EXPECT_EQ(frames, 40);
    EXPECT_FALSE(running.HasError() || running.data.Config);
    EXPECT_TRUE(Wait(InGameRpcImpl::InGameFinish({.Wave = 10})).data.FixedRewards.empty());
    EXPECT_EQ(frames, 1);
}

TEST_F(Contracts, RecruitsAndResetsGoToTheGameServer) {
    // Plays the game server: only unit 5001 may be reset, and other units get code 5507.
    Sender::Default().answer = [](const std::string& command, std::string_view body) -> ServerMsg {
        if (command == "unit_resetmyth")
            return {.code = KivUtils::D2O<Unit_ResetMyth>(body).configId == 5001 ? 0 : 5507};
        int count = KivUtils::D2O<Unit_BuyRecruit>(body).count;
        // Echoes the requested count as the seed, so the last expectation can see that Count = 3
        // reached the server.
        return {.body = BinaryOf(KivUtils::O2D(Unit_BuyRecruitR{.boxId = 2000, .seed = count}))};
    };
    EXPECT_FALSE(Wait(IUnitRpc::ResetMythUnit({5001})).HasError());
    EXPECT_EQ(Wait(IUnitRpc::ResetMythUnit({1001})).ErrorCode(), EErrorCode::UNIT_RESET_ONLY_MYTH);
    EXPECT_EQ(ToText(Wait(IRecruitRpc::BuyRecruit({.Count = 3})).data), "BuyRecruitRes { BoxId = 2000, Seed = 3 }");
}

TEST_F(Contracts, RepliesMayLackThePlayersRecord) {
    // An empty body is an error only for LoadUser; the other calls fall back to default values.
    Sender::Default().answer = [](const auto&, std::string_view) { return ServerMsg{.body = {}}; };
    EXPECT_EQ(Wait(IUserRpc::LoadUser({})).ErrorCode(), EErrorCode::LOADUSER_FAILED);
    EXPECT_EQ(Wait(IUserRpc::OpenDailyLuck({})).data.DailyLuckId, 0);
    EXPECT_FALSE(Wait(IUnitRpc::SetFavoriteUnit({1001})).data.IsActive);
}

TEST_F(Contracts, SystemMailArrivesOnceAndExpires) {
    UseSheet("UserConfig", "MailHideDays\t3\n");
    const DateTime start = *DateTime::Of(2024, 3, 6, 12);
    DateTime now = start;
    // The clock reads now by reference, so assigning to it moves the time.
    ResetCalculator::Initialize([&] { return now; });
    DBMail box;
    const DBSystemMail letter{
        .MailId = 7, .TitleMap = {{"zh", "礼物"}}, .KeepTime = 86400, .Rewards = {{101, 0, 5}, {102, 0, 1}}};
    auto mails = box.AddSystemMail(letter);
    // The letter holds two rewards and is split into one mail for each.
    ASSERT_EQ(mails.size(), 2u);
    EXPECT_TRUE(box.AddSystemMail(letter).empty());
    box.RemoveMail(mails[0].MailId);
    ASSERT_EQ(box.MailList.size(), 1u);

    // Looked up after the removal, since removing from the box may move its entries.
    const DBMailItem& mail = *box.GetMail(mails[1].MailId);
    EXPECT_EQ(mail.FixedReward->ToFixed(), (FixedReward{102, 0, 1}));
    // A language without a title adds an empty string.
    EXPECT_EQ(mail.GetTitle("zh") + mail.GetTitle("ko"), "礼物");
    // With a KeepTime of one day, the mail can be claimed until just before 86400 seconds. It
    // stays visible for MailHideDays more, so it is hidden from 86400 + 3 * 86400 = 4 * 86400
    // seconds on.
    const struct {
        double seconds;
        bool open, hidden;
    } moments[] = {
        {86399.999, true, false}, {86400, false, false}, {4 * 86400 - 1, false, false}, {4 * 86400, false, true}};
    for (auto [seconds, open, hidden] : moments) {
        now = start + TimeSpan::Seconds(seconds);
        EXPECT_EQ(mail.CanReceiveMail(), open) << seconds;
        EXPECT_EQ(mail.IsHide(), hidden) << seconds;
    }
}

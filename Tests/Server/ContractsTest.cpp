// The framework contracts against a real game server.
#include "Data/Tables/Collection.h"
#include "Data/Tables/Quests.h"
#include "Protocol/Contracts.h"
#include "Rpc/Sender.h"
#include "SmallWorld.h"

namespace {

// Runs the client's contract calls against a GameServer in the same process. The constructor
// points the default Sender at the server, Run steps the loop until a call's coroutine ends and
// turns its reply into text, and the tests compare that text with the player's record, which they
// also read and write directly. Raw commands sent with Ask reach the same server, so both routes
// can be mixed in one test.
struct ServerContracts : SmallWorld {
    ServerContracts() {
        server = Make<GameServer>(GameServerSettings{.development = true, .videos = {{"en", {{"abc", 1}}}}});
        player = &Enter("first");
        // The lambda captures the fixture and reads server and player at each call, so a test that
        // replaces them needs no new hookup. Requests go out under the role id of whoever player
        // points to.
        Sender::Default().answer = [this](const std::string& command, std::string_view body) -> ServerMsg {
            auto answer = server->Answer({player->role.id, command, std::string(body)});
            return {.code = answer->code, .time = 1000, .body = BinaryOf(answer->body)};
        };
    }

    // Returns the response's data as text, or the error code's name.
    template <class T>
    std::string Run(Task<GameResponse<T>> call) {
        GameResponse<T> response;
        auto waiting = Start([&]() -> Task<> { response = co_await std::move(call); });
        // A call gets at most ten steps of 25 ms. One that hangs fails the check below and doesn't
        // block the whole suite.
        for (int i = 0; i < 10 && !waiting.Finished(); ++i) loop.Step(RealMs(25));
        EXPECT_TRUE(waiting.Finished());
        return response.HasError() ? std::string(EnumName(response.ErrorCode())) : ToText(response.data);
    }
    // Writes to the server's own record and bypasses its commands, so no rule is checked on the
    // way.
    void Set(const char* json) { KivUtils::J2O(json, player->role); }
};

}  // namespace

TEST_F(ServerContracts, RunTheServersCommands) {
    const std::string done = ToText(Nothing());
    GDRole& role = player->role;
    // Stock for the upgrade and the purchase below. Item and unit ids are separate: 101 is a key
    // in both maps.
    Set(R"({"items":{"101":{"quantity":1000},"102":{"quantity":1000}},"units":{"101":{"quantity":5}}})");

    EXPECT_EQ(Run(IUnitRpc::UpgradeUnit({101})), done);
    EXPECT_EQ(role.GetUnitLevel(101), 2);
    EXPECT_EQ(Run(IUnitRpc::BuyMythicalUnit({5001})), done);
    EXPECT_EQ(Run(IUnitRpc::BuyMythicalUnit({5001})), "UNIT_OWNED_MYTHICAL");
    // The command is a toggle: the same request turns the favorite on, then off.
    EXPECT_EQ(Run(IUnitRpc::SetFavoriteUnit({101})), "SetFavoriteUnitRes { IsActive = True }");
    EXPECT_EQ(Run(IUnitRpc::SetFavoriteUnit({101})), "SetFavoriteUnitRes { IsActive = False }");
    EXPECT_EQ(Run(IRelicRpc::UpgradeRelic({1})), "RELIC_NOT_FOUND");
    EXPECT_EQ(Run(ICurrencyRpc::BuyStemina({.IsFree = true})), done);
    EXPECT_EQ(role.adsStaminaCount, 1);
    EXPECT_EQ(Run(IUserRpc::ChangeNickName({"Milo"})), done);
    // Steps must be completed in order, and the one before this hasn't been.
    EXPECT_EQ(Run(IUserRpc::CompleteTutorial({ETutorial::TutorialStep_2})), "TUTORIAL_NOT_COMPLETE_PREV");
    EXPECT_EQ(Run(IUserRpc::LinkReward({})), done);
    EXPECT_EQ(Run(IUserRpc::LinkReward({})), "USER_ALEADY_LINK_REWARD");
    EXPECT_TRUE(Run(IUserRpc::LoadUser({})).contains("Milo"));
    EXPECT_TRUE(Run(IUserRpc::GetYoutubeList({})).contains("abc"));
    EXPECT_EQ(Run(ITestRpc::Hello({"hi"})), "HelloRes { message = hi }");

    Player& other = Enter("second");
    // Without a type there is nothing to file. The next request combines two flags, 4 and 8, and
    // is split into two reports in the other player's file.
    EXPECT_EQ(Run(IReportRpc::ReportUser({.UserId = std::to_string(other.role.id)})), "REPORT_EMPTY");
    EXPECT_EQ(Run(IReportRpc::ReportUser({std::to_string(other.role.id), EReportType(4 | 8), "why"})), done);
    ASSERT_EQ(other.file.reports.size(), 2u);
    EXPECT_EQ(other.file.reports[0].tipOffType, EMTipOff::nickName);

    player->Send(1, {{ItemType::Gold, 0, 5}});
    const std::string mail = std::to_string(player->file.mail.back().id);
    // While the gold is unclaimed the mail can't be deleted, and this is the code for it. After
    // the claim the same request succeeds.
    EXPECT_EQ(Run(IMailRpc::DeleteMail({{mail}})), "MAIL_ALEADY_REWARDED");
    EXPECT_TRUE(Run(IMailRpc::ReceiveMail({{mail}})).contains(mail));
    EXPECT_EQ(Run(IMailRpc::DeleteMail({{mail}})), done);
    // An id that isn't a number is answered like a mail that is gone.
    EXPECT_EQ(Run(IMailRpc::ReceiveMail({{"x"}})), "MAIL_EXPIRED");
}

// A client that repeats the roll sees what the server has granted.
TEST_F(ServerContracts, SeedsRepeatTheServersRoll) {
    // The amount ranges from 1 to 1,000,000, so a client that rolled with another seed would
    // hardly match by chance. No points are needed, so the box can be claimed at once.
    UseSheet("DailyQuestReward", "Id\tNeedPoint\tReward_1\n1\t0\t[101,1,1000000]\n");
    GameResponse<SeededRes> response;
    // Run would return only text, and the seed is needed from the reply itself.
    auto claim = Start([&]() -> Task<> { response = co_await IQuestRpc::DailyBoxReward({1}); });
    while (!claim.Finished()) loop.Step(RealMs(25));
    ASSERT_FALSE(response.HasError());
    auto rolled = Rewards::GetReward(Table::DailyQuestReward::Get(1)->Rewards, response.data.Seed);
    EXPECT_EQ(player->role.GetItemCount(ItemType::Gold), rolled[0].Count);
}

TEST_F(ServerContracts, ReceiptsAreRewardedOnDelivery) {
    Ask("shop_createorder", R"({"configId":60})");
    const std::string order = player->file.orders.begin()->first;
    auto state = [&] { return Run(IShopRpc::ReceiptState({order})); };
    EXPECT_EQ(state(), "ReceiptStateRes { Rewarded = False }");
    // Payment alone rewards nothing: the state changes only once BuyProduct has handed out the
    // goods.
    server->Paid(order);
    EXPECT_EQ(state(), "ReceiptStateRes { Rewarded = False }");
    EXPECT_TRUE(Run(IShopRpc::BuyProduct({.TableDataId = 60})).contains("IsFirstBuy = True"));
    EXPECT_EQ(state(), "ReceiptStateRes { Rewarded = True }");
    // The paid order has been used up, and IsSkipIAP doesn't replace one.
    EXPECT_EQ(Run(IShopRpc::BuyProduct({.TableDataId = 60, .IsSkipIAP = true})), "IAP_EXCEPTION_EMPTY_RECEIPT");
}

TEST_F(ServerContracts, ADeletedAccountStartsAgain) {
    Player& host = Enter("host");
    // Doubled braces are literal in fmt, so an id of 7 gives {"inviteUid":7}.
    const std::string invitation = fmt::format(R"({{"inviteUid":{}}})", host.role.id);
    Run(IUserRpc::ChangeNickName({"Milo"}));
    EXPECT_EQ(Run(IUserRpc::DeleteAccount({})), ToText(Nothing()));
    // Until the account is enrolled again, the deleted role's commands are refused.
    EXPECT_EQ(Run(IUserRpc::BuyStamnia({})), "LOADUSER_FAILED");
    Player& again = server->Enroll("vemmel-mix", "first");
    // The Player object is reused and its record reset, so pointers to it stay valid.
    EXPECT_EQ(&again, player);
    Ask("role_login", invitation);
    EXPECT_EQ(player->role.lv, 1);
    EXPECT_EQ(player->role.userInfo.name, "");
    EXPECT_EQ(host.role.inviteCount, 0) << "nobody is paid for inviting the same person again";
}

TEST_F(ServerContracts, ADeletedAccountKeepsItsMuteReportsAndPayments) {
    Ask("shop_createorder", R"({"configId":60})");
    Ask("shop_createorder", R"({"configId":900})");
    // It doesn't matter which product each order is for, as both are bought at the end.
    const std::string paid = player->file.orders.begin()->first, open = std::prev(player->file.orders.end())->first;
    server->Paid(paid);
    player->file.mutedUntil = Now() + 60;
    player->file.reports = {{.reason = "rude"}};
    Run(IUserRpc::DeleteAccount({}));
    EXPECT_EQ(server->Paid(open), player) << "the payment was under way";
    Ask("role_login");
    EXPECT_EQ(Ask("chat_worldchat", R"({"channelId":1,"content":"hi"})"), "CHAT_MUTED");
    EXPECT_EQ(player->file.reports.size(), 1u);
    // The new record has no purchases, so both count as first buys, including the one paid for
    // after the deletion.
    for (int product : {60, 900})
        EXPECT_TRUE(Run(IShopRpc::BuyProduct({.TableDataId = product})).contains("IsFirstBuy = True"));
}

// The reply holds only changes to the record, but yesterday's luck may be drawn again.
TEST_F(ServerContracts, ARepeatedDailyLuckIsNamed) {
    for (int day = 0; day < 2; ++day) {
        // The 32 characters end after the comma, so an id such as 10 wouldn't pass for 1.
        EXPECT_EQ(Run(IUserRpc::OpenDailyLuck({})).substr(0, 32), "DailyLuckRes { DailyLuckId = 1, ");
        // Moves the clock on by a day, in seconds, because the luck is drawn once a day.
        Run(IDebugRpc::AddGlobalTimeOffset({86400}));
    }
}

TEST_F(ServerContracts, DebugOperationsNeedADevelopmentServer) {
    const std::string done = ToText(Nothing());
    GDRole& role = player->role;
    EXPECT_EQ(Run(IDebugRpc::AddItem({ItemType::Gold, 0, 70})), done);
    EXPECT_EQ(role.GetItemCount(ItemType::Gold), 70);
    EXPECT_EQ(Run(IDebugRpc::AddItem({ItemType::Relic, 9, 1})), "RELIC_NOT_FOUND");
    EXPECT_EQ(Run(IDebugRpc::SetUnitLevel({101, 3})), done);
    EXPECT_EQ(role.GetUnitLevel(101), 3);
    EXPECT_EQ(Run(IDebugRpc::SetBestWave({1, 3, 2})), done);
    EXPECT_EQ(role.GetOrNewWaveGroup(1).bestWave, 3);
    EXPECT_EQ(Run(IDebugRpc::PickDailyLuck({1})).substr(0, 32), "DailyLuckRes { DailyLuckId = 1, ");
    EXPECT_EQ(role.GetDailyLuckyId(), 1);

    DateTime before = ResetCalculator::Now();
    Set(R"({"dailyQuest":{"point":5}})");
    EXPECT_EQ(Run(IDebugRpc::AddGlobalTimeOffset({86400})), done);
    EXPECT_EQ(ResetCalculator::Now() - before, TimeSpan::Seconds(86400));
    // The record is brought up to date when a command arrives, so the new day shows only after a
    // ping.
    Ask("role_ping");
    EXPECT_EQ(role.dailyQuest.point, 0) << "the next day has begun on the server as well";
    // An offset far too large for the clock is refused, and the reset below still returns to the
    // starting time.
    EXPECT_EQ(Run(IDebugRpc::AddGlobalTimeOffset({1e30f})), "UNKOWN_ERROR");
    EXPECT_EQ(Run(IDebugRpc::ResetGlobalTimeOffset({})), done);
    EXPECT_EQ(ResetCalculator::Now(), before);

    // Default settings leave development off. The player must be fetched again, since the old
    // pointer belongs to the server just replaced.
    server = Make<GameServer>();
    player = &Enter("first");
    EXPECT_EQ(Run(IDebugRpc::AddItem({ItemType::Gold, 0, 70})), "UNKOWN_ERROR");
}

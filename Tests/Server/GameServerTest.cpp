/*
 * Checks the game server's rules for login, payment, battles, mail, chat and saving. Client tests
 * send requests over sockets, let replies merge into their own DataRoot and compare it with the
 * server's player; other tests call Ask, which hands back the answer's JSON or the name of an
 * error. Battle adds a second player and helpers to enter and finish rooms, and EveryEnd runs one
 * battle test for three ways of leaving. Tests move the loop's clock where days, limits or expiry
 * matter. Those that save to a local folder must drop the server before the folder goes.
 */
#include <ranges>

#include "Data/Tables/Progress.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Files.h"
#include "Engine/TempFolder.h"
#include "Engine/Web/Faults.h"
#include "Engine/Web/Http.h"
#include "Loops.h"
#include "Protocol/ChatPause.h"
#include "Rpc/Sender.h"
#include "Server/GameServer.h"
#include "Server/LocalServers.h"
#include "Simulation/Ticket.h"
#include "SmallWorld.h"

namespace {

struct Client : SmallWorld {  // Talks to the server over real sockets.
    // The shared default sender, so its url must be set again whenever a test replaces the server.
    Sender& sender = Sender::Default();
    std::shared_ptr<DataRoot> root = std::make_shared<DataRoot>();

    Client() {
        sender.options.url = server->Url();
        sender.Sync(root);
    }

    // Works without a connection, as its answer brings the token that Connect needs. Another key
    // makes a wrong signature; the whole answer is returned so that refusals can be checked.
    auto Authenticate(const std::string& user, const std::string& key = "key") {
        std::string info =
            fmt::format(R"({{"encryptCombUser":"{}","sign":"{}"}})", user, Publisher::SignLogin(user, key));
        return Wait(Send(Login_AuthUser{.platform = "vemmel-mix", .info = info}));
    }
    // The order is fixed: the signed login yields the token, the token opens the connection, and
    // role_login starts the session on it.
    void LogIn(const std::string& user = "first") {
        ASSERT_TRUE(Wait(sender.Connect({.token = Authenticate(user).data.roleToken})));
        ASSERT_TRUE(Wait(Send(Role_Login{})).Ok());
    }
    // Compares JSON, so that a failure shows readable records.
    void ExpectSameRecord() { EXPECT_EQ(KivUtils::O2J(root->role), KivUtils::O2J(player->role)); }
};

TEST_F(Client, LoginNeedsThePublishersSignature) {
    auto login = Authenticate("first");
    EXPECT_EQ(login.data.roleId, player->role.id);
    EXPECT_EQ(Authenticate("first", "another key").code, static_cast<int>(EErrorCode::LOADUSER_FAILED));
    EXPECT_EQ(Wait(Send(Login_AuthUser{.info = "{"})).code, static_cast<int>(EErrorCode::LOADUSER_FAILED));
    // A user with a valid signature who isn't known yet gets a new player.
    Player& stranger = *server->Find(Authenticate("stranger").data.roleId);
    EXPECT_NE(&stranger, player);
    EXPECT_EQ(Ask("role_dailyluck", "{}", &stranger), "LOADUSER_FAILED") << "role_login comes first";

    EXPECT_TRUE(Wait(Send(Login_SAuth{login.data.roleToken, login.data.roleId})).Ok());
    // The token is valid only together with the role id it was issued for.
    EXPECT_FALSE(Wait(Send(Login_SAuth{login.data.roleToken, login.data.roleId + 1})).Ok());
    EXPECT_EQ(Entry(Wait(Send(Login_Manifest{"android", "1.15.2"})).data.dynamicConfig, "matchTier"), "2");

    // The ban holds a reason and an end 60 seconds ahead; the refused login passes the reason on
    // as its error text.
    player->file.ban = {"cheats", Now() + 60};
    EXPECT_EQ(Authenticate("first").code, -20006);
    EXPECT_EQ(Authenticate("first").error, "cheats");
}

TEST_F(Client, RecordStaysInSync) {
    LogIn();
    EXPECT_EQ(root->role.statistics["is_new_role"], 0);
    ExpectSameRecord();
    // Written straight into the server's record, so the client learns of it only through the reply
    // to the next command.
    player->role.items[ItemType::Gold].quantity = 100;
    player->role.units[101].quantity = 2;
    EXPECT_TRUE(Wait(Send(Unit_Upgrade{101})).Ok());
    EXPECT_EQ(root->role.GetUnitLevel(101), 2);
    ExpectSameRecord();

    // Both sides run the daily reset. Today's first ad then gives the same count as yesterday's, and must still sync.
    EXPECT_TRUE(Wait(Send(Role_BuyStamina{})).Ok());
    loop.SetUtcMicroseconds(loop.UtcMicroseconds() + 86'400'000'000);
    ResetCalculator::Reset(root->role);
    EXPECT_EQ(root->role.adsStaminaCount, 0);
    // The server's count goes from 1 to 0 and back to 1 while the client stands at 0. Sending only
    // what differs from the last reply would leave the client at 0.
    EXPECT_TRUE(Wait(Send(Role_BuyStamina{})).Ok());
    EXPECT_EQ(root->role.adsStaminaCount, 1);
    ExpectSameRecord();
}

TEST_F(Client, LateReplyKeepsNewerMarks) {
    LogIn();
    // A reference into the client's record: the assignment after Send changes that record while
    // the request is still under way.
    std::vector<int>& seen = root->role.config.seenUnitList;
    seen = {101};
    auto first = Send(Role_SaveConfig{root->role.config});
    seen = {101, 102};
    // The reply answers the list {101}; merging it must not take away 102, which was marked in the
    // meantime.
    EXPECT_TRUE(Wait(first).Ok());
    EXPECT_EQ(seen, (std::vector{101, 102}));
    EXPECT_TRUE(Wait(Send(Role_SaveConfig{root->role.config})).Ok());
    ExpectSameRecord();
}

// Whichever message is lost with the connection, a purchase is paid once and both records end up equal.
TEST_F(Client, PaysOnceWhereverTheConnectionIsCut) {
    int step = 0, cutAt = 0, cuts = 0;
    Service<Faults>().plan = [&](ConnectionStep, std::string_view url) {
        // Steps are counted on the web socket only, since the short circuit skips HTTP requests.
        // With cutAt at 0 nothing is cut.
        bool cut = url.starts_with("ws") && ++step == cutAt;
        cuts += cut;
        return Fault{.cut = cut};
    };
    auto play = [&]() -> Task<> {
        co_await Send(Role_Login{});
        // Both purchases are sent without waiting, so that a cut can hit several open requests at
        // once.
        auto upgrade = Send(Unit_Upgrade{101}), skin = Send(Unit_BuySkin{7});
        Send(Role_StartLive{}).Detach();
        co_await upgrade;
        co_await skin;
        // The refusal shows that the first purchase of the skin went through, even if its reply
        // was lost on the way.
        EXPECT_EQ((co_await Send(Unit_BuySkin{7})).code, static_cast<int>(EErrorCode::SHOP_BUY_LIMIT));
        EXPECT_TRUE((co_await Send(Unit_SetSkin{101, 7})).Ok());
    };
    std::string token = Authenticate("first").data.roleToken;
    PlayerFile start = player->file;
    // Pass 1 cuts at the first step, pass 2 at the second and so on. The first pass that runs
    // through without reaching its cut ends the loop, so each step has had its turn.
    do {
        ++cutAt;
        step = cuts = 0;
        player->file = start;
        // Every pass starts with 1000 gold and 1000 diamonds. One upgrade leaves 900 gold and one
        // skin 700 diamonds; a request carried out again after the reconnect would leave less.
        KivUtils::J2O(R"({"units":{"101":{"quantity":6}},"items":{"101":{"quantity":1000},"102":{"quantity":1000}}})",
                      player->role);
        Task<bool> connected = sender.Connect({.token = token});
        Task<> played = play();
        ASSERT_TRUE(StepUntil([&] { return played.Finished(); })) << cutAt;
        EXPECT_EQ(player->role.GetUnitLevel(101), 2) << cutAt;
        EXPECT_EQ(player->role.GetItemCount(ItemType::Gold), 900) << cutAt;
        EXPECT_EQ(player->role.GetItemCount(ItemType::Diamond), 700) << cutAt;
        ExpectSameRecord();
    } while (cuts > 0);
    // If the plan never matched a connection, the loop would end after one pass without having
    // tested anything.
    EXPECT_GT(cutAt, 10);
}

TEST_F(Client, PaidOrderIsDeliveredOnce) {
    LogIn();
    std::vector<int> paid;
    auto listening = sender.On<CallBackSuccess>([&](const CallBackSuccess& push) { paid.push_back(push.configId); });
    auto order = Wait(Send(Shop_CreateOrder{.configId = 60})).data.orderInfo;
    std::string id = order.AsDocument()->GetString("orderId");
    EXPECT_EQ(order.AsDocument()->GetInt("money"), 600);
    // An order alone isn't enough: until the publisher reports the payment, the purchase is
    // refused.
    EXPECT_EQ(Wait(Send(Shop_BuyProduct{60})).code, static_cast<int>(EErrorCode::IAP_EXCEPTION_EMPTY_RECEIPT));

    EXPECT_EQ(Wait(Http::Post(server->Url() + "/publisher/paid", Publisher::SignPayment(id, "another key"))).status,
              403);
    // A login signature made with the right key must not pass for a payment.
    EXPECT_EQ(Wait(Http::Post(server->Url() + "/publisher/paid", Publisher::SignLogin(id, "key"))).status, 403);
    // The publisher may report the same payment twice. Both reports are accepted, yet only one
    // push arrives and only one purchase succeeds.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(Wait(Http::Post(server->Url() + "/publisher/paid", Publisher::SignPayment(id, "key"))).Ok());
    ASSERT_TRUE(StepUntil([&] { return !paid.empty(); }));
    EXPECT_EQ(Wait(Http::Post(server->Url() + "/publisher/paid", Publisher::SignPayment("no order", "key"))).status,
              404);
    EXPECT_EQ(Wait(Send(Shop_BuyProduct{paid[0]})).data.reward[0].value, 60);
    EXPECT_EQ(Wait(Send(Shop_BuyProduct{60})).code, static_cast<int>(EErrorCode::IAP_EXCEPTION_EMPTY_RECEIPT));
    EXPECT_EQ(paid.size(), 1u);
    ExpectSameRecord();
}

TEST_F(Client, EachSessionStartsWithRoleLogin) {
    LogIn();
    // A new Connect begins a new session, even for the same user, and therefore needs role_login
    // again. Interrupt below merely drops the connection.
    ASSERT_TRUE(Wait(sender.Connect({.token = Authenticate("first").data.roleToken})));
    EXPECT_EQ(Wait(Send(Role_DailyLuck{})).code, static_cast<int>(EErrorCode::LOADUSER_FAILED));
    EXPECT_TRUE(Wait(Send(Role_Login{})).Ok());
    sender.Interrupt();
    EXPECT_TRUE(Wait(Send(Role_DailyLuck{})).Ok()) << "a reconnect keeps the session";
}

TEST_F(Client, NothingIsConfirmedUntilItIsSaved) {
    TempFolder folder;
    server = Make<GameServer>(GameServerSettings{.folder = folder.path, .publisherKey = "key"});
    // The new server has its own address, which must be set before LogIn connects.
    sender.options.url = server->Url();
    LogIn();
    std::string order = Wait(Send(Shop_CreateOrder{60})).data.orderInfo.AsDocument()->GetString("orderId");
    auto pay = [&] {
        return Wait(Http::Post(server->Url() + "/publisher/paid", Publisher::SignPayment(order, "key"))).status;
    };

    Service<Faults>().diskIsFull = true;
    auto reply = Send(Role_SetCustomData{"a", "b"});
    EXPECT_EQ(pay(), 503);
    // Lets three seconds pass in steps of 10 ms, with the reconnect after the first second.
    for (int i = 0; i < 300; ++i) {
        if (i == 100) sender.Interrupt();  // A reconnect must not release the reply either.
        loop.Step(RealMs(10));
    }
    EXPECT_FALSE(reply.Finished());

    Service<Faults>().diskIsFull = false;
    EXPECT_TRUE(Wait(std::move(reply)).Ok());
    // Read right after the reply, so the change must already be in the file by the time it is
    // confirmed.
    auto saved = KivUtils::D2O<PlayerFile>(ReadFile(folder.path / "10001.kiv"));
    EXPECT_EQ(saved.role.GetCustomData("a"), "b");
    EXPECT_EQ(pay(), 200);
    // The payment was reported twice, first refused with 503 and then accepted, but the order is
    // entered once.
    EXPECT_EQ(server->Look(10001)->role.orderList.size(), 1u);
    // The server is a member of the fixture and would outlive the local folder that it saves to.
    server.Reset();
}

// ---- battles --------------------------------------------------------------------------------------------------------

struct Battle : SmallWorld {
    Player* friend_ = &Enter("second");
    std::string room = "1 4711";

    // ids is inserted as raw JSON, so a test can name any team. The answer is returned as it is,
    // JSON or the name of an error.
    std::string Start(Player* who, int mode = 0, std::string ids = R"(["10001","10002"])") {
        return Ask(
            "ingame_enter",
            fmt::format(
                R"({{"roomName":"{}","config":{{"sessionName":"{}","gameMode":{},"waveGroup":1}},"playerIds":{}}})",
                room, room, mode, ids),
            who);
    }
    // Plays one wave in the host's friend room; after a rematch, both are hosts. Returns the gold that each has earned.
    std::pair<int, int> PlayInRoomOf(Player* host, Player* secondHost = nullptr) {
        // A longer name for each call, so that every battle gets a room of its own.
        room += "+";
        std::pair before(player->role.GetItemCount(ItemType::Gold), friend_->role.GetItemCount(ItemType::Gold));
        // The player enters twice here and finishes twice below; neither repeat may change what is
        // paid.
        for (Player* who : {player, friend_, player}) {
            auto enter = R"({{"roomName":"{}","config":{{"{}":true,"waveGroup":1}},"playerIds":["10001","10002"]}})";
            Ask("ingame_enter",
                fmt::format(fmt::runtime(enter), room, who == host || who == secondHost ? "isCreate" : "isJoin"), who);
        }
        for (Player* who : {player, friend_}) Ask("ingame_initializewave", "{}", who);
        for (Player* who : {friend_, player, player}) Finish(who, 1);
        return {player->role.GetItemCount(ItemType::Gold) - before.first,
                friend_->role.GetItemCount(ItemType::Gold) - before.second};
    }
    InGame_FinishR Finish(Player* who, int wave, std::string more = "") {
        std::string reply = Ask("ingame_finish", fmt::format(R"({{"wave":{}{}}})", wave, more), who);
        // The name of an error doesn't start with a brace, so a refused finish keeps the score of
        // -1. Text in more follows the wave number and must begin with a comma.
        InGame_FinishR finish{.score = -1};
        if (reply.starts_with('{')) KivUtils::J2O(reply, finish);
        return finish;
    }
};

TEST_F(Battle, PaysEachPlayerOnce) {
    std::string answer = Start(player);
    EXPECT_EQ(Start(friend_), answer) << "both see the same players in the same seats";
    EXPECT_NE(answer.find(R"("userId":"10002")"), answer.npos);
    EXPECT_EQ(Start(player), answer);
    EXPECT_EQ(Start(player, 0, R"(["10002","10003"])"), "INGAME_NOT_FOUND_USER");

    for (Player* one : {player, friend_}) Ask("ingame_initializewave", "{}", one);
    for (int wave = 1; wave <= 2; ++wave) {  // The friend runs the waves; both report the kills.
        std::string report = fmt::format(R"({{"wave":{}}})", wave);
        if (wave > 1) Ask("ingame_clearwave", report, friend_);
        loop.SetUtcMicroseconds(loop.UtcMicroseconds() + 20'000'000);
        // The player reports each wave twice and the friend once more, yet each wave counts once.
        for (Player* one : {player, player, friend_}) Ask("ingame_killwave", report, one);
    }
    // One battle costs 5 of the 30 stamina, however often it is entered.
    EXPECT_EQ(player->role.GetItemCount(ItemType::Stamina), 25);
    EXPECT_EQ(Ask("ingame_alreadygame").find(R"({"config":{"sessionName":"1 4711")"), 0u);

    // Claims wave 3 and a victory, though only two waves were reported. The server goes by the
    // reports: bestWave is 2, clearCount stays 0 and two waves at 40 give 80 exp.
    InGame_FinishR won = Finish(
        player, 3,
        R"(,"isClear":true,"context":{"playerContexts":[{"userId":"10001","gambleCount":2,"mythUnitList":[{"unitId":5001}]}]})");
    EXPECT_EQ(won.score, 20'000 + 94 + 94) << "two waves were reported, in 20 seconds each";
    EXPECT_TRUE(won.isBestWave);
    ASSERT_EQ(won.rewardList.size(), 3u);
    EXPECT_EQ(won.rewardList[0].value, 80);
    EXPECT_EQ(won.rewardList[1].value, 20) << "twice the gold for playing with a newcomer";
    EXPECT_EQ(player->role.exp, 80);
    EXPECT_EQ(player->role.wavePass.wavePassPoint, 4);
    EXPECT_EQ(player->role.GetOrNewWaveGroup(1).bestWave, 2);
    EXPECT_EQ(player->role.GetOrNewWaveGroup(1).clearCount, 0);
    EXPECT_TRUE(player->role.GetProfileItem(1)->isRewarded);
    EXPECT_EQ(player->role.battleHistory.at(0).GetOtherPlayerId("10001"), "10002");
    EXPECT_EQ(player->role.GetStatistics("special_mythical"), player->role.totalGameCount)
        << "the player made no myth unit";
    EXPECT_EQ(Finish(player, 2), won) << "a repeat gets the same answer";
    EXPECT_EQ(player->role.exp, 80);
    EXPECT_EQ(Start(player), "INGAME_ALEADY_ENTERED");
    EXPECT_GT(Finish(friend_, 1, R"(,"context":{"contributionAmount":0.25})").score, 0);
    // The friend sits in the second seat and reports 0.25, so the first seat's share is 1 - 0.25 =
    // 0.75.
    EXPECT_EQ(friend_->role.battleHistory.at(0).amount, 0.75f) << "the first seat's share";

    auto ranks = KivUtils::J2B(Ask("rank_scorelist", R"({"rankType":1})"));
    EXPECT_EQ(ranks.AsDocument()->Get("rankList")->AsArray()->size(), 1u) << "a team is listed once";

    // The ad bonus is half the gold again, paid once however often it is claimed.
    int gold = player->role.GetItemCount(ItemType::Gold);
    std::string bonus = Ask("ingame_claimbonusreward");
    EXPECT_EQ(bonus, R"({"reward":[{"type":101,"itemId":0,"value":10,"ext":0}]})");
    EXPECT_EQ(Ask("ingame_claimbonusreward"), bonus);
    EXPECT_EQ(player->role.GetItemCount(ItemType::Gold), gold + 10);
    PlayInRoomOf(player);
    EXPECT_EQ(Ask("ingame_claimbonusreward"), "NOT_ENOUGH_ADS_COUNT") << "the daily limit is one";
}

TEST_F(Battle, PaysTwiceForTheFirstOneWithANewcomer) {
    // Makes the player one who has already fought beside a friend. The friend has three games but
    // none with a partner and is still a newcomer, so only the player's gold is doubled.
    player->Count(EQuest::WithFriend, 1);
    friend_->role.totalGameCount = 3;  // With the computer.
    EXPECT_EQ(PlayInRoomOf(player), std::pair(20, 10));
    EXPECT_EQ(PlayInRoomOf(player), std::pair(10, 10));
}

TEST_F(Battle, InAFriendsRoomFollowsTheirInvitation) {
    for (int battle = 1; battle <= 2; ++battle) {
        // inviteTimes grows with every battle in the player's room, while inviteCount grows only
        // when the guest is new.
        PlayInRoomOf(player);
        EXPECT_EQ(player->role.inviteInfo.inviteTimes, battle);
        EXPECT_EQ(player->role.inviteCount, 1) << "a player is new only once";
    }
    // With the roles swapped the friend's inviteTimes grows; in the rematch both are hosts and no
    // counter moves.
    PlayInRoomOf(friend_);
    PlayInRoomOf(player, friend_);  // A rematch invites nobody.
    EXPECT_EQ(player->role.inviteInfo.inviteTimes, 2);
    EXPECT_EQ(friend_->role.inviteInfo.inviteTimes, 1);
    EXPECT_EQ(friend_->role.inviteCount, 0) << "the guest wasn't new";
}

TEST_F(Battle, SoloPlayerGetsAComputerTeamMate) {
    std::string answer = Start(player, 300, R"(["10001"])");
    EXPECT_NE(answer.find(R"("userId":"AIPlayer","nickName":"Milo")"), answer.npos);
    room = "1 4712";
    EXPECT_EQ(Start(player, 100, R"(["10001"])").find("AIPlayer"), std::string::npos);
    Ask("ingame_initializewave");
    EXPECT_EQ(player->role.GetItemCount(ItemType::Stamina), 30) << "tutorials are free";
    EXPECT_EQ(Ask("ingame_alreadygame"), R"({"wave":0,"rooms":["1 4712","1 4711"]})") << "and are started anew";
}

struct End {
    const char* name;
    void (*leave)(Battle&);
};
struct EveryEnd : Battle, testing::WithParamInterface<End> {
    void Restart() {
        // The step must come before Reset, and the old server must be gone before the new one
        // opens the same folder. Pointers to its players die with it, so both are fetched again.
        loop.Step(RealMs(1));  // Saves the players.
        server.Reset();
        server = Make<GameServer>(settings);
        player = &Enter("first");
        friend_ = &Enter("second");
    }
    // Replaces the fixture's first server, which doesn't save to this folder.
    void SetUp() override { Restart(); }
    // The folder belongs to this class and is destroyed before the server in the base class, so
    // the server has to go first.
    void TearDown() override { server.Reset(); }

    TempFolder folder;
    // Initialized from folder.path and therefore declared after folder.
    GameServerSettings settings{.folder = folder.path};
};
const char* const Unseen = R"(,"context":{"remainingMonsterCount":-1})";
// The last argument names each case after End::name, which googletest accepts only if it consists
// of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, EveryEnd,
                         testing::Values(End{"Quitting",
                                             [](Battle& battle) { battle.Finish(battle.player, 1, Unseen); }},
                                         End{"Losing", [](Battle& battle) { battle.Finish(battle.player, 1); }},
                                         End{"AnotherBattle",
                                             [](Battle& battle) {
                                                 battle.room += ", then another";
                                                 battle.Start(battle.player, 300, R"(["10001"])");
                                             }}),
                         [](const auto& test) { return test.param.name; });

TEST_P(EveryEnd, PaysForTheWavesAlsoAfterARestart) {
    for (bool isAlone : {true, false}) {
        room = isAlone ? "alone" : "together";
        // A copy, because Restart replaces the player that it is compared with.
        const PlayerFile before = player->file;
        if (!isAlone) Start(friend_);
        isAlone ? Start(player, 300, R"(["10001"])") : Start(player);
        Ask("ingame_initializewave");
        // Restarts in the middle of the battle, so the end must be paid from what the file has
        // kept.
        Restart();
        GetParam().leave(*this);
        EXPECT_EQ(player->role.totalGameCount, before.role.totalGameCount + 1);
        EXPECT_EQ(player->role.battleHistory.size(), before.role.battleHistory.size() + 1);
        EXPECT_EQ(player->role.NeedsMythDemonstration(), isAlone) << "the first battle has brought no myth unit";
        // Only 5 even for AnotherBattle, as the new battle costs nothing before its first wave.
        EXPECT_EQ(player->role.GetItemCount(ItemType::Stamina), before.role.GetItemCount(ItemType::Stamina) - 5);
        EXPECT_EQ(player->role.GetItemCount(ItemType::Gold),
                  before.role.GetItemCount(ItemType::Gold) + (isAlone ? 10 : 20))
            << "twice for playing with a newcomer";
    }
}

TEST_F(Battle, CostsNothingBeforeTheFirstWave) {
    Start(player);
    // A report by someone who hasn't entered must not start the battle or charge anybody.
    Ask("ingame_initializewave", "{}", friend_);  // The friend hasn't entered.
    Finish(player, 0, Unseen);
    room = "1 4712";
    Start(player);
    EXPECT_EQ(player->role.GetItemCount(ItemType::Stamina), 30);
    EXPECT_EQ(player->role.totalGameCount, 0);
    EXPECT_EQ(Ask("ingame_claimbonusreward"), "INGAME_NOT_FOUND_DATA");

    // One less than the 5 that a battle costs.
    player->role.items[ItemType::Stamina].quantity = 4;
    room = "1 4713";
    EXPECT_EQ(Start(player), "CURRENCY_NEED_STAMINA");
}

// A device was offline while the player went on with another one.
TEST_F(Battle, LateResultPaysWhatIsNew) {
    Start(player, 300, R"(["10001"])");
    Ask("ingame_initializewave");
    room = "1 4712";
    Start(player, 300, R"(["10001"])");
    // Starting in another room has ended the first battle and paid its one wave.
    EXPECT_EQ(player->role.exp, 40);
    for (int repeat = 0; repeat < 2; ++repeat) {
        // roomName directs the late report to the first battle, although the second is now the
        // current one.
        Ask("ingame_clearwave", R"({"wave":3,"roomName":"1 4711"})");
        EXPECT_EQ(Finish(player, 3, R"(,"isClear":true,"roomName":"1 4711")").rewardList.size(), 4u);
        // Exp starts over at each level, so 100 is added back per level gained: level 2 with 20
        // exp makes 120, three waves at 40. Of these, 40 were paid before, and the repeat adds
        // nothing.
        EXPECT_EQ(player->role.exp + 100 * (player->role.lv - 1), 120);
        EXPECT_EQ(player->role.clearCount, 1);
        EXPECT_EQ(player->role.totalGameCount, 1);
    }
    EXPECT_EQ(player->role.GetItemCount(ItemType::Stamina), 25) << "the second battle hasn't begun";
}

TEST_F(Battle, VictoryCountsForAllWhoFoughtTheLastWave) {
    // The friend leaves after wave 2 in the first battle and after wave 3 in the second. Only the
    // second time was the last wave among those fought, hence one victory against the player's
    // two.
    for (int lastWave : {2, 3}) {
        room = fmt::format("1 {}", lastWave);
        for (Player* one : {player, friend_}) Start(one), Ask("ingame_initializewave", "{}", one);
        Ask("ingame_clearwave", fmt::format(R"({{"wave":{}}})", lastWave));
        Finish(friend_, lastWave, Unseen);
        Ask("ingame_clearwave", R"({"wave":3})");
        Finish(player, 3, R"(,"isClear":true)");
    }
    EXPECT_EQ(player->role.clearCount, 2);
    EXPECT_EQ(friend_->role.clearCount, 1);
    EXPECT_EQ(friend_->role.totalGameCount, 2);
}

TEST_F(Battle, ReportsCountOnlyForPlayersWhoEntered) {
    // Both battles have the same room name, but the friend's is a solo one, so the player's
    // reports must neither advance nor win it.
    Start(friend_, 300, R"(["10002"])");
    Start(player);
    Ask("ingame_clearwave", R"({"wave":3})");
    EXPECT_EQ(friend_->file.battles.front().progress.currentWave, 0);
    EXPECT_TRUE(Finish(player, 3, R"(,"isClear":true)").isBestWave);
    EXPECT_EQ(friend_->role.clearCount, 0);
    EXPECT_TRUE(player->role.battleHistory.empty());
    EXPECT_EQ(Ask("rank_scorelist", R"({"rankType":1})", friend_), R"({"rankList":[]})");
}

TEST_F(Battle, FriendRoomsOpenAndClose) {
    Ask("ingame_setroomid", R"({"roomId":"14711"})");
    EXPECT_EQ(Ask("ingame_getroominfo", R"({"roomId":"14712"})"), "ROOM_NOT_FOUND");
    // Only the owner can close a room: the friend's attempt changes nothing, and the room is still
    // found below.
    Ask("ingame_delroomid", R"({"roomId":"14711"})", friend_);
    InGame_GetRoomInfoR info;
    KivUtils::J2O(Ask("ingame_getroominfo", R"({"roomId":"14711"})", friend_), info);
    auto ticket = Ticket::Check(info.roomInfo.license, server->settings.relayKey, DateTime::UtcNow().UnixSeconds());
    ASSERT_TRUE(ticket);
    // The ticket is made out to the player who asks, not to the owner of the room.
    EXPECT_EQ(ticket->user, "10002");
    Ask("ingame_delroomid", R"({"roomId":"14711"})");
    EXPECT_EQ(Ask("ingame_check", R"({"roomName":"14711"})"), R"({"ok":false})");
}

// ---- pushes, mail, chat and saving ----------------------------------------------------------------------------------

TEST_F(Client, PushesLevelUpsOffersAndMail) {
    LogIn();
    std::vector<std::string> received;
    auto listening = sender.OnMsg.Subscribe([&](const ServerMsg& msg) {
        if (msg.resp == 0 && !msg.cmd.starts_with("_")) received.push_back(msg.cmd + KivUtils::D2J(ViewOf(*msg.body)));
    });
    // Level 1 takes 100 exp, so 130 bring exactly one level up. Its reward and the offer that it
    // triggers follow as pushes of their own.
    server->Find(player->role.id)->Give({ItemType::Exp, 0, 130, 0});
    ASSERT_TRUE(StepUntil([&] { return received.size() >= 3; }));
    EXPECT_EQ(
        received[0],
        R"(levelupnotify{"beforeLevel":1,"afterLevel":2,"rewards":[{"type":102,"itemId":0,"value":10,"ext":0}]})");
    EXPECT_TRUE(received[1].starts_with(R"(shoptriggernotify{"shopTriggers":[{"id":200,)")) << received[1];
    EXPECT_TRUE(received[2].starts_with(R"(itemincrnotify{"item":{"id":102,"quantity":10,)")) << received[2];
    EXPECT_TRUE(received[2].ends_with(R"("isIncr":true,"beforeCount":0})")) << received[2];

    // Enters the product as paid directly, without an order and a payment.
    player->role.orderList = {{70}};
    EXPECT_EQ(Wait(Send(Shop_BuyProduct{70})).data.reward.at(0).value, 300);
    EXPECT_FALSE(Wait(Send(Shop_CreateOrder{70})).Ok()) << "it lasts for longer than three days";
    // 86,000 seconds, a little less than a day. The ping afterwards gives the server a reason to
    // bring the mail up to date.
    loop.SetUtcMicroseconds(loop.UtcMicroseconds() + 86'000'000'000);
    Wait(Send(Role_Ping{}));
    ASSERT_TRUE(StepUntil([&] { return received.size() >= 5; }));
    for (size_t day : {3, 4})
        EXPECT_TRUE(received[day].starts_with("rmail_newmailnotify")) << "the subscription's daily mail";
    // Two daily mails at 50 each.
    EXPECT_EQ(Wait(Send(Mail_ClaimAllAttachment{})).data.reward.at(0).value, 100);
    loop.SetUtcMicroseconds(loop.UtcMicroseconds() + 86'000'000'000);
    EXPECT_EQ(Wait(Send(Mail_List{})).data.list.size(), 2u) << "the first mail has expired";
    // Leaves a single mail for the steps below.
    player->file.mail.erase(player->file.mail.begin());
    // Acts as if 26 more days had passed, after which the product can be ordered again. mailedDays
    // moves by the same number, so that the jump doesn't bring 26 more mails.
    player->role.shopProducts[70].lastResetTime -= 26 * 86400;
    player->file.mailedDays[70] += 26;
    EXPECT_TRUE(Wait(Send(Shop_CreateOrder{70})).Ok());
    RMailUserMail mail = Wait(Send(Mail_List{})).data.list.at(0);
    // Marking a mail as read twice gives the same answer both times.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Wait(Send(Mail_ChangeState{mail.id, 2})).data.mail.state, RMailState::read);
    // A mail whose reward is still waiting can't be deleted; the same call succeeds once the
    // reward has been received.
    EXPECT_EQ(Wait(Send(Mail_DeleteById{mail.id})).code, static_cast<int>(EErrorCode::MAIL_ALEADY_REWARDED));
    EXPECT_EQ(Wait(Send(Mail_ReceiveMail{{mail.id}})).data.reward.at(0).value, 50);
    EXPECT_FALSE(Wait(Send(Mail_ReceiveMail{{mail.id}})).Ok());
    EXPECT_TRUE(Wait(Send(Mail_DeleteById{mail.id})).Ok());
    EXPECT_TRUE(Wait(Send(Mail_List{})).data.list.empty());
    ExpectSameRecord();
}

TEST_F(Client, DeliversChatMessages) {
    Player& other = Enter("second");
    LogIn();
    std::vector<std::string> messages;
    auto listening = sender.On<RIM_NewMsgNotify>([&](const RIM_NewMsgNotify& push) {
        messages.push_back(fmt::format("{} {} {}", push.msg.from.id, push.msg.from.extra, push.msg.content));
    });
    // Sent by the other player, so the client sees these lines only as pushes.
    Ask("chat_worldchat", R"({"channelId":1,"content":"hi, bad weather"})", &other);
    Ask("chat_privatechat", R"({"toRoleId":10001,"content":"psst"})", &other);
    ASSERT_TRUE(StepUntil([&] { return messages.size() == 2; }));
    EXPECT_EQ(messages, (std::vector<std::string>{"10002 1|0|0|0 hi, *** weather", "10002 1|0|0|0 psst"}));
    EXPECT_EQ(Wait(Send(Chat_GetMessage{.channelId = 1, .chatType = EMChatType::worldChat})).data.messageList.size(),
              1u);
    auto lines = Wait(Send(Chat_GetMessage{.roleId = 10002, .chatType = EMChatType::privateChat})).data;
    EXPECT_EQ(lines.sessionIds, std::vector<int64_t>{10002});
    EXPECT_EQ(lines.messageList.at(0).content, "psst");

    EXPECT_TRUE(Wait(Send(Chat_ShieldRole{10002})).Ok());
    // Shielding a role stops its private messages, and the sender is told so.
    EXPECT_EQ(Ask("chat_privatechat", R"({"toRoleId":10001,"content":"psst"})", &other), "CHAT_BLOCKED");
    other.file.mutedUntil = Now() + 60;
    EXPECT_EQ(Ask("chat_worldchat", R"({"channelId":1,"content":"hi"})", &other), "CHAT_MUTED");
}

TEST_F(Client, TakesChatLinesOnlyAsFastAsTheClientSendsThem) {
    Player& other = Enter("second");
    LogIn();
    auto say = [&](const std::string& content) {
        return Wait(Send(Chat_WorldChat{.channelId = 1, .content = content})).error;
    };
    // Three lines may come at once; the fourth is refused.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(say("hi"), "") << "a restarted client has forgotten its pause";
    const std::string refusal = say("hi");
    EXPECT_EQ(refusal, "popup_chat_tips_2");
    // Private and world chat draw on the same allowance.
    EXPECT_EQ(Wait(Send(Chat_PrivateChat{.toRoleId = other.role.id, .content = "hi"})).error, refusal);
    // Each pause earns one line, which is spent at once, so the last attempt without a pause is
    // refused again.
    for (int i = 0; i < 3; ++i) {
        Wait(Start([]() -> Task<bool> {
            co_await Delay(ChatPause);
            co_return true;
        }));
        EXPECT_EQ(say("hi"), "");
    }
    EXPECT_EQ(say("hi"), refusal);
}

TEST_F(SmallWorld, EachConversationKeepsItsLastMessages) {
    auto write = [&](Player& from, int64_t to, int lines) {
        // The content is the line's number, which shows below which lines were kept.
        for (int i = 1; i <= lines; ++i)
            Ask("chat_privatechat", fmt::format(R"({{"toRoleId":{},"content":"{}"}})", to, i), &from);
    };
    auto read = [&](int64_t partner) {
        Chat_GetMessageR reply;
        KivUtils::J2O(Ask("chat_getmessage", fmt::format(R"({{"roleId":{},"chatType":0}})", partner)), reply);
        return reply;
    };
    std::vector<int64_t> partners;
    for (int i = 2; i <= 7; ++i) partners.push_back(Enter(fmt::format("player {}", i)).role.id);
    write(*player, partners[0], 3);
    // Only the last 100 of 600 lines remain, so the first one left is number 501.
    write(*server->Find(partners[1]), 10001, 600);
    EXPECT_EQ(read(partners[0]).messageList.size(), 3u);
    EXPECT_EQ(read(partners[1]).messageList.size(), 100u);
    EXPECT_EQ(read(partners[1]).messageList.front().content, "501");

    // Writing to this partner makes the conversation a recent one, so it isn't the first to be
    // dropped.
    write(*player, partners[1], 1);
    // With partners[1] this makes five conversations of 100 lines each. The three lines to
    // partners[0] have rested longest and must go.
    for (int64_t partner : partners | std::views::drop(2)) write(*player, partner, 100);
    EXPECT_EQ(read(partners[0]).messageList.size(), 0u) << "a full record drops the conversation that rested longest";
    for (int64_t partner : partners | std::views::drop(1)) EXPECT_EQ(read(partner).messageList.size(), 100u);
    EXPECT_EQ(read(partners[1]).sessionIds.size(), 5u);

    write(Enter("player 8"), 10001, 1);
    EXPECT_EQ(read(partners[1]).messageList.size(), 99u) << "a stranger's line costs more than one";
}

TEST_F(SmallWorld, StrangersDontHideAPartnerOfToday) {
    int64_t partner = Enter("partner").role.id;
    Ask("chat_privatechat", fmt::format(R"({{"toRoleId":{},"content":"hi"}})", partner));
    for (int i = 0; i < 6; ++i)
        Ask("chat_privatechat", R"({"toRoleId":10001,"content":"psst"})", &Enter(fmt::format("stranger {}", i)));
    Chat_GetMessageR reply;
    KivUtils::J2O(Ask("chat_getmessage", R"({"chatType":1})"), reply);
    // The partner whom the player wrote to stays first although six strangers wrote later. The
    // four latest strangers follow, newest first; 10003 and 10004 find no place.
    EXPECT_EQ(reply.sessionIds, (std::vector<int64_t>{partner, 10008, 10007, 10006, 10005}));

    for (int i = 0; i < 600; ++i)  // Their lines fill the record.
        Ask("chat_privatechat", R"({"toRoleId":10001,"content":"psst"})", server->Find(10003 + i % 6));
    KivUtils::J2O(Ask("chat_getmessage", fmt::format(R"({{"roleId":{},"chatType":0}})", partner)), reply);
    EXPECT_EQ(reply.messageList.size(), 1u);
}

TEST_F(SmallWorld, EverybodyCanReportAPlayerOnceAWeek) {
    Player& rude = Enter("rude");
    auto report = [&](Player& by) {
        // Each call names four kinds of offence and leaves four entries.
        return Ask("role_tipoff", fmt::format(R"({{"roleId":{},"tipOffType":[1,2,3,4]}})", rude.role.id), &by);
    };
    for (int i = 0; i < 30; ++i) {
        Player& reporter = Enter(fmt::format("reporter {}", i));
        EXPECT_EQ(report(reporter), "{}") << i;
        EXPECT_EQ(report(reporter), "REPORT_ALREADY_REPORTED");
    }
    // Thirty reporters make 120 entries, of which 100 are kept.
    EXPECT_EQ(rude.file.reports.size(), 100u);
    loop.SetUtcMicroseconds(loop.UtcMicroseconds() + 7 * 86'400'000'000);
    // Takes a reporter whose entry is still in the file; for one whose entry was dropped, the week
    // wouldn't matter.
    EXPECT_EQ(report(*server->Find(rude.file.reports.back().whistleBlower)), "{}");
}

TEST_F(SmallWorld, MailGivesWhatTheTablesStillHave) {
    RMailUserMail mail{.title = "a gift", .expireAt = NowMs() + 86'400'000};
    const FixedReward gold{ItemType::Gold, 0, 10, 0};
    int before = player->role.GetItemCount(ItemType::Gold);
    // No table has the id 98765, and each type comes once with gold and once alone, so that a mail
    // with nothing left to give is covered too.
    for (int type : std::array<int, 6>{ItemType::Unit, ItemType::Relic, ItemType::Skin, ItemType::Frame, 3000, 4711}) {
        player->Send(mail, {{type, 98765, 1, 0}, gold});
        player->Send(mail, {{type, 98765, 1, 0}});
    }
    player->Send(mail, {gold});
    EXPECT_EQ(Ask("mail_receivemail", fmt::format(R"({{"mailIds":[{}]}})", player->file.mail[0].id))
                  .find(R"({"reward":[{"type":101,"itemId":0,"value":10,"ext":0}],"list":[)"),
              0u);
    Ask("mail_claimallattachment");
    // Seven mails hold 10 gold each: six beside an unknown reward and one alone.
    EXPECT_EQ(player->role.GetItemCount(ItemType::Gold), before + 70);
    EXPECT_FALSE(player->role.relics.contains(98765) || player->role.items.contains(4711));
    EXPECT_TRUE(std::ranges::all_of(player->file.mail, &RMailUserMail::IsRewarded));
}

TEST_F(SmallWorld, PlayersSurviveARestart) {
    TempFolder folder;
    GameServerSettings settings{.folder = folder.path};
    server = Make<GameServer>(settings);
    player = &Enter("first");
    EXPECT_EQ(Ask("role_setcustomdata", R"({"key":"a","value":"b"})"), "{}");
    loop.Step(RealMs(1));
    // The files must be saved and the server gone before the test puts its own files beside them.
    server.Reset();

    folder.Write("10002.kiv", "half a fi");
    // Stands for a save that was interrupted; it must be removed and not mistaken for the player's
    // file.
    folder.Write("10001.kiv.unfinished-a1B2c3", "a draft");
    folder.Write("9.kiv.broken", "kept for the operator");
    server = Make<GameServer>(settings);
    Player& again = server->Enroll("vemmel-mix", "first");
    EXPECT_EQ(again.role.GetCustomData("a"), "b");
    EXPECT_EQ(server->Enroll("vemmel-mix", "second").role.id, 10003) << "the broken file's role id is not reused";
    EXPECT_TRUE(std::filesystem::exists(folder.path / "10002.kiv.broken"));
    EXPECT_TRUE(std::filesystem::exists(folder.path / "9.kiv.broken"));
    EXPECT_FALSE(std::filesystem::exists(folder.path / "10001.kiv.unfinished-a1B2c3"));
    server.Reset();
}

TEST_F(SmallWorld, FormerFileKeepsItsOpenBattle) {
    // An older file layout, in which the open battle lies beside the role. Loading must turn it
    // into a battle that can still be finished.
    struct Former {
        GDRole role;
        GDInGame battle;
        int64_t lastLogin = 1;
    } former{.role = player->role};
    former.role.enteredRoomId = "1 4711";
    former.battle = {.id = "1 4711 10001", .sessionConfig = {.gameMode = 300, .waveGroup = 1}, .currentWave = 2};
    TempFolder folder;
    folder.Write("10001.kiv", KivUtils::O2D(former));
    server = Make<GameServer>(GameServerSettings{.folder = folder.path});
    player = &Enter("first");
    EXPECT_EQ(Ask("ingame_alreadygame").find(R"({"config":{)"), 0u);
    for (int repeat = 0; repeat < 2; ++repeat)
        EXPECT_EQ(Ask("ingame_finish", R"({"wave":2,"roomName":"1 4711"})").find(R"({"rewardList":[{"type":10,)"), 0u);
    // Two waves at 40 exp, paid once although the finish was sent twice.
    EXPECT_EQ(player->role.exp, 80);
    server.Reset();
}

TEST(PlayerStore, CrashKeepsTheLatestRecordOfEachPlayer) {
    MainLoop loop;
    TempFolder folder;
    auto countFiles = [&] { return std::ranges::distance(std::filesystem::directory_iterator(folder.path)); };
    PlayerStore::Records all;
    PlayerStore store(folder.path);
    store.Write({{1, "alone"}});
    for (int round = 0; round < 12; ++round) {  // Batch 10 must not sort before batch 2.
        for (int role = 1; role <= 20; ++role) all[role] = fmt::format("{} {}", role, round);
        store.Write(all);
    }
    // The assignment inside the call also updates the expected records.
    store.Write({{1, all[1] = "alone again"}});
    // One file for each of the 14 writes: one alone, twelve batches and one alone again.
    EXPECT_EQ(countFiles(), 14);

    // Opened while the first store still exists, without any closing step, as after a crash.
    PlayerStore restarted(folder.path);
    EXPECT_EQ(restarted.Load(), all);
    EXPECT_EQ(restarted.HighestRole(), 20);
    // Loading has folded the batches into one file per player.
    EXPECT_EQ(countFiles(), 20);

    all[2] = "later";
    restarted.Write(all);
    loop.Step(RealSeconds(2));
    // The write goes into a batch first; these updates move it into the players' own files, and
    // the count shows that no batch is left.
    for (int frame = 0; frame < 2; ++frame) restarted.Update();
    EXPECT_EQ(ReadFile(folder.path / "2.kiv"), "later");
    EXPECT_EQ(countFiles(), 20);
}

TEST(PlayerStore, CrashWhileFilesCatchUpKeepsTheLatestRecords) {
    MainLoop loop;
    TempFolder folder;
    PlayerStore store(folder.path);
    PlayerStore::Records latest;
    for (int frame = 0; frame < 200; ++frame) {
        PlayerStore::Records changed;
        // Changes 40 of 100 roles, starting 7 further on each frame: 1 to 40, then 8 to 47.
        // Neighbouring batches overlap, so older versions of a record lie beside newer ones.
        for (int i = 0; i < 40; ++i) changed[1 + (frame * 7 + i) % 100] = fmt::format("{}", frame);
        store.Write(changed);
        for (const auto& [role, bytes] : changed) latest[role] = bytes;
        loop.Step(RealMs(25));
        store.Update();
        if (frame % 9 != 0) continue;
        TempFolder crashed;
        // Loads from a copy, because loading rearranges the files and the running store must go on
        // undisturbed.
        std::filesystem::copy(folder.path, crashed.path, std::filesystem::copy_options::recursive);
        ASSERT_EQ(PlayerStore(crashed.path).Load(), latest) << frame;
    }
}

TEST_F(SmallWorld, FailedSaveIsRetried) {
    TempFolder folder;
    folder.Write("settings.json", R"({"tutorialB": false})");
    LocalServers servers(folder.path);
    std::filesystem::path file = folder.path / "10001.kiv";
    // A folder with something in it stands where the file should go, so the first save must fail.
    std::filesystem::create_directories(file / "in the way");
    servers.game->Enroll("vemmel-mix", "first").LogIn({});
    loop.Step(RealMs(1));
    std::filesystem::remove_all(file);
    // Long enough for another attempt, without any further change to the player that could cause a
    // save.
    loop.Step(RealSeconds(6));
    auto saved = KivUtils::D2O<PlayerFile>(ReadFile(file));
    EXPECT_EQ(saved.role.lv, 1);
    // Shows that the value in settings.json reached the new player and was saved with it.
    EXPECT_FALSE(saved.role.tutorialB);
}

}  // namespace

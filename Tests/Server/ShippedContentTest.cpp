// The game server with the content that ships: what a new player, a streamer and the sample player find.
#include <gtest/gtest.h>

#include <ranges>

#include "Data/RecruitRoll.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Server/GameServer.h"
#include "Server/SamplePlayer.h"

using enum EErrorCode;

namespace {

// Runs the game server inside the test with the full shipped content, at noon China time on a
// fixed day, with one fresh player who is logged in before each test. Commands go from Ask or
// CodeOf through Try straight into the server's Answer, encoded as on the wire but without a
// connection. Play and Pay bundle the commands of a whole battle and of a payment. The tests then
// check the replies and also the player's record, which role refers to directly, and they move
// time on with Pass.
struct Shipped : testing::Test {
    MainLoop loop;
    // Members are initialised in the order they are declared, so the loop exists before this runs,
    // and the clock, content and tables are set before the server is made. The player, role and id
    // below depend on it in turn; keep the order.
    Own<GameServer> server = [this] {
        loop.SetUtcMicroseconds(DateTime::Of(2026, 3, 4, 12, 0, 0, DateTime::Kind::China)->UnixMs() * 1000);
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
        return Make<GameServer>();
    }();
    Player& player = server->Enroll("test", "new");
    GDRole& role = player.role;
    std::string me = std::to_string(role.id);

    void SetUp() override { Ask(Role_Login{}); }
    // Jumps the clock without asking the server anything, so a test that expects an effect on the
    // record sends a command afterwards.
    void Pass(int64_t seconds) { loop.SetUtcMicroseconds(loop.UtcMicroseconds() + seconds * 1'000'000); }

    // Dereferences the answer, so it is only for commands that are answered at once. A refusal is
    // an answer too, with its code and error set.
    template <class C>
    RpcAnswer Try(const C& command) {
        return *server->Answer({role.id, WireName<C>(), KivUtils::O2D(command)});
    }
    // The command is really carried out: when it succeeds, its effects stay in the record.
    template <class C>
    EErrorCode CodeOf(const C& command) {
        return static_cast<EErrorCode>(Try(command).code);
    }
    // For commands that must succeed. A refusal fails the test but doesn't stop it, and the body
    // is decoded all the same.
    template <class C>
    typename C::Reply Ask(const C& command) {
        RpcAnswer answer = Try(command);
        EXPECT_EQ(answer.code, 0) << WireName<C>() << ": " << answer.error;
        return KivUtils::D2O<typename C::Reply>(answer.body);
    }

    // A new id as the room's name gives every battle its own room, so battles in one test don't
    // meet.
    InGame_Enter Solo(int mode, int group = 1) const {
        return {.roomName = std::to_string(server->NextId()),
                .config = {.gameMode = mode, .waveGroup = group},
                .playerIds = {me}};
    }
    // Plays a whole battle in three commands. Only the given wave is reported as cleared, none of
    // those before it, and the same wave is the result. With isClear false the battle ends as lost
    // at that wave.
    InGame_FinishR Play(int mode, int wave, int group = 1, bool isClear = true) {
        Ask(Solo(mode, group));
        Ask(InGame_ClearWave{.wave = wave});
        GDPlayerContext mine{.userId = me, .mythicalSpawnCount = 1};
        return Ask(InGame_Finish{.wave = wave, .isClear = isClear, .context = {.playerContexts = {mine}}});
    }
    // Orders the product and confirms the payment to the server. Nothing is delivered yet: that
    // takes a Shop_BuyProduct afterwards. A failed assertion leaves only this method, and the
    // calling test goes on.
    void Pay(int product) {
        Ask(Role_Ping{});
        auto order = Ask(Shop_CreateOrder{product}).orderInfo;
        ASSERT_TRUE(order.AsDocument());
        server->Paid(order.AsDocument()->GetString("orderId"));
    }
    int Live(int quest) const { return Entry(role.liveQuest, quest).count; }
};

TEST_F(Shipped, NewPlayerCanPlayTheFirstDay) {
    EXPECT_EQ(role.dailyShop.size(), 6u);
    EXPECT_GT(role.weekShop.weekMythId, 0);
    EXPECT_TRUE(role.IsUnitOwned(3007));
    EXPECT_EQ(role.wavePass.resetCount, 0);
    EXPECT_EQ(role.dailyQuest.GetQuest(EQuest::Login)->count, 1);
    EXPECT_EQ(Ask(Role_CompleteTutorial{.tutorialId = 10}).reward.at(0).ext, 1) << "the first myth unit counts as new";

    auto won = Play(300, 20);
    EXPECT_TRUE(won.isBestWave);
    EXPECT_GE(won.rewardList.size(), 3u);
    // Claims the first stop on the road of wave group 1, so it has to follow the battle above.
    EXPECT_FALSE(Ask(WavePass_RoadReward{.configId = Table::WaveRoad::Get(1, 0)->Id}).reward.empty());
    EXPECT_GE(Ask(Unit_Recruit{.count = 1}).reward.at(0).size(), 5u);
    EXPECT_EQ(server->Players().size(), 1u) << "a real world holds no invented players";
}

TEST_F(Shipped, NewPlayerIsWelcomedOnce) {
    // The second login, since SetUp did the first. Just one mail and one notice show that this one
    // added nothing.
    Ask(Role_Login{});
    EXPECT_EQ(Ask(Mail_List{.category = {MailCategory}}).list.size(), 1u);
    EXPECT_EQ(Ask(Mail_List{.category = {NoticeCategory}}).list.size(), 1u);
    Ask(Mail_ClaimAllAttachment{MailCategory});
    EXPECT_EQ(role.GetItemCount(ItemType::MythReset), 1);
    EXPECT_EQ(Ask(Role_Redeem{"TUMBLE"}).reward.at(0).value, 100);
}

TEST_F(Shipped, UnnamedPlayerShowsAPlaceholderName) {
    // The placeholder ends in the player's id and is made for the reply only; the next line shows
    // that the record keeps an empty name.
    EXPECT_EQ(Ask(Solo(300)).roomPlayers.at(0).nickName, "守护者10001");
    EXPECT_EQ(role.userInfo.name, "") << "the lobby still asks for a name";
}

TEST_F(Shipped, ChatMasksInsultsButNoOrdinaryLines) {
    // Masked gives back the same text when it finds nothing, so equality means that the line
    // passed.
    auto expectPlain = [](const std::string& line) { EXPECT_EQ(Table::BanWord::Masked(line), line); };
    for (const Table::Text& text : Table::Text::Items()) expectPlain(text.zh_cn);
    // Harmless lines in which parts of a masked word turn up by chance. 约好先造炮塔 has 约 and 炮 with
    // other words between them and must pass, while 约*炮 below has only a symbol between them and
    // must not.
    for (const char* line :
         {"这个角色什么情况", "怪死了，全靠大家", "你的电脑残血了", "约好先造炮塔", "节约炮弹", "笑死全家了",
          "this is a bit challenging", "我私聊你，服了", "操作别停，你那边快满了，妈呀好险",
          "强化到满级再打，奸商那个商店别买", "在哪刷钻石", "but I think this has some chance, hold the left side"})
        expectPlain(line);
    for (const char* line :
         {"你个傻 逼", "你脑残吧", "真是贱人", "看色情网站", "约*炮吗", "私服网址在这", "Son of a BITCH"})
        EXPECT_NE(Table::BanWord::Masked(line), line);
}

TEST_F(Shipped, TutorialsDoNotCountAsGames) {
    // The three rounds use modes 101 to 103, wave groups 3 to 5 and tutorials 50 to 52. Each mode
    // is closed to the player once its tutorial is completed.
    for (int step = 0; step < 3; ++step) {
        Play(101 + step, 3, 3 + step);
        Ask(Role_CompleteTutorial{50 + step});
        EXPECT_EQ(CodeOf(Solo(101 + step, 3 + step)), TUTORIAL_ALEADY_COMPLETED);
    }
    EXPECT_EQ(role.totalGameCount, 0);
    EXPECT_EQ(role.GetStatistics("special_confirm"), 0);
    EXPECT_FALSE(role.dailyQuest.GetQuest(EQuest::GamePlay));
    // Still the first group, although the tutorials were played in groups 3 to 5.
    EXPECT_EQ(role.LastWaveGroup().waveGroup, 1);
    EXPECT_TRUE(Ask(Solo(300)).roomPlayers.at(0).isFirstEnter);
}

TEST_F(Shipped, AHardDungeonCountsOnceItsLastFloorIsCleared) {
    // Marks every stop on the first group's road as claimed, straight in the record, instead of
    // playing for them before group 2 is entered.
    for (const auto* road : Table::WaveRoad::All(1))
        role.waveRoadRewarded.push_back({.configId = road->Id, .isRewarded = true});
    Ask(Solo(300, 2));
    const auto* floor = Table::HuntMonster::Get(2, 0);
    // Stops at the floor that has no next one without killing its boss. The quest must still be
    // missing then, and appear with the one kill that follows.
    for (; floor->Next; floor = floor->Next) Ask(InGame_KillBoss{floor->MonsterId});
    EXPECT_FALSE(role.achievementQuest.GetQuest(EQuest::ClearDungeonHard));
    Ask(InGame_KillBoss{floor->MonsterId});
    EXPECT_EQ(role.achievementQuest.GetQuest(EQuest::ClearDungeonHard)->count, 1);
}

TEST_F(Shipped, FreeTutorialPaysEachWaveOnce) {
    EXPECT_FALSE(Play(100, 80).rewardList.empty());
    // The same wave in the same mode pays nothing the second time.
    EXPECT_TRUE(Play(100, 80).rewardList.empty());
    EXPECT_EQ(role.clearCount, 0);
    Ask(Role_CompleteTutorial{10});
    EXPECT_EQ(CodeOf(Solo(100)), TUTORIAL_ALEADY_COMPLETED);
}

// One roll picks both the product and its discount.
TEST_F(Shipped, DailyShopVariesTheDiscountOfEachProduct) {
    // How often each discount came up, by product and then by discount.
    std::map<int, std::map<float, int>> discounts;
    for (int seed = 1; seed <= 3000; ++seed) {
        role.DrawDailyShop(seed);
        for (const GDDailyShopItem& item : role.dailyShop) ++discounts[item.id][item.efficient];
    }
    // Not const, because counts[discount] adds a zero for a discount that never came up, which
    // then fails the check below.
    for (auto& [product, counts] : discounts) {
        int all = 0;
        for (const auto& [discount, count] : counts) all += count;
        // A product drawn 600 times must show each of the five discounts more than 20 times, where
        // equal shares would be 120. The bound is loose, so the weights may differ a good deal.
        for (float discount : {0, 10, 20, 30, 50}) EXPECT_GT(counts[discount], all / 30) << product << " " << discount;
    }
}

TEST_F(Shipped, OffersSuitTheResultOfABattle) {
    constexpr int Consolation = 8001, NewHero = 8005;
    // Keeps only the two offers this test is about, in the order the record holds them.
    auto offers = [this] {
        std::vector<int> ids;
        for (const GDShopTriggerItem& offer : role.shopTriggers)
            if (offer.id == Consolation || offer.id == NewHero) ids.push_back(offer.id);
        return ids;
    };
    Play(300, 79, 1, false);
    EXPECT_EQ(offers(), std::vector<int>()) << "a new best wave, but lost";
    Play(300, 80, 1, false);
    EXPECT_EQ(offers(), std::vector{NewHero}) << "the lobby presents the hero from this wave on";
    Play(300, 80);
    EXPECT_EQ(offers(), std::vector{NewHero}) << "only once";
    // The same defeat at wave 79 as at first, but now it falls short of the best wave, 80, so the
    // consolation is offered.
    Play(300, 79, 1, false);
    EXPECT_EQ(offers(), (std::vector{NewHero, Consolation}));
}

TEST_F(Shipped, MissedMythIsOfferedOnlyToWhoLacksIt) {
    // Rolls one recruit with the seed and returns the first myth among the runners that are only
    // shown and not won, or 0 if there is none.
    auto missedMyth = [](int32_t seed) {
        for (const RecruitReward& runner : RollRecruit(seed, 1) | std::views::join)
            if (runner.IsFake && Table::MythicalUnit::Has(runner.ItemId)) return runner.ItemId;
        return 0;
    };
    // Which seeds show such a myth depends on the shipped tables, so one is searched for instead
    // of being written down.
    int32_t seed = 1;
    while (!missedMyth(seed)) ++seed;
    // Makes the server roll with the seed just found, so both recruits below show the same missed
    // myth.
    server->newSeed = [=] { return seed; };
    role.AddItem(ItemType::Scroll, 20);

    // The owner's case comes first: an offer left over from the other case would spoil the check
    // that there is none.
    role.AddUnit(missedMyth(seed), 1);
    Ask(Unit_Recruit{1});
    EXPECT_FALSE(role.GetShopTriggerItem(8006));
    role.units.erase(missedMyth(seed));
    Ask(Unit_Recruit{1});
    EXPECT_TRUE(role.GetShopTriggerItem(8006));
}

TEST_F(Shipped, RepeatedOfferCanBeBoughtAgain) {
    // The offer is bought out at level 5, so paying for it in the second round works only if it
    // has come back by level 10.
    for (int level : {5, 10}) {
        while (role.lv < level) player.Give({ItemType::Exp, 0, 100});
        Pay(8002);
        Ask(Shop_BuyProduct{8002});
        EXPECT_EQ(CodeOf(Shop_CreateOrder{8002}), SHOP_BUY_LIMIT);
    }
}

TEST_F(Shipped, StepThatIsPaidTwiceSkipsNoOther) {
    for (int step : {9001, 9002}) Ask(Shop_BuyProduct{step});
    // This order stays open while Pay creates and pays a second one, and then it is confirmed too.
    // Step 9003 is thus paid twice and delivered twice, and 9004 must still come next.
    auto first = Ask(Shop_CreateOrder{9003}).orderInfo;  // The player pays again before it is confirmed.
    Pay(9003);
    server->Paid(first.AsDocument()->GetString("orderId"));
    for (int step : {9003, 9003, 9004}) Ask(Shop_BuyProduct{step});
}

TEST_F(Shipped, PassIsSoldOncePerSeason) {
    const auto& settings = Table::WavePassConfig::Get();
    const int pass = settings.WavePassProductId;
    for (int season = 0; season < 2; ++season) {
        Pay(pass);
        EXPECT_EQ(CodeOf(Shop_CreateOrder{pass}), SHOP_BUY_LIMIT) << "paid, but not delivered yet";
        Ask(Shop_BuyProduct{pass});
        EXPECT_EQ(CodeOf(Shop_CreateOrder{pass}), SHOP_BUY_LIMIT);
        // Moves on by the whole length of a season; the second round shows that the pass is for
        // sale again.
        Pass(static_cast<int64_t>(settings.WavePassResetCooltime));
    }
}

TEST_F(Shipped, OwningEveryMythCompletesItsAchievement) {
    // The units come from the table, so the achievement must be within reach with just the myths
    // that can be owned in the shipped content.
    for (const auto* myth : Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical))
        player.Give({ItemType::Unit, myth->Id, 1});
    Ask(Quest_AchievementAllReward{});
    EXPECT_TRUE(role.achievementQuest.IsEnd(EQuest::TryMythical));
}

TEST_F(Shipped, StreamsCountMinutesAndDays) {
    // Three streams of 50 seconds add up to 50, 100 and 150 seconds, which is 0, 1 and 2 full
    // minutes, so the rest of one stream counts towards the next. All three fall on one day, which
    // counts once.
    for (int minutes : {0, 1, 2}) {
        Ask(Role_StartLive{});
        Pass(50);
        Ask(Role_StopLive{});
        EXPECT_EQ(Live(101), minutes);
        EXPECT_EQ(Live(204), 1);
    }
}

TEST_F(Shipped, StreamerCanCompleteEveryLiveQuest) {
    for (const Table::WaveRoad* stop : Table::WaveRoad::All(1)) role.waveRoadRewarded.push_back({stop->Id, true});
    Play(300, 80, 2);
    EXPECT_EQ(Live(105) + Live(106), 0) << "that battle was not streamed";
    for (int day = 0; day < 30; ++day) {
        // Each round lasts exactly one day: 84600 seconds of pause, then 1800 on air. Streams
        // therefore run from 11:30 to 12:00 and never cross midnight, and 30 rounds give 900
        // minutes.
        Pass(86400 - 1800);
        Ask(Role_StartLive{});
        Pass(1800);
        Ask(Role_StopLive{});
    }
    Ask(Role_StartLive{});
    // Wave 39 is not enough for quest 106, even on air; wave 80 follows for it.
    Play(300, 39, 2);
    EXPECT_EQ(Live(106), 0);
    Play(300, 80, 2);

    Player& beginner = server->Enroll("test", "beginner");
    beginner.LogIn({});
    InGame_Enter together{.config = {.waveGroup = 1}, .playerIds = {me, std::to_string(beginner.role.id)}};
    Ask(together);
    // Ask always speaks for the fixture's own player, so the other one's entry into the shared
    // battle goes to the server directly.
    server->Answer({beginner.role.id, WireName<InGame_Enter>(), KivUtils::O2D(together)});
    for (int reported : {108, 109}) Ask(InGame_SetLiveQuest{reported});
    Ask(InGame_InitializeWave{});
    Ask(InGame_Finish{.context = {.contributionAmount = 0.9f}});

    // Goes through the whole table, so a quest added to the content must also be fulfilled by the
    // steps above.
    for (const auto& quest : Table::GameLiveQuest::Items())
        EXPECT_EQ(CodeOf(Quest_LiveQuestReward{quest.id}), SUCCESS) << quest.id;
}

TEST_F(Shipped, ClientReportsOnlyItsOwnLiveQuestsAndOnlyInBattle) {
    EXPECT_EQ(CodeOf(InGame_SetLiveQuest{108}), INGAME_NOT_FOUND_DATA);
    Ask(Solo(300));
    // Quest 204 is counted by the server from the streams, so the client may not report it even in
    // battle, whereas 108 is accepted there.
    EXPECT_EQ(CodeOf(InGame_SetLiveQuest{204}), TABLE_DATA_NOT_EXISTS);
    EXPECT_TRUE(role.liveQuest.empty());
}

TEST_F(Shipped, RefusalsNameTheRealReason) {
    role.units[3007].level = 2;
    EXPECT_EQ(Try(Unit_ResetMyth{3007}).error, "时光沙漏不足");
    // The code is a misspelling of TUMBLE, which does exist.
    EXPECT_EQ(Try(Role_Redeem{"TUMBEL"}).error, "兑换码不存在，请检查后再试");
    EXPECT_EQ(Try(Mail_DeleteById{player.file.mail.front().id}).error, "请先领取附件，再删除邮件");
    // One character over the limit of 200.
    EXPECT_EQ(Try(Chat_WorldChat{1, std::string(201, 'x')}).error, "内容太长了，最多 200 个字");
}

TEST_F(Shipped, CustomDataCannotBloatTheRecord) {
    size_t before = KivUtils::O2D(player.file).size();
    // Offers 2000 different keys, half with 1900 characters and half with 90, almost two million
    // in all. Try is used because refusals are expected on the way.
    for (int i = 0; i < 2000; ++i) Try(Role_SetCustomData{std::to_string(i), std::string(i % 2 ? 90 : 1900, 'x')});
    // The difference is unsigned, so a record that had shrunk would fail here as well.
    EXPECT_LT(KivUtils::O2D(player.file).size() - before, 20'000u);
}

TEST_F(Shipped, SampleWorldFillsEveryScreen) {
    MakeSample(player);
    // The player and twelve invented ones, where a real world starts with the player alone.
    EXPECT_EQ(server->Players().size(), 13u);
    EXPECT_EQ(role.userInfo.name, "小守卫");
    EXPECT_EQ(role.tutorialList.size(), Table::Tutorial::Items().size());
    EXPECT_EQ(role.battleHistory.size(), 3u);
    EXPECT_EQ(role.battleHistory.front().GetOtherPlayerId(me), "AIPlayer");
    for (int offer : {8002, 8401}) Ask(Shop_CreateOrder{offer});

    auto normal = Ask(Rank_ScoreList{1});
    EXPECT_GE(normal.rankList.size(), 10u);
    EXPECT_TRUE(normal.myRank);
    EXPECT_FALSE(normal.rankList.at(0).players.at(1).newMyths.empty());
    EXPECT_GE(Ask(Rank_ScoreList{2}).rankList.size(), 3u);
    auto chat = Ask(Chat_GetMessage{.chatType = EMChatType::worldChat});
    EXPECT_EQ(chat.sessionIds.size(), 4u);
    EXPECT_EQ(chat.messageList.size(), 13u);
    EXPECT_EQ(Ask(Mail_List{.category = {MailCategory}}).list.size(), 4u);
    EXPECT_EQ(Ask(Mail_List{.category = {NoticeCategory}}).list.size(), 2u);

    // The sample must leave something to claim behind each of these buttons, since Ask fails on a
    // refusal.
    Ask(Quest_DailyReward{static_cast<int>(EQuest::GamePlay)});
    Ask(Quest_AchievementAllReward{});
    Ask(Quest_ShareQuestReward{2});
    Ask(Quest_LiveQuestReward{1});
    Ask(Role_ClaimInviteReward{Table::InviteReward::Items().front().Id});
    Ask(WavePass_Reward{});
    EXPECT_TRUE(std::ranges::any_of(role.units, [&](const auto& unit) { return role.CanUpgrade(unit.first); }));
    EXPECT_TRUE(std::ranges::any_of(role.relics, [&](const auto& relic) { return role.RelicCanUpgrade(relic.first); }));
    Ask(Unit_ResetMyth{3004});

    Ask(Role_ChangeFrame{6});
    Pass(60);
    // The expiry shows in the record once the server has handled a command after the time has
    // passed.
    Ask(Role_Ping{});
    EXPECT_EQ(role.currentFrameId, 0) << "the frame has expired";
}

}  // namespace

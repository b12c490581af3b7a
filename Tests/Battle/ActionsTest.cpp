#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Match.h"

namespace {

constexpr int Imp = 1005, Whirl = 4003, Myth = 5004;  // the myth is one whirl and two imps

struct Told final : BattleScreens {  // what the player hears of his match
    std::vector<std::string> lines;
    std::optional<Completion<>> wheel;  // of a gamble, while it turns
    Task<> GambleRolled(EUnitGradeType, const Table::PlayerUnit*, const Table::PlayerUnit*, bool) override { if (wheel) co_await *wheel; }
    void PlayNotEnouphPoint(EPointType type) override { lines.push_back(fmt::format("poor in {}", EnumName(type))); }
    void PlayFullPopulation() override { lines.push_back("full"); }
    void Message(const std::string& text) override { lines.push_back(text); }
    void Chat(NetPlayer& player, const std::string& text) override { lines.push_back(player.NickName.Get() + " says " + text); }
    Task<> MythSpawned(NetPlayer&, const Table::PlayerUnit& unit, int) override { lines.push_back(fmt::format("myth {}", unit.Id)); co_return; }
    Task<> LuckySpawned(NetPlayer&, EUnitGradeType grade, float) override { lines.push_back(fmt::format("lucky {}", EnumName(grade))); co_return; }

    bool Heard(std::string_view part) const { return std::ranges::any_of(lines, [&](const auto& line) { return line.contains(part); }); }
    size_t Take() { return std::exchange(lines, {}).size(); }
};

struct ActionsTest : testing::Test {
    Told told;
    Match match{{.screens = &told}};
    NetPlayer& player = match.Player();
    InGameController& game = Match::Controller();
    BoardController& boards = *BoardController::Instance();

    void SetUp() override { told.Take(); }
    void TearDown() override { EXPECT_EQ(match.errors, std::vector<std::string>()); }

    int Summon(int unitId, int count = 1) {  // the cell of the last one
        for (int i = 1; i < count; ++i) match.Summon(unitId);
        return match.Summon(unitId).CellIndex;
    }
    BoardCellObject& Cell(int index) { return *player.Board()->GetBoardCell(index); }
    std::string Units() {
        std::vector<std::string> all;
        for (const PlayerUnit* unit : player.Units()) all.push_back(fmt::format("{}@{}", unit->UnitId.Get(), unit->CellIndex.Get()));
        std::ranges::sort(all);
        return fmt::format("{}", fmt::join(all, " "));
    }
    static int SeedFor(int offset, const std::function<bool(float)>& wanted) {  // whose first roll is such a percentage
        int seed = 1;
        while (!wanted(Well512(seed + offset).NextPercentage())) ++seed;
        return seed;
    }
};

TEST_F(ActionsTest, EverySummonCostsMoreUntilTheCoinsAreGone) {
    float coins = player.Point;
    for (int i = 0; i < 4; ++i) {
        game.SpawnPlayerUnit();
        coins -= static_cast<float>(20 + i);
        EXPECT_EQ(player.Point, coins);
    }
    EXPECT_EQ(player.GetCount(), 4);
    EXPECT_EQ(player.SpawnCount, 4);

    player.PayPoint(coins - 23);
    told.Take();
    game.SpawnPlayerUnit();
    EXPECT_EQ(told.lines, std::vector<std::string>{"poor in Point"});
    player.AddPoint(1);
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.Point, 0);
    EXPECT_EQ(player.GetCount(), 5);

    while (!player.IsFull()) match.Summon(Imp);
    player.Point = 1000;
    told.Take();
    game.SpawnPlayerUnit();
    game.Rpc_Spawn(player.UserId, 7);
    EXPECT_TRUE(told.Heard("full"));
    EXPECT_EQ(player.Point, 1000);
}

TEST_F(ActionsTest, AFullCellBecomesOneUnitOfTheNextGrade) {
    int cell = Summon(Imp, 2);
    boards.OnUpgrade(Cell(cell));
    EXPECT_EQ(player.GetCount(), 2) << "two are not enough";
    Summon(Imp);
    boards.Rpc_Upgrade(player.UserId, cell, 5);
    ASSERT_EQ(player.GetCount(), 1);
    const PlayerUnit& merged = *player.Units()[0];
    EXPECT_EQ(merged.TableData().Id, RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(EUnitGradeType::Rare), 5)->Id);
    EXPECT_EQ(merged.MergeCellIndex, cell);

    int legends = Summon(Whirl, 3);
    boards.OnUpgrade(Cell(legends));
    EXPECT_EQ(player.GetCount(Whirl), 3);
}

TEST_F(ActionsTest, ASaleTakesTheUnitAndPaysByItsGrade) {
    struct Case { int unit, seed; float coins, stones; const char* message; };
    int lucky = SeedFor(1, [](float roll) { return roll < 50; }), unlucky = SeedFor(1, [](float roll) { return roll > 50; });
    for (const Case& sale : {Case{Imp, 1, 4, 0, "银币"}, Case{2001, lucky, 0, 1, "幸运石"}, Case{2001, unlucky, 0, 0, "悄悄"}, Case{Whirl, 1, 0, 4, "幸运石"}}) {
        float coins = player.Point, stones = player.SpecialPoint;
        int sold = player.SellCount;
        told.Take();
        boards.Rpc_Sell(player.UserId, Summon(sale.unit), sale.seed);
        EXPECT_EQ(player.Point - coins, sale.coins) << sale.unit;
        EXPECT_EQ(player.SpecialPoint - stones, sale.stones) << sale.unit;
        EXPECT_EQ(player.SellCount, sold + 1);
        EXPECT_EQ(player.GetCount(), 0);
        EXPECT_TRUE(told.Heard(sale.message)) << sale.unit;
    }
    boards.OnSell(Cell(Summon(Myth)));
    EXPECT_EQ(player.GetCount(), 1) << "nobody sells a myth";
}

TEST_F(ActionsTest, ACellThatWasFullIsFilledFromAnother) {
    int full = Summon(Imp, 3), other = Summon(Imp);
    ASSERT_NE(full, other);
    boards.OnSell(Cell(full));
    EXPECT_TRUE(Cell(full).IsFull());
    EXPECT_TRUE(Cell(other).IsEmpty());
    std::set<int> slots;
    for (const PlayerUnit* unit : Cell(full).GetUnits()) slots.insert(unit->SlotIndex);
    EXPECT_EQ(slots.size(), 3u);
}

TEST_F(ActionsTest, CellsChangePlaces) {
    int imps = Summon(Imp, 3), whirl = Summon(Whirl);
    boards.MoveAndSwap(Cell(imps), Cell(whirl));
    EXPECT_EQ(Cell(whirl).GetCount(), 3);
    EXPECT_EQ(Cell(imps).GetUnit()->UnitId, Whirl);
    boards.MoveAndSwap(Cell(whirl), Cell(17));
    EXPECT_EQ(Cell(17).GetCount(), 3);
    EXPECT_TRUE(Cell(whirl).IsEmpty());
}

TEST_F(ActionsTest, AGambleIsPaidAndWonByItsSeed) {
    auto gamble = *player.GetGamblingSpawn(EUnitGradeType::Rare);
    int wins = SeedFor(0, [&](float roll) { return roll <= gamble.Percentage; }), loses = SeedFor(0, [&](float roll) { return roll > gamble.Percentage; });
    auto play = [&](int seed) { game.Rpc_GamblingSpawn(player.UserId, EUnitGradeType::Rare, seed); };

    play(wins);
    EXPECT_EQ(player.SpecialPoint, 1) << "not before the first wave";
    match.RunUntil([&] { return match.Wave() == 1; });
    play(wins);
    EXPECT_EQ(player.SpecialPoint, 0);
    ASSERT_EQ(player.GetCount(), 1);
    EXPECT_EQ(player.Units()[0]->UnitId, RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(EUnitGradeType::Rare), wins)->Id);
    EXPECT_TRUE(told.Heard("祈愿成真"));

    play(wins);
    EXPECT_EQ(player.GetCount(), 1) << "without a stone";
    game.GamblingSpawn(EUnitGradeType::Rare);
    EXPECT_TRUE(told.Heard("poor in SpecialPoint"));

    player.AddSpecialPoint(1);
    play(loses);
    EXPECT_EQ(player.SpecialPoint, 0);
    EXPECT_EQ(player.GetCount(), 1);
    EXPECT_TRUE(told.Heard("祈愿落空"));
    EXPECT_EQ(player.GetTotalGambleRate(EUnitGradeType::Rare), 0.5f);

    // What relics do for a loser.
    auto& relic = const_cast<PlayerRelicStatus&>(player.Relic());
    relic.GamblingFailedSelectPointChance = relic.PlusGamblingFailedBonus = 100;
    player.AddSpecialPoint(1);
    play(loses);
    EXPECT_EQ(player.SpecialPoint, 1);
    ASSERT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.Units()[1]->TableData().Grade, EUnitGradeType::Common);

    game.Rpc_GamblingReward(player.UserId, EUnitGradeType::Legend, 1);  // of a wave: for nothing
    EXPECT_EQ(player.SpecialPoint, 1);
    EXPECT_EQ(player.TotalGambleCount(), 4);
}

TEST_F(ActionsTest, WhoClosesTheWheelGetsHisUnitAllTheSame) {
    match.RunUntil([&] { return match.Wave() == 1; });
    told.wheel.emplace();
    game.Rpc_GamblingSpawn(player.UserId, EUnitGradeType::Rare, SeedFor(0, [](float roll) { return roll < 50; }));
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.GetCount(), 0) << "one thing at a time";
    told.wheel->Cancel();
    match.loop.Settle();
    EXPECT_EQ(player.GetCount(), 1);
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.GetCount(), 2);
}

TEST_F(ActionsTest, AMythTakesItsRecipeAndNothingElse) {
    SignedMyth::Set(Myth);
    Summon(Imp, 3);
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(), 3) << "the whirl is missing";
    Summon(Whirl);
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.GetCount(Imp), 1);
    EXPECT_EQ(player.GetCount(Myth), 1);
    EXPECT_TRUE(told.Heard(fmt::format("myth {}", Myth)));
    EXPECT_TRUE(told.Heard("神话降临"));
}

TEST_F(ActionsTest, OnAFullBoardAMythStandsWhereItsPartsStood) {
    Summon(Imp, 3);
    int whirls = Summon(Whirl, 2);
    for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetDefaultUnits()) {
        if (unit->Id != Imp && unit->Id != Whirl && !player.IsBoardFull()) Summon(unit->Id);
    }
    ASSERT_TRUE(player.IsBoardFull());
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(Myth), 0) << "no cell would be free";
    boards.OnSell(Cell(whirls));
    game.Rpc_MythicalSpawn(player, Myth);
    ASSERT_EQ(player.GetCount(Myth), 1);
    EXPECT_EQ(player.GetPlayerUnits(Myth)[0]->CellIndex, whirls);
}

TEST_F(ActionsTest, TheShopSellsRareAndEpicUnits) {
    player.AddSpecialPoint(8);  // 9 now
    game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(3001));
    EXPECT_EQ(player.SpecialPoint, 3);
    for (int id : {3001, Whirl, Imp, Myth}) game.Rpc_BuyUnitShopSpawn(player, id);  // too dear, or not for sale
    EXPECT_EQ(Units(), "3001@0");
    while (!player.IsFull()) match.Summon(Imp);
    game.Rpc_BuyUnitShopSpawn(player, 2001);
    EXPECT_EQ(player.SpecialPoint, 3) << "there is no room";
}

TEST_F(ActionsTest, AChallengeBringsOneBossWhenItIsDue) {
    auto bosses = [] { return Controllers::GetOrNew<MonsterContainer>().GetBossCount(); };
    game.ChallengeMonsterSpawn();
    game.Rpc_SpawnChallengeMonster(player, player.ChallengeTableDataId);
    EXPECT_EQ(bosses(), 0) << "not yet";
    match.RunUntil([&] { return player.CanChallengeBoss(); });
    game.Rpc_SpawnChallengeMonster(player, 105);  // with the best reward
    EXPECT_EQ(bosses(), 0) << "it isn't his turn";
    game.ChallengeMonsterSpawn();
    game.Rpc_SpawnChallengeMonster(player, player.ChallengeTableDataId);
    EXPECT_EQ(bosses(), 1);
    EXPECT_TRUE(player.IsRunningChallengeBoss);
}

TEST(ActionsWithComputer, OnlyTheComputerNamesItsUnits) {
    Match match({.players = {match::Participant("1"), match::Participant("2", 1, true)}});
    NetPlayer &player = match.Player(), &mate = *PlayerContainer::OtherPlayer();
    for (NetPlayer* who : {&player, &mate}) Match::Controller().Rpc_Spawn(who->UserId, -Whirl);
    EXPECT_EQ(player.GetCount(), 0);
    EXPECT_EQ(player.SpawnCount, 0);
    EXPECT_EQ(mate.GetCount(Whirl), 1);
    EXPECT_EQ(mate.SpawnCount, 1);
}

// ---- two players -----------------------------------------------------------------------------------------------------------

struct CoOpActionsTest : testing::Test {
    Told told;  // to the first
    CoOp battle{2, &told};  // with a hunt
    std::string Account() {  // all that players own, each as his own device has it
        std::string all;
        for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
            const NetPlayer& player = client->Player();
            all += fmt::format("{}: coins {} +{}, stones {} +{}, summons {}, sales {}, gambles {}, kills {};", player.NickName.Get(), player.Point.Get(),
                               player.WaveAddPoint.Get(), player.SpecialPoint.Get(), player.WaveAddSpecialPoint.Get(), player.SpawnCount.Get(),
                               player.SellCount.Get(), player.TotalGambleCount(), player.TotalKill.Get());
            for (const PlayerUnit* unit : player.Units()) all += fmt::format(" {}{}{}", unit->UnitId.Get(), unit->IsHunting ? "!" : "@", unit->CellIndex.Get());
            const auto& monsters = Controllers::GetOrNew<MonsterContainer>();
            all += fmt::format("; {} bosses, {} monsters, time {}\n", monsters.GetBossCount(), monsters.GetWaveCount(), Loop().TimeScale());
        });
        return all;
    }
};

TEST_F(CoOpActionsTest, WhateverTheyDoLooksTheSameOnBothDevices) {
    battle.RunUntil([&] { return battle.first.Wave() == 1; });
    for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
        NetPlayer& player = client->Player();
        auto& game = *InGameController::Instance();
        auto& boards = *BoardController::Instance();
        player.AddPoint(1000);
        player.AddSpecialPoint(100);
        for (int i = 0; i < 8; ++i) game.SpawnPlayerUnit();
        for (int unit : {Imp, Imp, Imp, Imp, Imp, Whirl, 1001, 1001, 1001}) client->Summon(unit);
        auto cellOf = [&](int unit) -> BoardCellObject& { return *player.GetPlayerUnits(unit)[0]->GetBoardCell(); };
        boards.OnUpgrade(cellOf(1001));
        game.Rpc_MythicalSpawn(player, Myth);
        boards.OnSell(cellOf(Imp));
        boards.OnHunt(cellOf(Myth));
        boards.OnHunt(cellOf(Imp));
        EXPECT_TRUE(player.GetPlayerUnits(Myth)[0]->IsHunting);
        for (auto grade : {EUnitGradeType::Rare, EUnitGradeType::Epic, EUnitGradeType::Legend}) game.GamblingSpawn(grade);
        game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(2001));
        game.Rpc_InGameChat(player, "hello");
    });
    EXPECT_EQ(battle.Differences(), "");
    battle.Run(5);
    for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
        BoardController::Instance()->Rpc_ExitHunt(client->Player(), client->Player().GetPlayerUnits(Myth)[0]->CellIndex);
        EXPECT_FALSE(client->Player().GetPlayerUnits(Myth)[0]->IsHunting);
    });
    battle.Run(5);
    EXPECT_EQ(battle.Differences(), "");
    for (match::Client* client : {&battle.first, &battle.second}) EXPECT_EQ(client->errors, std::vector<std::string>());
}

// Two who press whatever they find, as fast as they can.
TEST_F(CoOpActionsTest, ABoardStaysInOrderWhateverIsPressed) {
    Random chance;
    chance.Seed(7);
    auto press = [&](match::Client& client) {
        auto& game = *InGameController::Instance();
        auto& boards = *BoardController::Instance();
        NetPlayer& player = client.Player();
        BoardCellObject& cell = *player.Board()->GetBoardCell(chance.Range(0, 18));
        BoardCellObject& other = *player.Board()->GetBoardCell(chance.Range(0, 18));
        switch (chance.Range(0, 12)) {
            case 0: return boards.OnUpgrade(cell);
            case 1: return boards.OnSell(cell);
            case 2: return boards.OnHunt(cell);
            case 3: return void(boards.Rpc_ExitHunt(player, chance.Range(0, 18)));
            case 4: return boards.MoveAndSwap(cell, other);
            case 5: return game.GamblingSpawn(static_cast<EUnitGradeType>(chance.Range(1, 4)));
            case 6: return game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(chance.Range(2001, 2006)));
            case 7: for (int id : player.GetMythicalUnitIds()) game.Rpc_MythicalSpawn(player, id); return;
            case 8: return game.ChallengeMonsterSpawn();
            case 9: return BoardController::AllUnitReturnHome(player);
            default: return game.SpawnPlayerUnit();
        }
    };
    auto expectOrder = [](const NetPlayer& player) {
        std::map<std::tuple<bool, int>, std::vector<const PlayerUnit*>> cells;
        for (const PlayerUnit* unit : player.Units()) cells[{unit->IsHunting, unit->CellIndex}].push_back(unit);
        for (const auto& [place, units] : cells) {
            std::set<int> slots;
            for (const PlayerUnit* unit : units) {
                EXPECT_EQ(unit->UnitId, units[0]->UnitId);
                slots.insert(unit->SlotIndex);
            }
            EXPECT_EQ(slots.size(), units.size()) << "two stand on one another in cell " << std::get<1>(place);
            EXPECT_TRUE(std::get<1>(place) >= 0 && units.size() <= 3);
        }
        EXPECT_GE(player.Point, 0);
        EXPECT_GE(player.SpecialPoint, 0);
        EXPECT_LE(player.GetCount(), player.GetMaxPopluation());
    };
    for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
        client->Player().AddPoint(3000);
        client->Player().AddSpecialPoint(300);
    });
    for (int i = 0; i < 1500 && !HasFailure(); ++i) {
        for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
            press(*client);
            expectOrder(client->Player());
        });
        battle.Run(0.05f);
        if (i % 50 == 0) EXPECT_EQ(battle.Differences(), "") << i;
    }
    for (match::Client* client : {&battle.first, &battle.second}) EXPECT_EQ(client->errors, std::vector<std::string>());
}

TEST_F(CoOpActionsTest, WordsOfTheOtherMayBeColouredAndNothingElse) {
    battle.second.Do([&] {
        auto& game = *InGameController::Instance();
        game.Rpc_InGameMessage("<size=999>big</size> <color=#FF0000>red</color> <link=x>&lt;");
        game.Try_Rpc_InGameChat("you fool").Detach();
        game.Rpc_InGameMessage(std::string(600, 'x'));  // too long for a call
    });
    battle.Differences();
    EXPECT_EQ(told.lines, (std::vector<std::string>{"&lt;size=999>big&lt;/size> <color=#FF0000>red</color> &lt;link=x>&lt;", "player 2 says you ****"}));
}

// Every call by which somebody could harm the other player, and every value that makes no sense.
TEST_F(CoOpActionsTest, NobodyActsForTheOtherAndNonsenseChangesNothing) {
    for (match::Client* client : {&battle.first, &battle.second}) client->Do([&] {
        client->Player().AddPoint(1000);
        client->Player().AddSpecialPoint(100);
        for (int unit : {Imp, Imp, Imp, Whirl}) client->Summon(unit);
        for (int i = 0; i < 3; ++i) client->Summon(Imp);
    });
    battle.RunUntil([&] { return battle.first.Wave() == 1; });
    battle.first.Send(1011);
    battle.Differences();
    static constexpr int Huge = std::numeric_limits<int>::max(), Tiny = std::numeric_limits<int>::min();
    static constexpr float NaN = std::numeric_limits<float>::quiet_NaN(), Endless = std::numeric_limits<float>::infinity();
    static constexpr auto NoGrade = static_cast<EUnitGradeType>(99);

    struct Guest {  // sits at the second device; the first one is the host's
        InGameController& game = *InGameController::Instance();
        BoardController& boards = *BoardController::Instance();
        NetPlayer &own = *PlayerContainer::LocalPlayer(), &other = *PlayerContainer::OtherPlayer();
        std::string me = own.UserId, him = other.UserId;
        PlayerUnit& unit = *other.Units()[0];
        Monster& monster = *Controllers::GetOrNew<MonsterContainer>().AllMonster()[0];
    };
    using Try = void (*)(Guest&);
    static constexpr std::pair<const char*, Try> Calls[] = {
        {"summon for him", [](Guest& g) { g.game.Rpc_Spawn(g.him, 1); }},
        {"summon a unit by its name", [](Guest& g) { g.game.Rpc_Spawn(g.me, -Myth); }},
        {"summon with the least seed", [](Guest& g) { g.game.Rpc_Spawn(g.me, Tiny); }},
        {"summon for nobody", [](Guest& g) { g.game.Rpc_Spawn("nobody", 1); }},
        {"gamble with his stones", [](Guest& g) { g.game.Rpc_GamblingSpawn(g.him, EUnitGradeType::Rare, 1); }},
        {"gamble for a myth", [](Guest& g) { g.game.Rpc_GamblingSpawn(g.me, EUnitGradeType::Mythical, 1); }},
        {"gamble for no grade", [](Guest& g) { g.game.Rpc_GamblingSpawn(g.me, NoGrade, 1); }},
        {"a reward for him", [](Guest& g) { g.game.Rpc_GamblingReward(g.him, EUnitGradeType::Epic, 1); }},
        {"a reward of no grade", [](Guest& g) { g.game.Rpc_GamblingReward(g.me, EUnitGradeType::None, 1); }},
        {"combine his units", [](Guest& g) { g.game.Rpc_MythicalSpawn(g.other, Myth); }},
        {"combine for nobody", [](Guest& g) { g.game.Rpc_MythicalSpawn(nullptr, Myth); }},
        {"combine what is no myth", [](Guest& g) { g.game.Rpc_MythicalSpawn(g.own, Huge); }},
        {"announce his myth", [](Guest& g) { g.game.Rpc_ShowMythicalSpawn(Myth, g.other); }},
        {"announce no myth", [](Guest& g) { g.game.Rpc_ShowMythicalSpawn(Imp, g.own); }},
        {"buy with his stones", [](Guest& g) { g.game.Rpc_BuyUnitShopSpawn(g.other, 2001); }},
        {"buy what there isn't", [](Guest& g) { g.game.Rpc_BuyUnitShopSpawn(g.own, Tiny); }},
        {"call a boss to him", [](Guest& g) { g.game.Rpc_SpawnChallengeMonster(g.other, g.other.ChallengeTableDataId); }},
        {"call no boss", [](Guest& g) { g.game.Rpc_SpawnChallengeMonster(g.own, Huge); }},
        {"speak for him", [](Guest& g) { g.game.Rpc_InGameChat(g.other, "I am a fool"); }},
        {"his luck", [](Guest& g) { g.game.Rpc_NoticeLottoSpawn(g.other, EUnitGradeType::Legend, 1); }},
        {"luck of no grade", [](Guest& g) { g.game.Rpc_NoticeLottoSpawn(g.own, NoGrade, NaN); }},
        {"his mission", [](Guest& g) { g.game.Rpc_NoticeMissionClear(g.other, 1, 1, 1, 1); }},
        {"no mission", [](Guest& g) { g.game.Rpc_NoticeMissionClear(g.own, Tiny, 1, 1, 1); }},
        {"his reward", [](Guest& g) { g.game.Rpc_NoticeDungeonReward(g.other, 1, 1, 1); }},
        {"pause for him", [](Guest& g) { g.game.Rpc_InGamePause(g.other.Root().Authority(), true); }},
        {"a unit from the workshop", [](Guest& g) { g.game.Rpc_SpawnPlayerCheat(g.me, Myth); }},
        {"a monster from the workshop", [](Guest& g) { g.game.Rpc_SpawnMonsterCheat(9001, 1); }},
        {"merge his units", [](Guest& g) { g.boards.Rpc_Upgrade(g.him, g.unit.CellIndex, 1); }},
        {"merge beside the board", [](Guest& g) { for (int cell : {-1, 18, Huge, Tiny}) g.boards.Rpc_Upgrade(g.me, cell, 1); }},
        {"sell his units", [](Guest& g) { g.boards.Rpc_Sell(g.him, g.unit.CellIndex, 1); }},
        {"sell beside the board", [](Guest& g) { for (int cell : {-1, 18, Huge, Tiny}) g.boards.Rpc_Sell(g.me, cell, 1); }},
        {"send his units away", [](Guest& g) { g.boards.Rpc_Hunt(g.other, g.unit.CellIndex); }},
        {"hunt beside the board", [](Guest& g) { for (int cell : {-1, 18, Huge, Tiny}) g.boards.Rpc_Hunt(g.own, cell); }},
        {"leave a hunt beside the board", [](Guest& g) { for (int cell : {-1, Huge, Tiny}) g.boards.Rpc_ExitHunt(g.own, cell); }},
        {"move his unit", [](Guest& g) { g.unit.Rpc_Move(9, 0, Vec3(0), {}, false, true); }},
        {"move a unit nowhere", [](Guest& g) { g.own.Units()[0]->Rpc_Move(Huge, Tiny, Vec3(NaN), {}, false, true); }},
        {"kill a monster by word", [](Guest& g) { g.monster.Rpc_Dead(); }},
        {"throw out one that lives", [](Guest& g) { g.monster.Rpc_Homerun(*g.own.Units()[0]), g.monster.Rpc_Homerun(nullptr); }},
        {"take his coins", [](Guest& g) { g.other.Rpc_AddPoint(-1000); }},
        {"take his stones", [](Guest& g) { g.other.Rpc_AddSpecialPoint(-100); }},
        {"raise his income", [](Guest& g) { g.other.Rpc_AddWaveAddPoint(5), g.other.Rpc_AddWaveAddSpecialPoint(5); }},
        {"let him choose again", [](Guest& g) { g.other.Rpc_ResetWaveReward(); }},
        {"endless coins", [](Guest& g) { g.own.Rpc_AddPoint(Endless), g.own.Rpc_AddSpecialPoint(NaN), g.own.Rpc_AddWaveAddPoint(NaN), g.own.Rpc_AddWaveAddSpecialPoint(Endless); }},
    };
    for (const auto& [name, attempt] : Calls) {
        std::string before = Account();
        told.Take();
        battle.second.Do([&] { Guest guest; attempt(guest); });
        EXPECT_EQ(battle.Differences(), "") << name;
        EXPECT_EQ(Account(), before) << name;
        EXPECT_EQ(told.lines, std::vector<std::string>()) << name;
    }
}

}  // namespace

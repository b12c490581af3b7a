/*
 * Checks what players can do in a battle, from summoning, merging and selling to gambling, calling
 * myths and hunting. The tests call the controllers directly and compare units, balances and the
 * messages noted by a ScreenLog. Chance is controlled by handing a seed to the Rpc methods, so a
 * test can search for a seed with the roll it needs and work out the expected unit itself. The
 * first fixture runs a match for one player and fails if errors are left at the end. The second
 * runs two clients, performs actions on either, and asks for the differences between them.
 */
#include <gtest/gtest.h>

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Board.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/RealtimeSettings.h"
#include "Battle/Rules/Relics.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Framework/Settings.h"
#include "Ring.h"
#include "ScreenLog.h"

namespace {

constexpr int Imp = 1005, Whirl = 4003, Myth = 5004;  // The myth's recipe is one whirl and two imps.

struct ActionsTest : testing::Test {
    // Must come before the match, which keeps a pointer to it from its construction on.
    ScreenLog screens;
    Match match{{.screens = &screens}};
    NetPlayer& player = match.Player();
    InGameController& game = Match::Controller();
    BoardController& boards = *BoardController::Instance();

    // Drops what the start of the match has logged, so that tests count only their own messages.
    void SetUp() override { screens.Take(); }
    // A test that provokes an error on purpose must take it out of the list before it ends.
    void TearDown() override { EXPECT_EQ(match.errors, std::vector<std::string>()); }

    int Summon(int unitId, int count = 1) {  // Returns the cell of the last unit.
        for (int i = 1; i < count; ++i) match.Summon(unitId);
        return match.Summon(unitId).CellIndex;
    }
    BoardCellObject& Cell(int index) { return *player.Board()->GetBoardCell(index); }
    // Lists units as id@cell, for example 3001@0, sorted as text so that the order of summoning
    // doesn't matter.
    std::string Units() {
        std::vector<std::string> all;
        for (const PlayerUnit* unit : player.Units())
            all.push_back(fmt::format("{}@{}", unit->UnitId.Get(), unit->CellIndex.Get()));
        std::ranges::sort(all);
        return fmt::format("{}", fmt::join(all, " "));
    }
    // Finds a seed whose first roll is accepted.
    static int SeedFor(int offset, const std::function<bool(float)>& wanted) {
        // The offset is added to the seed just for the roll; the seed returned is without it.
        // Sales are searched with offset 1, summons and gambles with 0. The condition must accept
        // some roll, or the search doesn't end.
        int seed = 1;
        while (!wanted(Well512(seed + offset).NextPercentage())) ++seed;
        return seed;
    }
};

TEST_F(ActionsTest, EverySummonCostsMoreUntilTheCoinsAreGone) {
    float coins = player.Point;
    for (int i = 0; i < 4; ++i) {
        game.SpawnPlayerUnit();
        // The four summons cost 20, 21, 22 and 23 coins.
        coins -= static_cast<float>(20 + i);
        EXPECT_EQ(player.Point, coins);
    }
    EXPECT_EQ(player.GetCount(), 4);
    EXPECT_EQ(player.SpawnCount, 4);

    // The fifth summon costs 24. This leaves 23 coins, one too few; the coin added below makes the
    // balance exactly enough, and it ends at 0.
    player.PayPoint(coins - 23);
    screens.Take();
    game.SpawnPlayerUnit();
    EXPECT_EQ(screens.lines, std::vector<std::string>{"poor in Point"});
    player.AddPoint(1);
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.Point, 0);
    EXPECT_EQ(player.GetCount(), 5);

    while (!player.IsFull()) match.Summon(Imp);
    // On a full board both the button's method and the message itself must refuse, and neither may
    // take coins.
    player.Point = 1000;
    screens.Take();
    game.SpawnPlayerUnit();
    game.Rpc_Spawn(player.UserId, 7);
    EXPECT_TRUE(screens.Contains("full"));
    EXPECT_EQ(player.Point, 1000);
}

TEST_F(ActionsTest, SummonFollowsItsSeedAndHelpsABeginnerOnce) {
    // Refills the coins before each summon, so the rising price plays no part, and removes the
    // unit again, so the board stays empty for the next roll.
    auto gradeOf = [&](int seed) {
        player.Point = 1000;
        game.Rpc_Spawn(player.UserId, seed);
        EUnitGradeType grade = player.Units().back()->TableData().Grade;
        UnitSpawnHelper::DespawnPlayer(*player.Units().back());
        return grade;
    };
    auto seedAt = [](float low, float high) {
        return SeedFor(0, [=](float roll) { return roll > low && roll < high; });
    };
    player.IsBeginnerHelp = true;
    EXPECT_EQ(gradeOf(seedAt(50, 70)), EUnitGradeType::Common);
    // A common unit is summoned without a message.
    EXPECT_EQ(screens.Take(), 0u);
    EXPECT_EQ(gradeOf(seedAt(77, 95)), EUnitGradeType::Rare);
    EXPECT_FALSE(screens.Contains("lucky")) << "a message, but no banner";
    EXPECT_EQ(screens.Take(), 1u);
    EXPECT_EQ(gradeOf(seedAt(96.1f, 99.4f)), EUnitGradeType::Epic);
    EXPECT_TRUE(screens.Contains("3.5"));
    EXPECT_EQ(player.LottoEpicSpawnCount, 1);

    // With ninety monsters sent, a roll that gave a common unit before now gives an epic one. The
    // help is used up by that, so the same roll is common again right after.
    for (int i = 0; i < 90; ++i) match.Send(1001);
    EXPECT_EQ(gradeOf(seedAt(50, 70)), EUnitGradeType::Epic);
    EXPECT_EQ(gradeOf(seedAt(50, 70)), EUnitGradeType::Common);
}

TEST_F(ActionsTest, ASummonThatFailsDoesntBlockTheNext) {
    // The seed below rolls a rare unit because that grade shows a message, and the message is what
    // throws.
    screens.onMessage = [] { throw std::runtime_error("a broken screen"); };
    game.Rpc_Spawn(player.UserId, SeedFor(0, [](float roll) { return roll > 77 && roll < 95; }));
    match.loop.Settle();
    // Counts the one expected error and empties the list, which TearDown wants empty.
    EXPECT_EQ(std::exchange(match.errors, {}).size(), 1u);
    screens.onMessage = nullptr;
    game.SpawnPlayerUnit();
    // The summon whose message failed is counted as well, and the next one isn't held up by it.
    EXPECT_EQ(player.SpawnCount, 2);
}

TEST_F(ActionsTest, UpgradeCostDependsOnTheGradeGroup) {
    // The first level costs 100 coins: 99 change nothing, and 100 are spent completely.
    player.Point = 99;
    player.UpgradeSpawnLevel();
    EXPECT_EQ(player.SpawnUpgradeLevel, 0);
    player.Point = 100;
    player.UpgradeSpawnLevel();
    EXPECT_EQ(std::pair(player.SpawnUpgradeLevel.Get(), player.Point.Get()), std::pair(1, 0.0f));

    player.SpecialPoint = 2;
    // There are no coins left, so group 0 is refused although special points are there. Group 2
    // takes both of them and raises the level that mythical units use.
    EXPECT_FALSE(player.UpgradeAttackDamage(0));
    EXPECT_TRUE(player.UpgradeAttackDamage(2)) << "legends are paid for with special points";
    EXPECT_EQ(player.SpecialPoint, 0);
    EXPECT_EQ(player.GetAttackDamageUpgradeLevel(EUnitGradeType::Mythical), 1);

    player.Point = 1e6f;
    // Ends with the first refused upgrade, which is expected at level 15. Epic units belong to
    // another group and stay at 0.
    while (player.UpgradeAttackDamage(0)) {
    }
    EXPECT_EQ(player.GetAttackDamageUpgradeLevel(EUnitGradeType::Rare), 15);
    EXPECT_EQ(player.GetAttackDamageUpgradeLevel(EUnitGradeType::Epic), 0);
}

TEST_F(ActionsTest, AFullCellBecomesOneUnitOfTheNextGrade) {
    int cell = Summon(Imp, 2);
    boards.OnUpgrade(Cell(cell));
    EXPECT_EQ(player.GetCount(), 2) << "two are not enough";
    Summon(Imp);
    // The seed decides which rare unit comes out. Picking from the same list with the same seed,
    // as below, must give the same unit.
    boards.Rpc_Upgrade(player.UserId, cell, 5);
    ASSERT_EQ(player.GetCount(), 1);
    const PlayerUnit& merged = *player.Units()[0];
    EXPECT_EQ(merged.TableData().Id,
              RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(EUnitGradeType::Rare), 5)->Id);
    EXPECT_EQ(merged.MergeCellIndex, cell);

    // Three legends fill a cell too, but there is no merge for them, so all three stay.
    int legends = Summon(Whirl, 3);
    boards.OnUpgrade(Cell(legends));
    EXPECT_EQ(player.GetCount(Whirl), 3);
}

TEST_F(ActionsTest, ASaleTakesTheUnitAndPaysByItsGrade) {
    struct Case {
        int unit, seed;
        float coins, stones;
        const char* message;
    };
    // A high roll is the unlucky end of the scale, as the next test shows, where a roll between 50
    // and 90 fails against 50 percent. These sales must pay in spite of it.
    int unlucky = SeedFor(1, [](float roll) { return roll > 90; });
    for (const Case& sale : {Case{Imp, unlucky, 4, 0, "硬币"}, Case{2001, unlucky, 0, 1, "幸运石"},
                             Case{3002, unlucky, 0, 2, "幸运石"}, Case{Whirl, unlucky, 0, 4, "幸运石"}}) {
        // The balances carry over from one sale to the next, so each is checked by its difference.
        float coins = player.Point, stones = player.SpecialPoint;
        int sold = player.SellCount;
        screens.Take();
        boards.Rpc_Sell(player.UserId, Summon(sale.unit), sale.seed);
        EXPECT_EQ(player.Point - coins, sale.coins) << sale.unit;
        EXPECT_EQ(player.SpecialPoint - stones, sale.stones) << sale.unit;
        EXPECT_EQ(player.SellCount, sold + 1);
        EXPECT_EQ(player.GetCount(), 0);
        EXPECT_TRUE(screens.Contains(sale.message)) << sale.unit;
    }
    boards.OnSell(Cell(Summon(Myth)));
    EXPECT_EQ(player.GetCount(), 1) << "myth units cannot be sold";
    // The myth is still there, so a count of 1 means that the helper was sold.
    boards.OnSell(Cell(Summon(BoardController::Helper)));
    EXPECT_EQ(player.GetCount(), 1) << "but the helpers that they call can";
}

TEST_F(ActionsTest, AFailedSaleTakesTheUnitForNothing) {
    const_cast<Table::UnitSell*>(Table::UnitSell::Get(EUnitGradeType::Rare))->Percentage = 50;
    // Such a roll loses against 50 percent but wins against 90. The same seed therefore fails in
    // the first sale and pays in the second, once the relic has added 40.
    const int seed = SeedFor(1, [](float roll) { return roll > 50 && roll < 90; });
    const float stones = player.SpecialPoint;
    boards.Rpc_Sell(player.UserId, Summon(2001), seed);
    EXPECT_TRUE(screens.Contains("悄悄"));
    EXPECT_EQ(player.GetCount(), 0);
    // The failed sale counts as a sale even though it pays nothing.
    EXPECT_EQ(player.SellCount, 1);
    EXPECT_EQ(player.SpecialPoint, stones);

    const_cast<PlayerRelicStatus&>(player.Relic()).PlusSellPercentage = 40;
    boards.Rpc_Sell(player.UserId, Summon(2001), seed);
    EXPECT_EQ(player.SpecialPoint, stones + 1);
}

TEST_F(ActionsTest, FormerlyFullCellIsRefilledFromAnother) {
    // Three imps fill a cell, so the fourth has to start another one.
    int full = Summon(Imp, 3), other = Summon(Imp);
    ASSERT_NE(full, other);
    // The sale leaves two imps in the cell, and the single one moves over to make three again.
    boards.OnSell(Cell(full));
    EXPECT_TRUE(Cell(full).IsFull());
    EXPECT_TRUE(Cell(other).IsEmpty());
    // The newcomer must take the slot that became free; two units in one slot would make this set
    // smaller than 3.
    std::set<int> slots;
    for (const PlayerUnit* unit : Cell(full).GetUnits()) slots.insert(unit->SlotIndex);
    EXPECT_EQ(slots.size(), 3u);
}

TEST_F(ActionsTest, RefillAfterASpecialTakesTheRecipesMarkAlong) {
    constexpr int Drop = 1004;  // Unit 5002 needs one, and eats others.
    // The marks on the cells show ingredients of the chosen myth, so it has to be set before
    // anything is marked.
    SignedMyth::Set(5002);
    int full = Summon(Drop, 3), other = Summon(Drop);
    auto isMarked = [&](int cell) { return Cell(cell).node.Find("combine")->ActiveSelf(); };
    EXPECT_TRUE(isMarked(full) && isMarked(other));
    // The skill eats one of the four units, and the remaining three end up together in the first
    // cell. The mark of the emptied cell has to go out.
    dynamic_cast<ISpecialSkill&>(match.Summon(5002)).SpecialSkill();
    EXPECT_TRUE(Cell(full).IsFull() && Cell(other).IsEmpty());
    EXPECT_TRUE(isMarked(full));
    EXPECT_FALSE(isMarked(other));
}

TEST_F(ActionsTest, SwapExchangesTheUnitsOfTwoCells) {
    // Both variables hold cell numbers, not units: after the swap the imps are in the cell named
    // whirl.
    int imps = Summon(Imp, 3), whirl = Summon(Whirl);
    boards.MoveAndSwap(Cell(imps), Cell(whirl));
    EXPECT_EQ(Cell(whirl).GetCount(), 3);
    EXPECT_EQ(Cell(imps).GetUnit()->UnitId, Whirl);
    // Cell 17 is empty, so this swap is a plain move of all three units and leaves their old cell
    // empty.
    boards.MoveAndSwap(Cell(whirl), Cell(17));
    EXPECT_EQ(Cell(17).GetCount(), 3);
    EXPECT_TRUE(Cell(whirl).IsEmpty());
}

TEST_F(ActionsTest, GambleChargesItsCostAndRollsFromItsSeed) {
    auto gamble = *player.GetGamblingSpawn(EUnitGradeType::Rare);
    // A gamble is won when the roll is at most the percentage, so the two seeds lie on either side
    // of that limit.
    int wins = SeedFor(0, [&](float roll) { return roll <= gamble.Percentage; }),
        loses = SeedFor(0, [&](float roll) { return roll > gamble.Percentage; });
    auto play = [&](int seed) { game.Rpc_GamblingSpawn(player.UserId, EUnitGradeType::Rare, seed); };

    play(wins);
    EXPECT_EQ(player.SpecialPoint, 1) << "not before the first wave";
    match.RunUntil([&] { return match.Wave() == 1; });
    play(wins);
    // The point held from the start is the stake. The same seed decides both the win and the unit.
    EXPECT_EQ(player.SpecialPoint, 0);
    ASSERT_EQ(player.GetCount(), 1);
    EXPECT_EQ(player.Units()[0]->UnitId,
              RandomExtensions::Random(Table::PlayerUnit::GetSpawnable(EUnitGradeType::Rare), wins)->Id);
    EXPECT_TRUE(screens.Contains("祈愿成真"));

    // The message is refused without a charge when no point is left; the button's method below
    // also says why.
    play(wins);
    EXPECT_EQ(player.GetCount(), 1) << "without special points";
    game.GamblingSpawn(EUnitGradeType::Rare);
    EXPECT_TRUE(screens.Contains("poor in SpecialPoint"));

    player.AddSpecialPoint(1);
    play(loses);
    EXPECT_EQ(player.SpecialPoint, 0);
    EXPECT_EQ(player.GetCount(), 1);
    EXPECT_TRUE(screens.Contains("祈愿落空"));
    // One win in two gambles. The refused attempts don't count.
    EXPECT_EQ(player.GetTotalGambleRate(EUnitGradeType::Rare), 0.5f);

    // Relic effects on a lost gamble.
    auto& relic = const_cast<PlayerRelicStatus&>(player.Relic());
    // With both effects at 100 a lost gamble gives its point back and adds a common unit: the
    // balance goes from 1 to 0 and back to 1, and the units from one to two.
    relic.GamblingFailedSelectPointChance = relic.PlusGamblingFailedBonus = 100;
    player.AddSpecialPoint(1);
    play(loses);
    EXPECT_EQ(player.SpecialPoint, 1);
    ASSERT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.Units()[1]->TableData().Grade, EUnitGradeType::Common);

    game.Rpc_GamblingReward(player.UserId, EUnitGradeType::Legend, 1);  // A wave reward's gamble is free.
    EXPECT_EQ(player.SpecialPoint, 1);
    // One win, two losses and the free gamble make four.
    EXPECT_EQ(player.TotalGambleCount(), 4);
}

TEST_F(ActionsTest, ClosingTheGambleWheelStillGivesTheUnit) {
    match.RunUntil([&] { return match.Wave() == 1; });
    // Holds the gamble open at its wheel until the test calls Cancel or Set on it.
    screens.wheel.emplace();
    game.Rpc_GamblingSpawn(player.UserId, EUnitGradeType::Rare, SeedFor(0, [](float roll) { return roll < 50; }));
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.GetCount(), 0) << "no summon while another action is in progress";
    // Closing the wheel skips the show, not the result: the unit arrives, and the action that
    // blocked the summon is over.
    screens.wheel->Cancel();
    match.loop.Settle();
    EXPECT_EQ(player.GetCount(), 1);
    game.SpawnPlayerUnit();
    EXPECT_EQ(player.GetCount(), 2);
}

TEST_F(ActionsTest, AUnitWonWhileTheBoardFilledUpIsPaidOut) {
    match.RunUntil([&] { return match.Wave() == 1; });
    screens.wheel.emplace();
    game.Rpc_GamblingSpawn(player.UserId, EUnitGradeType::Rare, SeedFor(0, [](float roll) { return roll < 50; }));
    while (!player.IsBoardFull()) match.Summon(Myth);
    // Both values are read while the wheel is still open, so they include the units that filled
    // the board in the meantime.
    int units = player.GetCount();
    float before = player.SpecialPoint;
    screens.wheel->Set();
    match.loop.Settle();
    EXPECT_EQ(player.GetCount(), units);
    // The won unit finds no cell and is replaced by one special point, which is also what a rare
    // unit brings when sold.
    EXPECT_EQ(player.SpecialPoint, before + 1);
    EXPECT_TRUE(screens.Contains("换成幸运石"));
}

TEST_F(ActionsTest, MythConsumesOnlyItsRecipe) {
    SignedMyth::Set(Myth);
    Summon(Imp, 3);
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(), 3) << "the whirl is missing";
    // The recipe takes the whirl and two of the three imps. One imp and the myth remain, two units
    // in all.
    Summon(Whirl);
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(), 2);
    EXPECT_EQ(player.GetCount(Imp), 1);
    EXPECT_EQ(player.GetCount(Myth), 1);
    EXPECT_TRUE(screens.Contains(fmt::format("myth {}", Myth)));
    EXPECT_TRUE(screens.Contains("神话降临"));
}

TEST_F(ActionsTest, MythOnAFullBoardTakesAnIngredientsCell) {
    Summon(Imp, 3);
    int whirls = Summon(Whirl, 2);
    // Fills the free cells with other units. Imps and whirls are skipped so that their two cells
    // keep exactly three and two units.
    for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetDefaultUnits()) {
        if (unit->Id != Imp && unit->Id != Whirl && !player.IsBoardFull()) Summon(unit->Id);
    }
    ASSERT_TRUE(player.IsBoardFull());
    // The recipe would leave one imp and one whirl behind, so both cells would stay occupied and
    // the myth would have no place.
    game.Rpc_MythicalSpawn(player, Myth);
    EXPECT_EQ(player.GetCount(Myth), 0) << "no cell would be free";
    // With a single whirl left, the recipe empties its cell, and the myth can move in there.
    boards.OnSell(Cell(whirls));
    game.Rpc_MythicalSpawn(player, Myth);
    ASSERT_EQ(player.GetCount(Myth), 1);
    EXPECT_EQ(player.GetPlayerUnits(Myth)[0]->CellIndex, whirls);
}

TEST_F(ActionsTest, TheShopSellsRareAndEpicUnits) {
    player.AddSpecialPoint(8);  // The balance is now 9.
    game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(3001));
    // The unit costs 6 special points, which leaves 3. A second one is therefore too expensive in
    // the loop below.
    EXPECT_EQ(player.SpecialPoint, 3);
    for (int id : {3001, Whirl, Imp, Myth}) game.Rpc_BuyUnitShopSpawn(player, id);  // Too expensive, or not for sale.
    EXPECT_EQ(Units(), "3001@0");
    while (!player.IsFull()) match.Summon(Imp);
    // The 3 points left must stay untouched when the purchase is refused for lack of room.
    game.Rpc_BuyUnitShopSpawn(player, 2001);
    EXPECT_EQ(player.SpecialPoint, 3) << "there is no room";
}

TEST_F(ActionsTest, ChallengeSpawnsOneBossWhenAvailable) {
    // Asks for the container on each call, so the count is always the current one.
    auto bosses = [] { return Controllers::GetOrNew<MonsterContainer>().GetBossCount(); };
    game.ChallengeMonsterSpawn();
    // Both the button's method and the message must do nothing before the challenge is open.
    game.Rpc_SpawnChallengeMonster(player, player.ChallengeTableDataId);
    EXPECT_EQ(bosses(), 0) << "not yet";
    match.RunUntil([&] { return player.CanChallengeBoss(); });
    game.Rpc_SpawnChallengeMonster(player, 105);  // The row with the best reward.
    EXPECT_EQ(bosses(), 0) << "it is not the player's current row";
    game.ChallengeMonsterSpawn();
    // Repeats the challenge that was started one line earlier; the count must stay at one boss.
    game.Rpc_SpawnChallengeMonster(player, player.ChallengeTableDataId);
    EXPECT_EQ(bosses(), 1);
    EXPECT_TRUE(player.IsRunningChallengeBoss);
}

TEST_F(ActionsTest, CheatsNeedTheirSetting) {
    // The flag is also the expected number: 0 units and monsters when cheats are forbidden, 1 of
    // each when they are allowed, as two of the three monster ids are refused even then.
    for (bool allowed : {false, true}) {
        Settings<RealtimeSettings>().allowCheats = allowed;
        game.Rpc_SpawnPlayerCheat(player.UserId, Myth);
        for (int id : {1001, 9001, 9101}) game.Rpc_SpawnMonsterCheat(id, 5);  // Only the first walks in waves.
        EXPECT_EQ(player.GetCount(Myth), allowed);
        EXPECT_EQ(Controllers::GetOrNew<MonsterContainer>().Count(), allowed);
    }
}

TEST(ActionsWithComputer, OnlyTheComputerMayPickItsSummon) {
    Match match({.players = {match::Participant("1"), match::Participant("2", 1, true)}});
    NetPlayer &player = match.Player(), &mate = *PlayerContainer::OtherPlayer();
    // A negative seed names the unit itself, here 4003. From the human player it is ignored and
    // not counted as a summon; for the computer it brings exactly that unit.
    for (NetPlayer* who : {&player, &mate}) Match::Controller().Rpc_Spawn(who->UserId, -Whirl);
    EXPECT_EQ(player.GetCount(), 0);
    EXPECT_EQ(player.SpawnCount, 0);
    EXPECT_EQ(mate.GetCount(Whirl), 1);
    EXPECT_EQ(mate.SpawnCount, 1);
}

// ---- two players ----------------------------------------------------------------------------------------------------

struct CoOpActionsTest : testing::Test {
    ScreenLog screens;                   // The first player's screens.
    Watcher watcher;                     // The second player's.
    CoOp battle{2, &screens, &watcher};  // Wave group 2 has a hunt.
};

TEST_F(CoOpActionsTest, EveryActionIsReplicated) {
    battle.RunUntil([&] { return battle.first.Wave() == 1; });
    for (match::Client* client : {&battle.first, &battle.second})
        client->Do([&] {
            NetPlayer& player = client->Player();
            auto& game = *InGameController::Instance();
            auto& boards = *BoardController::Instance();
            player.AddPoint(1000);
            player.AddSpecialPoint(100);
            for (int i = 0; i < 8; ++i) game.SpawnPlayerUnit();
            // Adds known units to the random ones, so that the actions below find what they need:
            // three of 1001 to merge, a whirl and two imps for the myth, and further imps to sell
            // and to send hunting.
            for (int unit : {Imp, Imp, Imp, Imp, Imp, Whirl, 1001, 1001, 1001}) client->Summon(unit);
            // Searches at the moment of each call, because the merge, the myth and the sale may
            // have changed which cell the first unit of a kind is in.
            auto cellOf = [&](int unit) -> BoardCellObject& { return *player.GetPlayerUnits(unit)[0]->GetBoardCell(); };
            boards.OnUpgrade(cellOf(1001));
            game.Rpc_MythicalSpawn(player, Myth);
            boards.OnSell(cellOf(Imp));
            boards.OnHunt(cellOf(Myth));
            boards.OnHunt(cellOf(Imp));
            EXPECT_TRUE(player.GetPlayerUnits(Myth)[0]->IsHunting);
            for (auto grade : {EUnitGradeType::Rare, EUnitGradeType::Epic, EUnitGradeType::Legend})
                game.GamblingSpawn(grade);
            game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(2001));
            game.Rpc_InGameChat(player, "hello");
        });
    // Both clients have acted by now, so their views of the battle are compared while the myths
    // are still hunting.
    EXPECT_EQ(battle.Differences(), "");
    battle.Run(5);
    for (match::Client* client : {&battle.first, &battle.second})
        client->Do([&] {
            BoardController::Instance()->Rpc_ExitHunt(client->Player(),
                                                      client->Player().GetPlayerUnits(Myth)[0]->CellIndex);
            EXPECT_FALSE(client->Player().GetPlayerUnits(Myth)[0]->IsHunting);
        });
    battle.Run(5);
    EXPECT_EQ(battle.Differences(), "");
    for (match::Client* client : {&battle.first, &battle.second}) EXPECT_EQ(client->errors, std::vector<std::string>());
}

TEST_F(CoOpActionsTest, AFullBoardKeepsHuntersAwayAndSaysSo) {
    battle.first.Do([&] {
        NetPlayer& player = battle.first.Player();
        // Two units go hunting first, then others take all the cells, so neither hunter has a
        // place to return to.
        for (int i = 0; i < 2; ++i) battle.first.Summon(5005).MoveHunt(-1, true, false);
        while (!player.IsBoardFull()) battle.first.Summon(5005);
        screens.Take();
        BoardController::AllUnitReturnHome(player);
        // The notice must come once for the whole call, not once for each of the two hunters.
        EXPECT_EQ(screens.Count("full"), 1);
        BoardController::Instance()->Rpc_ExitHunt(player, player.Units()[0]->CellIndex);
        EXPECT_EQ(screens.Count("full"), 2);
        // Removing one unit frees one cell, so one hunter comes home and the other goes on
        // hunting.
        UnitSpawnHelper::DespawnPlayer(*player.Units().back());
        BoardController::AllUnitReturnHome(player);
        EXPECT_EQ(std::ranges::count_if(player.Units(), [](auto* unit) { return unit->IsHunting.Get(); }), 1);
    });
}

// The buffs that don't end by themselves, apart from the unit's own.
std::set<uint32_t> AreaBuffsOf(const UnitBase& unit) {
    std::set<uint32_t> held;
    for (const auto& buff : unit.Buff().All())
        if (buff->LifeTime <= 0 && !dynamic_cast<const Buff_CriticalChance*>(buff.Get())) held.insert(buff->BuffId);
    return held;
}

// Both players perform random actions as fast as they can.
TEST_F(CoOpActionsTest, RandomActionsKeepTheBoardConsistent) {
    Random chance;
    // A fixed seed makes the run repeatable, so a failure reported for a round can be reproduced.
    chance.Seed(7);
    // Performs one random action for the client. Cells, units and funds are mostly not checked
    // first, so refused actions are part of the test.
    auto press = [&](match::Client& client) {
        auto& game = *InGameController::Instance();
        auto& boards = *BoardController::Instance();
        NetPlayer& player = client.Player();
        BoardCellObject& cell = *player.Board()->GetBoardCell(chance.Range(0, 18));
        BoardCellObject& other = *player.Board()->GetBoardCell(chance.Range(0, 18));
        switch (chance.Range(0, 14)) {
            case 0: return boards.OnUpgrade(cell);
            case 1: return boards.OnSell(cell);
            case 2: return boards.OnHunt(cell);
            // The call returns a value; the cast drops it, because all returns of the lambda must
            // have the same type.
            case 3: return void(boards.Rpc_ExitHunt(player, chance.Range(0, 18)));
            case 4: return boards.MoveAndSwap(cell, other);
            case 5: return game.GamblingSpawn(static_cast<EUnitGradeType>(chance.Range(1, 4)));
            case 6: return game.BuyUnitShopSpawn(*Table::PlayerUnit::Get(chance.Range(2001, 2006)));
            case 7:
                for (int id : player.GetMythicalUnitIds()) game.Rpc_MythicalSpawn(player, id);
                return;
            case 8: return game.ChallengeMonsterSpawn();
            case 9: return BoardController::AllUnitReturnHome(player);
            case 10:
                // An empty cell or a unit without a special skill gives a null pointer here, and
                // nothing happens.
                if (auto* unit = dynamic_cast<ISpecialSkill*>(cell.GetUnit())) unit->SpecialSkill();
                return;
            case 11:
                // This summon puts a unit on the board without the game's own checks, so the limit
                // has to be respected here.
                if (!player.IsFull()) client.Summon(std::array{4006, 5004, 5008, 5012}[chance.Below(4)]);
                return;
            // Numbers without a case of their own end here, which makes summoning more frequent
            // than the other actions and keeps the board supplied.
            default: return game.SpawnPlayerUnit();
        }
    };
    auto expectOrder = [](const NetPlayer& player) {
        // Hunting is part of the key, so a hunter isn't counted among the units on the board that
        // have the same cell index.
        std::map<std::tuple<bool, int>, std::vector<const PlayerUnit*>> cells;
        for (const PlayerUnit* unit : player.Units()) {
            cells[{unit->IsHunting, unit->CellIndex}].push_back(unit);
            std::set<uint32_t> given;
            // Works out afresh which area buffs the unit should have. Comparing them with those it
            // holds finds buffs that were left behind as well as missing ones.
            for (const BuffGift& buff : BattleController::AreaBuffs(*unit)) given.insert(buff.id);
            EXPECT_EQ(AreaBuffsOf(*unit), given) << "unit " << unit->UnitId;
        }
        for (const auto& [place, units] : cells) {
            std::set<int> slots;
            bool canMerge =
                units.size() == 3 && !units[0]->IsHunting && units[0]->TableData().Grade <= EUnitGradeType::Epic;
            for (const PlayerUnit* unit : units) {
                EXPECT_EQ(unit->UnitId, units[0]->UnitId);
                slots.insert(unit->SlotIndex);
                bool hasArrow = unit->SceneObject()->Find("merge")->ActiveSelf();
                // The merge arrow belongs to the third unit of a full cell, and it is shown only
                // on a client whose screens are watched.
                EXPECT_EQ(hasArrow, Screens().Watched() && canMerge && unit->SlotIndex == 2) << "unit " << unit->UnitId;
            }
            EXPECT_EQ(slots.size(), units.size()) << "two units share a slot in cell " << std::get<1>(place);
            // The slots must be exactly 0 up to the count minus one. Slots 0 and 2 for two units
            // are distinct, but 2 + 1 is not 2, so the gap is found.
            EXPECT_EQ(*slots.rbegin() + 1, std::ssize(units)) << "there is a gap in cell " << std::get<1>(place);
            EXPECT_TRUE(std::get<1>(place) >= 0 && units.size() <= 3);
        }
        EXPECT_GE(player.Point, 0);
        EXPECT_GE(player.SpecialPoint, 0);
        EXPECT_LE(player.GetCount(), player.GetMaxPopluation());
    };
    for (match::Client* client : {&battle.first, &battle.second})
        client->Do([&] {
            client->Player().AddPoint(3000);
            client->Player().AddSpecialPoint(300);
            // Without a chosen myth there would be no recipe marks to compare further down.
            SignedMyth::Set(Myth);
        });
    // Writes one character for each cell, so a difference in the output shows which cell is wrong.
    auto recipeMarks = [](const BoardObject& board) {
        std::string marks;
        for (const BoardCellObject* cell : board.GetAllBoardCell())
            marks += cell->node.Find("combine")->ActiveSelf() ? 'x' : '-';
        return marks;
    };
    // Ends at the first failure, since later rounds would mostly report its consequences.
    for (int i = 0; i < 1500 && !HasFailure(); ++i) {
        for (match::Client* client : {&battle.first, &battle.second})
            client->Do([&] {
                press(*client);
                // Checked before the battle runs on, so the acting client must be consistent right
                // after its own action.
                expectOrder(client->Player());
            });
        battle.Run(0.05f);
        // Compares the clients in rounds 0, 50, 100 and so on, 30 times in all.
        if (i % 50 != 0) continue;
        EXPECT_EQ(battle.Differences(), "") << i;
        battle.Run(1);  // A swap hides the marks until the units have arrived.
        battle.second.Do([&] {
            BoardObject& board = *battle.second.Player().Board();
            std::string shown = recipeMarks(board);
            // Marks the board anew from its present units. The marks kept up to date action by
            // action must already look the same.
            board.RefreshMyBoard();
            EXPECT_EQ(shown, recipeMarks(board)) << i;
        });
    }
    for (match::Client* client : {&battle.first, &battle.second}) EXPECT_EQ(client->errors, std::vector<std::string>());
}

TEST_F(CoOpActionsTest, OversizedMessagesAreNotSent) {
    battle.second.Do([&] {
        auto& game = *InGameController::Instance();
        // Tests both limits from either side: a chat text may have 492 characters and a message
        // 500.
        EXPECT_TRUE(game.Rpc_InGameChat(battle.second.Player(), std::string(492, 'x')));
        EXPECT_FALSE(game.Rpc_InGameChat(battle.second.Player(), std::string(493, 'x')));
        EXPECT_TRUE(game.Rpc_InGameMessage(std::string(500, 'x')));
        EXPECT_FALSE(game.Rpc_InGameMessage(std::string(501, 'x')));
    });
    // Called for its effect and not for its result: after it, the messages of the second client
    // have reached the first.
    battle.Differences();
    // One chat line and one message arrive; the two that were too long leave no trace.
    EXPECT_EQ(screens.Take(), 2u);
}

TEST_F(CoOpActionsTest, PeerMessagesMayOnlyUseColourMarkup) {
    battle.second.Do([&] {
        auto& game = *InGameController::Instance();
        // Tags other than colour lose their opening bracket to an escape and show up as text. The
        // colour tag passes unchanged, and the bracket that is already escaped isn't escaped
        // twice.
        game.Rpc_InGameMessage("<size=999>big</size> <color=#FF0000>red</color> <link=x>&lt;");
        // Chat also goes through a word filter: the insult arrives as four asterisks. The call
        // isn't waited for here.
        game.Try_Rpc_InGameChat("you fool").Detach();
    });
    battle.Differences();
    EXPECT_EQ(screens.lines,
              (std::vector<std::string>{"&lt;size=999>big&lt;/size> <color=#FF0000>red</color> &lt;link=x>&lt;",
                                        "player 2 says you ****"}));
}

}  // namespace

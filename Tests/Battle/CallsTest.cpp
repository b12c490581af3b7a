// Sends every replicated call of a battle from a peer that is not allowed to, or with invalid arguments. No state may
// change on either peer, and nothing may be shown.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <limits>
#include <regex>

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Battle/Units/PlayerUnit_5010.h"
#include "Battle/Units/PlayerUnit_5013.h"
#include "Match.h"
#include "ScreenLog.h"

namespace {

using enum EUnitGradeType;

// The recipe of 5004 is 4003 and two 1005, so SetUp summons both; otherwise a refused
// Rpc_MythicalSpawn could mean no more than a missing ingredient.
constexpr int Imp = 1005, Whirl = 4003, Myth = 5004;
constexpr int Huge = std::numeric_limits<int>::max(), Tiny = std::numeric_limits<int>::min();
// Comparisons such as value < 0 or value > limit are false for NaN, so a range check has to be
// written to refuse it. Endless gets past a check that has a lower bound alone.
constexpr float NaN = std::numeric_limits<float>::quiet_NaN(), Endless = std::numeric_limits<float>::infinity();
constexpr auto NoGrade = static_cast<EUnitGradeType>(99);

// Takes the player's first unit with this id. The reference cast throws std::bad_cast if the unit
// has another class, so a wrong setup stops the test instead of calling through a wrong type.
template <class T>
T& UnitOf(const NetPlayer& player, int unitId) {
    return dynamic_cast<T&>(*player.GetPlayerUnits(unitId).at(0));
}

// Must be built inside Client::Do, because the members are read from the instances that are
// current at that moment. Members initialise in declaration order: global needs game, and the ids,
// units and otherHunter need own and other, so keep those first.
struct Peer {  // The objects that one peer can call.
    InGameController& game = *InGameController::Instance();
    BoardController& boards = *BoardController::Instance();
    WaveRewardController& rewards = *WaveRewardController::Instance();
    GlobalRpc& global = *game.Runner().Common().Part<GlobalRpc>();
    NetPlayer &own = *PlayerContainer::LocalPlayer(), &other = *PlayerContainer::OtherPlayer();
    std::string me = own.UserId, otherId = other.UserId;
    PlayerUnit &ownUnit = *own.Units()[0], &otherUnit = *other.Units()[0];
    // SetUp summons the unit that it moves to the hunt last, so the back of the list is taken as
    // the hunter. Summoning another unit after it could make Rpc_ExitHunt name the wrong cell.
    int otherHunter = other.Units().back()->CellIndex;
    Monster& monster = *Controllers::GetOrNew<MonsterContainer>().AllMonster()[0];
};

// send is a plain function pointer, so the lambda in SEND cannot capture; what an attempt needs
// must come from Peer or from namespace scope.
struct Attempt {
    std::string_view code;
    void (*send)(Peer&);
};
// The macro is variadic because the calls contain commas, which would otherwise split them into
// several arguments. #__VA_ARGS__ keeps the source text, so code serves both as the failure
// message and as the text that EveryCallHasATestCase searches.
#define SEND(...) {#__VA_ARGS__, [](Peer& p) { __VA_ARGS__; }}

// Each of these would work if the host or the affected player sent it.
const Attempt ByTheWrongPeer[] = {
    SEND(p.game.Rpc_InGamePause(p.other.Root().Authority(), true)),
    SEND(p.game.Rpc_Spawn(p.otherId, 1)),
    SEND(p.game.Rpc_GamblingSpawn(p.otherId, Rare, 1)),
    SEND(p.game.Rpc_GamblingReward(p.otherId, Epic, 1)),
    SEND(p.game.Rpc_MythicalSpawn(p.other, Myth)),
    SEND(p.game.Rpc_ShowMythicalSpawn(Myth, p.other)),
    SEND(p.game.Rpc_BuyUnitShopSpawn(p.other, 2001)),
    SEND(p.game.Rpc_SpawnChallengeMonster(p.other, p.other.ChallengeTableDataId)),
    SEND(p.game.Rpc_InGameAnimation("won", EPointType::Point, 1)),
    SEND(p.game.Rpc_InGameChat(p.other, "I am a fool")),
    SEND(p.game.Rpc_NoticeLottoSpawn(p.other, Legend, 1)),
    SEND(p.game.Rpc_NoticeMissionClear(p.other, 1, 1, 1, 1)),
    SEND(p.game.Rpc_NoticeDungeonReward(p.other, 1, 1, 1)),
    SEND(p.game.Rpc_ChangeGameSpeed(true)),
    SEND(p.other.Rpc_AddPoint(1000)),
    SEND(p.other.Rpc_AddSpecialPoint(100)),
    SEND(p.other.Rpc_AddWaveAddPoint(5)),
    SEND(p.other.Rpc_AddWaveAddSpecialPoint(5)),
    SEND(p.other.Rpc_ResetWaveReward()),
    SEND(p.boards.Rpc_Upgrade(p.otherId, p.otherUnit.CellIndex, 1)),
    SEND(p.boards.Rpc_Sell(p.otherId, p.otherUnit.CellIndex, 1)),
    SEND(p.boards.Rpc_Hunt(p.other, p.otherUnit.CellIndex)),
    SEND(p.boards.Rpc_ExitHunt(p.other, p.otherHunter)),
    SEND(p.rewards.Rpc_StartReward(20)),
    SEND(p.rewards.Rpc_SelectUnitReward(p.other, 0)),
    SEND(p.rewards.Rpc_SelectGamble(p.other)),
    SEND(p.global.Rpc_PlayerJoin("another room")),
    SEND(p.otherUnit.Rpc_Move(9, 0, Vec3(0), {}, false, true)),
    SEND(p.otherUnit.Rpc_ShowHuntTrail()),
    SEND(UnitOf<PlayerUnit_5010>(p.other, 5010).Rpc_KorrinUpgradeSuccess(true)),
    SEND(UnitOf<PlayerUnit_5010>(p.other, 5010).Rpc_KorrinUpgradeFail(true, false)),
    SEND(UnitOf<PlayerUnit_5013>(p.other, 5013).Rpc_ProcessFormChange(true)),
    SEND(p.monster.Rpc_Hit(1000, 0, 0, p.ownUnit.ActorId())),
    SEND(p.monster.Rpc_Dead()),
    SEND(p.monster.Rpc_Buff({})),
    SEND(p.monster.Rpc_EndBuff(1)),
};

// Sent by both the host and the guest.
const Attempt Wild[] = {
    SEND(p.game.Rpc_InGamePause(PlayerId{Huge}, true)),
    SEND(p.game.Rpc_InGamePause(PlayerId{Huge}, false)),
    SEND(for (int seed : {-Myth, -1, Tiny}) p.game.Rpc_Spawn(p.me, seed)),
    SEND(p.game.Rpc_Spawn("nobody", 1)),
    SEND(for (auto grade : {None, Common, Mythical, NoGrade}) p.game.Rpc_GamblingSpawn(p.me, grade, 1)),
    SEND(for (auto grade : {None, Common, Mythical, NoGrade}) p.game.Rpc_GamblingReward(p.me, grade, 1)),
    SEND(p.game.Rpc_MythicalSpawn(nullptr, Myth)),
    SEND(for (int id : {Imp, Huge, Tiny}) p.game.Rpc_MythicalSpawn(p.own, id)),
    SEND(p.game.Rpc_ShowMythicalSpawn(Myth, nullptr)),
    SEND(for (int id : {Imp, Huge}) p.game.Rpc_ShowMythicalSpawn(id, p.own)),
    SEND(for (int id : {Imp, Myth, Tiny}) p.game.Rpc_BuyUnitShopSpawn(p.own, id)),
    SEND(for (int id : {205, 101, Huge}) p.game.Rpc_SpawnChallengeMonster(p.own, id)),
    SEND(p.game.Rpc_SpawnChallengeMonster(nullptr, 201)),
    SEND(p.game.Rpc_InGameMessage(std::string(600, 'x'))),
    SEND(p.game.Rpc_InGameAnimation("won", static_cast<EPointType>(99), 1)),
    SEND(p.game.Rpc_InGameAnimation("won", EPointType::Point, Tiny)),
    SEND(p.game.Rpc_InGameChat(nullptr, "who is it")),
    SEND(for (auto grade : {None, Mythical, NoGrade}) p.game.Rpc_NoticeLottoSpawn(p.own, grade, 1)),
    SEND(for (float chance : {NaN, Endless, -1.0f}) p.game.Rpc_NoticeLottoSpawn(p.own, Legend, chance)),
    SEND(p.game.Rpc_NoticeMissionClear(p.own, Tiny, 1, 1, 1)),
    SEND(p.game.Rpc_NoticeMissionClear(p.own, 1, Tiny, Tiny, Tiny)),
    SEND(p.game.Rpc_NoticeDungeonReward(nullptr, 1, 1, 1)),
    SEND(p.game.Rpc_NoticeDungeonReward(p.own, Tiny, 1, Tiny)),
    SEND(p.game.Rpc_SpawnPlayerCheat(p.me, Myth)),
    SEND(p.game.Rpc_SpawnMonsterCheat(9001, 1)),
    SEND(for (float value : {NaN, Endless, 3e38f, -1000.0f}) p.other.Rpc_AddPoint(value), p.own.Rpc_AddPoint(value)),
    SEND(for (float value : {NaN, Endless, 3e38f, -1000.0f}) p.other.Rpc_AddSpecialPoint(value)),
    SEND(for (float value : {NaN, Endless, 3e38f, -1000.0f}) p.own.Rpc_AddWaveAddPoint(value)),
    SEND(for (float value : {NaN, Endless, 3e38f, -1000.0f}) p.own.Rpc_AddWaveAddSpecialPoint(value)),
    SEND(for (int cell : {-1, 18, Huge, Tiny}) p.boards.Rpc_Upgrade(p.me, cell, 1)),
    SEND(for (int cell : {-1, 18, Huge, Tiny}) p.boards.Rpc_Sell(p.me, cell, 1)),
    SEND(for (int cell : {-1, 18, Huge, Tiny}) p.boards.Rpc_Hunt(p.own, cell)),
    SEND(for (int cell : {-1, 18, Huge, Tiny}) p.boards.Rpc_ExitHunt(p.own, cell)),
    SEND(for (int wave : {0, 11, Huge, Tiny}) p.rewards.Rpc_StartReward(wave)),
    SEND(for (int index : {-1, 3, Huge, Tiny}) p.rewards.Rpc_SelectUnitReward(p.own, index)),
    SEND(p.rewards.Rpc_SelectGamble(nullptr)),
    SEND(p.global.Rpc_PlayerJoin("a room in the middle of the battle")),
    SEND(p.global.Rpc_Ready(static_cast<PlayerReadyType>(99))),
    SEND(p.ownUnit.Rpc_Move(Huge, Tiny, Vec3(NaN), {}, false, true)),
    SEND(UnitOf<PlayerUnit_5013>(p.other, 5013).Rpc_ProcessFormChange(false)),  // It has not changed.
    SEND(p.monster.Rpc_Homerun(nullptr)),
    SEND(p.monster.Rpc_Homerun(p.ownUnit)),  // The monster still has hit points.
    SEND(p.monster.Rpc_EndBuff(0xFFFFFFFF)),
};

// The order of members matters: battle receives pointers to both logs, so they are constructed
// before it and destroyed after it, and host and guest refer into battle.
struct CallsTest : testing::Test {
    ScreenLog toHost, toGuest;
    CoOp battle{2, &toHost, &toGuest};  // Wave group 2 has a hunt.
    match::Client &host = battle.first, &guest = battle.second;

    // Makes every action possible for both players (currency, challenge boss, open reward); no time passes afterwards.
    void SetUp() override {
        // battle.first must be the master, or the guest's attempts would come from the peer that
        // may act. A fatal failure in SetUp makes GoogleTest skip the test body.
        ASSERT_TRUE(host.Do([] { return ClientSession::IsSharedMasterOrSingle(); }));
        battle.RunUntil([&] { return host.Wave() == 1; });
        for (match::Client* client : {&host, &guest})
            client->Do([&] {
                NetPlayer& player = client->Player();
                player.AddPoint(1000);
                player.AddSpecialPoint(100);
                player.ChallengeBossCooltime = TavrinTimer{};
                for (int unit : {Imp, Imp, Imp, Whirl, 5010, 5013}) client->Summon(unit);
                client->Summon(1001).MoveHunt(-1, true, false);
            });
        battle.Step();  // Unit 5013 spawns its energy object.
        // AddEnergy has to follow the step that creates the energy object. The guest later asks
        // this very unit to change form; with energy added and SP at its maximum, the wrong sender
        // is meant to be the reason for a refusal.
        host.Do([&] {
            auto& android = UnitOf<PlayerUnit_5013>(host.Player(), 5013);
            android.AddEnergy(1);
            android.CurrentSp = android.MaxSp;
        });
        host.Send(1011, 10'000);
        host.Do([] { WaveRewardController::Instance()->StartReward(10); });
        battle.Differences();
    }

    // Text snapshot of both peers, so a change that reaches just one of them is seen too. An
    // object that appears, vanishes or changes its State makes the next snapshot differ.
    std::string Everything() {
        std::string all = battle.Differences();
        for (match::Client* client : {&host, &guest})
            client->Do([&] {
                // Speed and room name are read from the loop and the session, not from the objects
                // listed below, so they are added by hand to catch calls such as
                // Rpc_ChangeGameSpeed and Rpc_PlayerJoin.
                all += fmt::format("speed {}, room {}\n", Loop().TimeScale(), GameSession::Current()->roomName);
                for (const NetObject* object : ClientSession::Runner()->Objects()) {
                    all += fmt::format("{}: {}\n", object->Address(), fmt::join(object->State(), " "));
                }
            });
        return all;
    }

    // The attempts run one after another in the same battle, without a reset. Each is compared
    // with a snapshot taken just before it, so a change made by one attempt is not counted against
    // the later ones.
    void ExpectNothing(match::Client& sender, std::span<const Attempt> attempts) {
        for (const Attempt& attempt : attempts) {
            std::string before = Everything();
            // Emptying the logs here means that the count taken below belongs to this attempt.
            toHost.Take();
            toGuest.Take();
            sender.Do([&] {
                Peer peer;
                attempt.send(peer);
            });
            // Compared inside EXPECT_TRUE rather than EXPECT_EQ, which would print both long
            // snapshots; the attempt's code is enough to find the call.
            EXPECT_TRUE(Everything() == before) << attempt.code;
            EXPECT_EQ(toHost.Take() + toGuest.Take(), 0u) << attempt.code;
        }
    }
};

TEST_F(CallsTest, GuestCannotActForTheHost) { ExpectNothing(guest, ByTheWrongPeer); }

// A guest may be refused merely for being the guest; the host's turn shows that the arguments
// themselves are refused.
TEST_F(CallsTest, InvalidArgumentsChangeNothing) {
    ExpectNothing(guest, Wild);
    ExpectNothing(host, Wild);
}

// The counterpart of the other tests: a valid call must show up in Everything(), or comparing
// snapshots would prove nothing.
TEST_F(CallsTest, AllowedCallChangesTheState) {
    std::string before = Everything();
    guest.Do([] { Peer().game.Rpc_Spawn(Peer().me, 5); });
    EXPECT_FALSE(Everything() == before);
}

// Every new call needs an entry in one of the tables above.
TEST(Calls, EveryCallHasATestCase) {
    // Matches declarations that sit on one line, such as Call<int> Rpc_Move{, and captures
    // Rpc_Move.
    const std::regex declaration(R"(^\s*Call<.*> (Rpc_\w+)\{)");
    int found = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator("Source/Battle")) {
        if (!entry.is_regular_file()) continue;
        std::ifstream file(entry.path());
        std::smatch name;
        for (std::string line; std::getline(file, line);) {
            if (!line.contains("Call<") || !std::regex_search(line, name, declaration)) continue;
            // The added bracket ends the name: without it, an entry for Rpc_SpawnPlayerCheat would
            // also count as one for Rpc_Spawn.
            auto tries = [call = name.str(1) + "("](const Attempt& attempt) { return attempt.code.contains(call); };
            EXPECT_TRUE(std::ranges::any_of(ByTheWrongPeer, tries) || std::ranges::any_of(Wild, tries)) << name.str(1);
            ++found;
        }
    }
    // Guards against a scan that matched nothing, which would pass without checking a single call.
    EXPECT_GT(found, 0);
}

}  // namespace

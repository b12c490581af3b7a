// Three friends spend an evening with battles, alone and in changing pairs. Connections fail, games are closed, players
// go on with another device, and the servers restart. In the end, every battle has counted once for everybody in it.
//
// EVENING_SEEDS=100-199 plays those evenings instead of the usual ones.
#include <gtest/gtest.h>

#include "Backstage/BattleLedger.h"
#include "Backstage/Client.h"
#include "Mutator.h"
#include "Seeds.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

// Plays six battles with one or two of three friends, disturbs them at random and compares the
// servers' records with what each friend's ledger noted on the way. Every choice is drawn from one
// seeded generator. PlayBattle gathers the team in the lobby, starts the battle, lets Happen
// strike between pauses and then ends it. Run notes the servers' records after each stretch of
// time, so the ledgers also see states between two battles.
constexpr int LastWave = 80;

class Evening {
  public:
    explicit Evening(uint32_t seed) {
        dice.random.seed(seed);
        for (const char* name : {"Ann", "Bob", "Cleo"}) {
            Friend& one = *friends.emplace_back(std::make_unique<Friend>(world, name));
            one.Game().WaitForLobby();
            // The id is kept here because the records are looked up on the servers by role, also
            // while the friend's game is closed.
            one.role = one.Game().Role().id;
            one.Game().OnServer([](Player& player) { player.role.AddItem(ItemType::Stamina, 1000); });
        }
        // The ledgers need the state before the first battle to compare later records with.
        Note();
    }

    void Play() {
        for (int battle = 0; battle < 6; ++battle) {
            std::vector<Friend*> team;
            for (const auto& one : friends) team.push_back(one.get());
            // One of the three sits out each battle. If the next draw is 0 out of 0 to 2, a second
            // one leaves too and the last plays alone.
            team.erase(team.begin() + static_cast<int>(dice.Below(team.size())));
            if (dice.Below(3) == 0) team.pop_back();
            PlayBattle(team);
        }
        // Everybody returns before anything is compared, because a return can still finish a
        // battle that another friend shares.
        for (const auto& one : friends) {
            one->Game().Restart();
            ReturnToLobby(*one);
        }
        for (const auto& one : friends) {
            SCOPED_TRACE(one->name);
            world.OnServer([&](GameServer& server) { one->ledger.ExpectEachCountedOnce(*server.Look(one->role)); });
            // Each pair is compared in both directions, and a friend's ledger with itself, which
            // holds trivially.
            for (const auto& other : friends) ExpectSharedVictories(one->ledger, other->ledger);
        }
    }

  private:
    struct Friend {
        std::string name;
        // Both devices log in to the same account. The second is created when it is first used,
        // and changing devices doesn't close the one left behind.
        std::array<std::unique_ptr<TestPlayer>, 2> devices;
        size_t used = 0;
        bool isAway = false;
        int64_t role = 0;
        BattleLedger ledger;

        Friend(TestWorld& world, const std::string& name) : name(name) { Use(world, 0); }
        TestPlayer& Game() const { return *devices[used]; }
        // Starts a new device or restarts one that exists. For Ann the devices are named Ann0 and
        // Ann1, while the account stays Ann.
        void Use(TestWorld& world, size_t device) {
            used = device;
            if (devices[used]) return devices[used]->Restart();
            devices[used] = std::make_unique<TestPlayer>(
                world, TestPlayer::Options{
                           .name = fmt::format("{}{}", name, device), .account = name, .waitsForLobby = false});
        }
    };

    void Note() {
        world.OnServer([&](GameServer& server) {
            for (const auto& one : friends) one->ledger.Note(*server.Look(one->role));
        });
    }
    void Run(double seconds) {
        world.Run(seconds);
        Note();
    }

    static bool IsInBattle() { return InGameController::IsValid() && InGameController::Instance()->IsRunning; }
    // Does nothing on a device that is neither alone in its battle nor the shared master, so
    // callers may run it for everybody in the team. A victory first jumps to the last wave, so the
    // reported wave is 80; a defeat reports the wave reached so far.
    static void Finish(bool isWon) {
        if (!IsInBattle() || !ClientSession::IsSharedMasterOrSingle()) return;
        WaveController& waves = *WaveController::Instance();
        if (isWon) waves.StartWave(LastWave);
        InGameController::Instance()->GameFinish({.IsClear = isWon,
                                                  .Wave = waves.GetWaveCnt(),
                                                  .Reason = isWon ? EGameOverReason::None : EGameOverReason::Wave});
    }

    // The network is back, and a patient person answers whatever the game shows.
    void ReturnToLobby(Friend& one) {
        // Clears the mark and restarts the same device in one step. A friend who isn't away keeps
        // the running game.
        if (std::exchange(one.isAway, false)) one.Use(world, one.used);
        TestPlayer& game = one.Game();
        game.SetFault({});
        auto isInLobby = [] {
            // The scene alone isn't enough: a loading screen, a leftover session, a missing login
            // or an open dialog would disturb the next battle.
            return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow() &&
                   !GameSession::Current() && OutGameClient::IsLoggedIn() && !Client::Dialog();
        };
        // Each pass runs one second, so a friend has about three minutes before the failure is
        // reported.
        for (int seconds = 0; seconds < 180; ++seconds) {
            if (game.Do(isInLobby)) return;
            for (const char* button : {"SystemPopup/okButton", "SystemPopup/noButton", "GameResultPopup/closeButton"})
                if (game.Sees(button)) game.Tap(button);
            game.Do([] { Finish(false); });  // The player was taken back to a battle.
            Run(1);
        }
        ADD_FAILURE() << one.name << " doesn't get back to the lobby";
    }

    void PlayBattle(const std::vector<Friend*>& team) {
        for (Friend* one : team) ReturnToLobby(*one);
        for (Friend* one : team) {
            // The co-op call is detached, because matching needs the partner's call and further
            // frames before it can end.
            one->Game().Do(
                [&] { team.size() == 1 ? MatchingHelper::PlayPractice(1) : MatchingHelper::PlayCoOp(1).Detach(); });
        }
        auto isInBattle = [](const Friend* one) {
            return one->Game().Do([] { return IsInBattle() && InGameController::Instance()->IsStarted; });
        };
        // A connection that was cut just before may end now, and the battle with it.
        if (!world.RunUntil([&] { return std::ranges::all_of(team, isInBattle); })) return;
        constexpr double Pauses[] = {0.1, 1, 5, 20};
        // Two to six events happen, each followed by a pause between 0.1 and 20 seconds, so some
        // faults overlap and others have time to heal.
        for (size_t events = 2 + dice.Below(5); events > 0; --events) {
            Happen(*team[dice.Below(team.size())]);
            Run(Pauses[dice.Below(std::size(Pauses))]);
        }
        // The outcome is drawn once for the team, so whichever device is the master reports the
        // same result.
        const bool isWon = dice.Below(2) == 0;
        for (Friend* one : team) {
            if (!one->isAway) one->Game().Do([&] { Finish(isWon); });
        }
        Run(Pauses[dice.Below(std::size(Pauses))]);
    }

    // Draws from 0 to 9: 0 restarts the servers even if the chosen friend is away, 1 to 5 affect
    // the friend's device or connection, and 6 to 9 advance the battle.
    void Happen(Friend& one) {
        const std::string relay = fmt::format(":{}", world.RelayPort());
        const size_t what = dice.Below(10);
        if (what == 0) return world.RestartServers();
        if (one.isAway) return;
        switch (what) {
            case 1:  // The player closes the game, or its device.
                one.isAway = true;
                return one.Game().CloseLid();
            case 2: return one.Use(world, 1 - one.used);
            case 3: return one.Game().SetFault({.cut = true});
            // Limits the cut to the relay's port, whereas the case before cuts without naming a
            // port.
            case 4: return one.Game().SetFault({.cut = true}, relay);
            case 5: return one.Game().SetFault({});
            default:
                one.Game().Do([&] {
                    if (!IsInBattle() || !ClientSession::IsSharedMasterOrSingle()) return;
                    WaveController& waves = *WaveController::Instance();
                    // Skips 1 to 40 waves but stops at the last: from wave 60, a draw of 39 would
                    // give 100 and becomes 80.
                    waves.StartWave(std::min(LastWave, waves.GetWaveCnt() + 1 + static_cast<int>(dice.Below(40))));
                });
        }
    }

    // Results must agree only where both records reached the last wave. A battle that the other
    // doesn't know, or that either record shows at an earlier wave, is passed over.
    static void ExpectSharedVictories(const BattleLedger& one, const BattleLedger& other) {
        for (const auto& [id, battle] : one.battles) {
            auto theirs = other.battles.find(id);
            if (theirs == other.battles.end() || battle.progress.currentWave < LastWave) continue;
            if (theirs->second.progress.currentWave == LastWave) EXPECT_EQ(battle.isWon, theirs->second.isWon) << id;
        }
    }

    // Declared before the friends, so that their devices are destroyed while the world they were
    // built with still exists.
    TestWorld world{Accounts::Fresh};
    Mutator dice;
    std::vector<std::unique_ptr<Friend>> friends;
};

struct EveningTest : testing::TestWithParam<uint32_t> {};
TEST_P(EveningTest, CountsEveryBattleOnceForEverybody) { Evening(GetParam()).Play(); }
INSTANTIATE_TEST_SUITE_P(Seed, EveningTest, testing::ValuesIn(Seeds("EVENING_SEEDS", {0, 1, 2})),
                         testing::PrintToStringParamName());

}  // namespace

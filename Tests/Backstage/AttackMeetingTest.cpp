// Throw-away attacks.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Session/SessionLauncher.h"
#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Toast.h"
#include "Mutator.h"
#include "Protocol/GDRole.h"
#include "Seeds.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

// Probes what happens to the remaining players when someone leaves or joins at an awkward moment.
// The sweep lets two players look for a match and removes one of them a little later in each
// round; the room test sends a third player to a battle that is first full and then has a free
// place. StateOf gives a one-line snapshot of a client, and the results are printed to be read
// instead of being checked by expectations. Each round of the sweep must end with both players in
// the lobby and the start popup open, as the next round begins there.
std::string StateOf(TestPlayer& player) {
    std::string text = player.Do([] {
        GameSession* s = GameSession::Current();
        std::string t = s ? fmt::format("session state {} players {} single {} name {}", (int)s->GetGameState(),
                                        s->Runner().Players().size(), s->Config().IsSingleMode(), s->roomName)
                          : "no session";
        return t + " toast '" + Toast::LastToastText() + "'";
    });
    for (auto& screen : player.OpenScreens()) text += " " + screen;
    if (player.Sees("SystemPopup")) text += " msg=" + player.Text("SystemPopup/txtMessage");
    return text;
}
// Reads the server's count, so the printed figures show what was really charged and not what the
// client believes.
int Stamina(TestPlayer& player) {
    int count = 0;
    player.OnServer([&](Player& stored) { count = stored.role.GetItemCount(ItemType::Stamina); });
    return count;
}
bool InBattle(TestPlayer& player) {
    // IsValid is asked first, so Instance is only used while there is a controller.
    return player.Do([] { return InGameController::IsValid() && InGameController::Instance()->IsRunning; });
}

// Cancel closes the matching popup in an orderly way, while Kill restarts the whole client.
enum class How { Cancel, Kill };
struct SweepTest : testing::TestWithParam<How> {};
TEST_P(SweepTest, PartnerLeavesAtAnyFrame) {
    TestWorld world;
    TestPlayer a{world, "a"}, b{world, "b"};
    for (auto* p : {&a, &b}) {
        p->Tap("quickButton");
        world.Run(0.5);
    }
    // By default the sweep runs from 0 to 196 in steps of 4, which is 50 rounds. The variables
    // narrow it down: from 40 to 41 repeats a single round.
    int step = std::getenv("SWEEP_STEP") ? atoi(std::getenv("SWEEP_STEP")) : 4;
    int from = std::getenv("SWEEP_FROM") ? atoi(std::getenv("SWEEP_FROM")) : 0;
    int to = std::getenv("SWEEP_TO") ? atoi(std::getenv("SWEEP_TO")) : 200;
    for (int frames = from; frames < to; frames += step) {
        int stamina = Stamina(a);
        a.Tap("quickStartBtn");
        world.Run(2);
        b.Tap("quickStartBtn");
        // A frame counts as 0.025 seconds, so 40 frames let the second player leave after 1
        // second.
        world.Run(frames * 0.025);
        if (GetParam() == How::Cancel) {
            b.Do([] {
                if (!CanvasRoot::IsValid()) return;
                // The match may have been made already. Then another popup or none is current, and
                // nothing is cancelled.
                if (auto* p = CanvasRoot::Popups().GetCurrent(); p && p->Type().name == "RandomMatchingPopup")
                    p->Hide();
            });
        } else {
            b.Restart();
        }
        // A player who isn't in a battle after 40 seconds is printed as stuck, and the sweep goes
        // on.
        bool fine = world.RunUntil([&] { return InBattle(a); }, 40);
        fmt::print("{} frames: a {} {} | stamina {} -> {}\n", frames, fine ? "plays" : "STUCK", StateOf(a), stamina,
                   Stamina(a));
        world.Run(1);
        fmt::print("      b {}\n", StateOf(b));
        for (auto* p : {&a, &b}) {
            // Refills the stamina, so that a later round can't fail for lack of it.
            p->SetItemCount(ItemType::Stamina, 30);
            p->Restart();
        }
        for (auto* p : {&a, &b}) {
            // After the restart a player may be in the lobby, back in the battle or at its result,
            // so any of the three ends the wait.
            world.RunUntil([&] { return p->Sees("quickButton") || InBattle(*p) || p->Sees("GameResultPopup"); }, 60);
            if (!p->Sees("quickButton")) {
                p->Do([] {
                    if (InGameController::IsValid())
                        InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave});
                });
                p->Tap("GameResultPopup/closeButton");
            }
            p->WaitForLobby();
            world.Run(3);
            // Goes back through leftover screens until the lobby is on top, with a limit of 10 so
            // that a stubborn screen can't hang the test.
            for (int i = 0; i < 10 && p->OpenScreens().back() != "LobbyPage"; ++i) p->Back(), world.Run(2);
            p->Tap("quickButton");
            world.Run(0.5);
        }
    }
}
INSTANTIATE_TEST_SUITE_P(Attack, SweepTest, testing::Values(How::Cancel, How::Kill));

// ---- a third friend joins a running battle by its code
void JoinByCode(TestWorld& world, TestPlayer& one, const std::string& code) {
    one.Tap("quickButton");
    world.Run(0.5);
    one.Tap("MatchingStartPopup/createBtn");
    one.Tap("MatchingStartPopup/joinBtn");
    // Each digit of the code has its own button, named after it.
    for (char digit : code) one.Tap(std::string("MatchingPopup/numberRoot/") + digit);
    one.Tap("MatchingPopup/joinBtnRoot");
}
TEST(AttackRoom, ThirdJoinsARunningBattle) {
    TestWorld world;
    TestPlayer host{world, "host"}, guest{world, "guest"}, third{world, "third"};
    host.Tap("quickButton");
    world.Run(0.5);
    host.Tap("MatchingStartPopup/createBtn");
    host.Tap("MatchingStartPopup/createSubBtn");
    std::string code = host.Text("MatchingPopup/sessionNameText");
    JoinByCode(world, guest, code);
    // Both must be in the battle before the third player tries, so that the room is full.
    host.WaitForBattle();
    guest.WaitForBattle();
    world.Run(5);
    fmt::print("full: joining\n");
    JoinByCode(world, third, code);
    for (int i = 0; i < 6; ++i) world.Run(1), fmt::print("third {}\n", StateOf(third));
    // Drops whatever the failed attempt has left open, so the second attempt starts from the
    // lobby.
    third.Restart();
    third.WaitForLobby();
    world.Run(3);
    for (int i = 0; i < 10 && third.OpenScreens().back() != "LobbyPage"; ++i) third.Back(), world.Run(2);
    // In a battle the back key asks for confirmation, and the yes button below makes the guest
    // leave.
    guest.Back();
    for (auto& t : guest.Tappable()) fmt::print("tappable {}\n", t);
    fmt::print("{}\n", guest.Text("SystemPopup/txtMessage"));
    guest.Tap("SystemPopup/yesButton");
    world.Run(1);
    for (auto& t : guest.Tappable()) fmt::print("tappable {}\n", t);
    world.Run(3);
    fmt::print("guest {}\n", StateOf(guest));
    fmt::print("guest has left: joining\n");
    JoinByCode(world, third, code);
    // Follows all three clients for 16 times 5 seconds, 80 in all, to show whether the third gets
    // in and how the host is affected.
    for (int i = 0; i < 16; ++i)
        world.Run(5), fmt::print("{} third {}\n    host {}\n    guest {}\n", i * 5, StateOf(third), StateOf(host),
                                 StateOf(guest));
}

}  // namespace

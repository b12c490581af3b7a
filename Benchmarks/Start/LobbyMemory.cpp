// lobby-memory [ROUNDS]
// Plays 50 rounds of lobby, battle, lobby with a whole client, and prints the heap in use after every fifth. The goal
// is that it stays at the figure of round 5. The servers run in the same process, so their memory counts too.
#include <fmt/format.h>
#include <malloc.h>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

double HeapMegabytes() {
    struct mallinfo2 heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}

// Runs for a while and draws the last frame, which paints its texts. Drawing every frame would take an hour.
void RunAndDraw(TestWorld& world, TestPlayer& player, double seconds) {
    world.Run(seconds);
    player.Do([] {
        auto& screen = Service<Screen>();
        screen.OpenHidden(540, 960);
        screen.DrawFrame();
        screen.Close();
    });
}

void PlayRound(TestWorld& world, TestPlayer& player) {
    using enum MainTabIndex;
    for (MainTabIndex tab : {Shop, Unit, Relic, Notyet, Battle}) {
        player.Do([=] { Lobby::TabMenu()->Data.OnClick(tab); });
        RunAndDraw(world, player, 0.5);
    }

    player.SetItemCount(ItemType::Stamina, 30);
    player.Do([] { MatchingHelper::PlayPractice(1); });
    player.WaitForBattle();
    player.Do([] { PlayerContainer::LocalPlayer()->SetAIPlayer(true); });
    for (int look = 0; look < 3; ++look) RunAndDraw(world, player, 15);
    player.Do([] { InGameController::Instance()->GameFinish({.Wave = 2, .Reason = EGameOverReason::Wave}); });
    RunAndDraw(world, player, 5);
    player.Tap("GameResultPopup/closeButton");

    player.WaitForLobby();
    RunAndDraw(world, player, 3);
    for (int tries = 0; tries < 30 && player.OpenScreens().back() != "LobbyPage"; ++tries) {
        player.Back();
        world.Run(2);
    }
    RunAndDraw(world, player, 5);
}

}  // namespace

int main(int count, char** words) {
    constexpr int Step = 5;
    int rounds = count > 1 ? ParseNumber<int>(words[1]).value_or(0) : 50;
    TestWorld world;
    Log::SetConsole(LogLevel::Error);
    TestPlayer player(world);
    double first = 0;
    for (int round = 1; round <= rounds; ++round) {
        PlayRound(world, player);
        if (round % Step != 0) continue;
        double heap = HeapMegabytes();
        if (round == Step) first = heap;
        fmt::print("round {:2}: {:7.2f} MB, {:.3f} times round {}\n", round, heap, heap / first, Step);
        std::fflush(stdout);
    }
}

/*
 * Plays the game on a test client as a beginner would, so that tests can run through the tutorials
 * and the first battles unattended. The driver calls the whileFree hook, in which a Beginner
 * closes dialogs and makes simple moves in battle. A Newcomer replaces that hook with one that
 * also finds its way through the lobby and falls back on the moves of the Beginner. State is read
 * inside the client with player.Do or from the server's record with OnServer, while taps are made
 * outside these calls.
 */
#include "Backstage/Newcomer.h"

#include <gtest/gtest.h>

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Random.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Tutorial/TutorialBase.h"
#include "Server/GameServer.h"
#include "Support/LookCheck.h"

using enum ETutorial;

// The seed is set before the client boots, so that the draws made while starting already follow it
// and a run can be repeated.
Beginner::Beginner(Accounts plan, uint64_t seed)
    : world(plan), player(world, {.waitsForLobby = false, .beforeBoot = [=] { Service<Random>().Seed(seed); }}) {
    driver.whileFree = [this] { PlayFreely(); };
}

// Replaces the hook, so nothing but dialogs is handled between prompts. Call it before the driver
// starts to play.
void Beginner::BePassive() {
    player.Do([] { Service<Screen>().SetSize(1080, 2400); });
    driver.whileFree = [this] { CloseDialog(); };
}

// The node is looked up and examined inside the client, and only its position leaves that call. No
// pointer is thus held while the tap lets the game go on. False means that there was nothing to
// tap.
bool Beginner::TryTap(const std::function<Node*()>& find) {
    auto point = player.Do([&]() -> std::optional<Vec2> {
        Node* node = find();
        return node && node->Active() && TapPoint(*node) ? std::optional(node->WorldCenter()) : std::nullopt;
    });
    if (point) player.TapAt(*point);
    return point.has_value();
}

// Matches a part of the name and takes the first hit, so a short name may fit several targets.
bool Beginner::TapIfOffered(std::string_view name) {
    auto targets = player.Tappable();
    auto found = std::ranges::find_if(targets, [=](const std::string& target) { return target.contains(name); });
    if (found != targets.end()) player.Tap(*found);
    return found != targets.end();
}

bool Beginner::CloseDialog() {
    for (const char* button :
         {"SystemPopup/okButton", "GameResultPopup/continueButton", "GameResultPopup/closeButton"}) {
        if (!player.Sees(button)) continue;
        // Cuts the popup's name off: "SystemPopup/okButton" is looked for as "/okButton". The
        // result is true even if the button can't be tapped yet, so the caller makes no move
        // behind an open dialog.
        TapIfOffered(std::string_view(button).substr(std::string_view(button).find('/')));
        return true;
    }
    return false;
}

static std::optional<Vec2> MergeableCell() {
    const BoardObject* board = PlayerContainer::LocalBoard();
    if (!board) return {};
    for (const BoardCellObject* cell : board->GetAllBoardCell()) {
        if (cell->CanMerge()) return cell->GetCenterPosition();
    }
    return {};
}

void Beginner::PlayFreely() {
    if (CloseDialog()) return;
    // Outside a tutorial only an eager beginner acts. The page is tested first, as the moves below
    // use it unchecked.
    if (!player.Do([&] { return GamePage::Current() && (isEager || TutorialRunner::IsRunningTutorial()); })) return;
    if (player.Do(TutorialController::IsTutorialLock)) return;

    bool hasLearned = std::ranges::count(driver.answered, "drag") > 0;  // Dragging is taught after merging.
    if (auto cell = player.Do(MergeableCell); cell && (isEager || hasLearned)) {
        // The tap selects the cell. If it brings up a prompt, the driver answers that, otherwise
        // the upgrade button completes the merge.
        player.TapAt(*cell);
        if (!driver.Prompt()) TryTap([] { return &GamePage::Current()->Interaction().upgradeButton.node; });
    } else if (player.Do([] { return ClientSession::Config().gameMode == TutorialB2; })) {
        auto bar = [] { return &GamePage::Current()->inGameBottomView; };
        // Tries the Legend slot first. While it can't be tapped, the button that opens the popup
        // is tapped instead, and a later turn reaches the slot.
        auto wheel = [&] { return bar()->GamblingPopup().GetSlot(EUnitGradeType::Legend); };
        if (!TryTap([&] { return &wheel()->node.GetBelow<Button>()->node; }))
            TryTap([&] { return &bar()->gamblingButton.node; });
    } else if (isEager) {
        TryTap([] { return &GamePage::Current()->inGameBottomView.spawnButton.node.GetBelow<Button>()->node; });
    }
}

bool Beginner::IsPastTheBattles() {
    return !TutorialRunner::CanStartTutorial(true) && GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) &&
           !Loading::IsShow();
}

GDRole Beginner::Stored() {
    GDRole role;
    player.OnServer([&](Player& stored) { role = stored.role; });
    return role;
}

// A count of exactly 1 catches a tutorial that wasn't stored as well as one stored twice.
void Beginner::ExpectRecordedOnce(std::initializer_list<ETutorial> tutorials) {
    for (ETutorial id : tutorials) EXPECT_EQ(std::ranges::count(Stored().tutorialList, id), 1) << EnumName(id);
}

void Beginner::ExpectNoWarnings() { EXPECT_EQ(world.Warnings(), ""); }

void Beginner::ExpectUsableLobby() {
    // A tutorial that ends badly could leave time slowed or a popup on the persistent canvas.
    EXPECT_FALSE(player.Do([] { return Loop().TimeScale() != 1 || PersistantCanvas::Popups().GetCount() > 0; }));
    EXPECT_TRUE(world.RunUntil([&] { return !player.Tappable().empty(); }, 10));
}

// ---- the lobby ------------------------------------------------------------------------------------------------------

bool IsInLobby() { return OutGameClient::IsLoggedIn() && Lobby::Page() && Beginner::IsPastTheBattles(); }

// Stricter than IsInLobby: no tutorial, popup, queue or blocker may be in the way of the next tap.
bool IsLobbyIdle() {
    return IsInLobby() && !TutorialRunner::IsRunningTutorial() && CanvasRoot::Popups().GetCount() == 0 &&
           !LobbyPopupScheduler::Instance().IsShow() && !Blocker::IsShow();
}

bool HasLearnedAll() {
    return TutorialRunner::IsCompletedTutorial(TutorialStep_4_1) && IsLobbyIdle() &&
           !GDRoleHelper::ImmediateStartAIGame();  // The computer helps again if the first battle brought no myth unit.
}

Newcomer::Newcomer(Accounts plan) : Beginner(plan) {
    // A system popup sends even a player in the lobby to Fight, because PlayFreely begins by
    // closing dialogs.
    driver.whileFree = [this] { player.Do(IsInLobby) && !player.Sees("SystemPopup") ? UseLobby() : Fight(); };
}

void Newcomer::UseLobby() {
    if (player.Do(TutorialController::IsTutorialLock)) return;
    if (player.Sees("NickNamePopup")) return player.ChooseName("滚滚");
    if (player.Sees("RandomMatchingPopup")) return;
    if (player.Do(IsLobbyIdle)) {
        // Between two queued popups the lobby looks idle for a moment, so it has to be idle twice,
        // 0.2 seconds apart.
        world.Run(0.2);
        if (!player.Do(IsLobbyIdle)) return;  // A queued popup has opened.
        // If the quick match isn't on offer, another tab is probably open, and the battle tab
        // leads back to it.
        if (!player.Do(HasLearnedAll) && !TapIfOffered("quickButton")) player.Tap("LobbyTabMenuView/战斗");
        return;
    }
    // One tap per turn, in this order. The names are case-sensitive, hence both spellings of
    // close.
    for (const char* button : {"Btn", "touchScreen", "/close", "/Close", "/btn"})
        if (TapIfOffered(button)) return;
}

void Newcomer::Fight() {
    PlayFreely();
    if (isHasty)
        player.Do([] {
            // The controller must exist and the battle have started before the wave is asked. From
            // wave 2 on, the battle is ended by force.
            if (!InGameController::IsValid() || !InGameController::Instance()->IsStarted) return;
            if (WaveController::Instance()->Wave > 1)
                InGameController::Instance()->GameFinish({.Wave = 1, .IsForce = true});
        });
}

void Newcomer::SkipTheFirstBattle(int bestWave) {
    isHasty = true;
    player.WaitUntil(OutGameClient::IsLoggedIn);
    // Writes the state after the first battle into the server's record: its tutorial, its rewards
    // and the best wave. Experience is set one point short of level 2, so the next gain raises the
    // level.
    player.OnServer([=](Player& stored) {
        stored.role.tutorialList = {TutorialStep_1};
        stored.Grant(Table::Tutorial::Get(TutorialStep_1)->Rewards);
        FindOrAdd(stored.role.waveGroupList, 1, &GDWaveGroupItem::waveGroup).bestWave = bestWave;
        stored.role.exp = Table::UserLevel::GetNeedExp(1) - 1;
    });
    // The client still holds the old role and has to load the changed one.
    player.Restart();
}

void Newcomer::ExpectFreeLobby() {
    // Popups that come late get two seconds to open, so that the driver can close them before the
    // checks.
    world.Run(2);
    driver.PlayUntil(IsLobbyIdle);
    // Each of these switches can block input without anything to see on the screen.
    EXPECT_FALSE(player.Do([] {
        return BackManager::IsDisable() || Service<DataHelper>().isMuteTouch || CamController::Instance()->IsDisable ||
               CamController::Instance()->IsDisableScene;
    }));
    player.Tap("LobbyTabMenuView/伙伴");
    player.WaitFor("UnitTabView");
    player.Tap("LobbyTabMenuView/战斗");
    player.WaitFor("quickButton");
    // The menu button belongs to players above level 1, so its absence is right for a beginner.
    EXPECT_EQ(player.Sees("MainTabView/menuButton"), player.Role().lv > 1);
}

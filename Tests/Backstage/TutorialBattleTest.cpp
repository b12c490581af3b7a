// A new player's tutorial battles, played by real input against the real server, and what happens when they are
// interrupted. TUTORIAL_ALL=1 interrupts at every prompt instead of a seeded sample.
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Units.h"
#include "Engine/Random.h"
#include "Engine/Web/Faults.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Server/GameServer.h"
#include "Support/LookCheck.h"
#include "Support/TutorialDriver.h"

namespace {

using enum ETutorial;

// One new account with its simulated client and the driver that answers prompts. The fields are
// built in this order and destroyed in reverse: the player needs the world, and the driver is
// given both. Tests unpack all four with a structured binding, so adding, removing or reordering a
// field breaks or silently shifts those names.
struct Beginner {
    TestWorld world;
    TestPlayer player;
    TutorialDriver driver{world, player};
    bool isEager = false;  // Also summons whenever the coins allow it, and merges before being shown how.

    // The seed is set before the client boots, so the game's own rolls repeat for equal seeds. The
    // hook copies the seed because the constructor's parameter is gone once construction ends.
    explicit Beginner(Accounts plan, uint64_t seed = 1)
        : world(plan), player(world, {.waitsForLobby = false, .beforeBoot = [=] { Service<Random>().Seed(seed); }}) {
        // This captures the object's address, so a Beginner has to stay where it was built. A test
        // that assigns its own whileFree replaces this one and has to call PlayFreely itself if it
        // still wants it.
        driver.whileFree = [this] { PlayFreely(); };
    }

    // Looks the node up and measures it inside Do, then taps from outside. The result is false,
    // and nothing is tapped, when find gives null, the node is inactive or TapPoint finds no spot
    // on it. TapPoint serves just as that test: the tap itself goes to the node's centre.
    bool TryTap(const std::function<Node*()>& find) {
        auto point = player.Do([&]() -> std::optional<Vec2> {
            Node* node = find();
            return node && node->Active() && TapPoint(*node) ? std::optional(node->WorldCenter()) : std::nullopt;
        });
        if (point) player.TapAt(*point);
        return point.has_value();
    }

    // What the tutorials leave to the player: merging, gambling for legends, and closing dialogs and results.
    void PlayFreely() {
        // Popups come before everything else. Once one of them is seen the function returns, even
        // if its button can't be tapped yet, so no tap is meant for the board beneath it.
        for (const char* button : {"SystemPopup/okButton", "GameResultPopup/continueButton"}) {
            if (!player.Sees(button)) continue;
            // The button is looked up among the targets that take taps now, by the part from the
            // slash on: in SystemPopup/okButton the slash is at index 11, which leaves /okButton
            // to search for.
            for (const std::string& target : player.Tappable())
                if (target.contains(std::string_view(button).substr(std::string_view(button).find('/'))))
                    player.Tap(target);
            return;
        }
        // The lookups further down use GamePage::Current() without a null check, so this test has
        // to come before them.
        if (!player.Do([] { return TutorialRunner::IsRunningTutorial() && GamePage::Current(); })) return;
        // While the script holds the lock, the driver answers its prompts; a free move here would
        // compete with them.
        if (player.Do(TutorialController::IsTutorialLock)) return;

        bool hasLearned = std::ranges::count(driver.answered, "drag") > 0;  // Dragging is taught after merging.
        // An eager player merges at the first chance, an obedient one after a drag prompt has been
        // answered. If no cell qualifies, the branches below get their turn.
        if (auto cell = player.Do(MergeableCell); cell && (isEager || hasLearned)) {
            player.TapAt(*cell);
            // Selecting the cell may bring up a prompt. In that case the upgrade button is left
            // alone, since the next input belongs to the script.
            if (!driver.Prompt()) TryTap([] { return &GamePage::Current()->Interaction().upgradeButton.node; });
        } else if (player.Do([] { return ClientSession::Config().gameMode == TutorialB2; })) {
            // Both helpers look the view up anew at each use and run inside TryTap's Do, so no
            // pointer to a view is kept between two taps.
            auto bar = [] { return &GamePage::Current()->inGameBottomView; };
            auto wheel = [&] { return bar()->GamblingPopup().GetSlot(EUnitGradeType::Legend); };
            // The slot is tried first. While it can't be tapped, the button that leads to the
            // panel is tapped instead, so one call opens the panel and a later call gambles.
            if (!TryTap([&] { return &wheel()->node.GetBelow<Button>()->node; }))
                TryTap([&] { return &bar()->gamblingButton.node; });
        } else if (isEager) {
            // Reached when there is nothing to merge and the mode is not TutorialB2, so an eager
            // player doesn't spend coins on summons while merging is possible.
            TryTap([] { return &GamePage::Current()->inGameBottomView.spawnButton.node.GetBelow<Button>()->node; });
        }
    }

    // Gives the centre of the first full cell, in board order, whose unit is of grade Epic or
    // lower. The result is empty before a local board exists and when no cell qualifies. It reads
    // game state directly, so it has to be called through Do.
    static std::optional<Vec2> MergeableCell() {
        const BoardObject* board = PlayerContainer::LocalBoard();
        if (!board) return {};
        for (const BoardCellObject* cell : board->GetAllBoardCell()) {
            if (cell->IsFull() && cell->GetUnit()->TableData().Grade <= EUnitGradeType::Epic)
                return cell->GetCenterPosition();
        }
        return {};
    }

    // True when no tutorial can start, the lobby is the current scene and the loading screen is
    // gone. Without the last condition, a lobby that is still covered would count as reached.
    static bool IsPastTheBattles() {
        return !TutorialRunner::CanStartTutorial(true) && GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) &&
               !Loading::IsShow();
    }
    void PlayToTheLobby() { driver.PlayUntil(IsPastTheBattles, 1500); }

    // Copies the role out of the server's own player, so expectations compare what the server
    // holds and not what the client believes. Each call fetches a fresh copy.
    GDRole Stored() {
        GDRole role;
        player.OnServer([&](Player& stored) { role = stored.role; });
        return role;
    }
    // A count of exactly one fails both for a completion that got lost and for one that was stored
    // twice.
    void ExpectRecordedOnce(std::initializer_list<ETutorial> tutorials) {
        for (ETutorial id : tutorials) EXPECT_EQ(std::ranges::count(Stored().tutorialList, id), 1) << EnumName(id);
    }
    void ExpectNoWarnings() {
        std::string warnings = world.Warnings();
        constexpr std::string_view Routine = "更新直播数据:false\n";  // Every login logs it.
        // Each pass searches from the start again because erasing shifts the text. The loop ends
        // when the line is no longer found, so any other warning remains and fails the comparison.
        for (size_t at; (at = warnings.find(Routine)) != warnings.npos;) warnings.erase(at, Routine.size());
        EXPECT_EQ(warnings, "");
    }
    // A battle or script can leave a changed time scale or an open popup behind, so both are
    // checked first. Then something in the lobby has to accept a tap within the limit of 10.
    void ExpectUsableLobby() {
        EXPECT_FALSE(player.Do([] { return Loop().TimeScale() != 1 || PersistantCanvas::Popups().GetCount() > 0; }));
        EXPECT_TRUE(world.RunUntil([&] { return !player.Tappable().empty(); }, 10));
    }
};

class TutorialBattleTest : public testing::TestWithParam<bool> {};
// With the empty prefix, the names end in /Eager for true and /Obedient for false.
INSTANTIATE_TEST_SUITE_P(, TutorialBattleTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Eager" : "Obedient"; });

TEST_P(TutorialBattleTest, PlanAIsPlayedThrough) {
    Beginner beginner(Accounts::TutorialA);
    beginner.isEager = GetParam();
    // Stops while the result popup is still open, so the last answered prompt can be compared
    // before PlayToTheLobby goes on and closes the popup.
    beginner.driver.PlayUntil([&] { return beginner.player.Sees("GameResultPopup"); }, 1500);
    EXPECT_TRUE(beginner.driver.answered.back().contains("我们赢了"));
    beginner.PlayToTheLobby();
    beginner.ExpectRecordedOnce({TutorialStep_1});
    EXPECT_GE(beginner.Stored().GetItemCount(ItemType::Gold), 300);
    beginner.ExpectUsableLobby();
    beginner.ExpectNoWarnings();
}

TEST_P(TutorialBattleTest, PlanBIsPlayedThroughAndPaidOnce) {
    Beginner beginner(Accounts::TutorialB);
    beginner.isEager = GetParam();
    beginner.driver.PlayUntil([] { return TutorialRunner::IsCompletedTutorial(TutorialStep_5_2); }, 1500);
    // The rewards to be shown are read right after the last tutorial completes and before the way
    // to the lobby. Item 3007 has to be among them exactly once.
    auto shown = beginner.player.Do([] { return Service<DataHelper>().TutorialRewards; });
    EXPECT_EQ(std::ranges::count(shown, 3007, &FixedReward::ItemId), 1);
    beginner.PlayToTheLobby();
    beginner.ExpectRecordedOnce({TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2});

    // Several tutorials can pay the same item, so the amounts are added up per item type before
    // the comparison. The stored count has to equal the sum, which also fails if a reward was paid
    // twice.
    std::map<int, int64_t> rewards;
    for (ETutorial id : {TutorialStep_5, TutorialStep_5_1, TutorialStep_5_2}) {
        for (const Reward& reward : beginner.player.Do([=] { return Table::Tutorial::Get(id)->Rewards; }))
            rewards[reward.RewardExpresses.at(0).ItemType] += reward.RewardExpresses.at(0).StartCount;
    }
    for (auto [item, count] : rewards) EXPECT_EQ(beginner.Stored().GetItemCount(item), count) << item;
    beginner.ExpectUsableLobby();
    beginner.ExpectNoWarnings();
}

// Between the prompts and during them, the player also taps and drags at random.
TEST(RestlessTutorialTest, StrayInputLeavesNobodyStuck) {
    const char* given = std::getenv("TUTORIAL_SEED");
    uint64_t seed = given ? std::stoul(given) : 3;
    for (Accounts plan : {Accounts::TutorialA, Accounts::TutorialB}) {
        Beginner beginner(plan, seed);
        beginner.isEager = true;
        auto& [world, player, driver, isEager] = beginner;
        // The stray input has a generator of its own, so its draws don't use up those of the game.
        Random random;
        random.Seed(seed);
        auto somewhere = [&] {
            // Below(4) is nonzero in three of four cases, which caps y at 0 and keeps the point in
            // the lower half. The fourth case uses the full height.
            return Vec2(random.Range(-5.4f, 5.4f), random.Range(-9.6f, random.Below(4) ? 0 : 9.6f));
        };
        auto fidget = [&] {
            // Stray input stops with the tutorial, so it can't press its way through the lobby or
            // a result.
            if (!player.Do(TutorialRunner::IsRunningTutorial)) return;
            random.Below(3) ? player.TapAt(somewhere()) : player.Drag(somewhere(), somewhere());
        };
        driver.whileFree = [&] {
            beginner.PlayFreely();
            fidget();
        };
        // The login is asked first, and the short circuit keeps the tutorial state from being
        // asked before it.
        while (!player.Do([] { return OutGameClient::IsLoggedIn() && Beginner::IsPastTheBattles(); })) {
            // A script that keeps prompting without end fails here instead of looping for good.
            ASSERT_LT(driver.answered.size(), 400u);
            size_t answered = driver.answered.size();
            // Advances by one answered prompt at a time, so that up to three stray gestures fit
            // between two prompts.
            driver.PlayUntil([&] { return driver.answered.size() > answered || Beginner::IsPastTheBattles(); }, 600);
            for (int i = random.Below(4); i > 0; --i) fidget();
        }
        beginner.ExpectNoWarnings();
    }
}

// ---- interruptions --------------------------------------------------------------------------------------------------

enum class Mishap { Skip, RefusedSkip, Restart, LostConnection };

// Brings one mishap on the player at the prompt where the caller has stopped. The two skips may
// play on a little first, because they need a prompt while the tutorial lock is held.
void Interrupt(Beginner& beginner, Mishap mishap) {
    auto& [world, player, driver, isEager] = beginner;
    switch (mishap) {
        // Puts a handler in place that answers the skip with an error, then falls through to make
        // the same skip as the plain case.
        case Mishap::RefusedSkip:
            world.OnServer([](GameServer& server) {
                server.On<Role_SkipTutorial>(
                    [](Player&, const Role_SkipTutorial&) { Demand(false, EErrorCode::TABLE_DATA_NOT_EXISTS); });
            });
            [[fallthrough]];
        case Mishap::Skip:
            driver.PlayUntil([&] { return TutorialController::IsTutorialLock() && driver.Prompt(); });
            return driver.Skip();
        case Mishap::Restart: return player.Restart();
        case Mishap::LostConnection:
            // Cuts the connection at each step for a run of 45, then removes the plan so that the
            // client can reach the server again.
            player.Do(
                [] { Service<Faults>().plan = [](ConnectionStep, std::string_view) { return Fault{.cut = true}; }; });
            world.Run(45);
            player.Do([] { Service<Faults>().plan = nullptr; });
    }
}

struct Interruption {
    Accounts plan;
    Mishap mishap;
    size_t prompt;  // The number of prompts that are answered first.
};

// Lists the cases when the tests are registered. The fixed seed keeps the sample, and with it the
// test names, equal in each run. Per plan there are three sampled cases and one refused skip, so 8
// in total; with TUTORIAL_ALL there are 3 * 50 + 1 = 151 per plan.
std::vector<Interruption> Interruptions() {
    constexpr std::pair<Accounts, size_t> Plans[] = {{Accounts::TutorialA, 50}, {Accounts::TutorialB, 50}};
    std::vector<Interruption> all;
    Random random;
    random.Seed(7);
    for (auto [plan, prompts] : Plans) {
        for (Mishap mishap : {Mishap::Skip, Mishap::Restart, Mishap::LostConnection}) {
            auto chosen = static_cast<size_t>(random.Below(prompts));
            for (size_t prompt = 0; prompt < prompts; ++prompt)
                if (prompt == chosen || std::getenv("TUTORIAL_ALL")) all.push_back({plan, mishap, prompt});
        }
        all.push_back({plan, Mishap::RefusedSkip, 1});
    }
    return all;
}

class InterruptedTutorialTest : public testing::TestWithParam<Interruption> {};

TEST_P(InterruptedTutorialTest, EndsInTheLobby) {
    auto [plan, mishap, prompt] = GetParam();
    Beginner beginner(plan);
    // Counts answered prompts and also needs the next one to be showing, so prompt 0 stops at the
    // very first.
    auto isThere = [&] { return beginner.driver.answered.size() >= prompt && beginner.driver.Prompt(); };
    beginner.driver.PlayUntil([&] { return isThere() || Beginner::IsPastTheBattles(); }, 1500);
    // The table assumes 50 prompts per plan. A playthrough with fewer reaches the lobby first, and
    // the case is then skipped, not failed.
    if (beginner.player.Do(Beginner::IsPastTheBattles)) GTEST_SKIP() << "there were fewer prompts";
    Interrupt(beginner, mishap);
    beginner.PlayToTheLobby();
    if (mishap != Mishap::RefusedSkip)
        beginner.ExpectRecordedOnce({plan == Accounts::TutorialA ? TutorialStep_1 : TutorialStep_5_2});
    if (mishap == Mishap::Skip) beginner.ExpectNoWarnings();
    beginner.ExpectUsableLobby();
}

// The name joins plan, mishap and prompt number, which differ between any two cases, as the
// framework requires unique names.
INSTANTIATE_TEST_SUITE_P(, InterruptedTutorialTest, testing::ValuesIn(Interruptions()), [](const auto& test) {
    return fmt::format("{}_{}_{}", EnumName(test.param.plan), EnumName(test.param.mishap), test.param.prompt);
});

}  // namespace

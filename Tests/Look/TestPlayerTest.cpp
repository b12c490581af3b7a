/*
 * Tests the scripted player that other tests use to operate the game. The player finds targets by
 * paths that start with a screen or root node, and taps, types, drags or waits on them. Do gives a
 * test direct access to the client's objects, and OnServer to the player's record on the server.
 * Changes made on the server side are followed by Restart and WaitForLobby before the client is
 * expected to show them.
 */
#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/Tables/Collection.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Slider.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/GameSceneManager.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/SystemPopup.h"
#include "Protocol/GDRole.h"
#include "Screens/Collection/RelicInformationPopup.h"
#include "Server/Player.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

class ButtonListView final : public LoopScrollView<ButtonView> {};
REGISTER_SCREEN(ButtonListView);

// The world is declared first because the player is built on it and must be destroyed before it.
struct TestPlayerTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    Node& Show(std::string_view layout) {
        // The lambda states Node& as its result, since a deduced type would drop the reference and
        // mean a copy.
        return player.Do(
            [&]() -> Node& { return Layout::Decode(layout, "fixture")->Build(CanvasRoot::Instance()->node); });
    }
    // Returns the message of a failed action, or an empty string if it succeeds; exceptions that
    // aren't runtime errors pass through. The last word of the message is taken as the
    // screenshot's path, so that path can't contain spaces. Removing the file proves that it was
    // written and also cleans up.
    std::string FailureOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const std::runtime_error& error) {
            std::string message = error.what();
            EXPECT_TRUE(std::filesystem::remove(message.substr(message.rfind(' ') + 1))) << "the screenshot";
            return message;
        }
        return "";
    }
};

TEST_F(TestPlayerTest, ScrollsToATargetAndTypes) {
    // Twenty rows of 150 make 3000 units of content in a form 600 high. The field comes after
    // them, so typing needs a scroll down and the button a scroll back up.
    Node& form = Show(R"({"name": "form", "size": [800, 600], "Image": {}, "ScrollArea": {}, "children": [
        {"name": "content", "anchor": "fill-top", "Column": {}, "SizeFitter": {"height": true}, "children": [
            {"name": "row", "repeat": 20, "size": [600, 150], "Button": {}},
            {"name": "field", "size": [600, 100], "Image": {}, "TextInput": {"text": "old"}}]}]})");
    int taps = 0;
    form.Find("content")->Child(2).Get<Button>()->clicked.Add([&] { ++taps; });
    player.Type("form/field", "你好");
    EXPECT_EQ(form.GetBelow<TextInput>()->Text(), "你好");
    // The number counts from zero: Button#2 is the row that Child(2) returned above.
    player.Tap("form/Button#2");
    EXPECT_EQ(taps, 1);
}

TEST_F(TestPlayerTest, SearchesARecyclingListInBothDirections) {
    std::vector<int> tapped;
    std::vector<ButtonParam> rows;
    // Each callback copies its i, because it runs long after the loop has ended.
    for (int i = 0; i < 60; ++i)
        rows.push_back({.TitleText = fmt::format("第{}行", i), .OnClick = [&, i] { tapped.push_back(i); }});
    player.Do([&] { CanvasRoot::Views().Get<ButtonListView>().Refresh(rows); });  // In its generated layout.
    // The order forces long moves both ways and reaches both ends, rows 59 and 0.
    const std::vector<int> wanted{31, 59, 2, 17, 0};
    for (int row : wanted) player.Tap(fmt::format("ButtonListView/第{}行", row));
    EXPECT_EQ(tapped, wanted);
    EXPECT_EQ(std::ranges::count(player.OpenScreens(), "ButtonView"), 0);

    // Row 0 was tapped last, so the list is at its top. If the search for the other popup scrolled
    // it, row 0 could drop out of view.
    FailureOf([&] { player.Tap("OtherPopup/okButton"); });
    EXPECT_TRUE(player.Sees("第0行")) << "waiting for another screen must not scroll the list";

    player.Do([] { GameSceneManager::ChangeScene(GameSceneType::IntroScene); });  // The list ends with its canvas.
    player.WaitUntilGone("ButtonListView");
    EXPECT_FALSE(world.Warnings().contains("ButtonListView")) << world.Warnings();
}

TEST_F(TestPlayerTest, ReadsDragsAndTapsAtAPoint) {
    Node& form = Show(R"({"name": "form", "children": [
        {"name": "price", "at": [0, 300], "Label": {"text": "<color=red>3</color>/10", "markup": true}},
        {"name": "volume", "use": "UI/Kit/Slider"},
        {"name": "goal", "at": [500, 0], "size": [20, 20], "Image": {"color": "red"}},
        {"name": "button", "at": [200, -300], "size": [100, 100], "Button": {}}]})");
    EXPECT_EQ(player.Text("form/price"), "3/10");
    // The label's own text contains a slash, so everything after the form's name has to match as
    // one text.
    EXPECT_TRUE(player.Sees("form/3/10"));
    player.Drag("form/volume", "form/goal");
    EXPECT_EQ(form.GetBelow<Slider>()->Value(), 1);

    int taps = 0;
    form.Find("button")->Get<Button>()->clicked.Add([&] { ++taps; });
    player.TapAt(form.Find("button")->WorldCenter());
    EXPECT_EQ(taps, 1);
}

TEST_F(TestPlayerTest, PlaysFromAnEditedServerRecord) {
    // Being static, the constant can be used in the lambdas below without a capture.
    static constexpr int Id = 10001;
    player.OnServer([](Player& own) { own.role.relics[Id] = {.id = Id, .level = 3, .quantity = 500}; });
    // The edit went into the server's record only. The restart makes the client load it, so that
    // the popup starts at level 3.
    player.Restart();
    player.WaitForLobby();
    player.Do([] { Open(RelicInformationParam{.TableData = Table::Relic::Get(Id)}).Detach(); });
    EXPECT_EQ(player.Text("RelicInformationPopup/levelText"), "3");
    player.Tap("RelicInformationPopup/upgradeButton");
    // The upgrade takes time to show, so the test waits for level 4 here and then checks that the
    // server has stored it too.
    player.WaitUntil([&] { return player.Text("RelicInformationPopup/levelText") == "4"; });
    player.OnServer([](Player& own) { EXPECT_EQ(own.role.GetRelicLevel(Id), 4); });
}

TEST_F(TestPlayerTest, MovesTheServersClockAlone) {
    // Compares the client's idea of the time with the loop's clock. Rounding to whole hours hides
    // the seconds that pass meanwhile.
    auto hoursAhead = [&] {
        return player.Do(
            [] { return std::lround((TimeHelper::ClientTimestamp() - Loop().UtcMicroseconds() / 1e6) / 3600); });
    };
    // With false the client isn't told: it stays 0 hours ahead until a restart, and then one day
    // makes 86400 / 3600 = 24.
    world.MoveClock(TimeSpan::Days(1), false);
    EXPECT_EQ(hoursAhead(), 0);
    player.Restart();
    player.WaitForLobby();
    EXPECT_EQ(hoursAhead(), 24);
}

TEST_F(TestPlayerTest, FailsWhenItsTargetIsCoveredOrAbsent) {
    // As the first sibling, the button lies behind the popup that opens next.
    Show(R"({"name": "under", "size": [200, 100], "Button": {}})").SetSiblingIndex(0);
    player.Do([] { Open(SystemParam::Example()).Detach(); });
    player.WaitFor("SystemPopup");
    world.Run(1);
    EXPECT_EQ(player.LookFaults(), std::vector<std::string>{});
    // A covered button must not be offered as tappable, so "under" can't be in this list.
    for (const std::string& target : player.Tappable()) EXPECT_TRUE(target.starts_with("SystemPopup/")) << target;

    std::string covered = FailureOf([&] { player.Tap("under"); });
    // The message has to name both what took the tap and the test file that asked for it.
    EXPECT_TRUE(covered.contains("the tap hits SystemPopup") && covered.contains("TestPlayerTest.cpp")) << covered;
    EXPECT_TRUE(FailureOf([&] { player.Tap("SystemPopup/nothing"); }).contains("is not shown"));
    player.Back();
    player.WaitUntilGone("SystemPopup");
}

TEST_F(TestPlayerTest, KeepsItsAccountOverARestartOnALaterDay) {
    // Read before the restart, so the later comparison is between two separate logins.
    int64_t id = player.Role().id;
    world.MoveClock(TimeSpan::Days(2));
    player.Restart();
    player.WaitForLobby();
    EXPECT_EQ(player.Role().id, id);
    EXPECT_EQ(player.Role().userInfo.name, "小守卫");
}

TEST_F(TestPlayerTest, SummonsAndDragsInABattleWithASecondClient) {
    TestPlayer mate(world, "second");
    // Both clients ask for a match before either is waited for, so the first doesn't wait while
    // the second has yet to ask.
    for (TestPlayer* each : {&player, &mate}) each->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    player.WaitForBattle();
    mate.WaitForBattle();
    player.Tap("GamePage/InGameSpawnButtonView");
    player.WaitUntil([] { return PlayerContainer::LocalPlayer()->GetCount() == 1; });
    world.Run(2);
    EXPECT_EQ(player.LookFaults(), std::vector<std::string>{});

    BoardCellObject *from = nullptr, *to = nullptr;
    player.Do([&] {
        // Each cell overwrites one of the two pointers, so the last empty cell and the last
        // occupied one remain. After a single summon there is one occupied cell to drag from.
        for (BoardCellObject* cell : PlayerContainer::LocalPlayer()->Board()->GetAllBoardCell())
            (cell->IsEmpty() ? to : from) = cell;
    });
    player.Drag(from->node.WorldPosition(), to->node.WorldPosition());
    // Both conditions are needed: an empty source alone would not show that the unit arrived in
    // the target cell.
    player.WaitUntil([&] { return from->IsEmpty() && !to->IsEmpty(); }, 5);
}

}  // namespace

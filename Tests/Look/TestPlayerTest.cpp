#include <gtest/gtest.h>

#include "Battle/Field/Board.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Session/SessionLauncher.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Ui/SystemPopup.h"
#include "Protocol/GDRole.h"
#include "Support/TestPlayer.h"

namespace {

struct TestPlayerTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    Node& Show(std::string_view layout) {
        return player.Do(
            [&]() -> Node& { return Layout::Decode(layout, "fixture")->Build(CanvasRoot::Instance()->node); });
    }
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
    Node& form = Show(R"({"name": "form", "size": [800, 600], "Image": {}, "ScrollArea": {}, "children": [
        {"name": "content", "anchor": "fill-top", "Column": {}, "SizeFitter": {"height": true}, "children": [
            {"name": "row", "repeat": 20, "size": [600, 150], "Button": {}},
            {"name": "field", "size": [600, 100], "Image": {}, "TextInput": {"text": "old"}}]}]})");
    int taps = 0;
    form.Find("content")->Child(2).Get<Button>()->clicked.Add([&] { ++taps; });
    player.Type("form/field", "你好");
    EXPECT_EQ(form.GetBelow<TextInput>()->Text(), "你好");
    player.Tap("form/Button#2");
    EXPECT_EQ(taps, 1);
}

TEST_F(TestPlayerTest, FailsWhenItsTargetIsCoveredOrAbsent) {
    Show(R"({"name": "under", "size": [200, 100], "Button": {}})").SetSiblingIndex(0);
    player.Do([] { Open(SystemParam::Example()).Detach(); });
    player.WaitFor("SystemPopup");
    world.Run(1);
    EXPECT_EQ(player.LookFaults(), std::vector<std::string>{});
    for (const std::string& target : player.Tappable()) EXPECT_TRUE(target.starts_with("SystemPopup/")) << target;

    std::string covered = FailureOf([&] { player.Tap("under"); });
    EXPECT_TRUE(covered.contains("the tap hits SystemPopup") && covered.contains("TestPlayerTest.cpp")) << covered;
    EXPECT_TRUE(FailureOf([&] { player.Tap("SystemPopup/nothing"); }).contains("is not shown"));
    player.Back();
    player.WaitUntilGone("SystemPopup");
}

TEST_F(TestPlayerTest, KeepsItsAccountOverARestartOnALaterDay) {
    int64_t id = player.Role().id;
    world.MoveClock(TimeSpan::Days(2));
    player.Restart();
    player.WaitForLobby();
    EXPECT_EQ(player.Role().id, id);
    EXPECT_EQ(player.Role().userInfo.name, "小守卫");
}

TEST_F(TestPlayerTest, SummonsAndDragsInABattleWithASecondClient) {
    TestPlayer mate(world, "second");
    for (TestPlayer* each : {&player, &mate}) each->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    player.WaitForBattle();
    mate.WaitForBattle();
    player.Tap("GamePage/InGameSpawnButtonView");
    player.WaitUntil([] { return PlayerContainer::LocalPlayer()->GetCount() == 1; });
    world.Run(2);
    EXPECT_EQ(player.LookFaults(), std::vector<std::string>{});

    BoardCellObject *from = nullptr, *to = nullptr;
    player.Do([&] {
        for (BoardCellObject* cell : PlayerContainer::LocalPlayer()->Board()->GetAllBoardCell())
            (cell->IsEmpty() ? to : from) = cell;
    });
    player.Drag(from->node.WorldPosition(), to->node.WorldPosition());
    player.WaitUntil([&] { return from->IsEmpty() && !to->IsEmpty(); }, 5);
}

}  // namespace

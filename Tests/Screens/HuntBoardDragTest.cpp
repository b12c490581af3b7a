/*
 * Plays a match with a scripted pointer and drags a stack of two units from its board cell to a
 * hunt slot, to a spot between the slots, and back to another cell. The fake slots record which
 * slot was entered, and a late-phase callback hands pointer changes to the cell picker and then to
 * the drag. The match runs for half a second after each pointer step, so checks see settled
 * positions.
 */
#include <gtest/gtest.h>

#include "Battle/Match.h"
#include "Battle/ScreenLog.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Pointer.h"
#include "Screens/Battle/HuntBoardDrag.h"

namespace {

struct Slots final : HuntSlots {  // Two slots at the top of the screen.
    std::vector<int> entered;
    bool Contains(Vec2 world) const override { return world.y > 5; }
    std::vector<Vec2> GetSlotPositions() const override { return {{-2, 7}, {2, 7}}; }
    void PlayEnterSlotAnimation(int slot) override { entered.push_back(slot); }
    void PlayExitSlotAnimation(int) override {}
    void PlayIdleSlotAnimation() override {}
};

TEST(HuntBoardDrag, DragsUnitsToASlotAndBack) {
    ScreenLog screens;
    Match match({.config = {.gameMode = PracticeMode, .waveGroup = 2, .maxPlayers = 1}, .screens = &screens});
    NetPlayer& player = match.Player();
    PlayerUnit& unit = match.Summon(1005);
    match.Summon(1005);
    Slots slots;
    auto drag = Make<HuntBoardDrag>(player, slots);
    BoardCellPicker& picker = player.Board()->Picker();
    Pointer& pointer = Service<Pointer>();
    // The picker must receive the press or release before PickUpdate, and the drag comes last so
    // that it works from this frame's pick.
    Subscription ground = Loop().On(Phase::Late, [&] {
        if (pointer.WentDown()) picker.Press();
        if (pointer.WentUp()) picker.Release();
        picker.PickUpdate();
        drag->OnUpdate(pointer.WentDown());
    });
    auto carry = [&](Vec2 from, Vec2 to) {
        const Camera& camera = *Service<Stage>().MainCamera;
        pointer.Press(camera.ToScreen(Vec3(from, 0)));
        match.Run(0.5f);
        pointer.Move(camera.ToScreen(Vec3(to, 0)));
        match.Run(0.5f);
        EXPECT_LT(glm::distance(Vec2(unit.SceneNode().WorldPosition()), to), 0.6f) << "the unit follows the pointer";
        pointer.Release();
        match.Run(0.5f);
        EXPECT_EQ(Vec2(unit.SceneNode().WorldPosition()), unit.Position());
    };

    carry(unit.BoardCenterPosition(), {2, 7});
    EXPECT_EQ(slots.entered, std::vector{1});
    EXPECT_EQ(player.GetCellUnits(1, true).size(), 2u);
    // Height 6 is above the limit of 5, so Contains accepts this point although it matches neither
    // slot position.
    carry({2, 7}, {0, 6});
    EXPECT_TRUE(unit.IsHunting) << "dropped on the popup";
    carry({2, 7}, player.Board()->GetBoardCell(10)->GetCenterPosition());
    EXPECT_EQ(player.GetCellUnits(10, false).size(), 2u);
}

}  // namespace

// Tests of the battlefield: timers, paths, boards and their input, areas, projectiles, effects and bodies.
#include <gtest/gtest.h>

#include <filesystem>
#include <regex>
#include <set>

#include "Battle/Field/Bars.h"
#include "Battle/Field/BattleController.h"
#include "Battle/Field/BoardCellPicker.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/FloatingUIContainer.h"
#include "Battle/Field/Map.h"
#include "Battle/Field/NetAOEObject.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/ItemUnit.h"
#include "Battle/Units/UnitModel.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Files.h"
#include "Engine/Physics/Collider.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/ResourceAsset.h"
#include "OutGame/SettingController.h"
#include "Ring.h"

namespace {

#define EXPECT_AT(point, x, y) EXPECT_LT(glm::distance(Vec2(point), Vec2(x, y)), 0.001f)

// At the normal speed 3 seconds are 180 ticks for the net timer and 120 for the local one;
// FastSpeed shortens both by the factor 0.6, to 108 and 72. The test runs no ticks of its own, so
// the changes in the numbers come from the speed.
TEST(Timers, FollowTheGameSpeed) {
    Ring ring;
    const Runner& runner = ring.unit.Runner();
    auto net = NetTickTimer::CreateFromSeconds(runner, 3);
    auto local = LocalTickTimer::CreateFromSeconds(runner, 3);
    EXPECT_NEAR(*net.RemainingTicks(runner), 180, 1);
    EXPECT_NEAR(local.Target() - runner.Tick(), 120, 1);

    Loop().SetTimeScale(FastSpeed);
    NetTickTimer::SetTimeScale(FastSpeed);
    EXPECT_NEAR(*NetTickTimer::CreateFromSeconds(runner, 3).RemainingTicks(runner), 108, 1);
    // The local timer was created before the change, yet its target moves with the loop's speed by
    // itself. The net timer is converted by a call to ChangeTimeScale and then ends near 101, not
    // at the 108 of a new timer.
    EXPECT_NEAR(local.Target() - runner.Tick(), 72, 1);
    net.ChangeTimeScale(runner, true);
    EXPECT_NEAR(*net.RemainingTicks(runner), 180 - 79, 1);
    // At speed 0 a local timer is in a third state, neither running nor expired, so code must not
    // take "not running" for "done".
    Loop().SetTimeScale(0);
    EXPECT_FALSE(local.IsRunning() || local.Expired(runner));

    NetTickTimer none;
    none.ChangeTimeScale(runner, false);
    EXPECT_TRUE(none == NetTickTimer{} && !none.Expired(runner) && none.ExpiredOrNotRunning(runner));
    EXPECT_FALSE(TavrinTimer::Create(0).UpdateOrExpired(runner));
}

TEST(Path, WrapsAround) {
    MainLoop loop;
    auto& path = Service<Stage>().Root().AddChild("path").Add<PathObject>();
    path.Apply({.points = {{0, 0}, {0, 1}, {4, 1}, {4, 0}}});
    // The path is closed: 1 + 4 + 1 for the listed sides and 4 for the way back make 10. The
    // amount is a share of that length and its whole part is dropped: 0.25 and 1.25 both lie 2.5
    // along, 1 up and 1.5 to the right.
    EXPECT_EQ(path.Length(), 10);
    EXPECT_AT(path.GetPosition(0.25f), 1.5, 1);
    EXPECT_AT(path.GetPosition(1.25f), 1.5, 1);
    EXPECT_AT(path.GetPosition(-0.25f), 2.5, 0);
    EXPECT_AT(path.GetPosition(1), 0, 0);
    EXPECT_AT(path.GetPositionPercent(-1), 0.1, 0);
    EXPECT_AT(path.GetPositionPercent(250), 4, 1);
    // The numbers fit a height of 4 * 2 * t * (1 - t), which gives 2 at 0.5 and -6 at 1.5. Past
    // the end, x stays at 4 while the height keeps falling.
    EXPECT_AT(ParabolaHelper::Parabola({0, 0}, {4, 0}, 2, 0.5f), 2, 2);
    EXPECT_AT(ParabolaHelper::Parabola({0, 0}, {4, 0}, 2, 1.5f), 4, -6);
}

// ---- boards ---------------------------------------------------------------------------------------------------------

TEST(Board, UnitStacksWithItsTypeOrTakesTheFirstEmptyCell) {
    Match match;
    BoardObject& board = *match.Player().Board();
    auto place = [&](int unitId) { return std::pair(board.GetUnitCell(unitId).cell, board.GetUnitCell(unitId).slot); };
    match.Summon(1001);
    PlayerUnit& second = match.Summon(1001);
    EXPECT_EQ(place(1001), std::pair(0, 2));
    EXPECT_EQ(place(1002), std::pair(1, 0));
    EXPECT_FALSE(board.GetUnitCell(0, 1002));
    match.Summon(1001);
    // Three units fill a cell, so the next 1001 opens cell 1. Once the second one is gone, its
    // slot 1 is used again before a new cell is.
    EXPECT_EQ(place(1001), std::pair(1, 0));
    second.Root().Despawn();
    EXPECT_EQ(place(1001), std::pair(0, 1));

    while (!board.IsFull()) match.Summon(5005);  // This unit takes a whole cell.
    // Cell 0 still holds two 1001, and each of the other 17 cells took one 5005. The board counts
    // as full although slot 1 of cell 0 is free, which is why 1001 still finds a place and 5005
    // gets -1.
    EXPECT_EQ(match.Player().GetCount(), 2 + 17);
    EXPECT_EQ(place(5005), std::pair(-1, -1));
    EXPECT_EQ(place(1001), std::pair(0, 1));
    std::string edges;
    // Cells are numbered in columns of three, so i / 3 is the column and i % 3 the row. IsOutSide
    // is true for column 0 and row 0; '+' marks the rest of the rim, row 2 and column 5, leaving
    // 4, 7, 10 and 13 inside.
    for (int i = 0; i < 18; ++i) edges += board.IsOutSide(i) ? 'o' : board.IsFullOutSide(i) ? '+' : '.';
    EXPECT_EQ(edges, "oooo.+o.+o.+o.+o++");
}

TEST(Board, RecommendedCellsReachMuchOfThePath) {
    Match match;
    const BoardObject& board = *match.Player().Board();
    const PathObject& path = *match.Player().Path();
    // Counts how many of 1000 evenly spaced path points lie within range of the cell's centre, so
    // the result is the covered share of the path in thousandths.
    auto reached = [&](int cell, float range) {
        constexpr int Steps = 1000;
        int count = 0;
        for (int step = 0; step < Steps; ++step) {
            Vec2 at = path.GetPosition(static_cast<float>(step) / Steps);
            count += glm::distance(at, board.GetBoardCell(cell)->GetCenterPosition()) <= range;
        }
        return count;
    };
    for (const Table::PlayerUnit& unit : Table::PlayerUnit::Items()) {
        int most = 0;
        for (const BoardCellObject* cell : board.GetAllBoardCell())
            most = std::max(most, reached(cell->CellIndex, unit.AttackRange));
        // The bar is 70% of the best cell for this unit's own range, in whole numbers: with a best
        // of 333 points, 2331 / 10 gives 233.
        for (int cell : unit.BestPositions)
            EXPECT_GE(reached(cell, unit.AttackRange), most * 7 / 10) << unit.Id << " in cell " << cell;
    }
}

TEST(Board, ShowsThePinnedRecipesProgress) {
    Match match;
    BoardObject& board = *match.Player().Board();
    auto flags = [&] {
        board.RefreshMyBoard();
        std::string all;
        for (int i = 0; i < 3; ++i) {
            Node& flag = *board.GetBoardCell(i)->node.Find("combine");
            bool complete = flag.Find("complete")->ActiveSelf();
            all += flag.Active()
                       ? fmt::format("{:.2f}{} ", flag.Find("amount")->Get<Image>()->amount, complete ? "!" : "")
                       : "- ";
        }
        return all;
    };
    SignedMyth::Set(5004);  // Its recipe is 4003 and two 1005.
    // The three 1005 stack in cell 0, but the recipe needs two of them, so the surplus one does
    // not count: 2 of 3 ingredients give 0.67. The 1001 in cell 1 is no ingredient, and 4003 later
    // takes cell 2.
    for (int id : {1005, 1005, 1005, 1001}) match.Summon(id);
    EXPECT_EQ(flags(), "0.67 - - ");
    match.Summon(4003);
    EXPECT_EQ(flags(), "1.00! - 1.00! ");
    SignedMyth::Set(0);
    EXPECT_EQ(flags(), "- - - ");
}

struct PickerRig : Watcher {  // Drives the pointer on the local board and records the picker's events.
    Match match{{.screens = this}};
    BoardObject& board = *match.Player().Board();
    BoardCellPicker& picker = board.Picker();
    Pointer& pointer = Service<Pointer>();
    std::string events;

    PickerRig() {
        auto index = [](BoardCellObject* cell) { return cell ? std::to_string(cell->CellIndex) : "-"; };
        auto note = [=, this](const char* what) {
            return [=, this](auto*... cells) { events += what + (... + index(cells)) + " "; };
        };
        picker.OnStartDrag.Add(note("start"));
        picker.OnDrag.Add([=](BoardCellObject* cell, Vec2) { note("over")(cell); });
        picker.OnEndDrag.Add(note("end"));
        picker.OnDrop.Add(note("drop"));
        picker.OnClick.Add(note("click"));
        picker.OnEndDrop.Add(note("done"));
    }
    Vec2 At(int cell) const { return board.GetBoardCell(cell)->GetCenterPosition(); }
    void Frames(int count) {
        while (count-- > 0) {
            match.Step(RealMs(25));
            bool ground = !TutorialController::Instance().lock;
            if (ground && pointer.WentDown()) picker.Press();
            if (ground && pointer.WentUp()) picker.Release();
            picker.PickUpdate();
        }
    }
    // Holds the pointer for five frames of 25 ms at each point, then gives the release two frames
    // to be handled. The exchange returns the events and clears them for the next stroke.
    std::string Stroke(std::vector<Vec2> way) {
        const Camera& camera = *Camera::All().front();
        pointer.Press(camera.ToScreen(way.front()));
        for (Vec2 point : way) {
            pointer.Move(camera.ToScreen(point));
            Frames(5);
        }
        pointer.Release();
        Frames(2);
        return std::exchange(events, {});
    }
};

TEST(Picker, DistinguishesTapsFromDragsAndRespectsLocks) {
    PickerRig rig;
    Vec2 a = rig.At(0), b = rig.At(3), outside = a - Vec2(1, 0);
    EXPECT_EQ(rig.Stroke({a}), "start0 over0 over0 end0 drop00 click0 done00 ");
    EXPECT_EQ(rig.Stroke({a, b}), "start0 over0 over0 over3 over3 end0 drop03 done03 ");
    // A release off the board falls back to the cell where the drag began, so it ends like a tap,
    // click included. A stroke that begins off the board raises nothing.
    EXPECT_EQ(rig.Stroke({a, outside}), "start0 over0 over0 over- over- end0 drop00 click0 done00 ");
    EXPECT_EQ(rig.Stroke({outside, a}), "");
    rig.board.ApplyDragCellMap();
    EXPECT_EQ(rig.board.PickBoardCell(outside), rig.board.GetBoardCell(0));
    rig.board.ApplyCellMap();
    // cell + 3 is the neighbour in the next column, and the point halfway between the two belongs
    // to the lower cell.
    for (int cell = 0; cell + 3 < 18; ++cell) {
        EXPECT_EQ(rig.board.PickBoardCell((rig.At(cell) + rig.At(cell + 3)) / 2.0f), rig.board.GetBoardCell(cell))
            << "no gap between the columns";
    }

    TutorialController::Instance().lock = true;
    rig.board.GetBoardCell(0)->IsDownLock = true;
    EXPECT_EQ(rig.Stroke({a, b}), "");
    // Cell 0 now refuses the release, so the drop goes to 4, the last cell that was allowed on the
    // way from 3.
    rig.board.GetBoardCell(0)->IsUpLock = true;
    EXPECT_TRUE(rig.Stroke({b, rig.At(4), a}).ends_with("drop34 done34 "));
    // Nothing is held here, so ForceUp reports null cells, and "done" is not raised.
    rig.picker.ForceUp();
    EXPECT_EQ(rig.events, "end- drop-- ");
}

TEST(Picker, FindsTheCellsThatOverlapACircle) {
    PickerRig rig;
    auto pick = [&](Vec2 center, float radius) {
        std::vector<int> indices;
        for (const auto* cell : rig.picker.PickBoardCellCircle(center, radius)) indices.push_back(cell->CellIndex);
        return indices;
    };
    // Half the distance between two centres is the distance to the shared edge. A radius just
    // above it touches the four cells at the sides, while the corners lie farther away.
    float toEdge = glm::distance(rig.At(4), rig.At(7)) / 2;
    EXPECT_EQ(pick(rig.At(4), 0.1f), std::vector{4});
    EXPECT_EQ(pick(rig.At(4), toEdge + 0.01f), (std::vector{1, 3, 4, 5, 7})) << "not the diagonal neighbours";
    EXPECT_EQ(pick({100, 100}, 1), std::vector<int>());
    const BoardObject& other = *Match::Controller().Map().Boards().back();
    EXPECT_EQ(pick(other.GetBoardCell(2)->GetCenterPosition(), 0.1f), std::vector{2});
}

// ---- spatial queries ------------------------------------------------------------------------------------------------

TEST(Query, FindsHittableUnitsInAShape) {
    Ring ring;
    auto at = [](float degrees) { return Vec2(std::cos(degrees * Pi / 180), std::sin(degrees * Pi / 180)) * 3.0f; };
    auto inSector = [&](Vec2 place) {
        ring.monster.SetPosition(place);
        // 90 degrees is the whole opening, so 45 on each side. At 48 degrees the monster's centre
        // is 3 * sin(3 degrees), about 0.16, outside the edge and its collider still reaches in;
        // at 60 degrees it is about 0.78 away.
        return RaycastHelper::OverlapSectorForwrad({0, 0}, {1, 0}, 90, 4, Layers::Enemy()).size();
    };
    EXPECT_EQ(inSector(at(44)), 1u);
    EXPECT_EQ(inSector(at(48)), 1u);  // Its collider's edge is inside.
    EXPECT_EQ(inSector(at(60)), 0u);
    EXPECT_EQ(inSector({5, 0}), 0u);
    auto inBox = [&](Vec2 place) {
        ring.monster.SetPosition(place);
        // The box is 1 wide and reaches 4 forward from the origin; it is not centred there, so a
        // monster behind it at y = -1 is missed.
        return RaycastHelper::OverlapBoxForward({0, 0}, {1, 4}, {0, 1}, Layers::Enemy()).size();
    };
    EXPECT_EQ(inBox({1, 3.9f}) + inBox({0, -1}), 0u);
    EXPECT_EQ(inBox({0, 3.9f}), 1u);
    ring.monster.SetInivincibility(true);
    EXPECT_EQ(inBox({0, 3.9f}), 0u);
    EXPECT_EQ(ring.monster.TakeDamage({.Damage = 5}).damage, 0);
}

TEST(Shot, KeepsItsFlightTimeAndFollowsALivingTarget) {
    Ring ring;
    std::optional<Vec2> arrived;
    UnitBase* reached = nullptr;
    auto shoot = [&](Vec2 from) {
        arrived.reset();
        auto note = [&](Vec2 at, UnitBase* hit) {
            arrived = at;
            reached = hit;
        };
        BattleController::Shoot(ring.unit, "projectile_empty", from, {.target = &ring.monster, .onArrived = note});
    };
    auto flies = [&] { return ring.Lasts([&] { return !arrived; }); };
    ring.monster.SetPosition({10, 0});
    shoot({0, 0});
    // The target moves from 10 to 20 units away after the launch. The flight time was fixed by the
    // first distance, so the shot still takes 40 ticks and lands on the new place.
    ring.monster.SetPosition({20, 0});
    EXPECT_NEAR(flies(), 40, 1);  // One game second.
    EXPECT_AT(*arrived, 20, 0);
    EXPECT_EQ(reached, &ring.monster);

    shoot({20, 0});
    EXPECT_EQ(flies(), 1);
    EXPECT_AT(*arrived, 20, 0);

    shoot({10, 0});
    // A target that dies in flight does not cancel the shot: it ends at the last known position
    // and reports no unit.
    ring.monster.TakeDamage({.Damage = 1'000'000});
    flies();
    EXPECT_AT(*arrived, 20, 0);
    EXPECT_EQ(reached, nullptr);
}

TEST(Shot, PiercesAnEnemyOnceWhenTheSpeedChanges) {
    Ring ring;
    int pierced = 0;
    ring.monster.SetPosition({3, 0});
    Loop().SetTimeScale(FastSpeed);
    BattleController::Shoot(ring.unit, "projectile_empty", {0, 0},
                            {.aim = {10, 0}, .distance = 10, .onEnter = [&](UnitBase&) { ++pierced; }});
    ring.Ticks(12);  // It is five units away.
    EXPECT_EQ(pierced, 1);
    // 12 ticks are half of this flight at FastSpeed, but at DefaultSpeed they would be 12 of 40,
    // or 3 units, just where the monster stands. Working the position out again from the elapsed
    // ticks could throw the projectile back and pierce the monster twice.
    Loop().SetTimeScale(DefaultSpeed);
    ring.Ticks(40);
    EXPECT_EQ(pierced, 1);
}

TEST(Area, TracksACrowdAndReleasesItAtTheEnd) {
    Ring ring;
    for (int i = 0; i < 12; ++i) ring.match.Summon(1001);
    for (int i = 0; i < 49; ++i) ring.Send();
    int entered = 0, left = 0, cycles = 0, pierced = 0;
    size_t atTheEnd = 0;
    BattleController::SpawnArea("aoe_default", {0, 0},
                                {.range = 100,
                                 .cycle = 3,
                                 .interval = 1,
                                 .onEnter = [&](UnitBase&) { ++entered; },
                                 .onExit = [&](UnitBase&) { ++left; },
                                 .onCycle = [&](const auto&) { ++cycles; },
                                 .onCycleEnd = [&](const auto& inside) { atTheEnd = inside.size(); }});
    Vec2 at = ring.monster.Position();
    BattleController::Shoot(ring.unit, "projectile_3003", at - Vec2(1, 0),
                            {.aim = at, .distance = 3, .onEnter = [&](UnitBase&) { ++pierced; }});
    // Three cycles of one second, at 40 ticks each, make 120. The crowd is the ring's own monster
    // and the 49 sent here; the 12 player units are not counted. Each exit is matched by an entry,
    // and onCycleEnd still sees all 50.
    EXPECT_NEAR(ring.Lasts([&] { return left == 0; }), 120, 1);
    EXPECT_EQ(std::tuple(entered, left, atTheEnd, pierced), std::tuple(50, 50, 50u, 50));
    EXPECT_TRUE(cycles == 3 || cycles == 4);
}

TEST(Area, TravelsAlongAPathWithinItsLife) {
    Ring ring;
    const PathObject& path = *Match::Controller().GetPath(0);
    // The path amount runs from 0.9 to 1.1 within 120 ticks, so after 60 it is 1.0, which wraps to
    // the start. The tolerance below is 0.002 of the path, slightly more than the 0.2 / 120
    // covered in one tick.
    auto area = BattleController::SpawnArea(
        "aoe_default", {0, 0},
        {.cycle = 3, .interval = 1, .path = &path, .pathAmount = 0.9f, .targetPathAmount = 1.1f});
    ring.Ticks(60);
    EXPECT_LT(glm::distance(Vec2(area->node.WorldPosition()), path.GetPosition(0)), 0.02f * path.Length() / 10);
    EXPECT_NEAR(ring.Lasts([&] { return static_cast<bool>(area); }), 60, 1);
}

TEST(Area, AReplicatedOneReachesALatePeerWithItsRemainingCycles) {
    CoOp battle;
    PlayerUnit& source = battle.first.Summon(1001);
    battle.first.Do([&] {
        NetAOEObject::Spawn("aoe_default", {0, 0}, source, nullptr, {.Cycle = 20, .Interval = 1});
        UnitSpawnHelper::DespawnPlayer(source);  // The area remains.
    });
    // Returns -1 when the client has no such object with a live area, so a negative value means
    // that the area is over.
    auto cycles = [](match::Client& client) {
        return client.Do([] {
            for (const NetObject* object : ClientSession::Runner()->Objects()) {
                const auto* area = object->Part<NetAOEObject>();
                if (area && area->Area()) return area->cycle.Get();
            }
            return -1;
        });
    };
    battle.second.Disconnect();
    // Cycles pass while the second client is away; joining again must give it the host's remaining
    // count, not a fresh 20.
    battle.Run(8);
    battle.second.Rejoin();
    EXPECT_TRUE(battle.RunUntil([&] { return cycles(battle.second) > 0; }, 10));
    EXPECT_EQ(cycles(battle.second), cycles(battle.first));
    EXPECT_TRUE(battle.RunUntil([&] { return cycles(battle.first) < 0 && cycles(battle.second) < 0; }, 25));
}

// ---- modules --------------------------------------------------------------------------------------------------------

TEST(Modules, AReplacementRunsInThePlaceOfTheOldOne) {
    // Each module adds its letter to one shared text, which shows who ran and in which order. The
    // text sits in a function because a local class cannot have static data members.
    struct Noted : UnitModule<UnitBase> {
        using UnitModule::UnitModule;
        static std::string& Notes() {
            static std::string notes;
            return notes;
        }
        virtual char Name() const { return 'a'; }
        void OnUpdate() override { Notes() += Name(); }
    };
    struct Second : Noted {
        using Noted::Noted;
        char Name() const override { return 'b'; }
    };
    struct Better : Noted {
        using Noted::Noted;
        char Name() const override { return 'A'; }
    };
    Ring ring;
    ModuleMachine machine;
    Noted *first = nullptr, *last = nullptr;
    Second* second = nullptr;
    machine.AddModule(first, ring.unit);
    machine.AddModule(second, ring.unit);
    machine.AddModule(last, ring.unit);
    // Better takes over the first place and the pointer first now leads to it, so the update
    // yields "Ab"; a replacement added at the end would give "bA".
    machine.OverrideModule<Better>(first, ring.unit);
    machine.RemoveModule(last);
    machine.EachReady(&IUnitModule::OnUpdate);
    EXPECT_EQ(Noted::Notes(), "Ab");
    EXPECT_EQ(first->Name(), 'A');
    EXPECT_EQ(last, nullptr);
}

// ---- views over units -----------------------------------------------------------------------------------------------

struct PlateParam {
    std::string Name;
};
class TestPlate final : public View<PlateParam> {
    TRAIT(ActiveWhileVisible());
};
REGISTER_SCREEN(TestPlate);

struct Plates final : FloatingUIContainer<TestPlate> {
    Vec2 GetSpawnPosition(int actorId, Vec2) const override {
        return Controllers::GetOrNew<ActorContainer>().GetUnit(actorId)->Position();
    }
};

TEST(FloatingViews, FollowAUnitAndStayWhenItDies) {
    Ring ring;
    Service<Stage>().Root().AddChild("Canvas").Add<CanvasRoot>();
    ring.Ticks(2);
    auto& plates = Controllers::GetOrNew<Plates>();
    int id = ring.monster.ActorId();
    Ref<TestPlate> plate = plates.ShowView(id, {"one"});
    EXPECT_EQ(plates.ShowView(id, {"two"}), plate.Get());
    EXPECT_EQ(plate->Data.Name, "two");
    auto isAt = [&](Vec2 at) { return glm::distance(Vec2(plate->node.WorldPosition()), at) < 0.01f; };
    ring.monster.SetPosition({3, 1});
    ring.Ticks(10);
    EXPECT_TRUE(isAt({3, 1}));

    ring.monster.TakeDamage({.Damage = 1'000'000});
    ring.Ticks(10);
    EXPECT_TRUE(isAt({3, 1}));

    bool removed = false, acted = false;
    // All three delays start now. Hiding takes 20 ticks, removal comes 20 later, and the action
    // planned for 5 seconds is dropped with its view: the 300 ticks below are 7.5 seconds, so it
    // would have run by then.
    plates.HideViewWithDelay(id, 0.5f);
    plates.RemoveViewWithDelay(id, 1, [&] { removed = true; });
    plates.ViewActionWithDelay(id, 5, [&] { acted = true; });
    EXPECT_NEAR(ring.Lasts([&] { return plate->node.ActiveSelf(); }), 20, 2);
    EXPECT_NEAR(ring.Lasts([&] { return plates.HasView(id); }), 20, 2);
    EXPECT_TRUE(removed);
    ring.Ticks(300);
    EXPECT_FALSE(acted);
}

// ---- visuals --------------------------------------------------------------------------------------------------------

TEST(Effects, OnlyEssentialOnesShowWhenEffectsAreOff) {
    Watcher watcher;
    Match match({.screens = &watcher});
    std::vector<PooledRef<FieldEffect>> ice;
    // At most three of this effect show at once; the fourth spawn switches the oldest one off,
    // though its handle can still be used.
    for (int i = 0; i < 4; ++i) ice.push_back(EffectManager::Spawn("Fx_5002_Skill_Frozen", {0, 0}, {.lifeTime = 0}));
    EXPECT_EQ(std::ranges::count_if(ice, [](auto& effect) { return effect->node.Active(); }), 3);
    EXPECT_FALSE(ice[0]->node.Active());
    SettingController::Kept().IsIgnoreEffect.Set(true);
    // With effects off, Spawn returns an empty handle for an ordinary effect, so callers have to
    // test it before use.
    EXPECT_FALSE(EffectManager::Spawn("fx_buff_attackup01", {0, 0}));
    EXPECT_TRUE(EffectManager::Spawn("Fx_Legend_WarpTB", {0, 0}));
}

TEST(Body, IsResetForTheNextUnit) {
    Watcher watcher;
    Match match({.screens = &watcher});
    for (int i = 0; i < 2; ++i) match.Summon(1001);
    PlayerUnit& unit = match.Summon(1001);
    Node& scene = *unit.SceneObject();
    auto merges = [&] { return scene.FindBelow("rim")->Get<Image>()->material || scene.Find("merge")->ActiveSelf(); };
    unit.LookHorizontal(false);
    unit.ShowUpgradeAttackDamage();
    // Two buffs of one type share one effect, so together with the upgrade's own the body carries
    // 2.
    for (const char* id : {"one", "two"}) unit.Buff().AddReplace<Buff_AttackDamage>(id, 0, 0, {1});
    EXPECT_EQ(scene.GetAllBelow<FieldEffect>().size(), 2u);
    EXPECT_TRUE(merges());

    unit.Root().Despawn();
    match.Step();
    PlayerUnit& next = match.Summon(4003);
    ASSERT_EQ(next.SceneObject(), &scene);
    EXPECT_EQ(scene.GetAllBelow<FieldEffect>().size(), 0u);
    EXPECT_FALSE(merges());
    EXPECT_GT(next.SceneNode().Scale().x, 0);
}

TEST(Body, BuffEffectEndsWithItsBuffAfterAChangeOfBody) {
    Watcher watcher;
    Ring ring(1005, {.screens = &watcher});
    Node& scene = *ring.unit.SceneObject();
    scene.AddChild("second").Add<UnitBodyController>();
    ring.unit.Buff().AddReplace<Buff_AttackDamage>("before", 0, 0, {1});
    ring.unit.ChangeBody(1);
    ring.unit.Buff().AddReplace<Buff_AttackDamage>("after", 0, 0, {1});
    // Ending "before" leaves the effect in place because "after" still needs it, even though the
    // body changed between the two. Ending the last buff removes it.
    for (const char* id : {"before", "after"}) {
        EXPECT_EQ(scene.GetAllBelow<FieldEffect>().size(), 1u) << id;
        ring.unit.Buff().EndBuffObject(id);
    }
    EXPECT_EQ(scene.GetAllBelow<FieldEffect>().size(), 0u);
}

TEST(Body, AnAnimationShowsALastingEffectOnABone) {
    Watcher watcher;
    Ring ring(1005, {.screens = &watcher});
    UnitBodyController& body = *ring.unit.BodyController();
    auto effects = [&] { return ring.unit.SceneObject()->GetAllBelow<FieldEffect>(); };
    for (int i = 0; i < 2; ++i) body.Invoke("Effect", "fx_buff_attackup01");
    ASSERT_EQ(effects().size(), 1u);
    effects()[0]->Apply({.bone = "head"});  // The pool reuses this instance.
    body.Invoke("HideEffect", "fx_buff_attackup01");
    EXPECT_TRUE(effects().empty());
    body.Invoke("Effect", "fx_buff_attackup01");
    EXPECT_EQ(effects().at(0)->node.Parent()->name, "head");
}

TEST(Effects, HandlesOfEffectsAndAreasEndWithTheirUse) {
    Watcher watcher;
    Ring ring(1005, {.screens = &watcher});
    // A handle has to stand for one use and not for the instance: after the pool hands the same
    // node out again, the first handle must stay empty, or its owner would control someone else's
    // effect.
    auto check = [&](auto spawn) {
        auto first = spawn();
        ASSERT_TRUE(first);
        const Node* instance = &first->node;
        EXPECT_NEAR(ring.Lasts([&] { return static_cast<bool>(first); }), 20, 2);  // Half a game second.
        ring.Ticks(80);
        auto second = spawn();
        ASSERT_EQ(&second->node, instance) << "the pool reuses the instance";
        EXPECT_FALSE(first);
        EXPECT_FALSE(first == second);
    };
    check([] { return EffectManager::Spawn("fx_buff_attackup01", {0, 0}, {.lifeTime = 0.5f}); });
    check([&] { return BattleController::SpawnArea("aoe_2004_1", {0, 0}, {.cycle = 1, .interval = 0.5f}); });
}

TEST(Body, SwitchingShowsOneBodyAndKeepsTheFacing) {
    Ring ring;
    UnitBodyController* first = ring.unit.BodyController();
    auto& second = ring.unit.SceneObject()->AddChild("second").Add<UnitBodyController>();
    ring.unit.LookHorizontal(false);
    // The facing was set while the first body was shown and has to be carried over; it appears as
    // a negative x scale.
    ring.unit.ChangeBody(1);
    EXPECT_EQ(ring.unit.BodyController(), &second);
    EXPECT_TRUE(second.node.Active() && !first->node.Active() && second.node.Scale().x < 0);
    // There is no body 2, so the unit shows none. Despawning switches body 0 back on for the next
    // use.
    ring.unit.ChangeBody(2);
    EXPECT_FALSE(ring.unit.BodyController() || second.node.Active());
    ring.unit.Root().Despawn();
    EXPECT_TRUE(first->node.ActiveSelf());
}

TEST(Body, SkillsAndOtherAnimationsFindTheirClips) {
    using enum EUnitAnimation;
    Ring ring;
    for (EUnitAnimation kind : {Attack_1, Skill_1, Skill_3, Spawn, Dead, Action_1_Loop}) {
        EXPECT_GT(ring.unit.BodyController()->GetAnimationLength(kind), 0) << static_cast<int>(kind);
    }
}

TEST(Body, ItemShowsItsIconAndCount) {
    Match match;
    Ref<ItemUnit> model = ResourceAsset::InstantiateAsset<ItemUnit>("Player/item_unit");
    model->SetItem(101, 200);
    EXPECT_EQ(model->node.GetBelow<Label>()->Text(), "x 200");
    EXPECT_TRUE(model->node.FindBelow("art")->Get<Image>()->picture);
}

TEST(Body, AModelOnDisplayHasNoBattlePartsAndReturnsWhole) {
    Match match;
    Node& parent = Service<Stage>().Root().AddChild("display");
    parent.SetScale(200);
    for (std::string address : {UnitModel::AddressOf(11001), std::string("Monster/monster_1001")}) {
        UnitModel& model = UnitModel::Create(address, parent);
        Node& bar = model.node.GetBelow<HpBar>()->node;
        EXPECT_TRUE(model.node.FindBelow("art")->Get<Image>()->picture);
        // The parent is scaled by 200, yet the size stays near 0.75 and not 150, so it does not
        // depend on the parent's scale.
        EXPECT_NEAR(model.GetUnitSize(), 0.75f, 0.06f);
        EXPECT_FALSE(bar.ActiveSelf() || model.node.Get<Collider>()->Enabled());
        // Alters the model on purpose, so that the checks after FreeInstance show the shadow and
        // the facing being restored, along with the bar and the collider.
        model.SetShadow(false);
        model.LookHorizontal(false);

        ResourceAsset::FreeInstance(model);
        EXPECT_TRUE(bar.ActiveSelf() && model.node.Get<Collider>()->Enabled());
        EXPECT_TRUE(model.node.FindBelow("shadow")->ActiveSelf());
        EXPECT_GT(model.node.GetBelow<UnitBodyController>()->node.Scale().x, 0);
    }
}

TEST(Looks, EveryNamedEffectHasALayout) {
    Match match;
    std::set<std::string> names;
    // The raw strings need the delimiter re because the first pattern itself contains a bracket
    // followed by a quote. In code a name stands in quotes; in a table it follows a tab.
    std::regex inCode(R"re("((?:Fx|fx|aoe|projectile)_\w+)")re"), inTable(R"re(\t((?:Fx|fx|aoe|projectile)_\w+))re");
    auto gather = [&](const char* folder, const std::regex& pattern) {
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            std::string text = ReadFile(file.path());
            for (std::sregex_iterator found(text.begin(), text.end(), pattern), end; found != end; ++found) {
                names.insert((*found)[1]);
            }
        }
    };
    gather("Source/Battle/Skills", inCode);
    gather("Source/Battle/Units", inCode);
    gather("Content/Tables", inTable);
    ASSERT_GT(names.size(), 80u);
    for (const std::string& name : names) {
        std::string folder = name.starts_with("aoe")          ? "AOE/"
                             : name.starts_with("projectile") ? "Projectile/"
                                                              : "Effect/";
        EXPECT_TRUE(Build(folder + name, Service<Stage>().Root())) << name;
    }
    match.Run(1);
    EXPECT_EQ(match.errors, std::vector<std::string>());
}

}  // namespace

/*
 * Moves one runner through the show. Initialize gives it a model and must come before Run, which
 * uses the model without a test. Run starts a steady walk and, for a fake runner, a trap script
 * beside it; the script waits for the runner to reach the trap, then replaces the walk with a
 * throw or a pull. The scope holds the script, while the movements belong to the node and have to
 * be killed separately.
 */
#include "Screens/Shop/RecruitUnit.h"

#include "Battle/Units/ItemUnit.h"
#include "Data/Tables/Units.h"
#include "Engine/Motion/Tween.h"
#include "Framework/ResourceAsset.h"

REGISTER_COMPONENT(RecruitUnit);

void RecruitUnit::Initialize(const RecruitReward& given) {
    reward = given;
    Node& holder = *Ref(node.Find("model"));
    if (reward.ItemType != ItemType::Unit) {
        model = UnitModel::Create(UnitModel::ItemAddress, holder);
        // Type and id add up to one item number: type 300 with id 5 passes 305.
        model->node.GetOrAdd<ItemUnit>().SetItem(reward.ItemType + reward.ItemId, reward.Count);
        return;
    }
    model = UnitModel::Create(UnitModel::AddressOf(reward.ItemId), holder);
    model->LookHorizontal(false);

    EUnitGradeType grade = Table::PlayerUnit::Get(reward.ItemId)->Grade;
    if (grade != EUnitGradeType::Legend && grade != EUnitGradeType::Mythical) return;
    auto effect = EffectManager::Spawn(grade == EUnitGradeType::Legend ? "Fx_Recruit_Legend" : "Fx_Recruit_Myth",
                                       model->node.WorldPosition(), {.lifeTime = 0, .attach = &model->node});
    if (effect) effect->node.SetScale(1);  // In the model's units, not the world's.
}

void RecruitUnit::Run(float destinationX, GameSeconds duration, const Trap& trap) {
    model->Play(EUnitAnimation::Walk);
    Tween::Move(node, {destinationX, Tween::Same}, duration).Ease(Ease::Linear);
    if (!reward.IsFake) return;
    switch (trap.index) {
        case 1: return running.Start(RunTrapThrow(trap, 0, 1500, GameSeconds(0), GameSeconds(1)));
        // With the trap at 600 this one springs at 420, and the walk goes on for another 0.15 s
        // before the throw.
        case 2: return running.Start(RunTrapThrow(trap, -180, 2300, GameSeconds(0.15), GameSeconds(2)));
        default: return running.Start(RunTrapGrab(trap));
    }
}

void RecruitUnit::Stop() {
    // Both steps are needed: a waiting script could still start a new movement, and a movement
    // goes on without its script.
    running.End();
    Tween::KillAll(node);
    if (model) model->Play(EUnitAnimation::Idle);
}

// Checks once a frame and returns at once if the point is already passed. It moves nothing itself,
// so the walk must still be running.
Task<> RecruitUnit::Reach(float x) {
    while (node.Position().x < x) co_await NextFrame();
}

void RecruitUnit::LeaveGround() {
    Tween::KillAll(node);
    model->SetShadow(false);
    FieldEffect::HideAllBelow(model->node);
}

// The trap is taken by value because the coroutine goes on after Run, and the reference Run
// received, have ended.
Task<> RecruitUnit::RunTrapThrow(Trap trap, float offset, float landingX, GameSeconds delay, GameSeconds duration) {
    constexpr float Height = 2000, DegreesPerSecond = 1200;
    co_await Reach(trap.x + offset);
    trap.OnSpring();
    co_await Delay(delay);
    LeaveGround();
    model->Play(EUnitAnimation::Idle);
    model->node.SetPosition(Vec2(0, -model->GetUnitSize() / 2));  // It spins about its middle.
    Tween::Move(node, {landingX, Height}, duration).Ease(Ease::Linear);
    // At 1200 degrees per second each half turn takes 0.15 s.
    Tween::Rotate(node, 180, GameSpeed(DegreesPerSecond)).Ease(Ease::Linear).Loops(Tween::Endless, Repeat::Add);
}

Task<> RecruitUnit::RunTrapGrab(Trap trap) {
    constexpr float Offset = 130, PullBack = 50, Height = 150;
    co_await Reach(trap.x + Offset);
    LeaveGround();
    trap.OnSpring();
    Tween::Scale(node, 0, GameSeconds(1.5));
    // The pull ends after 1 s while the shrinking takes 1.5 s, so the runner vanishes in place.
    Tween::Move(node, {node.Position().x - PullBack, Height}, GameSeconds(1)).Ease(Ease::Linear);
}

void RecruitUnit::OnUpdate() {
    constexpr float ItemExit = 370;
    // Only item models disappear beyond this point; units stay visible.
    if (model && reward.ItemType != ItemType::Unit && node.Position().x >= ItemExit) Show(false);
}

void RecruitUnit::Despawned() {
    // The script uses the model, so it ends before the model is given back. The pointer becomes
    // null, which OnUpdate and Stop test for.
    running.End();
    ResourceAsset::FreeInstance(std::exchange(model, nullptr));
}

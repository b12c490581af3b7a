/*
 * Creates a replicated object on the match's owner and lets each peer build its own local area
 * from the replicated fields. The area reports entering, leaving and cycling units back through
 * Report(), which runs the owner's hook first and the one for every peer second. The owner counts
 * the remaining cycles down in replicated state, so a peer that builds its part later starts with
 * the cycles still left. Once the local area is gone, Tick() removes the object.
 */
#include "Battle/Field/NetAOEObject.h"

#include "Battle/Units/PlayerUnit.h"

void NetAOEObject::Spawn(std::string_view asset, Vec2 at, PlayerUnit& source, UnitBase* attach, const Param& param) {
    const auto* controller = BattleController::Instance();
    if (!controller || !controller->Mine()) return;
    // Captures ids, the seed and a copy of `param`, not the units, so it does not depend on a unit
    // still existing when it runs.
    auto setUp = [=, seed = source.Seed(), sourceId = source.ActorId(),
                  attachId = attach ? attach->ActorId() : 0](NetObject& object) {
        auto& area = *object.Part<NetAOEObject>();
        area.SourceActorId = sourceId;
        area.AttachActorId = attachId;
        area.Seed = seed;
        area.cycle = param.Cycle;
        area.Data = param;
    };
    std::string address = std::string(Folder) + std::string(asset);
    controller->Runner().Spawn(address, {.at = Vec3(at, 0), .followsHost = true, .before = setUp}).Detach();
}

std::function<void(UnitBase&)> NetAOEObject::Report(Hook onOwner, Hook everywhere) {
    return [=, self = Ref(this)](UnitBase& unit) {
        if (self && self->Mine()) (*self.*onOwner)(unit);
        // Tested a second time, because the owner's hook may have ended this object.
        if (self) (*self.*everywhere)(unit);
    };
}

void NetAOEObject::Spawned() {
    Param param = Data;
    auto eachCycle = [self = Ref(this),
                      report = Report(&NetAOEObject::OnCycleEvent, &NetAOEObject::OnCycleEventRender)](
                         const std::vector<UnitBase*>& inside) {
        // Counted before the hooks run: with Cycle = 5, the owner's hooks read 4 in the first
        // cycle.
        if (self && self->Mine()) --self->cycle;
        for (UnitBase* unit : inside) report(*unit);
    };
    // Cuts the folder off the address, so "AOE/aoe_default" gives "aoe_default".
    std::string_view asset = std::string_view(Root().Address()).substr(Folder.size());
    area = BattleController::SpawnArea(asset, Root().SpawnedAt(),
                                       {.filter = param.FilterType,
                                        .cycle = cycle,
                                        .interval = param.Interval,
                                        .attach = Controllers::GetOrNew<ActorContainer>().GetUnit(AttachActorId),
                                        .onEnter = Report(&NetAOEObject::OnEnter, &NetAOEObject::OnEnterRender),
                                        .onExit = Report(&NetAOEObject::OnExit, &NetAOEObject::OnExitRender),
                                        .onCycle = eachCycle});
}

void NetAOEObject::Tick() {
    if (!area) Root().Despawn();
}

// The model of a unit, a skin or a monster, by the address of its battle object ("Player/player_unit_5001",
// "Monster/monster_1003"). The battle takes its bodies from here, and the lobby shows the same models without a match:
//     WIDGET(ObjectSlot, preview);      UnitModel::Load(preview,
//     UnitModel::AddressOf(skinId)).Play(EUnitAnimation::Spawn); Ref<UnitModel> guard = UnitModel::Create("Monster/" +
//     row.SpecificName, parent);
#pragma once

#include "Battle/Field/Body.h"
#include "Data/Enums.h"
#include "Framework/ObjectPool.h"

class ObjectSlot;

// A model on display: it has its face and grade, but no collider, bars or game logic. It is about one world unit high
// and faces left. Return it with ResourceAsset::FreeInstance, which also hides the effects attached to it.
class UnitModel final : public Component, public IDespawned {
  public:
    static constexpr auto ItemAddress = "Player/item_unit";  // Has an ItemUnit, which gives it its face.
    static std::string AddressOf(int unitOrSkinId);          // Throws if neither table has the id.

    static UnitModel& Create(const std::string& address, Node& parent);
    static UnitModel& Load(ObjectSlot& slot, const std::string& address);  // Replaces the slot's object.

    void Play(EUnitAnimation kind);  // Walk loops until the next call; an attack or a skill returns to Idle.
    float GetAnimationLength(EUnitAnimation kind) const { return body->GetAnimationLength(kind); }
    void LookHorizontal(bool toLeft);
    void SetShadow(bool shown);
    float GetUnitSize() const;  // Its height, in its own units.

    void Despawned() override;

    // ---- shared with the battle's objects
    static const std::string& LayoutOf(const std::string& address);  // The layout of that name, or the general one.
    static void ShowFace(Node& model, const std::string& address);
    static void ShowGrade(Node& model, EUnitGradeType grade);  // The size, the rim and the colour of the base.

  private:
    static UnitModel& Display(Node& model, const std::string& address);
    void SetBattleParts(bool active);

    UnitBodyController* body = &*Ref(node.GetBelow<UnitBodyController>());  // Throws if the layout has none.
    std::vector<Ref<Node>> hiddenBars;
};

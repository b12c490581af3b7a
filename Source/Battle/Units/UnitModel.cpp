/*
 * Builds a model for display from an address. Create and Load instantiate the layout that LayoutOf
 * picks, and Display then adds the face and grade and switches the battle parts off. Instances may
 * be used again, so Despawned must undo what Display and the later calls have changed.
 */
#include "Battle/Units/UnitModel.h"

#include "Battle/Field/Bars.h"
#include "Battle/Units/UnitHelper.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Units.h"
#include "Engine/Physics/Collider.h"
#include "Engine/Ui/Image.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Ui/Widgets.h"

namespace {

constexpr std::string_view UnitPrefix = "Player/player_unit_";

// Compares the part after the first slash: "Monster/monster_1003" looks for "monster_1003".
// Without a slash, npos + 1 wraps to 0 and the whole address is compared.
template <class Row>
const Row* RowAt(std::string_view address) {
    std::string_view name = address.substr(address.find('/') + 1);
    for (const Row& row : Row::Items())
        if (row.SpecificName == name) return &row;
    return nullptr;
}

// A skin leads to the row of its unit, which supplies the grade.
const Table::PlayerUnit* UnitAt(std::string_view address) {
    const auto* skin = RowAt<Table::UnitSkin>(address);
    return skin ? Table::PlayerUnit::Get(skin->UnitId) : RowAt<Table::PlayerUnit>(address);
}

}  // namespace

const std::string& UnitModel::LayoutOf(const std::string& address) {
    if (address.starts_with("Player/")) return ResourceAsset::LayoutOr(address, "Player/Unit");
    const auto* row = RowAt<Table::Monster>(address);
    // Reads `row` unchecked, so it may run only behind the null test in the condition below.
    auto isItsMonster = [&](const Table::ChallengeMonster& challenge) { return challenge.MonsterId == row->Id; };
    if (row && std::ranges::any_of(Table::ChallengeMonster::Items(), isItsMonster))
        return ResourceAsset::LayoutOr(address, "Monster/Challenge");
    // Challenge monsters have been dealt with above, even those that are bosses. A monster without
    // a row gets the plain layout.
    return ResourceAsset::LayoutOr(address, row && row->IsBoss ? "Monster/Boss" : "Monster/Monster");
}

void UnitModel::ShowFace(Node& model, const std::string& address) {
    auto load = [&](std::string_view part, const std::string& picture) {
        // A layout may lack the part, but a node of that name must carry an Image.
        if (Node* found = model.FindBelow(part)) found->Get<Image>()->Load(picture);
    };
    if (address.starts_with(UnitPrefix)) {
        // "Player/player_unit_5001" leaves "5001", which names both the picture and the rim.
        std::string name = address.substr(UnitPrefix.size());
        load("art", "Model/" + name);
        load("rim", "Rim/" + name);
    } else if (const auto* monster = RowAt<Table::Monster>(address)) {
        load("art", fmt::format("Foe/{}", monster->Id));
    }
}

void UnitModel::ShowGrade(Node& model, EUnitGradeType grade) {
    Node* shadow = model.FindBelow("shadow");
    if (auto* base = shadow ? shadow->Get<Image>() : nullptr) {
        base->color = UnitHelper::GetColor(grade);
        // Must follow GetColor, which returns an opaque colour.
        base->color.a = 0.5f;
    }
    if (auto* looks = model.Get<Animator>()) looks->Play(EnumName(grade));
}

// ---- on display -----------------------------------------------------------------------------------------------------

std::string UnitModel::AddressOf(int unitOrSkinId) {
    // Skins are looked up first, so an id found in both tables means the skin.
    if (const auto* skin = Table::UnitSkin::Get(unitOrSkinId)) return "Player/" + skin->SpecificName;
    if (const auto* unit = Table::PlayerUnit::Get(unitOrSkinId)) return "Player/" + unit->SpecificName;
    throw std::out_of_range(fmt::format("there is no unit or skin {}", unitOrSkinId));
}

UnitModel& UnitModel::Create(const std::string& address, Node& parent) {
    Node& model = *ResourceAsset::InstantiateAsset(LayoutOf(address));
    model.SetParent(parent, Keep::Local);
    return Display(model, address);
}

UnitModel& UnitModel::Load(ObjectSlot& slot, const std::string& address) {
    slot.Load({});  // Different addresses may share a layout.
    return Display(*slot.Load(LayoutOf(address)), address);
}

UnitModel& UnitModel::Display(Node& model, const std::string& address) {
    auto& shown = model.GetOrAdd<UnitModel>();
    ShowFace(model, address);
    if (const auto* unit = UnitAt(address)) ShowGrade(model, unit->Grade);
    shown.SetBattleParts(false);
    return shown;
}

void UnitModel::SetBattleParts(bool active) {
    if (auto* collider = node.Get<Collider>()) collider->SetEnabled(active);
    // Brings back the bars of the last call before hiding them anew. Otherwise a second call with
    // false would find them inactive and forget them.
    for (const Ref<Node>& bar : std::exchange(hiddenBars, {})) bar->Show();
    if (active) return;
    for (HpBar* bar : node.GetAllBelow<HpBar>()) {
        // Only bars that were visible are noted, so those the layout itself keeps hidden stay
        // hidden later.
        if (bar->node.ActiveSelf()) hiddenBars.emplace_back(bar->node);
        bar->Show(false);
    }
}

void UnitModel::Play(EUnitAnimation kind) {
    Animator& animator = *body->GetAnimator();
    animator.Set("MoveSpeed", kind == EUnitAnimation::Walk ? 1 : 0);
    animator.Restart(EnumName(kind));
}

void UnitModel::LookHorizontal(bool toLeft) {
    // The artwork faces left. Starting from the absolute scale lets the same call be repeated
    // without flipping: 0.8 stays 0.8 to the left and becomes -0.8 to the right.
    Vec2 scale = glm::abs(body->node.Scale());
    body->node.SetScale({toLeft ? scale.x : -scale.x, scale.y});
}

float UnitModel::GetUnitSize() const {
    const auto* circle = node.Get<CircleCollider>();
    // The diameter of the collider, or 1 for a model without a round one.
    return circle ? circle->Radius() * 2 : 1;
}

void UnitModel::SetShadow(bool shown) {
    if (Node* shadow = node.FindBelow("shadow")) shadow->Show(shown);
}

void UnitModel::Despawned() {
    FieldEffect::HideAllBelow(node);
    body->GetAnimator()->Set("MoveSpeed", 0);
    body->Release();
    SetShadow(true);
    // A battle object may get this instance next and needs its collider and bars.
    SetBattleParts(true);
}

// Descriptions opened by a tap: a tooltip that closes at the next press, or the popup of a relic or a unit.
//     ShowItemDescription(item, icon.node.WorldPosition()).Detach();
#pragma once

#include "Framework/ItemParam.h"
#include "Framework/Ui/View.h"

namespace Table {
struct Item;
struct PlayerUnit;
struct Relic;
}  // namespace Table

// Completes when the description closes, or at once if the item has none.
Task<> ShowItemDescription(ItemParam item, Vec2 position, Vec2 offset = {0, 0});

// ---- the popups of units and relics ---------------------------------------------------------------------------------

struct UnitInformationParam {
    const Table::PlayerUnit* TableData = nullptr;
    bool IsTrans = false;  // Shows the unit's transformed form.
    bool ShowButton = false, ShowQuickArrows = false;
};

struct RelicInformationParam {
    const Table::Relic* TableData = nullptr;
    bool ShowButton = true, ShowQuickArrows = false;
    static RelicInformationParam Example();
};

// ---- tooltips -------------------------------------------------------------------------------------------------------

void PlaceInView(Node& root, Vec2 position, Vec2 offset);  // Moves it to a world position, clear of the screen's sides.

template <class TParam>
class DescriptionView : public AnimationView<TParam> {
  public:
    void OnOpen(const TParam&) override {
        BackManager::CloseFirst(*this);
        if (this->animator) this->animator->Restart("Show");
    }
    void OnUpdate() override {
        if (this->IsShow() && Service<Pointer>().WentDown()) this->SetActive(false);
    }

  protected:
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, root);
    void Place(Vec2 position, Vec2 offset = {0, 0}) { PlaceInView(root, position, offset); }
};

struct ItemDescriptionParam {
    const Table::Item* TableData = nullptr;
    Vec2 Position{0, 0};
    Vec2 Offset{0, 0};
    std::string Text() const;
    static ItemDescriptionParam Example();
};
class ItemDescriptionPopup final : public DescriptionView<ItemDescriptionParam> {
    WIDGET(Label, descriptionText);
    void OnRefresh(const Param& param) override;
};

// A tooltip with any text. No screen opens it.
struct DescriptionParam {
    std::string Text;  // Empty keeps the previous text.
    std::optional<Vec2> Position;
    static DescriptionParam Example() { return {.Text = "今日首胜，奖励翻倍！"}; }
};
class DescriptionPopup final : public DescriptionView<DescriptionParam> {
    WIDGET(Label, descriptionText);
    void OnRefresh(const Param& param) override;
};

struct ActivityDescriptionParam {
    Vec2 Position{0, 0};
    Vec2 Offset{0, 0};
};
// Its texts come from the layout.
class ActivityDescriptionPopup final : public DescriptionView<ActivityDescriptionParam> {
    void OnRefresh(const Param& param) override { Place(param.Position, param.Offset); }
};

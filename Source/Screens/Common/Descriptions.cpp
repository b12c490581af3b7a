/*
 * Chooses which description an item gets and fills and places the tooltips. ShowItemDescription()
 * sends relics and units to their information popups and other items to ItemDescriptionPopup. The
 * tooltips set their text first and then go through PlaceInView().
 */
#include "Screens/Common/Descriptions.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Engine/Draw/Camera.h"

REGISTER_SCREEN(ItemDescriptionPopup);
REGISTER_SCREEN(DescriptionPopup);
REGISTER_SCREEN(ActivityDescriptionPopup);

Task<> ShowItemDescription(ItemParam item, Vec2 position, Vec2 offset) {
    if (item.ItemType == ItemParam::Relic) {
        co_await Open(RelicInformationParam{.TableData = Table::Relic::Get(item.ItemId), .ShowButton = false});
    } else if (item.ItemType == ItemParam::Unit) {
        co_await Open(UnitInformationParam{.TableData = Table::PlayerUnit::Get(item.ItemId)});
    } else {
        // Type 1 has a single row, whatever the item's id. For other types the row's id is the
        // sum: type 100 with id 5 reads row 105.
        auto* row = Table::Item::Get(item.ItemType == 1 ? 1 : item.ItemType + item.ItemId);
        if (row && !row->Description.empty()) co_await Open(ItemDescriptionParam{row, position, offset});
    }
}

void PlaceInView(Node& root, Vec2 position, Vec2 offset) {
    const Camera& camera = *Service<Stage>().MainCamera;
    // The root may stray a quarter of the view's width from its middle: with a width of 20 around
    // 0, x = 8 becomes 5. The height isn't limited.
    float middle = camera.node.WorldPosition().x, reach = camera.WorldSize().x / 4;
    root.SetWorldPosition(Vec2(std::clamp(position.x, middle - reach, middle + reach), position.y));
    // The offset is added after the clamp and in the parent's units, so it can shift the root
    // beyond that range.
    root.SetPosition(Vec2(root.Position()) + offset);
}

std::string ItemDescriptionParam::Text() const {
    return fmt::format("<color=#AB6000>[{}]</color> {}", LocalizationManager::GetText(TableData->Name),
                       LocalizationManager::GetText(TableData->Description));
}
ItemDescriptionParam ItemDescriptionParam::Example() { return {Table::Item::Get(101)}; }

void ItemDescriptionPopup::OnRefresh(const Param& param) {
    if (param.TableData) descriptionText.SetText(param.Text(), true);
    Place(param.Position, param.Offset);
}

void DescriptionPopup::OnRefresh(const Param& param) {
    if (!param.Text.empty()) descriptionText.SetText(param.Text);
    // Without a position the tooltip stays where it was last placed.
    if (param.Position) Place(*param.Position);
}

/*
 * Shows an item's icon and its count, such as x 5, on the prefab's art and countText nodes.
 */
#include "Battle/Units/ItemUnit.h"

#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/ItemParam.h"

REGISTER_COMPONENT(ItemUnit);

void ItemUnit::SetItem(int itemId, int count) {
    Ref(node.FindBelow("art"))->GetOrAdd<Image>().Load(ItemParam::MakeParam(itemId, count).IconPath());
    Ref(node.FindBelow("countText"))->GetOrAdd<Label>().Set("x {0}", count);
}

#include "Battle/Units/ItemUnit.h"

#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/ItemParam.h"

REGISTER_COMPONENT(ItemUnit);

void ItemUnit::SetItem(int itemId, int count) {
    node.FindBelow("art")->Get<Image>()->Load(ItemParam::MakeParam(itemId, count).IconPath());
    node.FindBelow("countText")->Get<Label>()->Set("x {0}", count);
}

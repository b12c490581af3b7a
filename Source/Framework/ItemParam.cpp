/*
 * Finds the name and icons of an item in the tables. ItemType picks the table: relics and units
 * are looked up by ItemId, while everything else uses the Item row of its type. A missing row
 * gives an empty text.
 */
#include "Framework/ItemParam.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Framework/LocalizationManager.h"

template <class Row>
static std::string Of(const Row* row, auto get) {
    return row ? std::invoke(get, *row) : std::string();
}

std::string ItemParam::NameText() const {
    std::string key = ItemType == Relic  ? Of(Table::Relic::Get(ItemId), &Table::Relic::TitleName)
                      : ItemType == Unit ? Of(Table::PlayerUnit::Get(ItemId), &Table::PlayerUnit::Name)
                                         : Of(Table::Item::Get(ItemType), &Table::Item::Name);
    return key.empty() ? key : LocalizationManager::GetText(key);
}

std::string ItemParam::IconPath() const {
    const Table::Item* item = Table::Item::Get(ItemType);
    // Relics and units need an Item row for their type too, although their icon comes from their
    // own table.
    if (!item) return {};
    if (ItemType == Relic) return Of(Table::Relic::Get(ItemId), &Table::Relic::IconImagePath);
    if (ItemType == Unit) return Of(Table::PlayerUnit::Get(ItemId), &Table::PlayerUnit::ThumbnailResoucePath);
    // With HasSubId the path is a format text that ItemId completes.
    return item->HasSubId ? Format(item->IconResourcePath(), ItemId) : item->IconResourcePath();
}

std::string ItemParam::HighQualityIconPath() const {
    return Of(Table::Item::Get(ItemType), &Table::Item::HighQualityIconPath);
}

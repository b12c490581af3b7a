/*
 * Fills a popup with one row for each available relic, all with the same chance.
 */
#include "Screens/Shop/RelicProbilityPopup.h"

#include "Data/Tables/Collection.h"
#include "Screens/Common/Grow.h"

REGISTER_SCREEN(RelicProbilityItemView);
REGISTER_SCREEN(RelicProbilityPopup);

RelicProbilityItemParam RelicProbilityItemParam::Example() { return {&Table::Relic::Items().front(), 12.5f}; }

void RelicProbilityItemView::OnRefresh(const Param& param) {
    iconImage.Load(param.TableData->IconImagePath());
    nameText.Say(param.TableData->TitleName);
    chanceText.Set("{0:0.###}%", param.Percentage);
}

// The content rules make sure that a relic box gives every relic the same weight.
void RelicProbilityPopup::OnRefresh(const Param&) {
    auto relics = Table::Relic::Availiable();
    // Comes before Fill, so that there is a row for each relic.
    Grow(rows, relics.size(), rowRoot);
    rows.Fill(relics, [&](const Table::Relic* relic) {
        // Forty relics give 2.5% each. An empty list never gets here, so nothing is divided by
        // zero.
        return RelicProbilityItemParam{relic, 1.0f / static_cast<float>(relics.size()) * 100};
    });
}

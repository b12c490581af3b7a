/*
 * Draws the relic tab's cards in their two sections and keeps the key counter current. While the
 * tab is open, a change of goods updates only the counter, whereas the collection's signal redraws
 * everything. Tapping a card opens the information popup and waits for it to close.
 */
#include "Screens/Collection/RelicTabView.h"

#include "Data/Tables/Collection.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Screens/Collection/CollectionOrder.h"
#include "Screens/Collection/RelicInformationPopup.h"
#include "Screens/Lobby/Lobby.h"

REGISTER_SCREEN(RelicTabView);

void RelicTabView::OnRefresh(const Param&) {
    sections.Fill(
        relicItemViews, Table::Relic::Availiable(),
        [](const Table::Relic* relic) { return OutGameClient::Role().RelicIsOwned(relic->Id); },
        [this](const Table::Relic* relic) {
            return RelicItemParam{.TableData = relic,
                                  .OnClick = {this, &RelicTabView::OnClickRelicItem},
                                  .IsNew = Controller::Reddot::CanNewRelic(relic->Id)};
        });
    RefreshKeys();
}

void RelicTabView::OnOpen(const Param&) {
    for (RelicItemView& card : relicItemViews) card.PlayShowAnimation();
    showing.Listen(EventManager::Of(GlobalSignal::Event_Goods_Changed), {this, &RelicTabView::OnGoodsChanged});
    showing.Listen(EventManager::Of(CollectionOrder::Changed), {this, &RelicTabView::Redraw});
}

// The new marks are cleared on leaving, so they stay readable while the tab is open. A card's own
// mark goes earlier, when its popup opens.
void RelicTabView::OnBeforeHide() {
    if (Controller::Reddot::CanNewRelic()) MarkAllSeen(SeenKind::Relic);
}

void RelicTabView::RefreshKeys() { relicKeyText.Set("{0}", OutGameClient::Role().GetItemCount(ItemType::RelicKey)); }

void RelicTabView::OnClickGoToFishPool() { Lobby::MoveToFishPool(); }

Task<> RelicTabView::OnClickRelicItem(RelicItemView& card) {
    informationPopup = Popups().Get<RelicInformationPopup>();
    co_await informationPopup->ShowAndWait({.TableData = card.Data.TableData, .ShowQuickArrows = true});
    // An upgrade made in the open popup redraws only that popup, so the cards catch up here, once
    // it has closed.
    Redraw();
}

SCREEN_EXAMPLE(RelicTabView, Collected) { return {}; }
SCREEN_EXAMPLE(RelicTabView, Empty) {
    OutGameClient::Role().relics.clear();
    return {};
}

/*
 * Runs a unit's wardrobe, the purchase check and the showcase popup. In the wardrobe, `selected`
 * is the look being previewed, which may differ from the one worn or not be owned yet. Select is
 * the central step: it stores the look, loads its model and redraws the cards and the change
 * button. Wearing and buying both wait for the server and then come back through Select, provided
 * that the popup is still showing.
 */
#include "Screens/Collection/SkinChangePopup.h"

#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "OutGame/Seen.h"
#include "Screens/Common/Grow.h"

REGISTER_SCREEN(SkinChangePopup);
REGISTER_SCREEN(SkinBuyCheckPopup);
REGISTER_SCREEN(SkinPreviewPopup);

// ---- SkinChangePopup ------------------------------------------------------------------------------------------------

std::vector<SkinChangePopup::Skin> SkinChangePopup::Looks() const {
    // The null entry stands for the base look and is there even for a unit without skins, so a
    // unit with two skins gets three cards.
    std::vector<Skin> looks{nullptr};
    for (const Table::UnitSkin& skin : Table::UnitSkin::Items()) {
        if (skin.UnitId == Data.PlayerUnitId) looks.push_back(&skin);
    }
    return looks;
}

SkinChangePopup::Skin SkinChangePopup::Worn() const {
    // The stored id may not name a skin of this unit, and then the base look counts as worn.
    Skin skin = Table::UnitSkin::Get(OutGameClient::Role().GetUnitCurrentSkin(Data.PlayerUnitId));
    return skin && skin->UnitId == Data.PlayerUnitId ? skin : nullptr;
}

// The base look goes by the unit's own id: for unit 5009, null gives 5009 and skin 15009 gives
// 15009.
int SkinChangePopup::IdOf(Skin skin) const { return skin ? skin->Id : Data.PlayerUnitId; }

void SkinChangePopup::OnRefresh(const Param& param) {
    const auto* unit = Table::PlayerUnit::Get(param.PlayerUnitId);
    auto looks = Looks();
    Grow(SkinItems, looks.size(), skinRoot);
    SkinItems.Fill(looks, [&](Skin skin) {
        return SkinItemParam{.TableData = skin,
                             .unitId = param.PlayerUnitId,
                             .OnClickItem = {this, &SkinChangePopup::Select, skin},
                             .OnClickBuy = {this, &SkinChangePopup::OnClickBuy, skin},
                             .isOriginSkin = !skin,
                             .isSelect = skin == selected,
                             .hasChange = unit && unit->IsPreviewTrans};
    });
    // The base look needs no purchase. The button appears only for a look that is owned and not
    // already worn, so previewing an unowned skin offers no change.
    bool owned = !selected || OutGameClient::Role().HasUnitSkin(param.PlayerUnitId, selected->Id);
    ChangeButton.RefreshIf(owned && selected != Worn(), {.OnClick = {this, &SkinChangePopup::OnClickChange}});
}

void SkinChangePopup::OnOpen(const Param&) {
    showing.Listen(EventManager::Of(GlobalSignal::Event_Close_RewardResultPopup), {this, &SkinChangePopup::Reselect});
    Select(Worn());
}

void SkinChangePopup::Select(Skin skin) {
    // Must be set before Redraw, since OnRefresh reads it to mark the card and to decide on the
    // button.
    selected = skin;
    if (skin) MarkSeen(SeenKind::Skin, skin->Id);
    EventManager::emit(GlobalSignal::Event_Refresh_Main_Reddot);
    Controller::Reddot::Refresh();
    UnitModel::Load(SkinSpawnRoot, UnitModel::AddressOf(IdOf(skin))).Play(EUnitAnimation::Spawn);
    Redraw();
}

// Loads the selected model afresh after a reward popup or a purchase. Once the wardrobe is hidden
// it does nothing, so no model returns to the slot that OnHide emptied.
void SkinChangePopup::Reselect() {
    if (IsShow()) Select(selected);
}

Task<> SkinChangePopup::OnClickChange() {
    // The unit information must redraw even if this popup has closed meanwhile.
    bool changed = co_await Controller::Unit::SetUnitSkin(Data.PlayerUnitId, IdOf(selected));
    Toast::Show(LocalizationManager::GetText(changed ? "popup_skin_tips_1" : "skin_change_failed"));
    // Selecting reads the worn look back from the role instead of assuming that it is the one
    // requested. After a failure the player's preview stays selected.
    if (changed && IsShow())
        Select(Worn());
    else
        Redraw();
    EventManager::emit(GlobalSignal::Event_SkinChange);
}

Task<> SkinChangePopup::OnClickBuy(Skin skin) {
    // The base look has no record and can't be bought.
    if (skin) co_await Open(SkinBuyCheckParam{skin, {this, &SkinChangePopup::BuySkin, skin}});
}

Task<> SkinChangePopup::BuySkin(Skin skin) {
    // Read before the purchase, because afterwards the player may own the skin and the reward
    // popup would not show it as new.
    bool isNew = !OutGameClient::Role().HasUnitSkin(skin->UnitId, skin->Id);
    if (!co_await Controller::Unit::BuySkin(skin->Id)) co_return;
    Toast::Show(LocalizationManager::GetText("skin_bought"));
    // Takes the preview model away while the reward popup is open; Reselect below brings it back.
    SkinSpawnRoot.Load({});
    co_await Open(GiveSkinParam{.TableData = skin, .isNew = isNew});
    MarkSeen(SeenKind::Skin, skin->Id);
    Reselect();
}

SCREEN_EXAMPLE(SkinChangePopup, Worn) {
    OutGameClient::Role().units[5009] = {.id = 5009, .level = 3};
    OutGameClient::Role().units[5009].skins = {15009};
    OutGameClient::Role().units[5009].curSkin = 15009;
    return {5009};
}
SCREEN_EXAMPLE(SkinChangePopup, ForSale) { return {2001}; }
SCREEN_EXAMPLE(SkinChangePopup, WithoutSkins) { return {1002}; }

// ---- SkinBuyCheckPopup ----------------------------------------------------------------------------------------------

SkinBuyCheckParam SkinBuyCheckParam::Example() { return {.TableData = Table::UnitSkin::Get(12001)}; }

// Needs a skin record, as TableData is dereferenced without a check.
void SkinBuyCheckPopup::OnRefresh(const Param& param) {
    const Table::UnitSkin& skin = *param.TableData;
    const auto* currency = Table::Item::Get(skin.CostId);  // A free skin has none.
    skinItemView.Refresh({.TableData = &skin, .unitId = skin.UnitId});
    currency ? priceText.Set("{0}", skin.Price) : priceText.Say("title_free");
    priceIcon.Show(currency);
    if (currency) priceIcon.Load(currency->IconResourcePath());
    buyButton.Refresh({.OnClick = {this, &SkinBuyCheckPopup::OnClickBuy}, .Spends = true});
    topGoodsView.Refresh({{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
}

void SkinBuyCheckPopup::OnClickBuy() {
    Data.OnClickBuy();
    Hide();
}

// ---- SkinPreviewPopup -----------------------------------------------------------------------------------------------

void SkinPreviewPopup::OnOpen(const Param& param) {
    // Removes the previous showcase first, so that opening the popup again never stacks two under
    // the same node.
    SkinSpawnRoot.DestroyChildren();
    Build(param.Showcase(), SkinSpawnRoot);
}

/*
 * Draws a skin card from the table row and the player's role. OnRefresh first works out who owns
 * what, then derives every widget's visibility from those few flags, so a change to a flag affects
 * several widgets at once.
 */
#include "Screens/Common/SkinItemView.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(SkinItemView);

SCREEN_EXAMPLE(SkinItemView, SkinItemViewSmall) {
    return {.TableData = SkinItemParam::Example().TableData, .useHeadIcon = true};
}

SkinItemParam SkinItemParam::Example() {
    const auto& rows = Table::UnitSkin::Items();
    return rows.empty() ? SkinItemParam{} : SkinItemParam{.TableData = &rows.front(), .unitId = rows.front().UnitId};
}

std::string SkinPreviewParam::Showcase() const { return fmt::format("PlayerUnit/SkinSKill/VideoSkill_{}", SkinId); }

void SkinItemView::OnRefresh(const Param& param) {
    const auto* skin = param.isOriginSkin ? nullptr : param.TableData;
    const auto* unit = Table::PlayerUnit::Get(param.unitId);
    const GDRole& role = OutGameClient::Role();
    // The base look borrows the unit's id, so one icon path serves both cases.
    int id = skin ? skin->Id : param.unitId, worn = role.GetUnitCurrentSkin(param.unitId);
    bool owned = !skin || role.HasUnitSkin(param.unitId, id), unitOwned = role.IsUnitOwned(param.unitId);
    bool inOffer =
        skin && skin->PayType == ESkinPayType::IAP;  // It has no price, and the server doesn't sell it alone.
    // The buy button takes the place of the name, so this flag drives both, and it also picks
    // between the two selection frames.
    bool toBuy = param.isSelect && !owned && unitOwned && !inOffer;

    // The base look counts as owned, which hides its price, so the price widgets need no update
    // for it.
    if (skin) {
        bgImage.Load(fmt::format("UI/Grade/{}", static_cast<int>(skin->Grade)));
        const auto* cost = Table::Item::Get(skin->CostId);  // A free skin has none.
        priceIcon.Show(cost);
        if (cost) priceIcon.Load(cost->IconResourcePath());
        cost ? priceText.Set("{0}", skin->Price) : priceText.Say("title_free");
    }
    // The small icon wins over hasChange. The pattern is picked at run time, so fmt::runtime is
    // needed to skip the compile-time check.
    iconImage.Load(fmt::format(fmt::runtime(param.useHeadIcon ? "Icon/PlayerUnit/icon_player_unit_{}"
                                            : param.hasChange ? "Icon/PlayerUnit/icon_{}_uiprofile_skin"
                                                              : "Icon/PlayerUnit/icon_{}_uiprofile"),
                               id));
    nameText.Show(!toBuy);
    nameText.Say(skin ? skin->Name : unit ? unit->Name : "");
    priceRoot.Show(!owned && !inOffer);
    offerRoot.Show(!owned && inOffer);
    Lock.Show(!owned);
    // With no skin worn, `worn` is below 1 and the base card gets the mark; with 15009 worn, the
    // card of skin 15009 gets it.
    UsingTips.Show(id == worn || (!skin && worn < 1));
    SelectBg.Show(toBuy);
    SelectBgOwn.Show(param.isSelect && !toBuy);
    redDot.Show(skin && owned && !role.config.IsSeenSkins(id));
    buyButton.Show(toBuy);
    videoButton.Show(skin && param.isSelect && skin->Grade > ESkinGradeType::Epic);
    if (param.isSelect && animator) animator->Restart("Show");
}

// The video button is shown only on a card that has a skin, so TableData is set here.
Task<> SkinItemView::OnClickVideoAsync() { co_await Open(SkinPreviewParam{Data.TableData->Id}); }

/*
 * Fills the relic popup from one record and the player's progress with it, and runs the upgrade.
 * Arrow taps go through ShowRelic, which refreshes the same popup with a neighbouring record. Data
 * can therefore change while an upgrade waits for the server, and OnClickUpgrade checks for that
 * before it plays its effect.
 */
#include "Screens/Collection/RelicInformationPopup.h"

#include "Battle/Units/UnitTexts.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/SoundController.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Relic.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Screens/Collection/CollectionOrder.h"
#include "Screens/Common/UpgradeProgress.h"

REGISTER_SCREEN(RelicInformationPopup);

RelicInformationParam RelicInformationParam::Example() {
    return {.TableData = &Table::Relic::Items().front(), .ShowQuickArrows = true};
}

void RelicInformationPopup::OnRefresh(const Param& param) {
    if (!param.TableData) return Hide();  // A reward may name a relic that the tables lack.
    const Table::Relic& relic = *param.TableData;
    auto progress = UpgradeProgress::OfRelic(relic.Id);

    topGoodsView.Refresh({{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
    titleText.Say(relic.TitleName);
    iconImage.Load(relic.IconImagePath());
    levelText.Set("{0}", progress.level);
    progress.Draw(gaugeView);
    upgradeRoot.Show(progress.ready);
    descriptionText.SetText(RelicTextExtensions::GetDescription(relic, progress.level));
    description2Text.Say(relic.Description2);

    upgradeButton.RefreshIf(param.ShowButton && progress.owned && !progress.max,
                            progress.PriceButton({this, &RelicInformationPopup::OnClickUpgrade}));

    // The arrows stay within the relic's own section, owned or not. An empty list makes Walk hide
    // them.
    auto siblings = param.ShowQuickArrows ? CollectionOrder::Relics(progress.owned) : Table::Relic::List();
    quickArrows.Walk(siblings, &relic, this, &RelicInformationPopup::ShowRelic);
}

void RelicInformationPopup::OnOpen(const Param& param) {
    upgradeEffect.Stop();
    if (param.TableData) MarkSeen(SeenKind::Relic, param.TableData->Id);
    Controller::Reddot::Refresh();
}

void RelicInformationPopup::ShowRelic(const Table::Relic* relic) {
    // ShowButton is carried over, so a popup opened without the upgrade button doesn't gain one
    // through an arrow.
    Refresh({.TableData = relic, .ShowButton = Data.ShowButton, .ShowQuickArrows = true});
}

Task<> RelicInformationPopup::OnClickUpgrade() {
    if (Service<LastTap>().IsHasty()) co_return;  // The tap was meant for the card.
    // Kept for the comparison after the wait, when Data may already name another relic.
    const Table::Relic* relic = Data.TableData;
    if (!co_await Controller::Relic::UpgradeRelic(relic->Id)) co_return;
    // Comes before the check below, because a closed popup still has to pass the change on to the
    // tab.
    CollectionOrder::RedrawAfterAction(*this);
    if (!IsShow() || Data.TableData != relic) co_return;  // The player has closed the popup or tapped an arrow.
    upgradeEffect.Play();
    SoundController::Play("outgame_relic_upgrade", {.Volume = 0.5f});
}

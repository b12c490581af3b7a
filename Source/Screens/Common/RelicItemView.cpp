/*
 * Draws a relic card from its table row and the player's progress, which UpgradeProgress supplies.
 * The same card serves owned relics and rewards: a GiveCount above 0 marks a reward, which shows
 * that count and isn't greyed or locked even if the player lacks the relic.
 */
#include "Screens/Common/RelicItemView.h"

#include "Data/Tables/Collection.h"
#include "Engine/Assets/Assets.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/UpgradeProgress.h"

REGISTER_SCREEN(RelicItemView);

SCREEN_EXAMPLE(RelicItemView, RelicItemViewSmall) {
    return {.TableData = RelicItemParam::Example().TableData, .GiveCount = 120, .IsNew = false};
}

RelicItemParam RelicItemParam::Example() {
    const auto& rows = Table::Relic::Items();
    return {.TableData = rows.empty() ? nullptr : &rows.front()};
}

void RelicItemView::OnRefresh(const Param& param) {
    if (!param.TableData) return iconImage.Load({});
    int id = param.TableData->Id;
    auto progress = UpgradeProgress::OfRelic(id);

    nameText.Say(param.TableData->TitleName);
    levelText.Set("Lv.{0}", progress.level);
    progress.Draw(gaugeView);
    iconImage.Load(param.TableData->IconImagePath());
    const bool isLocked = !progress.owned && param.GiveCount == 0;  // A reward is shown in its colours.
    // Null restores the colours when a reused card was grey before.
    iconImage.material = isLocked ? Service<Assets>().Load<Material>("Materials/Gray") : nullptr;
    lockRoot.Show(isLocked);
    giveCountText.Show(param.GiveCount > 0);
    giveCountText.Set("{0}", param.GiveCount);
    // An explicit false from the caller also overrides the player data; only an empty IsNew falls
    // back to it.
    newRoot.Show(param.IsNew.value_or(OutGameClient::Role().RelicIsNew(id)));
    upgradeReddot.Show(progress.ready);
    normalArrow.Show(!progress.ready && !progress.max);
    if (param.PlayAnim) PlayShowAnimation();
}

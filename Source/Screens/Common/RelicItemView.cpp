#include "Screens/Common/RelicItemView.h"

#include "Data/Tables/Collection.h"
#include "Engine/Assets/Assets.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(RelicItemView);

RelicItemParam RelicItemParam::Example() {
    const auto& rows = Table::Relic::Items();
    return {.TableData = rows.empty() ? nullptr : &rows.front()};
}

void RelicItemView::OnRefresh(const Param& param) {
    if (!param.TableData) return iconImage.Load({});
    int id = param.TableData->Id;
    const GDRole& role = OutGameClient::Role();
    const GDRelic* owned = role.GetRelic(id);
    bool has = owned && owned->level > 0, most = role.RelicIsMaxLevel(id), ready = role.RelicCanUpgrade(id);
    int level = owned ? owned->level : 1, count = owned ? owned->quantity : 0,
        needed = Table::RelicConfig::GetNeedCount(level);

    nameText.SetText(LocalizationManager::GetText(param.TableData->TitleName));
    levelText.Set("Lv.{0}", level);
    if (most)
        gaugeView.Set(1, "Max");
    else
        gaugeView.Set(needed ? static_cast<float>(count) / static_cast<float>(needed) : 0, "{0}/{1}", count, needed);
    iconImage.Load(param.TableData->IconImagePath());
    iconImage.material = has ? nullptr : Service<Assets>().Load<Material>("Materials/Gray");
    lockRoot.Show(!has);
    giveCountText.Show(param.GiveCount > 0);
    giveCountText.Set("x{0}", param.GiveCount);
    newRoot.Show(param.IsNew.value_or(role.RelicIsNew(id)));
    upgradeReddot.Show(ready);
    normalArrow.Show(!ready && !most);
    if (param.PlayAnim) PlayShowAnimation();
}

#include "Screens/Common/UnitItemView.h"

#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(UnitItemView);

SCREEN_EXAMPLE(UnitItemView, UnitItemViewSmall) {
    return {.TableData = UnitItemParam::Example().TableData, .IsNew = false, .GiveCount = 120, .IsThumbnail = true};
}

UnitItemParam UnitItemParam::Example() {
    const auto& rows = Table::PlayerUnit::Items();
    return {.TableData = rows.empty() ? nullptr : &rows.front()};
}

void UnitItemView::OnRefresh(const Param& param) {
    if (!param.TableData) return iconImage.Load({});
    const auto& unit = *param.TableData;
    gradeImage.Load(fmt::format("UI/Grade/{}", static_cast<int>(unit.Grade)));
    iconImage.Load(IconPath(param));
    nameText.Say(unit.NameChange());
    RefreshOwned(param);

    newRoot.Show(param.IsNew.value_or(Controller::Reddot::CanNewUnit(unit.Id)));
    skinRedDot.Show(Controller::Reddot::CanNewUnitSkin(unit.Id));
    mythicalEffectRoot.Show(unit.IsMythical());
    giveCountText.Show(param.GiveCount > 0);
    giveCountText.Set("x{0}", param.GiveCount);
    mythPriceRoot.Show(param.isShowPrice);
    if (unit.HasMythical()) mythPriceText.Set("{0}", unit.Mythical->Price);
    favoriteButton.Show(param.IsHideFavorite);
    bool waits = unit.UnlockType != EUnlockType::None && !ConditionHelper::IsWaveCleanOk(unit);
    waveLockText.Show(waits);
    if (param.PlayAnim) PlayAnim();
}

void UnitItemView::RefreshOwned(const Param& param) {
    const auto& unit = *param.TableData;
    const GDRole& role = OutGameClient::Role();
    const GDUnit* owned = role.GetUnit(unit.Id);
    bool has = owned && owned->level > 0;
    iconImage.material = has ? nullptr : Service<Assets>().Load<Material>("Materials/Gray");
    lockView.Show(!has);

    int level = owned ? owned->level : 1;
    levelRoot.Show(!param.isShowPrice);
    levelText.Set("Lv.{0}", level);

    bool most = role.IsMaxLevel(unit.Id), ready = Controller::Unit::CanUpgrade(unit.Id);
    int count = unit.HasMythical() ? role.GetItemCount(104) : owned ? owned->quantity : 0;
    int needed = Table::UnitConfig::GetNeedCount(unit.Grade, level);
    GaugeView& gauge = ready ? ActiveGaugeView : PosGaugeView;
    if (most)
        gauge.SetMax();
    else
        gauge.Set(count, needed);
    PosGaugeView.Show(!param.isShowPrice && !ready);
    ActiveGaugeView.Show(!param.isShowPrice && ready);
    UpgradeArrow.Show(!most);
}

std::string UnitItemView::IconPath(const Param& param) const {
    const auto& unit = *param.TableData;
    if (param.IsThumbnail) {
        return param.IsSkin && param.skinId > 0 ? Table::PlayerUnit::GetSkinThumbnailIconPath(param.skinId)
                                                : unit.ThumbnailResoucePathChange();
    }
    int skin = OutGameClient::Role().GetUnitCurrentSkin(unit.Id);
    return skin > 0 ? Table::PlayerUnit::GetCurSkinIconPath(skin) : unit.IconResoucePathChange();
}

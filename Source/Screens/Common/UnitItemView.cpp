/*
 * Draws a unit card from the table row, the options in the parameter and the player's own data.
 * OnRefresh leaves ownership, the wave lock and the icon path to helpers, which rely on its check
 * that a row is set. The options can override the player data, as thumbnails and cards with a
 * price do.
 */
#include "Screens/Common/UnitItemView.h"

#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/UpgradeProgress.h"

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

    // An explicit false hides the mark even if the player data counts the unit as new.
    newRoot.Show(param.IsNew.value_or(Controller::Reddot::CanNewUnit(unit.Id)));
    skinRedDot.Show(Controller::Reddot::CanNewUnitSkin(unit.Id));
    mythicalEffectRoot.Show(unit.IsMythical());
    giveCountText.Show(param.GiveCount > 0);
    giveCountText.Set("{0}", param.GiveCount);
    mythPriceRoot.Show(param.isShowPrice);
    // The Mythical row is read only for units that have one.
    if (unit.HasMythical()) mythPriceText.Set("{0}", unit.Mythical->Price);
    favoriteButton.Show(param.showFavorite);
    RefreshWaveLock(unit);
    if (param.PlayAnim) PlayAnim();
}

void UnitItemView::RefreshOwned(const Param& param) {
    auto progress = UpgradeProgress::OfUnit(*param.TableData);
    const bool isLocked = !progress.owned && !param.IsThumbnail;  // Thumbnails are rewards, or another player's units.
    // Null brings back the default material; without it, a card once drawn locked would stay gray
    // after a refresh with an owned unit.
    iconImage.material = isLocked ? Service<Assets>().Load<Material>("Materials/Gray") : nullptr;
    lockView.Show(isLocked);
    levelRoot.Show(!param.isShowPrice);
    levelText.Set("Lv.{0}", progress.level);

    // Only the gauge that can become visible is filled. The two are never shown together, and a
    // card with a price shows neither.
    progress.Draw(progress.ready ? ActiveGaugeView : PosGaugeView);
    PosGaugeView.Show(!param.isShowPrice && !progress.ready);
    ActiveGaugeView.Show(!param.isShowPrice && progress.ready);
    // At the maximum level there is nothing left to upgrade to, so both arrows go.
    NormalArrow.Show(!progress.max);
    UpgradeArrow.Show(!progress.max);
}

void UnitItemView::RefreshWaveLock(const Table::PlayerUnit& unit) {
    // A unit can also be won, or bought for money, before its wave is cleared.
    bool locked = !OutGameClient::Role().IsUnitOwned(unit.Id) && !ConditionHelper::IsWaveCleanOk(unit);
    buyBtn.Show(!locked);
    waveLockRoot.Show(locked);
    // The text needs two values, the difficulty and the wave: {2, 30} looks up "wavegroup_name_2"
    // and passes 30 along with that name.
    if (!locked || unit.UnlockParams.size() < 2) return;
    std::string difficulty = LocalizationManager::GetText(fmt::format("wavegroup_name_{}", unit.UnlockParams[0]));
    waveLockText.Say("unit_wave_lock", difficulty, unit.UnlockParams[1]);
}

std::string UnitItemView::IconPath(const Param& param) const {
    const auto& unit = *param.TableData;
    // A thumbnail never asks the role for a skin, as the unit may be another player's. IsSkin with
    // the default skinId of -1 still gives the base thumbnail.
    if (param.IsThumbnail) {
        return param.IsSkin && param.skinId > 0 ? Table::PlayerUnit::GetSkinThumbnailIconPath(param.skinId)
                                                : unit.ThumbnailResoucePathChange();
    }
    int skin = OutGameClient::Role().GetUnitCurrentSkin(unit.Id);
    // A value of 0 or less means that no skin is worn, and the unit's own icon is used.
    return skin > 0 ? Table::PlayerUnit::GetCurSkinIconPath(skin) : unit.IconResoucePathChange();
}

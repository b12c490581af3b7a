/*
 * Resets a unit in two steps: the first popup compares the present level with level 1 and lists
 * the refund for that level, and its button opens the second, which makes the request and returns
 * the outcome.
 */
#include "Screens/Collection/UnitResetPopup.h"

#include "Data/Tables/Units.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(UnitResetPopup);
REGISTER_SCREEN(UnitResetSystemPopup);

SCREEN_EXAMPLE(UnitResetPopup, Upgraded) {
    OutGameClient::Role().units[5002] = {.id = 5002, .level = 6};
    return {Table::PlayerUnit::Get(5002)};
}

void UnitResetPopup::OnRefresh(const Param& param) {
    int level = OutGameClient::Role().GetUnitLevel(param.TableData->Id);
    iconImage.Load(param.TableData->IconResoucePath());
    nameText.Say(param.TableData->Name);
    beforeLevelText.Set("{0}", level);
    afterLevelText.Set("{0}", 1);
    refundViews.Fill(Controller::Unit::GetMythResetRefund(level),
                     [](const FixedReward& refund) { return ItemViewParam::FromItemParam(ItemParam::ToItem(refund)); });
    resetButton.Refresh(
        {.IsLock = OutGameClient::MythicalResetCount() < 1, .OnClick = {this, &UnitResetPopup::OnClickReset}});
}

Task<> UnitResetPopup::OnClickReset() {
    // A false result keeps this popup open, so the player can try again or leave.
    if (co_await Open(UnitResetSystemParam{Data.TableData->Id})) Hide();
}

Task<> UnitResetSystemPopup::OnClickReset() {
    bool succeeded = co_await showing.During(Controller::Unit::ResetMythUnit(Data.TableDataId));
    // Closes on failure as well, passing the outcome to the popup that waits for it.
    Hide(succeeded);
}

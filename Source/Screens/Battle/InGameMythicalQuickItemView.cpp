/*
 * Draws the summon button of one recipe and runs the summon on a tap. OnClick checks the board,
 * sends the request, lets the button hide and then calls OnSummoned. OnOpen resets the state that
 * a previous recipe left behind.
 */
#include "Screens/Battle/InGameMythicalQuickItemView.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Data/Tables/Units.h"
#include "Framework/Extensions.h"
#include "Framework/LocalizationManager.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(InGameMythicalQuickItemView);

InGameMythicalQuickItemParam InGameMythicalQuickItemParam::Example() {
    return {.TableData = &Table::MythicalUnit::Items().front()};
}

void InGameMythicalQuickItemView::OnRefresh(const Param& param) {
    if (!param.TableData) return;
    const Table::MythicalUnit& recipe = *param.TableData;
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    bool marked = player && SignedMyth::Id() == recipe.Id;
    // An unmarked recipe keeps 0, so canSummonIcon is shown only for the marked recipe, once its
    // amount reaches 1.
    float amount = marked ? recipe.GetPercentage(player->UnitIds()) : 0;
    summonTips.Show(marked);
    summonTipsIcon.SetAmount(amount);
    canSummonIcon.Show(amount >= 1);

    int skin = player ? player->GetCurUnitSkin(recipe.Id) : 0;
    quickImage.Load(Table::PlayerUnit::GetSkinThumbnailIconPath(skin > 0 ? skin : recipe.Id));
    bool gray = param.TutorialBStatus == ETutorialBStatus::Disable;
    Color tint = gray ? ColorConstants::GrayColor : ColorConstants::WhiteColor;
    quickImage.color = buttonBg.color = summonText.color = tint;
    summonText.Say(gray ? "ingame_myth_quick_ready" : "ingame_myth_quick_title");
    favoriteButton.Show(OutGameClient::Role().IsFavorite(recipe.Id));
}

void InGameMythicalQuickItemView::OnOpen(const Param&) {
    leaving.End();  // Another recipe replaced one that was hiding.
    going = false;
    anim.Rebind();
}

Task<> InGameMythicalQuickItemView::OnClick() {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    // While the button is leaving, going blocks further taps, so one summon sends one request.
    if (going || !player || Data.TutorialBStatus == ETutorialBStatus::Disable) co_return;
    int unitId = Data.TableData->Id, cell = -1;
    if (!player->TryCanSpawnMyth(unitId, cell)) co_return;
    Token same = leaving.Token();
    going = true;
    anim.Play("Hide");
    InGameController::Instance()->Rpc_MythicalSpawn(player, unitId);
    // The wait is bound to the leaving scope, which OnOpen ends. Without that, the old wait would
    // finish by hiding the button while it shows another recipe.
    co_await same.During(Delay(GameMs(1000)));
    Refresh(std::nullopt);
    co_await Delay(GameMs(100));
    Data.OnSummoned();
}

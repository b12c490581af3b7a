/*
 * Presents one unit with its name, skills, model and animated art, and offers a way to the package
 * that sells it. Opening loads the model and the art once, while a refresh redraws only the texts
 * and buttons, so it does not restart the animation. The way to the package leads through the
 * lobby's popup queue rather than straight to the shop popup.
 */
#include "Screens/Activities/VersionBannerPopup.h"

#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Motion/Skeleton.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/SkillButtonView.h"
#include "Screens/Common/UnitDetailViews.h"
#include "Screens/Shop/ShopTriggerPackagePopup.h"

// Opens the package popup, then signals the lobby to refresh, and waits for the popup last. The
// queue's task thus lasts as long as the popup's.
static Task<> ShowPackages() {
    Task<> shown = Open(ShopTriggerPackageParam{});
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    co_await std::move(shown);
}

class VersionBannerPopup final : public Popup<VersionBannerParam> {
    WIDGET(Skeleton, heroSkeleton);
    WIDGET(ObjectSlot, prefabRoot);
    WIDGET(Label, heroName);
    WIDGETS(SkillButtonView, skillButtons, 4);
    WIDGET(UnitSkillDetailView, unitSkillDetailView);
    WIDGET(ButtonView, gotoBtn);

    void OnRefresh(const Param& param) override {
        if (!param.TableData) return;
        heroName.Say(param.TableData->Name);
        skillButtons.Fill(param.TableData->AllSkills(), [this](const Table::Skill* skill) {
            return SkillButtonParam::MakeSkill(skill, false, {this, &VersionBannerPopup::ShowSkillDetail});
        });
        const auto* package = Table::ShopProduct::Get(param.shopProductId);  // It has this unit.
        // The button depends on the package being among the live offers, so the showcase can
        // appear without it.
        gotoBtn.RefreshIf(::Has(Offers::LiveTriggers(), package),
                          {.OnClick = {this, &VersionBannerPopup::OnClickGoto}});
    }

    void OnOpen(const Param& param) override {
        // Hidden first, because the unit may have no art and the skeleton could still hold that of
        // an earlier one.
        heroSkeleton.Show(false);
        if (!param.TableData) return;
        UnitModel::Load(prefabRoot, UnitModel::AddressOf(param.TableData->Id));
        std::string art = Format("Icon/ShopProduct/shpl_{0}_SkeletonData", param.TableData->Id);
        // The art is optional. For a unit with id 101 the address is
        // Icon/ShopProduct/shpl_101_SkeletonData; if it is absent, only the model is shown.
        if (!Service<Assets>().Has<Layout>(art)) return;
        heroSkeleton.Show();
        heroSkeleton.Apply({.data = art});
        // The entrance plays once and then gives way to the looping idle.
        heroSkeleton.Play({{"show"}, {"idle", true}});
    }

    // Empties the slot that OnOpen filled, so the model does not outlast the showcase.
    void OnHide() override { prefabRoot.Load({}); }

    Task<> ShowSkillDetail(SkillButtonView& button) {
        co_await showing.During(NextFrame());  // The press that closes the previous tooltip must be over.
        unitSkillDetailView.SetPosition(button.node.WorldPosition());
        unitSkillDetailView.Show(UnitSkillDetailParam::Of(*Data.TableData, *button.Data.TableData, 1));
    }

    void OnClickGoto() {
        // The package popup is queued before this one hides, so it is already waiting when the
        // lobby's turn comes.
        LobbyPopupScheduler::Instance().AddQueue(&ShowPackages, PopupPriority::NewHero, true);
        Hide();
    }
};
REGISTER_SCREEN(VersionBannerPopup);

SCREEN_EXAMPLE(VersionBannerPopup, NewHero) {
    const auto& hero = *std::ranges::find_if(Table::PlayerUnit::Items(), &Table::PlayerUnit::IsShowHero);
    // A trigger dated now makes the unit's package a live offer, which the button needs in order
    // to appear.
    OutGameClient::Role().AddOrSetShopTrigger(
        {.id = hero.ProductMoveToId, .lastTriggeredTime = ResetCalculator::Now().UnixSeconds()});
    return {.shopProductId = hero.ProductMoveToId, .TableData = &hero};
}

// The full-screen offers of one package: a triggered package, the weekly myth and a skin. The offer centres embed them
// as pages.
#pragma once

#include "OutGame/OfferParams.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"
#include "Screens/Shop/PackageOffer.h"

bool HasNewUnit(const Table::ShopProduct& package);  // The unit that VersionBannerPopup presents.

// A triggered package. On its own it closes when it expires or is sold out; as a page it emits
// Event_TimeLimitPresent_Refresh instead.
class ShopNewPresentPopup final : public Popup<ShopNewPresentParam> {
  public:
    void AnimIdle();  // Restarts the art's animation.

  private:
    PackageOffer offer{*this};
    OPTIONAL_WIDGET(Node, Background);
    OPTIONAL_WIDGET(Animator, specialAnim);
    OPTIONAL_WIDGET(Image, mainSkeleton);
    OPTIONAL_WIDGET(Image, titleImage);
    OPTIONAL_WIDGET(Image, titleBgImage);
    OPTIONAL_WIDGET(Image, PanelImage);
    OPTIONAL_WIDGET(Image, SecondPanelImage);
    OPTIONAL_WIDGET(Label, DescL);
    OPTIONAL_WIDGET(Label, DescR);
    OPTIONAL_WIDGET(Label, buyCountText);
    OPTIONAL_WIDGET(Node, NewTips);
    OPERATION(OnClickBuy);
    OPERATION(OnCurrent);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { AnimIdle(); }
    void OnAfterHide() override { Data.OnExpired(Data.TableData); }
    void OnCurrent() { AnimIdle(); }
    void OnOfferEnded();
    Task<> OnClickBuy();
};

// The myth unit of the week. It hides itself when the week ends or it is sold out.
class MythOnlyPresent final : public Popup<MythOnlyPresentParam> {
  public:
    void OnCurrent();  // Reports the impression. The host calls it when this page comes into view.

  private:
    PackageOffer offer{*this};
    OPTIONAL_WIDGET(Image, HeroSkeleton);
    OPTIONAL_WIDGET(Label, heroNameText);
    OPTIONAL_WIDGET(Image, PanelImage);
    OPERATION(OnClickBuy);
    OPERATION(OnCurrent);

    void OnRefresh(const Param& param) override;
    void OnAfterShow() override { OnCurrent(); }
    void OnWeekEnded();
    Task<> OnClickBuy();
};

// A skin with its unit, and a preview of its skill. It hides itself when its schedule ends or it is sold out.
class SkinOnlyPresent final : public Popup<SkinOnlyPresentParam> {
  public:
    void OnCurrent();  // Reports the impression. The host calls it when this page comes into view.

  private:
    PackageOffer offer{*this};
    WIDGET(Node, SkinPreviewRoot);
    OPTIONAL_WIDGET(Image, skinSkeleton);
    OPTIONAL_WIDGET(Image, skinBgSkeleton);
    OPTIONAL_WIDGET(Image, PanelImage);
    OPTIONAL_WIDGET(Label, heroNameText);
    OPTIONAL_WIDGET(Label, skinNameText);
    OPTIONAL_WIDGET(Node, openEndedRoot);  // Takes the place of the countdown if there is none.
    OPERATION(OnClickBuy);
    OPERATION(OnCurrent);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnAfterShow() override { OnCurrent(); }
    void OnAfterHide() override { SkinPreviewRoot.DestroyChildren(); }
    void ActivePreview() { SkinPreviewRoot.Show(); }
    void HidePreview() { SkinPreviewRoot.Show(false); }
    void OnOfferEnded();
    Task<> OnClickBuy();
};

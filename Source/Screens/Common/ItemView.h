// Item cards for rewards, mails, products and prices.
//     items.Fill(rewards, ItemResourceView::Param::FromFixedReward);      WIDGETS(ItemResourceView, items, 10);
#pragma once

#include "Engine/Motion/Tween.h"
#include "Framework/ItemParam.h"
#include "Framework/Ui/View.h"

// An icon with a count.
struct ItemViewParam {
    std::string NameText, IconSpritePath, CountText;
    bool IsBoost = false;
    Action<> OnClick;
    static ItemViewParam FromItemParam(const ItemParam& item) {
        return {.NameText = item.NameText(), .IconSpritePath = item.IconPath(), .CountText = item.CountText()};
    }
    static ItemViewParam Example() { return FromItemParam({101, 0, 250}); }
};
class ItemView final : public View<ItemViewParam> {
  public:
    void OnRefresh(const Param& param) override;
    void initialize();  // Resets what Play() changed.
    // Shows a multiplier such as "x2" and counts up to the value.
    void Play(double value, float ratio, float changeDuration);

  private:
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, countText);
    OPTIONAL_WIDGET(Node, boostObj);
    OPTIONAL_WIDGET(Node, rouletteRewardRoot);
    OPTIONAL_WIDGET(Label, rouletteRatioText);
    VALUE(Color, rouletteBonusTextColor);
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(); }
};

// The card of any reward: an item, relic, unit, skin or avatar frame. A tap also opens its description.
struct ItemResourceViewParam {
    ::ItemParam ItemParam;
    std::string IconSpritePath;  // Overrides an item's icon.
    Action<> OnClick;
    static ItemResourceViewParam FromFixedReward(const FixedReward& reward) {
        return {.ItemParam = ::ItemParam::ToItem(reward)};
    }
    static ItemResourceViewParam Example() { return {.ItemParam = {102, 0, 50}}; }
};
class ItemResourceView final : public View<ItemResourceViewParam> {
  public:
    void OnRefresh(const Param& param) override;
    void PlayEffect() { effects.Show(); }
    void PlayShowAnim() {
        if (animator) animator->Restart("Show");
    }

  private:
    WIDGET(Node, cards);  // Holds one card per reward kind, created on demand.
    OPTIONAL_WIDGET(Node, effects);
    const Ref<Animator> animator = node.GetBelow<Animator>();
    template <class T, class F>
    void ShowCard(bool shown, std::string_view layout, F makeParam);
    OPERATION(OnClick);
    void OnClick();
};

// Mission progress as an icon that fills with colour from the bottom.
class MissionGaugeView final : public Component {
  public:
    float Amount() const { return amount; }
    void SetAmount(float value);
    void Set(float target, double duration, double delay = 0, Ease ease = DefaultEase);

  private:
    Image& bar = node.GetOrAdd<Image>();
    float amount = 0;
};

// A reward that flies out of a box.
struct GainItemParam {
    std::string NameText, IconSpritePath, CountText;
    static GainItemParam FromItemParam(const ItemParam& item) {
        return {item.NameText(), item.HighQualityIconPath(), item.CountText()};
    }
    static GainItemParam Example() { return FromItemParam({102, 0, 50}); }
};
class GainItemView final : public View<GainItemParam> {
  public:
    void OnRefresh(const Param& param) override {
        ItemIcon.Load(param.IconSpritePath), CountText.SetText(param.CountText);
    }
    void OnHide() override { particel.Show(false); }
    void AnimShow() {
        particel.Show(false);
        if (!animator) return;
        animator->Restart("Show");
        animator->Advance(0);  // Applies the first frame now, so that the card doesn't flash at full size.
    }
    void AnimHide() {
        if (animator) animator->Restart("Hide");
    }

  private:
    OPTIONAL_WIDGET(Label, CountText);
    OPTIONAL_WIDGET(Image, ItemIcon);
    OPTIONAL_WIDGET(Node, particel);
    const Ref<Animator> animator = node.GetBelow<Animator>();
    OPERATION(OnShowParticel);
    void OnShowParticel() { particel.Show(); }
};

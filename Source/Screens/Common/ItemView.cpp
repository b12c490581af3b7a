/*
 * Draws reward cards and their animations. ItemResourceView picks a card class by the reward's
 * type, builds its layout on first use and keeps it below `cards`, hidden while another kind is
 * shown. ItemView is the plain card, whose Play() reads the starting count from its own label, so
 * OnRefresh must have set it. MissionGaugeView's tweens pass through SetAmount, so an interrupted
 * one continues from where it stood.
 */
#include "Screens/Common/ItemView.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/RelicItemView.h"
#include "Screens/Common/SkinItemView.h"
#include "Screens/Common/UnitItemView.h"

REGISTER_SCREEN(ItemView);
REGISTER_SCREEN(ItemResourceView);
REGISTER_SCREEN(GainItemView);
REGISTER_COMPONENT(MissionGaugeView);

// ---- ItemView -------------------------------------------------------------------------------------------------------

void ItemView::OnRefresh(const Param& param) {
    nameText.SetText(param.NameText);
    countText.SetText(param.CountText);
    iconImage.Load(param.IconSpritePath);
    boostObj.Show(param.IsBoost);
}

void ItemView::initialize() {
    countText.color = Color::Rgb(0xFEF5B0);
    rouletteRewardRoot.Show(false);
}

void ItemView::Play(double value, float ratio, float changeDuration) {
    auto start = ParseNumber<int>(countText.Text());
    // Does nothing unless the label holds a whole number below the target. From 250 to 500 with a
    // ratio of 1, the multiplier reads "x2" and the label passes 375 halfway.
    if (!start || value <= *start) return;
    rouletteRewardRoot.Show();
    rouletteRatioText.Set("x{0}", ratio + 1);
    Tween::Punch(rouletteRatioText.node, 0.5f, RealMs(500));
    Tween::KillAll(*this);
    Tween::Tint(countText, rouletteBonusTextColor, RealMs(100)).Delay(0.3);
    Tween::Number(this, 0.0f, 1.0f, RealSeconds(changeDuration), [this, from = double(*start), value](float part) {
        countText.Set("{0:0}", std::lerp(from, value, part));
    }).Delay(0.3);
}

// ---- ItemResourceView -----------------------------------------------------------------------------------------------

template <class T, class F>
void ItemResourceView::ShowCard(bool shown, std::string_view layout, F makeParam) {
    T* card = cards.GetBelow<T>();
    if (!card && shown) {
        Ref<Node> made = Build(fmt::format("UI/Views/{}", layout), cards);
        if (!made) return;
        // A 200 by 160 card in a 100 by 100 holder gives 0.5 and 0.625; the smaller factor makes
        // it fit both ways undistorted.
        Vec2 fits = cards.Size() / made->Size();
        made->SetScale(std::min(fits.x, fits.y));
        card = &made->GetOrAdd<T>();
    }
    // makeParam runs only for the shown kind, so an id isn't looked up in another kind's table.
    if (card && shown)
        card->Refresh(makeParam());
    else if (card)
        card->Show(false);
}

void ItemResourceView::OnRefresh(const Param& param) {
    const auto& [type, id, count, text] = param.ItemParam;
    ShowCard<RelicItemView>(type == ItemParam::Relic, "RelicItemViewSmall", [&] {
        return RelicItemView::Param{.TableData = Table::Relic::Get(id), .GiveCount = count, .IsNew = false};
    });
    ShowCard<UnitItemView>(type == ItemParam::Unit, "UnitItemViewSmall", [&] {
        return UnitItemView::Param{
            .TableData = Table::PlayerUnit::Get(id), .IsNew = false, .GiveCount = count, .IsThumbnail = true};
    });
    ShowCard<SkinItemView>(type == ItemParam::Skin, "SkinItemViewSmall", [&] {
        return SkinItemView::Param{.TableData = Table::UnitSkin::Get(id), .useHeadIcon = true};
    });
    ShowCard<HeadFrameItemView>(type == ItemParam::ProfileFrame, "HeadFrameItemView",
                                [&] { return HeadFrameItemView::Param{.TableData = Table::ProfileFrame::Get(id)}; });
    ShowCard<ItemView>(type < 1000, "ItemView", [&] {
        auto card = ItemView::Param::FromItemParam(param.ItemParam);
        // An icon given by the caller wins. Otherwise type 250 or 600 gets the high-quality icon,
        // while 450 keeps the one from FromItemParam.
        if (!param.IconSpritePath.empty())
            card.IconSpritePath = param.IconSpritePath;
        else if (type < 300 || type == 600)
            card.IconSpritePath = param.ItemParam.HighQualityIconPath();
        return card;
    });
    effects.Show(false);
}

void ItemResourceView::OnClick() {
    Data.OnClick();
    auto* group = node.Get<TransparencyGroup>();
    // The opacity is read after the handler has run, so a card that is see-through by then opens
    // no description. One without a group counts as opaque.
    if (!group || group->opacity >= 1) ShowItemDescription(Data.ItemParam, node.WorldPosition()).Detach();
}

// ---- MissionGaugeView -----------------------------------------------------------------------------------------------

void MissionGaugeView::SetAmount(float value) {
    amount = value;
    // The copy keeps the new amount away from other images that share the material. `amount`
    // itself stays unclamped: 1.3 is stored, but drawn as 1.
    bar.material = std::make_shared<Material>(bar.material ? *bar.material : Material());
    bar.material->floats["_Amount"] = std::clamp(value, 0.0f, 1.0f);
}

void MissionGaugeView::Set(float target, double duration, double delay, Ease ease) {
    Tween::KillAll(*this);
    Tween::Number(this, amount, target, RealSeconds(duration), [this](float value) { SetAmount(value); })
        .Ease(ease)
        .Delay(delay);
}

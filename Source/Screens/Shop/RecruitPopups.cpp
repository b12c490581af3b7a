/*
 * Draws three popups around recruiting: the odds of the first day in the table, the amounts and
 * chances of one recruit box, and the purchase of several boxes at once. The first two only read
 * tables. In the third the slider holds the chosen count: the buttons move it, and a redraw limits
 * it to what the player's scrolls can pay for and derives the texts from it.
 */
#include "Screens/Shop/RecruitPopups.h"

#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Framework/Ui/ButtonView.h"
#include "OutGame/Controller/Recruit.h"
#include "OutGame/OutGameClient.h"

// ---- the odds of the show -------------------------------------------------------------------------------------------

// The layout has a row for each alternative of the recruit reward, in the table's order, and names those of units.
class RecruitPercentagePopup final : public Popup<RecruitPercentageParam> {
    WIDGETS(Label, itemNameTexts, 6);
    WIDGETS(Label, showPercentageTexts, 6);
    WIDGETS(Label, percentageTexts, 6);

    void OnRefresh(const Param&) override {
        constexpr int LastCurrency = 299;
        const Table::Recruit& day = Table::Recruit::Items().front();
        const auto& alternatives = day.Reward.RewardExpresses;
        // Weights are relative, so each row shows its weight divided by this sum: weights of 1, 1
        // and 2 give 25%, 25% and 50%.
        float total = 0;
        for (const RewardExpress& alternative : alternatives) total += alternative.Weight;

        showPercentageTexts.Fill(alternatives, [&](Label& text, const RewardExpress& alternative) {
            text.Set("{0:0.####}%", alternative.Weight / total * 100);
        });
        // These values are percentages already and are printed as they stand, unlike the weights
        // above.
        percentageTexts.Fill(day.GivePercentage, [](Label& text, float chance) { text.Set("{0}%", chance); });
        itemNameTexts.Fill(alternatives, [](Label& text, const RewardExpress& alternative) {
            // A type above the limit leaves its label untouched, so the name written in the layout
            // stays.
            if (alternative.ItemType > LastCurrency) return;
            text.Set("{0} +{1}", ItemParam{alternative.ItemType, 0, 1}.NameText(), alternative.StartCount);
        });
    }
};
REGISTER_SCREEN(RecruitPercentagePopup);

// ---- the contents of a box ------------------------------------------------------------------------------------------

static const Table::Box* RecruitBoxAt(int level) {
    return Table::Box::GetBox(Table::ShopConfig::Get().RecruitBoxId, level);
}

RecruitInfoParam RecruitInfoParam::Example() { return {RecruitBoxAt(1)}; }

class RecruitInfoPopup final : public Popup<RecruitInfoParam> {
    WIDGET(Label, commonText);
    WIDGET(Label, rareText);
    WIDGET(Label, epicText);
    WIDGET(Label, legendText);
    WIDGET(Label, mythicalText);

    void OnRefresh(const Param& param) override {
        // A cell without a reward yields a default entry, because front() must not be called on an
        // empty list. The entry is returned by value, since the fallback is a temporary.
        auto first = [](const Reward& cell) { return cell ? cell.RewardExpresses.front() : RewardExpress{}; };
        const Table::Box& box = *param.TableData;
        commonText.Set("x {0} ~ {1}", first(box.Reward_1).StartCount, first(box.Reward_1).EndCount);
        rareText.Set("x {0} ~ {1}", first(box.Reward_2).StartCount, first(box.Reward_2).EndCount);
        // From here on the weight itself is printed as a percentage, so 5 reads 5%; nothing is
        // divided by a sum.
        epicText.Set("{0}%", first(box.Reward_3).Weight);
        legendText.Set("{0}%", first(box.Reward_4).Weight);
        mythicalText.Set("{0}%", first(box.Reward_5).Weight);
    }
};
REGISTER_SCREEN(RecruitInfoPopup);

// ---- buying boxes ---------------------------------------------------------------------------------------------------

class RecruitPopup final : public Popup<RecruitParam> {
    WIDGET(Label, descriptionText);
    WIDGET(Slider, gaugeSlider);
    WIDGETS(Node, gaugeCells, 10);
    WIDGET(Label, scrollCountText);
    WIDGET(ButtonView, recruitButton);

    int Count() const { return static_cast<int>(gaugeSlider.Value()); }

    void OnRefresh(const Param&) override {
        int scrolls = OutGameClient::ScrollCount(), cost = Table::CostConfig::Get().RecruitCost;
        // With 25 scrolls and a cost of 10 the limit is 2, so a slider at 5 falls back to 2. With
        // 3 scrolls the division gives 0, and the inner max keeps the limit at 1, as clamp needs
        // an upper bound that isn't below the lower one.
        gaugeSlider.SetSilently(static_cast<float>(std::clamp(Count(), 1, std::max(scrolls / cost, 1))));
        gaugeCells.First(Count());
        scrollCountText.Set("{0} / {1}", scrolls, Count() * cost);
        descriptionText.Say("popup_recruit_count_description", cost);
        // The count stays at 1 even when the scrolls don't pay for one box, so the lock needs its
        // own test.
        recruitButton.Refresh({.IsLock = scrolls < cost, .OnClick = {this, &RecruitPopup::OnClick}});
    }

    OPERATION(OnClickMinus);
    OPERATION(OnClickPlus);
    OPERATION(OnClickMax);
    OPERATION(OnValueChanged);
    OPERATION(OnClickInfo);
    void OnClickMinus() { gaugeSlider.Set(gaugeSlider.Value() - 1); }
    void OnClickPlus() { gaugeSlider.Set(gaugeSlider.Value() + 1); }
    // The slider's end may lie beyond what the scrolls pay for; the limit in OnRefresh then pulls
    // it back.
    void OnClickMax() { gaugeSlider.Set(gaugeSlider.max); }
    void OnValueChanged(float) { Redraw(); }

    Task<> OnClickInfo() {
        if (const auto* box = RecruitBoxAt(OutGameClient::Role().lv)) co_await Open(RecruitInfoParam{box});
    }
    Task<> OnClick() {
        if (co_await showing.During(Controller::Recruit::BuyRecruit(Count()))) Redraw();
    }
};
REGISTER_SCREEN(RecruitPopup);

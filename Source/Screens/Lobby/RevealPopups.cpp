/*
 * Shows the player what was just received: units, relics, mythical units, skins and profile
 * frames. Several units or relics appear card by card, and touchScreen, which lets the player
 * close the popup, comes only after the last one; a single one is shown at once. Mythical units
 * and skins share a base that picks another animation for something already owned. Popups that
 * bring other goods, or a refund for a duplicate, also report the change to GoodsController,
 * because the views of those goods would not learn of it otherwise.
 */
#include "Screens/Lobby/RevealPopups.h"

#include "Battle/Units/UnitTexts.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Framework/DataHelper.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/UnitItemView.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Shop/ShopTab.h"
#include "Screens/Tutorial/TutorialRunner.h"

namespace {

void PlaySound(std::string_view name) { SoundController::Play(name, {.Volume = 0.5f}); }

template <class Card>
Action<Card&> Describes(const FixedReward& reward) {
    // The item is captured by value, because a tap can come long after the list of rewards is
    // gone.
    return [item = ItemParam::ToItem(reward)](Card& card) {
        ShowItemDescription(item, card.node.WorldPosition()).Detach();
    };
}

// Shows the cards one by one, and then lets the player close the popup. Each card's parent holds its place meanwhile.
template <class Card>
Task<> RevealCards(const WidgetList<Card>& cards, std::vector<typename Card::Param> params, std::string_view sound,
                   Ref<Node> touchScreen) {
    // Goes over all the views, so none is left from an earlier reveal. With 20 views and 3 cards,
    // the first three parents stay and the other 17 are hidden, which gives the layout its final
    // shape before a card appears.
    for (size_t i = 0; i < cards.size(); ++i) {
        cards[i].Show(false);
        cards[i].node.Parent()->Show(i < params.size());
    }
    // Stops at the shorter of the two lists, so cards beyond the number of views are not shown.
    for (size_t i = 0; i < std::min(params.size(), cards.size()); ++i) {
        co_await Delay(RealMs(100));
        cards[i].Refresh(params[i]);
        if (!sound.empty()) PlaySound(sound);
    }
    co_await Delay(RealMs(500));
    touchScreen->Show();
}

// Plays the current state again from its end, which is the position 1, instead of waiting for it
// to get there.
void SkipToEnd(Animator& animator) { animator.Play(animator.State(), 1); }

}  // namespace

// ---- units ----------------------------------------------------------------------------------------------------------

class GiveUnitPopup final : public RevealPopup<GiveUnitParam> {
    WIDGET(Node, singleRoot);
    WIDGET(UnitItemView, unitItemView);
    WIDGET(Node, listRoot);
    WIDGETS(UnitItemView, unitItemViews, 20);

    void OnOpen(const Param& param) override {
        std::vector<UnitItemParam> cards;
        for (const FixedReward& reward : param.FixedRewards) {
            const auto* unit = Table::PlayerUnit::Get(reward.ItemId);
            // A reward without a unit in the table is left out. The choice of layout below
            // therefore counts the cards and not the rewards.
            if (!unit) continue;
            cards.push_back({.TableData = unit,
                             .OnClick = Describes<UnitItemView>(reward),
                             .PlayAnim = true,
                             .GiveCount = reward.Count});
        }
        // The highest grade is revealed last. Units of the same grade keep the order in which they
        // were given.
        std::ranges::stable_sort(cards, {}, [](const UnitItemParam& card) { return card.TableData->Grade; });

        bool isSingle = cards.size() == 1;
        // A reveal that is still running must stop before the views are used again, or it would go
        // on filling them with old cards.
        sequence.End();
        singleRoot.Show(isSingle);
        listRoot.Show(!isSingle);
        // A single unit can be closed at once. For a list, RevealCards shows this node at the end,
        // even if the list is empty.
        touchScreen.Show(isSingle);
        if (!isSingle) return sequence.Start(RevealCards(unitItemViews, cards, "outgame_recruit_gethero", touchScreen));
        unitItemView.Refresh(cards.front());
        PlaySound("outgame_get_hero");
    }
};
REGISTER_SCREEN(GiveUnitPopup);

SCREEN_EXAMPLE(GiveUnitPopup, Single) { return {{{ItemType::Unit, 4004, 3}}}; }
SCREEN_EXAMPLE(GiveUnitPopup, Many) {
    GiveUnitParam param;
    // The division drops the remainder, so the counts run from 10 for unit 4001 to 40 for unit
    // 1001.
    for (int id : {4001, 1001, 3002, 1003, 2004, 2001, 3005, 1005})
        param.FixedRewards.push_back({ItemType::Unit, id, 50 - id / 100});
    return param;
}

// ---- relics ---------------------------------------------------------------------------------------------------------

REGISTER_SCREEN(GiveRelicPopup);

static const Table::ShopProduct* KeyBox() {  // The relic box that is bought for keys.
    auto boxes = Table::ShopConfig::RelicBoxs();
    // Takes the second box of the configuration, or null if there are fewer than two.
    return boxes.size() > 1 ? boxes[1] : nullptr;
}

void GiveRelicPopup::OnOpen(const Param& param) {
    std::vector<FixedReward> relics, others;
    for (const FixedReward& reward : param.FixedRewards) {
        // A relic that the table does not know lands in neither list. The lookups further down can
        // therefore use the row without a check.
        if (reward.ItemType != ItemType::Relic)
            others.push_back(reward);
        else if (Table::Relic::Get(reward.ItemId))
            relics.push_back(reward);
    }
    otherItemViews.Fill(others, ItemResourceViewParam::FromFixedReward);
    for (const FixedReward& other : others) GoodsController::Changed(other.ItemType);  // No reward popup follows.

    // Decided by the relics alone, so one relic together with some gold still gets the large view.
    bool isSingle = relics.size() == 1;
    sequence.End();
    singleRoot.Show(isSingle);
    listRoot.Show(!isSingle);
    touchScreen.Show(isSingle);
    ShowButtons(isSingle);
    if (isSingle) {
        ShowSingle(relics.front());
    } else {
        std::vector<RelicItemParam> cards;
        for (const FixedReward& relic : relics)
            cards.push_back({.TableData = Table::Relic::Get(relic.ItemId), .GiveCount = relic.Count, .PlayAnim = true});
        sequence.Start(RevealCards(relicItemViews, cards, "", touchScreen));
    }
    Controller::Reddot::Refresh();
}

void GiveRelicPopup::ShowSingle(const FixedReward& reward) {
    const Table::Relic& relic = *Table::Relic::Get(reward.ItemId);
    // A level below 1 is raised to 1, so that the description is made for a real level.
    int level = std::max(OutGameClient::Role().GetRelicLevel(relic.Id), 1);
    std::string description = RelicTextExtensions::GetDescription(relic, level);
    relicDesc.Show(!description.empty());
    relicDescText.SetText(description);
    relicItemView.Refresh(
        {.TableData = &relic, .OnClick = Describes<RelicItemView>(reward), .GiveCount = reward.Count});
    PlaySound("outgame_relic_appear");
}

void GiveRelicPopup::ShowButtons(bool isSingle) {
    const Table::ShopProduct* box = KeyBox();
    // Without a box the number of keys is zero, which also rules out the offer below.
    int keys = box ? OutGameClient::Role().GetItemCount(box->CostId) : 0;
    // One key is enough for the offer, even if the box costs more: with 1 key and a price of 5 the
    // button reads "1/5".
    bool offersMore = Data.IsPurchase && keys > 0 && !TutorialRunner::IsRunningTutorial();
    // Both buttons stay hidden for a list, which is closed through touchScreen.
    HideBtn.Show(isSingle && !offersMore);
    MoreBtn.Show(isSingle && offersMore);
    if (box) MoreText.Set("{0}/{1}", keys, box->CostPrice);
}

void GiveRelicPopup::OnClickSingleMore() {
    Hide();
    // The box is used without a check because MoreBtn is shown only if ShowButtons has found one.
    ShopTab::BuyRelicBox(KeyBox()->Id);
}

void GiveRelicPopup::jumpAnimation() { SkipToEnd(*animator); }

SCREEN_EXAMPLE(GiveRelicPopup, Mixed) {
    GiveRelicParam param{{{ItemType::Gold, 0, 500}}};
    // The remainder gives the counts 1, 2, 3 and then 1, 2, 3 again for the six relics.
    for (int id = 10002; id < 10008; ++id) param.FixedRewards.push_back({ItemType::Relic, id, id % 3 + 1});
    return param;
}

// ---- myth units and skins -------------------------------------------------------------------------------------------

// A reveal of one thing, which the player may already own. It can be closed during its animation.
template <class TParam>
class ExchangePopup : public RevealPopup<TParam> {
  protected:
    // Tells whether the player gets something else in place of the thing shown. It is asked when
    // the animation starts, so Data must be complete by then.
    virtual bool IsExchanged() const = 0;

  private:
    OPERATION(ExchangeSound);
    void ExchangeSound() { PlaySound("outgame_get_hero"); }
    void ShowSound() override { PlaySound("outgame_myth_get"); }

    Task<> ShowAnimation() override {
        this->animator->Rebind();
        this->animator->Play(IsExchanged() ? "Exchange" : "Show");
        this->animator->Advance(0);
        // Returns without waiting for the animation, which is why the popup can be closed while it
        // plays.
        co_return;
    }
};

class GiveMythicalUnitPopup final : public ExchangePopup<GiveMythicalUnitParam> {
    WIDGET(UnitItemView, unitItemView);
    WIDGET(ItemView, itemView);
    WIDGET(Node, mythWaterRoot);
    WIDGET(Label, mythWaterCount);
    WIDGET(Image, HeroIcon);
    WIDGET(Label, HeroName);

    // During a recruit, ExchangeCount also counts the copy that became the new unit.
    static const std::vector<int>& OwnedBeforeRecruit() { return Service<DataHelper>().OwnMythRole; }
    bool IsNewRecruit() const {
        // An empty list means that no recruit is going on, so the unit does not count as a new
        // recruit either.
        return !OwnedBeforeRecruit().empty() && !::Has(OwnedBeforeRecruit(), Data.TableData->Id);
    }

    bool IsExchanged() const override {
        constexpr int ManyCopies = 10;
        if (OwnedBeforeRecruit().empty()) return Data.ExchangeCount > 0;
        // During a recruit, a unit that was owned before is always an exchange. A new one becomes
        // an exchange from 10 copies on: 9 still play "Show".
        return !IsNewRecruit() || Data.ExchangeCount >= ManyCopies;
    }

    void OnRefresh(const Param& param) override {
        int pointsEach = Table::UnitConfig::Get().MythicalExchangePoint;
        // The copy that became the unit earns no points here. A new recruit with a count of 3 has
        // 2 exchanged copies, and at 50 points each the label reads 100; with a count of 1 the
        // label's root is hidden.
        int exchanged = param.ExchangeCount - (IsNewRecruit() ? 1 : 0);
        mythWaterRoot.Show(exchanged > 0);
        mythWaterCount.Set("{0}", exchanged * pointsEach);
        itemView.Refresh(ItemViewParam::FromItemParam({ItemType::MythPoint, 0, pointsEach * param.ExchangeCount}));
        unitItemView.Refresh({.TableData = param.TableData});
        HeroIcon.Load(param.TableData->GetMythFullIcon());
        HeroName.Say(param.TableData->Name);
    }
};
REGISTER_SCREEN(GiveMythicalUnitPopup);

SCREEN_EXAMPLE(GiveMythicalUnitPopup, Duplicate) { return {Table::PlayerUnit::Get(5002), 2}; }

class GiveSkinPopup final : public ExchangePopup<GiveSkinParam> {
    WIDGET(Image, SkinIcon);
    WIDGET(Label, IconName);
    WIDGET(Node, refundRoot);
    WIDGET(Label, CountText);

    bool IsExchanged() const override { return !Data.isNew; }
    void OnOpen(const Param& param) override {
        // A duplicate is paid back in the currency of its price, so the views of that currency are
        // told about it.
        if (!param.isNew) GoodsController::Changed(param.TableData->CostId);
    }

    void OnRefresh(const Param& param) override {
        SkinIcon.Load(param.TableData->GetSkinFullIcon());
        IconName.Say(param.TableData->Name);
        CountText.Set("{0}", param.TableData->Price);
        refundRoot.Show(param.TableData->Price > 0);
    }
};
REGISTER_SCREEN(GiveSkinPopup);

SCREEN_EXAMPLE(GiveSkinPopup, Duplicate) { return {GiveSkinParam::Example().TableData, false}; }

// ---- frames ---------------------------------------------------------------------------------------------------------

class GiveFramePopup final : public RevealPopup<GiveFrameParam> {
    WIDGET(ProfileView, profileView);
    WIDGET(Label, frameNameText);
    OPERATION(jumpAnimation);

    void jumpAnimation() { SkipToEnd(*animator); }
    void OnOpen(const Param&) override { Controller::Reddot::Refresh(); }

    void OnRefresh(const Param& param) override {
        constexpr int SecondsPerDay = 86'400;
        ProfileParam preview = ProfileParam::Mine();
        // Only the frame is replaced in this copy, so the player sees their own profile in the new
        // frame.
        preview.ProfileFrameId = param.frameId;
        profileView.Refresh(preview);

        const auto* frame = Table::ProfileFrame::Get(param.frameId);
        frameNameText.Show(frame != nullptr);
        // A frame that the table does not know is still previewed above, but it gets no name.
        if (!frame) return;
        std::string name = LocalizationManager::GetText(frame->Name);
        std::string text = Format(LocalizationManager::GetText("product_skin_des_5"), name);
        // The limit is in seconds and shown in whole days: 604800 gives 7, and a remainder is
        // dropped. Zero means no limit, and the plain text is used.
        frameNameText.SetText(frame->LimitTime ? LocalizationManager::GetText("profile_frame_limited", text,
                                                                              frame->LimitTime / SecondsPerDay)
                                               : text);
    }
};
REGISTER_SCREEN(GiveFramePopup);

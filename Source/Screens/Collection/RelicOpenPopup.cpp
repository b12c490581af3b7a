/*
 * Plays the opening of a relic box and, in a second popup, reveals its relics and then lists them.
 * CurrentIndex drives the second popup: a valid index shows that relic, and an index at or past
 * the end shows the list if there are at least two. Taps advance it through ShowRelic, and
 * RevealList brings the list's cards in one after another.
 */
#include "Screens/Collection/RelicOpenPopup.h"

#include <ranges>

#include "Data/Tables/Collection.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Common/Grow.h"

REGISTER_SCREEN(RelicOpenPopup);
REGISTER_SCREEN(RelicBoxResultPopup);

Task<> RelicOpenPopup::PlayShow() {
    if (auto relics = Table::Relic::Availiable(); !relics.empty()) {
        // Each slot draws on its own, so the same icon can appear twice.
        for (Image& slot : randomFishView)
            slot.Load(relics[static_cast<size_t>(Service<Random>().Below(relics.size()))]->IconImagePath());
    }
    for (const char* sound : {"outgame_relic_shake", "outgame_relic_shake_vox"})
        SoundController::Play(sound, {.Volume = 0.5f});
    // The base version is named because this class's own ShowAnimation returns at once. The popup
    // hides when the animation ends.
    co_await Popup::ShowAnimation();
    Hide();
}

// ---- RelicBoxResultPopup --------------------------------------------------------------------------------------------

static RelicItemParam CardOf(const FixedReward& relic) { return {.TableData = Table::Relic::Get(relic.ItemId)}; }

void RelicBoxResultPopup::OnRefresh(const Param& param) {
    // With ten relics, indexes 0 to 9 reveal one each and 10 shows the list. The check also keeps
    // the array access in range.
    bool revealsOne = param.CurrentIndex >= 0 && param.CurrentIndex < param.Count();
    if (revealsOne)
        relicItemView.Refresh(CardOf(param.FixedRewards[static_cast<size_t>(param.CurrentIndex)]));
    else
        relicItemView.Show(false);
    skipRoot.Show(revealsOne && !param.IsSingle());
    resultRoot.Show(param.IsResult());
}

void RelicBoxResultPopup::OnOpen(const Param& param) {
    // Stops a list reveal left from an earlier opening before another can start on the same cards.
    revealing.Cancel();
    resultTouchPanel.Show(false);
    if (!param.IsResult()) return relicItemView.PlayShowAnimation();
    if (animator) animator->Restart("Result");
    revealing = RevealList();
    showing.Start(revealing);
}

Task<> RelicBoxResultPopup::RevealList() {
    size_t count = Data.FixedRewards.size();
    Grow(resultRelicItemView, count, resultRoot);
    resultRelicItemView.Fill(Data.FixedRewards, CardOf);
    for (size_t i = 0; i < count; ++i) resultRelicItemView[i].SetVisible(false);  // They keep their places in the grid.
    for (size_t i = 0; i < count; ++i) {
        co_await Delay(RealMs(100));
        resultRelicItemView[i].SetVisible(true);
        resultRelicItemView[i].PlayShowAnimation();
    }
    co_await Delay(RealMs(500));
    // The panel, hidden in OnOpen, returns only after the last card: for ten relics at least 10 ×
    // 100 + 500 = 1500 ms.
    resultTouchPanel.Show();
}

void RelicBoxResultPopup::ShowRelic(int index) {
    Param next = Data;
    next.CurrentIndex = index;
    Refresh(next);
}

static RelicBoxResultParam TenRelics(int index) {
    RelicBoxResultParam box{.CurrentIndex = index};
    for (const Table::Relic* relic : Table::Relic::Availiable() | std::views::take(10))
        box.FixedRewards.push_back({ItemType::Relic, relic->Id, 1});
    return box;
}

SCREEN_EXAMPLE(RelicBoxResultPopup, First) { return TenRelics(0); }
SCREEN_EXAMPLE(RelicBoxResultPopup, List) { return TenRelics(10); }

/*
 * Compares two players' battle statistics in rows of paired gauges and, in a second popup, ranks
 * each player's units by damage. A record is flattened into a list whose positions match the
 * layout's rows, and each refresh measures a value against the sum of its row. While the record is
 * live, each update copies fresh figures into the parameters; a final record is left as it was
 * passed in. The damage popup holds only the two players and reads their damage maps again at
 * every refresh, so it redraws itself on a timer.
 */
#include "Screens/Battle/GameResultRecordPopup.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/StaticsController.h"
#include "Data/ShortTexts.h"
#include "Data/Tables/Units.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/Banners.h"

REGISTER_SCREEN(GameResultRecordPopup);
REGISTER_COMPONENT(InGameDealStaticsItemView);
REGISTER_SCREEN(InGameDealStaticsPopup);

BATTLE_EXAMPLE(InGameDealStaticsPopup, Empty) {
    return {PlayerContainer::LocalPlayer(), PlayerContainer::OtherPlayer()};
}

GameResultRecordParam GameResultRecordParam::Example() {
    return {{PlayerRecord{"小守卫", 48'200'000, 1260, 3, 4, {61, 38, 17, 6, 2}, {67, 25, 10}, 21, 5},
             PlayerRecord{"滚滚", 29'700'000, 845, 1, 2, {72, 30, 12, 3, 1}, {55, 0, 0}, 14, 3}}};
}

// ---- the record -----------------------------------------------------------------------------------------------------

namespace {
struct Statistic {
    int64_t value = 0;
    std::string_view format = "{0}";
};

// The position in this list is the only link between a number and its row, so a new statistic
// needs a row at the same place. The example record gives 4 + 5 + 3 + 2 = 14 entries, one for each
// of the 14 rows.
std::vector<Statistic> Statistics(const PlayerRecord& player) {  // In the order of the layout's rows.
    std::vector<Statistic> all{{player.damage}, {player.killCount}, {player.bossKillCount}, {player.challengeStep}};
    for (int count : player.spawnCounts) all.push_back({count});
    for (int rate : player.gambleRates) all.push_back({rate, "{0}%"});
    all.push_back({player.attackDamageUpgrades});
    all.push_back({player.summonLevel});
    return all;
}
}  // namespace

void GameResultRecordPopup::OnRefresh(const Param& param) {
    nameTexts.Fill(param.Players, [](Label& text, const PlayerRecord& player) { text.SetText(player.NickName); });
    std::array columns{Statistics(param.Players[0]), Statistics(param.Players[1])};
    for (size_t row = 0; row < rows.size(); ++row) {
        std::vector<GaugeView*> gauges = rows[row].GetAllBelow<GaugeView>();
        // The checked at() throws if either list is shorter than the layout, which makes the
        // unchecked access below valid. The sum is taken in double, so two large damage values
        // can't overflow. In the example, damage adds up to 77.9 million, of which the first
        // player's 48.2 million is about 62%.
        double total = static_cast<double>(columns[0].at(row).value) + static_cast<double>(columns[1].at(row).value);
        for (size_t column = 0; column < columns.size(); ++column) {
            auto [value, format] = columns[column][row];
            gauges.at(column)->SetAmount(Share(static_cast<double>(value), total));
            gauges[column]->SetText(Format(format, ToShortString(value)));
        }
    }
}

void GameResultRecordPopup::OnUpdate() {
    // The match is looked up only for a visible, live record. If there is none, or it isn't
    // started, the last figures stay on screen.
    const auto* match = IsShow() && Data.IsLive ? InGameController::Instance() : nullptr;
    if (match && match->IsStarted) Edit([](Param& param) { param.Players = PlayerRecord::OfBoth(); });
}

// ---- damage by unit -------------------------------------------------------------------------------------------------

void InGameDealStaticsItemView::OnRefresh(const Param& param) {
    damageGauge.SetAmount(Share(static_cast<double>(param.TotalDamage), static_cast<double>(param.Max)));
    damageGauge.SetText(ToShortString(param.TotalDamage));
    iconImage.Load(Table::PlayerUnit::GetSkinThumbnailIconPath(param.UnitId));
}

// Takes the list by value, so sorting leaves the caller's order alone. Units with equal damage
// keep their incoming order. After the sort the front entry holds the maximum, which every row
// carries as its gauge's scale: damage of 200 and 500 becomes rows of 500 of 500 and 200 of 500.
// An empty list never reaches front(), as the loop doesn't run.
std::vector<InGameDealStaticsItemParam> InGameDealStaticsParam::Rank(std::vector<std::pair<int, int64_t>> damage) {
    std::ranges::stable_sort(damage, std::greater(), &std::pair<int, int64_t>::second);
    std::vector<InGameDealStaticsItemParam> rows;
    for (auto [unitId, dealt] : damage) rows.push_back({unitId, dealt, damage.front().second});
    return rows;
}

void InGameDealStaticsPopup::OnRefresh(const Param& param) {
    // A missing player or controller gives an empty ranking, so one side can still be shown
    // without the other.
    auto rowsOf = [](const Ref<NetPlayer>& player) {
        const auto* statistics = player ? StaticsController::Instance() : nullptr;
        if (!statistics) return Param::Rank({});
        return Param::Rank(statistics->GetUnitDamageMap(player->PlayerIndex).DamageMap);
    };
    auto mine = rowsOf(param.MyPlayer), others = rowsOf(param.OtherPlayer);
    myItemViews.Fill(mine);
    otherItemViews.Fill(others);
    emptyRoot.Show(mine.empty() && others.empty());
}

void InGameDealStaticsPopup::OnUpdate() {
    if (Loop().RealTime() < nextRefresh) return;
    // Counting from now instead of from the old deadline means that a long pause is followed by
    // one redraw, not by several to catch up.
    nextRefresh = Loop().RealTime() + RealSeconds(1);
    Redraw();
}

// The statistics of a battle. The record compares both players, live from the menu or final from the result; the damage
// popup ranks each player's units, but no screen opens it.
#pragma once

#include "Battle/Rules/PlayerRecord.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"

struct GameResultRecordParam {
    std::array<PlayerRecord, 2> Players;  // The local player comes first.
    bool IsLive = false;                  // Follows the match until it ends.
    static GameResultRecordParam Example();
};
class GameResultRecordPopup final : public Popup<GameResultRecordParam> {
    TRAIT(ActiveWhileVisible());
    WIDGETS(Label, nameTexts, 2);
    WIDGETS(Node, rows, 14);  // Each has a gauge per player.
    void OnRefresh(const Param& param) override;
    void OnUpdate() override;
};

struct InGameDealStaticsItemParam {
    int UnitId = 0;
    int64_t TotalDamage = 0;
    int64_t Max = 0;  // The damage of the player's best unit.
};
class InGameDealStaticsItemView final : public View<InGameDealStaticsItemParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, iconImage);
    WIDGET(GaugeView, damageGauge);
    void OnRefresh(const Param& param) override;
};

struct InGameDealStaticsParam {
    Ref<NetPlayer> MyPlayer, OtherPlayer;
    // The rows for a player's damage by unit id, the largest first.
    static std::vector<InGameDealStaticsItemParam> Rank(std::vector<std::pair<int, int64_t>> damage);
};
class InGameDealStaticsPopup final : public Popup<InGameDealStaticsParam> {
    TRAIT(ActiveWhileVisible());
    WIDGETS(InGameDealStaticsItemView, myItemViews, 7);
    WIDGETS(InGameDealStaticsItemView, otherItemViews, 7);
    WIDGET(Node, emptyRoot);
    void OnRefresh(const Param& param) override;
    void OnUpdate() override;

    RealSeconds nextRefresh;
};

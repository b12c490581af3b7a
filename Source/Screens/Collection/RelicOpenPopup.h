// The two screens of a relic box. RelicOpenPopup is the show that RewardController plays before it reveals the relics.
// RelicBoxResultPopup reveals a box's relics one by one and then lists them; no screen opens it.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/RelicItemView.h"

namespace Table {
struct Box;
}

// The layout's "Show" state is the show: its events direct the two models, and it ends with them or at a tap.
class RelicOpenPopup final : public Popup<RelicOpenParam> {
    WIDGET(Skeleton, grandPa);
    WIDGET(Skeleton, fishBox);
    WIDGETS(Image, randomFishView, 6);  // Decoration; these aren't the granted relics.
    OPERATION(OnGrandpa);
    OPERATION(OnFishBox);
    void OnGrandpa(std::string animation) { grandPa.Play(animation); }
    void OnFishBox(std::string animation) { fishBox.Play(animation); }

    bool CanBack() const override { return false; }
    void ShowSound() override {}
    Task<> ShowAnimation() override { co_return; }  // PlayShow() plays the state, so the popup counts as running.
    void OnOpen(const Param&) override { showing.Start(PlayShow()); }
    Task<> PlayShow();
};

struct RelicBoxResultParam {
    const Table::Box* TableData = nullptr;
    std::vector<FixedReward> FixedRewards;
    int CurrentIndex = 0;  // The relic being revealed.

    int Count() const { return static_cast<int>(FixedRewards.size()); }
    bool IsSingle() const { return Count() < 2; }
    bool IsResult() const { return !IsSingle() && CurrentIndex >= Count(); }
};

class RelicBoxResultPopup final : public Popup<RelicBoxResultParam> {
    WIDGET(RelicItemView, relicItemView);
    WIDGET(Node, skipRoot);
    WIDGET(Node, resultRoot);
    WIDGET(Node, resultTouchPanel);
    WidgetList<RelicItemView> resultRelicItemView;
    OPERATION(OnClickTouch);
    OPERATION(OnClickSkip);
    OPERATION(OnClickDone);
    Task<> revealing;

    bool CanBack() const override { return false; }
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    Task<> RevealList();
    void ShowRelic(int index);
    void OnClickTouch() { Data.IsSingle() || Data.IsResult() ? Hide() : ShowRelic(Data.CurrentIndex + 1); }
    void OnClickSkip() { ShowRelic(Data.Count()); }
    void OnClickDone() { Hide(); }
};

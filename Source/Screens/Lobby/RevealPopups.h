// The popups that reveal units, relics, skins and frames before the common reward popup lists the rest. They are opened
// by their records in OutGame/RewardParams.h; this header has only what tutorials point at.
#pragma once

#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/View.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/RelicItemView.h"

template <class TParam>
class RevealPopup : public Popup<TParam> {
  protected:
    WIDGET(Node, touchScreen);  // A tap on it closes the popup.
    Scope sequence;             // The reveal of the current record.

    bool CanBack() const override { return false; }
    void OnShow() override {  // Taps that were meant for what came before must not close it unseen.
        const RealSeconds seen = Loop().RealTime() + RealSeconds(0.5);
        this->showing.Start(Blocker::Block(Until([=] { return Loop().RealTime() >= seen; })));
    }
    void OnHide() override {
        sequence.End();
        EventManager::emit(GlobalSignal::Event_Close_RewardResultPopup);
    }
};

class GiveRelicPopup final : public RevealPopup<GiveRelicParam> {
  public:
    Node& btn = touchScreen;

  private:
    void OnOpen(const Param& param) override;
    void ShowSingle(const FixedReward& relic);
    void ShowButtons(bool isSingle);
    void OnClickSingleMore();
    void jumpAnimation();
    OPERATION(OnClickSingleMore);
    OPERATION(jumpAnimation);

    WIDGET(Node, singleRoot);
    WIDGET(RelicItemView, relicItemView);
    WIDGET(Node, relicDesc);
    WIDGET(Label, relicDescText);
    WIDGET(Node, HideBtn);
    WIDGET(Node, MoreBtn);
    WIDGET(Label, MoreText);
    WIDGET(Node, listRoot);
    WIDGETS(RelicItemView, relicItemViews, 12);
    WIDGETS(ItemResourceView, otherItemViews, 5);  // The currencies of a mixed grant.
};

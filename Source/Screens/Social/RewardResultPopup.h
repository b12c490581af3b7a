// Shows the rewards that the player has just received. They jump out of a box one by one, and fly to their counters
// when the popup closes. Much of the lobby resumes from its OnHide(). RewardController opens it.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/View.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Social/RewardPhases.h"

class RewardResultPopup final : public Popup<RewardResultParam> {
  public:
    static constexpr size_t MaxCards = 12;  // Further rewards aren't shown.

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnHide() override;
    void Back() override;

    void OnClickJump();         // Skips the fly-in.
    void OnClickDoubleCheck();  // Skips the fly-in; after it, closes the popup once the rewards could be seen.
    Task<> OnClickHide();       // Closes the popup, or joins the running close.

  private:
    using Phase = RewardPhases::Phase;

    OPERATION(OnClickJump);
    OPERATION(OnClickDoubleCheck);
    OPERATION(OnClickHide);

    Task<> PlayItemAnimation();
    void CutFlyIn();   // Puts every card into its slot at once.
    void Celebrate();  // All cards are in their slots.
    Task<> CloseWhenSeen();
    Task<> PlayClose();
    Task<> SendCardsHome();

    size_t CardCount() const { return std::min(Data.FixedRewards.size(), itemViews.size()); }
    Vec2 PlaceOf(const Node& marker) const;  // In the cards' coordinates.
    void Reveal(size_t card, Vec2 place, float scale);
    void SendToSlot(size_t card);
    void ShowControls();
    void CatchInput(bool on);  // If off, taps and the back key reach the screen below.

    WIDGETS(GainItemView, itemViews, MaxCards);
    WIDGETS(Node, tempPos, MaxCards);  // The cards' slots, in rows.
    WIDGET(Node, BottomRoot);          // Where a card starts.
    WIDGET(Node, CenterRoot);          // Where it pauses.
    WIDGET(Skeleton, box);
    WIDGET(Node, Btn);
    WIDGET(Node, skipButton);
    VALUE(float, centerScale, 1.6f);
    // The times are in seconds.
    VALUE(float, showItemDelay, 0.4f);
    VALUE(float, ToCenterDuration, 0.2f);
    VALUE(float, ToIndividualDuration, 0.2f);
    VALUE(Ease, ToCenterEase, Ease::Linear);
    VALUE(Ease, ToIndividualEase, Ease::Linear);

    RewardPhases phases;
    Scope sequence;       // The tasks and tweens of the current record.
    size_t revealed = 0;  // The number of cards that have left the box.
    RealSeconds laidOut;  // When all of them were in their slots.
};

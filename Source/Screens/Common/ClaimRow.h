// One row of a quest list: a title, a reward, a progress gauge and a claim button. Quests, achievements and activities
// share it. The row's layout is {"use": "UI/Kit/ClaimRow", "MyItemView": {}}, and its view has the operations
// OnClickComplete and OnClickGoTo (or switches "goButton" off).
//     ClaimRow& row = node.GetOrAdd<ClaimRow>();
//     row.Draw({.title = text, .reward = reward, .count = 2, .target = 5, .state = State()});
//     return ClaimRow::Claim(State(), {.request = [id] { return Controller::Quest::SocialQuestReward(id); },
//                                      .celebrate = [this, reward] { row.Celebrate(reward); },
//                                      .redraw = Data.OnClick});
#pragma once

#include "Data/Reward.h"
#include "Screens/Common/ItemView.h"

// The values are the sort keys: lists show the greatest first.
enum class ClaimState { Done = -1, Open = 0, Ready = 1 };

constexpr ClaimState ClaimStateOf(bool canClaim, bool isClaimed) {
    return isClaimed ? ClaimState::Done : canClaim ? ClaimState::Ready : ClaimState::Open;
}

class ClaimRow final : public Component, public Bindings {
  public:
    struct Content {
        std::string title;                  // A text of the table; it may have markup.
        std::optional<FixedReward> reward;  // Without one the reward's card is hidden.
        int count = 0, target = 0;
        ClaimState state = ClaimState::Open;
        bool shortNumbers = false;  // 1500 is shown as 1.5K.
    };
    void Draw(const Content& content);

    struct Steps {
        std::function<Task<bool>()> request;  // The server action; false ends the claim.
        std::function<void()> celebrate;      // Starts flights and animations; optional.
        Action<> redraw;                      // Brings the next row to claim.
    };
    // Does nothing unless the state is Ready. Input is blocked only until the server has answered, so that a player can
    // claim one row after the other while the rewards still fly.
    static Task<> Claim(ClaimState state, Steps steps);

    // ---- building blocks for `celebrate`
    static constexpr GameSeconds StampTime = GameMs(100);  // Until the redraw. The layout's animations are as short.
    void PlayCompleted();                                  // Stamps the row as done, with its sound.
    void PlayCheck();                                      // Ticks off one step of several, with its sound.
    void Celebrate(FixedReward reward);                    // The stamp, and the flight to the reward's counter.

    Animator& anim = node.GetOrAdd<Animator>();  // Besides the states above, the layout has "Undone".

    void OnCreate() override { FinishBinding(); }

  private:
    WIDGET(Label, titleText);
    WIDGET(ItemResourceView, rewardItemView);
    WIDGET(Gauge, countGauge);
    WIDGET(Label, currentCountText);
    WIDGET(Label, targetCountText);
};

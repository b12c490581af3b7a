/*
 * Draws a quest row from a Content value and runs the claim behind its button. Draw() is repeated
 * whenever the list changes, while Claim() is static and reaches the row only through the
 * callbacks in Steps.
 */
#include "Screens/Common/ClaimRow.h"

#include "Data/ShortTexts.h"
#include "Framework/SoundController.h"
#include "OutGame/Controller/Requests.h"
#include "Screens/Common/CurrencyEffect.h"

REGISTER_COMPONENT(ClaimRow);

static constexpr float Volume = 0.5f;

void ClaimRow::Draw(const Content& content) {
    titleText.SetText(content.title);
    if (content.reward)
        rewardItemView.Refresh(ItemResourceViewParam::FromFixedReward(*content.reward));
    else
        rewardItemView.Refresh(std::nullopt);

    auto spell = [&](int number) { return content.shortNumbers ? ToShortString(number) : std::to_string(number); };
    currentCountText.SetText(spell(content.count));
    targetCountText.SetText(spell(content.target));
    // 2 of 5 fills 0.4 of the gauge; a target of 0 leaves it empty instead of dividing by zero.
    countGauge.Set(content.target > 0 ? static_cast<float>(content.count) / static_cast<float>(content.target) : 0);

    if (content.state == ClaimState::Done)
        anim.Play("Completed", 1);
    else
        anim.Play(content.state == ClaimState::Ready ? "Reward" : "Idle");
    anim.Advance(0);  // A re-sorted row must not show its previous buttons for a frame.
}

Task<> ClaimRow::Claim(ClaimState state, Steps steps) {
    if (state != ClaimState::Ready) co_return;
    // A refused request ends here, so the row is neither stamped nor redrawn.
    if (!co_await Controller::BlockUntilAnswered(steps.request())) co_return;
    if (steps.celebrate) steps.celebrate();
    // The celebration is started but not awaited; this short wait lets the stamp show before the
    // redraw re-sorts the list.
    co_await Delay(StampTime);
    steps.redraw();
}

void ClaimRow::PlayCompleted() {
    anim.Restart("Completed");
    SoundController::Play("outgame_quest_thumb", {.Volume = Volume});
}

void ClaimRow::PlayCheck() {
    anim.Restart("Check");
    SoundController::Play("outgame_quest_check", {.Volume = Volume});
}

void ClaimRow::Celebrate(FixedReward reward) {
    CurrencyEffect::Fly(reward, nullptr, rewardItemView.node.WorldCenter()).Detach();
    PlayCompleted();
}

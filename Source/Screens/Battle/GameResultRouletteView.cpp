/*
 * Turns a wheel to a sector that was chosen beforehand, and counts the bonuses left today. Showing
 * the view starts the whole sequence: reset, a short wait, the turn, the first callback, the
 * highlight, the second callback and hiding. The final angle is computed once per turn, and a
 * single tween then drives the rotation, the animator's end flag and the tick sounds.
 */
#include "Screens/Battle/GameResultRouletteView.h"

#include "Data/Tables/Battle.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Numbers.h"
#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(RouletteItemView);
REGISTER_SCREEN(GameResultRouletteView);

static void PlayRouletteSound(std::string_view what) {
    SoundController::Play(fmt::format("ingame_result_adreward_roulette_{}", what));
}

int BonusesLeftToday() {
    int64_t claimed = OutGameClient::Role().GetStatisticsByToday("bonus_reward");
    return Saturate<int>(Table::GameConfig::Get().GameResultBonusTime - claimed);
}

std::string BonusesLeftText() {
    // The first number is what remains, not what was used: with a limit of 5 and 3 claimed it
    // reads "2/5".
    return Format("{0}/{1}", BonusesLeftToday(), Table::GameConfig::Get().GameResultBonusTime);
}

Task<> RouletteItemView::Select() {
    selectEffect.Show();
    // Hides the effect when the coroutine's frame goes, so it also disappears if the task is
    // dropped during the delay.
    Subscription over([this] { selectEffect.Show(false); });
    Tween::Punch(ratioText.node, 0.5f, RealMs(500));
    co_await Delay(RealSeconds(eftDuration));
}

GameResultRouletteParam GameResultRouletteParam::Example() {
    return {.PickIndex = 2, .RatioList = Table::GameConfig::Get().BonusRatioValues};
}

void GameResultRouletteView::OnRefresh(const Param& param) {
    BonusesText.SetText(BonusesLeftText());
    rouletteItemViews.Fill(param.RatioList, [](float ratio) { return RouletteItemParam{ratio}; });
}

void GameResultRouletteView::ShowSound() { PlayRouletteSound("appear"); }
void GameResultRouletteView::HideSound() { PlayRouletteSound("disappear"); }

// The full turns only add show, so spinDuration times rotateSpeed must be a whole number or the
// wheel stops off its sector. With the defaults, six ratios and index 2: 3 * 360 * 2 = 2160,
// sector = 60, half = 30 - 5 = 25, and 120 - 25 + 25 = 120, which gives 2280 degrees. An empty
// list counts as one sector to avoid dividing by zero.
float GameResultRouletteView::StopAngle() const {
    constexpr float Offset = 25;  // Centres the chosen sector on a wheel of six.
    auto count = static_cast<float>(std::max<size_t>(Data.RatioList.size(), 1));
    float sector = 360 / count, half = sector / 2 - sector / (2 * count);
    float centre = sector * static_cast<float>(Data.PickIndex);
    return spinDuration * 360 * rotateSpeed + std::fmod(centre - half, 360.0f) + Offset;
}

Task<> GameResultRouletteView::Spin() {
    if (animator) animator->Set("IsSpinEnd", false);
    rouletteTrans.SetRotation(0);
    PlayRouletteSound("bg");
    co_await Delay(RealSeconds(1));
    co_await Turn();
    co_await Delay(RealSeconds(0.5));
    Data.OnSpinComplete();
    // A negative index becomes a huge size_t, so this one comparison rejects it too.
    if (auto picked = static_cast<size_t>(Data.PickIndex); picked < rouletteItemViews.size()) {
        // Detached, so the highlight plays during the stop sound and the wait below.
        rouletteItemViews[picked].Select().Detach();
    }
    PlayRouletteSound("stop");
    co_await Delay(RealSeconds(1));
    Data.OnComplete();
    Hide();
}

Task<> GameResultRouletteView::Turn() {
    // Starting one threshold below zero lets the first tick sound as soon as the curve is at 0.
    float stopAngle = StopAngle(), lastTick = -initialSoundThreshold;
    co_await Tween::Number(this, 0.0f, 1.0f, RealSeconds(spinDuration), [=, this](float time) mutable {
        // With the defaults this holds from 2.2 seconds into the 3-second spin, and the flag is
        // then set again on each step.
        if (animator && (1 - time) * spinDuration <= endAniTime) animator->Set("IsSpinEnd", true);
        float way = spinningCurve.At(time);
        rouletteTrans.SetRotation(std::clamp(way, 0.0f, 1.0f) * stopAngle);
        // The gap between ticks is measured in distance along the curve and grows with time, from
        // 0.02 at the start to 0.03 halfway and 0.04 at the end. At most one tick plays per step.
        // The linear easing below keeps time an even fraction, so the curve alone shapes the
        // motion.
        if (way < lastTick + std::lerp(initialSoundThreshold, finalSoundThreshold, time)) return;
        lastTick = way;
        PlayRouletteSound("spin");
    }).Ease(Ease::Linear);
}

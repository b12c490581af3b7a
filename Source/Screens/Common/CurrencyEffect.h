// Shows a gain as a handful of icons that spread out, fly to the currency's counter and make it pop. It also holds the
// schedule of counter updates that wait for the reward popup to close.
//     CurrencyEffect::Fly(reward).Detach();                              from the middle of the screen to its counter
//     co_await CurrencyEffect::Fly(reward, &gauge, button.WorldCenter());     to a target of the caller's
#pragma once

#include "Data/Reward.h"
#include "Engine/Motion/Curve.h"
#include "Engine/Ui/Image.h"
#include "Framework/Ui/Bindings.h"

// What flies, and where to.
struct EffectGoodsParam {
    int ItemId = 0;  // A currency's id, which is a reward's item type.
    std::string IconPath;
    Ref<Node> IconRoot;
    bool IsActiveRoot = false;  // If false, the icons fade where they are.
};

class CurrencyEffect final : public Component, public Bindings {
  public:
    // Completes when the icons have arrived; they fly on if the caller stops waiting. `from` is a world point. Without
    // a target it is the currency's counter, and a reward that isn't a currency shows nothing.
    static Task<> Fly(FixedReward reward, Node* target = nullptr, std::optional<Vec2> from = {});
    static Task<> ShowCurrencyEffect(EffectGoodsParam goods, int value, std::optional<Vec2> startPosition = {});

    // ---- the schedule; an entry calls its action and then the currency's OnRefresh, and shows no icons
    static void AddCurrenySchedule(int itemId, int count, Action<> completedAction = {});
    static Task<> RunCurrencySchedule();  // Plays the entries 100 ms apart. A second call joins the running one.
    static bool IsCurrenySchedule();
    static bool HasCurrencySchedule(int itemId);

    using Authored = Json;
    void Apply(const Json& values) { SetValues(values); }
    void OnCreate() override { FinishBinding(); }

  private:
    Task<> Play(EffectGoodsParam goods, int count);
    void Spread(const std::string& iconPath, size_t count);
    void Gather(const Node* target, size_t count);

    WIDGETS(Image, currencyImages, 30);
    VALUE(float, startDistance, 70);
    VALUE(float, endDistance, 190);
    VALUE(float, targetScale, 1.3f);  // Of an icon that has spread.
    VALUE(float, arriveScale, 1.4f);  // Of the target when they arrive.
    // These are in seconds.
    VALUE(float, scaleDuration, 0.3f);
    VALUE(float, endInterval, 0.35f);  // From the start to the flight.
    VALUE(float, arriveDuration, 0.45f);
    VALUE(Curve, moveCurve);
    VALUE(Curve, scaleCurve);
    VALUE(Curve, arriveCurve);
    VALUE(Curve, alphaCurve);
};

/*
 * Flies reward icons to a counter and, separately, works through a queue of counter updates. A
 * flight runs from Fly() through ShowCurrencyEffect(), which creates an instance under the canvas,
 * to Play(), which spreads the icons, gathers them at the target and frees the instance. The queue
 * lives in a Schedule service shared by the static methods: entries are added first and stay there
 * until RunCurrencySchedule() is called.
 */
#include "Screens/Common/CurrencyEffect.h"

#include <deque>

#include "Data/Well512.h"
#include "Framework/ResourceAsset.h"
#include "Framework/SoundController.h"
#include "Screens/Common/Goods.h"

REGISTER_COMPONENT(CurrencyEffect);

namespace {

constexpr float Volume = 0.5f;

struct Schedule {
    struct Entry {
        int itemId = 0, count = 0;
        Action<> completed;
    };
    // Entries wait here in the order they were added; `run` is the task playing them, kept so that
    // a second call can join it.
    std::deque<Entry> entries;
    Task<> run;
};

Task<> PlaySchedule() {
    auto& entries = Service<Schedule>().entries;
    while (!entries.empty()) {
        // The entry leaves the queue before its action runs, so the action may add further entries
        // without disturbing this one. The loop picks those up in the same run.
        Schedule::Entry entry = std::move(entries.front());
        entries.pop_front();
        Log::Guard("CurrencyEffect", [&] {
            entry.completed();
            // An id that isn't a currency has no counter to refresh, so only its action runs.
            if (auto goods = GoodsParam::MakeGoodsParam(entry.itemId)) goods->OnRefresh();
        });
        co_await Delay(GameMs(100));
    }
}

// The swell leaves the node's own scale alone, so overlapping pops can't make it drift.
void Pop(Node& icon, float scale) {
    Tween::Number(&icon, scale, 1, GameMs(200), [&icon](float swell) { icon.SetSwell(swell); });
}

}  // namespace

// ---- the flight -----------------------------------------------------------------------------------------------------

Task<> CurrencyEffect::Fly(FixedReward reward, Node* target, std::optional<Vec2> from) {
    GoodsParam goods{reward.ItemType};
    // Only the currency's own counter needs a currency; with a target from the caller, other
    // rewards fly too.
    if (!target && !GoodsParam::MakeGoodsParam(goods.ItemId)) co_return;
    co_await ShowCurrencyEffect({.ItemId = goods.ItemId,
                                 .IconPath = goods.IconPath(),
                                 .IconRoot = target ? target : goods.IconRoot(),
                                 .IsActiveRoot = target || goods.IsActiveRoot()},
                                reward.Count, from);
}

Task<> CurrencyEffect::ShowCurrencyEffect(EffectGoodsParam goods, int value, std::optional<Vec2> startPosition) {
    Ref<CanvasRoot> canvas = CanvasRoot::Instance();
    if (!canvas) co_return;
    Ref<CurrencyEffect> effect = ResourceAsset::InstantiateAsset<CurrencyEffect>();
    effect->node.SetParent(canvas->node, Keep::Local);  // In front of all layers, as popups start flights too.
    effect->node.SetWorldPosition(startPosition.value_or(canvas->node.WorldCenter()));
    // The amount gained decides the number of icons by the currency's rule: 5500 gold gives 5
    // icons, not 5500.
    int count = GoodsParam{goods.ItemId}.ParticleCount(value);
    Task<> playing = effect->Play(std::move(goods), count);
    co_await playing;  // Awaited as a named task, so that cancelling this one doesn't strand the icons.
}

Task<> CurrencyEffect::Play(EffectGoodsParam goods, int count) {
    // The layout has 30 images, so a larger count is cut to that.
    size_t used = std::min(static_cast<size_t>(count), currencyImages.size());
    SoundController::Play("outgame_reward_appear", {.Volume = Volume});
    Spread(goods.IconPath, used);
    // With the default values the spread takes 0.3 s and this wait 0.35 s, so the spreading tweens
    // are over before Gather() moves and scales the same icons. The whole flight then lasts 0.8 s.
    co_await Delay(GameSeconds(endInterval));

    // Held as a Ref and tested again after the flight, because the counter may be gone by the time
    // the icons arrive.
    Ref<Node> target = goods.IsActiveRoot ? goods.IconRoot : nullptr;
    Gather(target.Get(), used);
    co_await Delay(GameSeconds(arriveDuration));

    if (target) Pop(*target, arriveScale);
    bool isStar = goods.ItemId == ItemType::QuestPoint;
    SoundController::Play(isStar ? "outgame_reward_get_star" : "outgame_reward_absorb", {.Volume = Volume});
    // This gives up the component itself, so it has to stay the last step; no member may be used
    // after it.
    ResourceAsset::FreeInstance(this);
}

void CurrencyEffect::Spread(const std::string& iconPath, size_t count) {
    currencyImages.First(static_cast<int>(count));
    Well512 random(Well512::MakeSeed());
    for (size_t i = 0; i < count; ++i) {
        Image& icon = currencyImages[i];
        icon.Load(iconPath);
        // Gather() leaves icons transparent, moved and scaled, so each starts from a known state
        // here.
        icon.color.a = 1;
        icon.node.SetPosition(Vec2(0, 0));
        icon.node.SetScale(1);

        Vec2 direction{random.NextFloat(-1, 1), random.NextFloat(-1, 1)};
        float length = std::hypot(direction.x, direction.y), distance = random.NextFloat(startDistance, endDistance);
        // Scales the random direction to the chosen distance: (0.3, 0.4) has length 0.5, so a
        // distance of 100 gives (60, 80). A direction of almost no length would divide by nearly
        // zero, so that icon stays in the middle.
        Vec2 place = length > 1e-5f ? direction * (distance / length) : Vec2(0, 0);
        Tween::Scale(icon.node, targetScale, GameSeconds(scaleDuration)).Ease(scaleCurve);
        Tween::Move(icon.node, place, GameSeconds(scaleDuration)).Ease(moveCurve);
    }
}

void CurrencyEffect::Gather(const Node* target, size_t count) {
    GameSeconds duration(arriveDuration);
    for (size_t i = 0; i < count; ++i) {
        Image& icon = currencyImages[i];
        Tween::Fade(icon, 0, duration).Ease(alphaCurve);
        // Without a target the icons only fade, at the place they spread to.
        if (!target) continue;
        Tween::Scale(icon.node, 1, duration).Ease(scaleCurve);
        // Positions are relative to the parent, so the target's world centre is converted to the
        // parent's space first.
        Tween::Move(icon.node, icon.node.Parent()->ToLocal(target->WorldCenter()), duration).Ease(arriveCurve);
    }
}

// ---- the schedule ---------------------------------------------------------------------------------------------------

void CurrencyEffect::AddCurrenySchedule(int itemId, int count, Action<> completedAction) {
    Service<Schedule>().entries.push_back({itemId, count, std::move(completedAction)});
}

Task<> CurrencyEffect::RunCurrencySchedule() {
    Task<>& run = Service<Schedule>().run;
    // A finished task can't play again, so a new one is started; an unfinished one is handed to
    // the new caller, who waits for the same run.
    if (!run || run.Finished()) run = PlaySchedule();
    return run;
}

// Tells whether entries are still waiting. The one being played has already left the queue, so
// this can be false while the run goes on.
bool CurrencyEffect::IsCurrenySchedule() { return !Service<Schedule>().entries.empty(); }

bool CurrencyEffect::HasCurrencySchedule(int itemId) {
    return std::ranges::count(Service<Schedule>().entries, itemId, &Schedule::Entry::itemId) > 0;
}

/*
 * Drives values over time, once per frame. A Tween is a handle to a shared Running, which is also
 * held by the list in Tweens, so dropping the handle doesn't stop the motion. Each frame Step
 * works out the progress, Begin fixes the start value once the delay is over, and Show writes the
 * value. A tween finishes through Complete, or through End alone if it is killed; either releases
 * the coroutines waiting for it. Sequence awaits one tween after another in a coroutine.
 */
#include "Engine/Motion/Tween.h"

#include "Engine/Log.h"
#include "Engine/Random.h"

struct Tween::Running {
    Running(Object* target, std::optional<Property> property, const Numbers& to, Pace pace)
        : target(target),
          free(!target),
          property(std::move(property)),
          to(to),
          pace(pace),
          started(Loop().Time(pace.clock)) {}

    Ref<Object> target;
    // Tells a tween created without a target from one whose target has been destroyed; only the
    // latter must end.
    bool free;  // it has no target
    std::optional<Property> property;
    std::function<void(const Numbers&)> set;  // used if there is no property
    std::function<Numbers(double)> sway;      // the offset from `from` at a fraction of the time

    Numbers from, to;
    bool fromGiven = false, begun = false, over = false;
    Pace pace;
    double started, delay = 0;
    ::Ease ease = DefaultEase;
    // Takes precedence over ease.
    std::optional<Curve> curve;
    int rounds = 1;
    Repeat repeat = Repeat::Restart;
    Action<> onStep, onDone;
    std::string id;
    Token scope;
    task::Link waiters;

    bool Wanted() const { return (free || target) && !scope.Ended(); }
    void Write(const Numbers& value) const { property ? property->Write(value) : set ? set(value) : void(); }

    // Runs after the delay, so the start value is the one the property has when the motion begins,
    // not when the tween was created. With a speed, the duration is the distance over the axes
    // that aren't Same: from (0, 0) to (3, 4) at 10 units per second takes 0.5 seconds.
    void Begin() {
        begun = true;
        if (!fromGiven && property) from = property->Read();
        if (pace.speed <= 0) return;
        double way = 0;
        for (int i = 0; i < 4; ++i) {
            double part = to[i] - from[i];
            if (!std::isnan(part)) way += part * part;
        }
        pace.seconds = std::sqrt(way) / pace.speed;
    }

    void Show(double round) {  // 1.5 is the middle of the second loop
        double whole = std::floor(round), part = round - whole;
        // The end belongs to the last loop. With two loops, round 2 would otherwise be the start
        // of a third one; it becomes whole 1, part 1. Under Yoyo that part is then mirrored to 0,
        // so the tween ends at its start value.
        if (round == rounds) whole = rounds - 1, part = 1;
        if (repeat == Repeat::Yoyo && static_cast<int64_t>(whole) % 2) part = 1 - part;
        if (sway) return Write(Numbers(from + sway(part)));
        double way = curve ? curve->At(static_cast<float>(part)) : Eased(ease, static_cast<float>(part));
        // Add shifts each loop by the full distance: a linear turn from 0 to 360 is at 810 in
        // round 2.25.
        Write(from.Toward(to, repeat == Repeat::Add ? way + whole : way));
    }

    void Step() {
        if (!Wanted()) return End();
        double time = Loop().Time(pace.clock) - started - delay;
        if (time < 0) return;
        if (!begun) Begin();
        // The epsilon absorbs the rounding of summed frame times.
        double round = pace.seconds > 0 ? (time + 1e-6) / pace.seconds : 1e9;
        // A duration of zero yields a huge round, so a finite tween completes in its first step.
        // Endless tweens have negative rounds and never complete here.
        if (rounds >= 0 && round >= rounds) return Complete();
        Show(pace.seconds > 0 ? time / pace.seconds : 0);
        onStep();
    }

    void Complete() {
        if (!Wanted()) return End();
        // Kill can complete a tween that is still in its delay, before its start value is known.
        if (!begun) Begin();
        // An endless tween has no last value and stays where it is.
        if (rounds >= 0) {
            Show(rounds);
            onStep();
        }
        if (over) return;  // the step's callback ended it
        // The tween is over before the callback runs, so Playing is already false there and
        // killing it again has no effect.
        End();
        onDone();
    }

    // Leaves the value as it is and doesn't call onDone.
    void End() {
        over = true;
        task::queues.ready.TakeAll(waiters);
    }

    // A tween on a component also concerns the component's node, which lets KillAll on a node
    // reach its graphics.
    bool Concerns(const Object& object) const {
        const Object* mine = target.Get();
        if (mine == &object) return true;
        auto* component = dynamic_cast<const Component*>(mine);
        return component && &component->node == &object;
    }
};

namespace {

struct Tweens {
    std::vector<std::shared_ptr<Tween::Running>> list;
    Subscription hook = Loop().On(Phase::Motion, Action<>([this] { Step(); }), -1);

    void Step() {
        size_t count = list.size();  // tweens started during this step wait for the next frame
        for (size_t i = 0; i < count; ++i) {
            // A copy, because a callback may start a tween and so reallocate the list.
            auto run = list[i];
            if (run->over) continue;
            bool fine = false;
            Log::Guard("a tween", [&] {
                run->Step();
                fine = true;
            });
            // If the step didn't run to its end, the tween is dropped instead of failing again in
            // each frame.
            if (!fine) run->End();
        }
        // Ended tweens are removed only here, after the loop, so the indices above stay valid.
        std::erase_if(list, [](const auto& run) { return run->over; });
    }

    template <class F>
    void Kill(bool complete, F matches) {
        // Completing a tween runs callbacks that may add to the list. They may also end a later
        // tween of the snapshot, hence the check of over for each one.
        auto snapshot = list;
        for (const auto& run : snapshot) {
            if (!run->over && matches(*run)) complete ? run->Complete() : run->End();
        }
    }
};

}  // namespace

// ---- starting -------------------------------------------------------------------------------------------------------

Tween Tween::Start(Object* target, std::optional<Property> property, const Numbers& to, Pace pace) {
    Tween tween;
    tween.run = std::make_shared<Running>(target, std::move(property), to, pace);
    Service<Tweens>().list.push_back(tween.run);
    return tween;
}

Tween& Tween::Set(const Numbers& from, std::function<void(const Numbers&)> set) {
    run->from = from;
    run->fromGiven = true;
    run->set = std::move(set);
    return *this;
}

Tween Tween::Start(Node& node, Property::Kind kind, const Numbers& to, Pace pace) {
    return Start(&node, Property(kind, node), to, pace);
}

Tween Tween::Move(Node& node, Vec2 to, Pace pace) { return Start(node, Property::Local, to, pace); }
Tween Tween::MoveAnchored(Node& node, Vec2 to, Pace pace) { return Start(node, Property::At, to, pace); }
Tween Tween::MoveWorld(Node& node, Vec2 to, Pace pace) { return Start(node, Property::World, to, pace); }
Tween Tween::Scale(Node& node, Vec2 to, Pace pace) { return Start(node, Property::Scale, to, pace); }
Tween Tween::Rotate(Node& node, float toDegrees, Pace pace) {
    // Same in the second axis makes a speed count the angle once. With the angle in all four
    // components, the distance and the duration would double.
    return Start(node, Property::Rotation, Vec2(toDegrees, Same), pace);
}
Tween Tween::Size(Node& node, Vec2 to, Pace pace) { return Start(node, Property::Size, to, pace); }
Tween Tween::Fade(Node& node, float opacity, Pace pace) {
    return Start(&node, Property(node.GetOrAdd<TransparencyGroup>()), Vec2(opacity, Same), pace);
}
// Only alpha changes; the other channels are Same.
Tween Tween::Fade(Graphic& graphic, float alpha, Pace pace) { return Tint(graphic, {Same, Same, Same, alpha}, pace); }
Tween Tween::Tint(Graphic& graphic, Color to, Pace pace) { return Start(&graphic, Property(graphic), to, pace); }
Tween Tween::Wait(Pace pace) { return Start(nullptr, {}, 0, pace); }

// Oscillates around the value that an earlier sway of this property would return to.
Tween Tween::Sway(Node& node, Property::Kind kind, Pace pace) {
    // Completing the earlier sway puts the property back to its resting value, which the new one
    // then reads as its start. Otherwise a scale of 1 caught at 1.2 would come to rest at 1.2.
    // Sways are always created with a property, so testing sway first makes the access to it
    // valid.
    Service<Tweens>().Kill(
        true, [&](const Running& run) { return run.sway && run.target == &node && run.property->kind == kind; });
    return Start(node, kind, 0, pace);
}

Tween Tween::Punch(Node& node, float amplitude, Pace pace, float vibrato, float elasticity) {
    // The number of half waves: a vibrato of 10 over 0.5 seconds gives 5. At least two, so that
    // the scale swings both ways.
    double swings = std::max(2.0, std::floor(vibrato * pace.seconds));
    Tween tween = Sway(node, Property::Scale, pace);
    tween.run->sway = [=](double part) {
        double wave = std::sin(part * swings * Pi) * (1 - part) * amplitude;
        // Elasticity scales only the swings below zero; at 0 there are none. The same offset
        // applies to both axes.
        return Numbers(wave < 0 ? wave * elasticity : wave);
    };
    return tween;
}

// Fixes a random zigzag in advance and then moves along it. A vibrato of 20 over 0.5 seconds gives
// 10 segments: nine outer points between two zeros, so the node ends where it began. With fadeOut
// their reach falls from the full strength to 0.2 of it.
Tween Tween::Shake(Node& node, float strength, Pace pace, float vibrato, float randomness, bool fadeOut) {
    auto& random = Service<Random>();
    int count = std::max(2, static_cast<int>(vibrato * pace.seconds));
    std::vector<Vec2> points{{0, 0}};
    float angle = random.Range(0.0f, 360.0f);
    for (int i = 0; i + 1 < count; ++i) {
        float reach = fadeOut ? strength * (1 - static_cast<float>(i) / static_cast<float>(count)) : strength;
        points.push_back(Affine::Make({0, 0}, angle, {1, 1}).Apply({reach, 0}));
        // Each point lies roughly opposite the last one, off by at most randomness degrees.
        angle += 180 + random.Range(-randomness, randomness);
    }
    points.push_back({0, 0});
    Tween tween = Sway(node, Property::At, pace);
    tween.run->sway = [points = std::move(points)](double part) {
        double place = part * static_cast<double>(points.size() - 1);
        // At part 1 the place is the last point, which has no successor. The cap selects the last
        // segment with rest 1 instead.
        size_t before = std::min(static_cast<size_t>(place), points.size() - 2);
        auto rest = static_cast<float>(place - static_cast<double>(before));
        return Numbers(Lerp(points[before], points[before + 1], rest));
    };
    return tween;
}

// ---- options --------------------------------------------------------------------------------------------------------

Tween& Tween::From(const Numbers& value) {
    Numbers now = run->property ? run->property->Read() : run->from;
    // Axes that are Same keep their current value: at (5, 7), a start of (0, Same) gives (0, 7).
    run->from = now.Toward(value, 1);
    run->fromGiven = true;
    run->Write(run->from);
    return *this;
}
Tween& Tween::Ease(::Ease ease) { return run->ease = ease, *this; }
Tween& Tween::Ease(Curve curve) { return run->curve = std::move(curve), *this; }
Tween& Tween::Delay(double seconds) { return run->delay = seconds, *this; }
Tween& Tween::Loops(int count, Repeat kind) { return run->rounds = count, run->repeat = kind, *this; }
Tween& Tween::OnStep(Action<> call) { return run->onStep = std::move(call), *this; }
Tween& Tween::OnDone(Action<> call) { return run->onDone = std::move(call), *this; }
Tween& Tween::Id(std::string id) { return run->id = std::move(id), *this; }
Tween& Tween::During(Scope& scope) { return run->scope = scope.Token(), *this; }

// ---- while it runs --------------------------------------------------------------------------------------------------

bool Tween::Playing() const { return run && !run->over && run->Wanted(); }

void Tween::Kill(bool complete) const {
    if (Playing()) complete ? run->Complete() : run->End();
}
void Tween::KillAll(const Object& target, bool complete) {
    Service<Tweens>().Kill(complete, [&](const Running& run) { return run.Concerns(target); });
}
void Tween::KillBelow(const Node& node) {
    Service<Tweens>().Kill(false, [&](const Running& run) {
        Object* target = run.target.Get();
        auto* component = dynamic_cast<const Component*>(target);
        // The target may be a node or a component of one; tweens without a target never match.
        auto* moved = component ? &component->node : dynamic_cast<const Node*>(target);
        return moved && moved->IsBelow(node);
    });
}
void Tween::KillId(std::string_view id, bool complete) {
    Service<Tweens>().Kill(complete, [&](const Running& run) { return run.id == id; });
}
bool Tween::AnyPlaying(const Object& target) {
    return std::ranges::any_of(Service<Tweens>().list,
                               [&](const auto& run) { return !run->over && run->Concerns(target); });
}

Tween::Ended::~Ended() {
    // Destroying the wait while the tween still runs means that the waiting coroutine was
    // cancelled. If it never suspended, the tween is left alone; run may then be null.
    if (waited && !run->over) run->End();
}
// An empty Tween doesn't suspend, which lets Sequence::Call return one and go straight on.
bool Tween::Ended::await_ready() const { return !run || run->over; }
bool Tween::Ended::Begin() {
    run->waiters.Append(*routine);
    return waited = true;
}

// ---- sequences ------------------------------------------------------------------------------------------------------

Sequence& Sequence::Then(std::function<Tween()> start) {
    steps->push_back(std::move(start));
    return *this;
}

const Task<>& Sequence::Play() {
    // The old run is cancelled before the new one is created, so two runs never overlap.
    Stop();
    return running = Run(steps, endless);
}

// The coroutine holds its own share of the steps and a copy of endless, so a change of endless
// takes effect at the next Play.
Task<> Sequence::Run(std::shared_ptr<const Steps> steps, bool endless) {
    do {
        uint64_t frame = Loop().Frame();
        for (size_t i = 0; i < steps->size(); ++i) co_await (*steps)[i]();
        // Without this, an endless sequence of plain calls would never return to the main loop.
        if (endless && frame == Loop().Frame()) co_await NextFrame();  // the round had no wait
    } while (endless);
}

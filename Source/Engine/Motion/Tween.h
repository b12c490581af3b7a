// Tweens: code animates a property of a node, or any number, to a new value.
//     Tween::Scale(node, 1.2f, RealMs(150)).Ease(Ease::OutBack);
//     Tween::Move(coin, {Tween::Same, 120}, RealSpeed(900)).Delay(0.2).OnDone({this, &RewardView::Arrived});
//     Tween::Rotate(wheel, 360, GameMs(800)).Ease(Ease::Linear).Loops(Tween::Endless, Repeat::Add);
//     co_await Tween::Fade(banner, 0, RealMs(300));      cancelling the wait stops the tween where it is
// The duration's type selects the clock. A tween ends with its target. Tweens step in Phase::Motion, in order of
// creation and after the animators, so they override animations.
#pragma once

#include "Engine/MainLoop.h"
#include "Engine/Motion/Curve.h"
#include "Engine/Motion/Property.h"
#include "Engine/Scope.h"

// A duration or a speed, and its clock.
struct Pace {
    Clock clock;
    double seconds = 0;
    double speed = 0;  // units per second; the duration then follows from the distance

    Pace(RealSeconds time) : clock(Clock::Real), seconds(time.value) {}
    Pace(GameSeconds time) : clock(Clock::Game), seconds(time.value) {}
    Pace(Clock clock, double seconds, double speed = 0) : clock(clock), seconds(seconds), speed(speed) {}
};
inline Pace RealSpeed(double unitsPerSecond) { return {Clock::Real, 0, unitsPerSecond}; }
inline Pace GameSpeed(double unitsPerSecond) { return {Clock::Game, 0, unitsPerSecond}; }

enum class Repeat : uint8_t { Restart, Yoyo, Add };  // Add continues from where the last loop ended

class Tween {
  public:
    static constexpr float Same = Numbers::Same;  // marks an axis that the tween leaves unchanged
    static constexpr int Endless = -1;

    // ---- creating a tween
    static Tween Move(Node& node, Vec2 to, Pace pace);          // local position
    static Tween MoveAnchored(Node& node, Vec2 to, Pace pace);  // the anchored position, a layout's `at`
    static Tween MoveWorld(Node& node, Vec2 to, Pace pace);
    static Tween Scale(Node& node, Vec2 to, Pace pace);
    static Tween Scale(Node& node, float to, Pace pace) { return Scale(node, Vec2(to, to), pace); }
    static Tween Rotate(Node& node, float toDegrees, Pace pace);
    static Tween Size(Node& node, Vec2 to, Pace pace);
    static Tween Fade(Node& node, float opacity, Pace pace);  // the whole subtree
    static Tween Fade(Graphic& graphic, float alpha, Pace pace);
    static Tween Tint(Graphic& graphic, Color to, Pace pace);
    template <class T>  // any number, point or colour; the owner may be null
    static Tween Number(Object* owner, T from, std::type_identity_t<T> to, Pace pace,
                        std::function<void(std::type_identity_t<T>)> set);
    static Tween Wait(Pace pace);  // a pure delay

    // These oscillate around the node's current value and return to it, even if another one interrupts them.
    static Tween Punch(Node& node, float amplitude, Pace pace, float vibrato = 10, float elasticity = 1);  // scale
    static Tween Shake(Node& node, float strength, Pace pace, float vibrato = 20, float randomness = 90,
                       bool fadeOut = true);  // position

    // ---- options
    Tween& From(const Numbers& value);  // applied at once
    Tween& Ease(::Ease ease);
    Tween& Ease(Curve curve);
    Tween& Delay(double seconds);  // on the tween's own clock
    Tween& Loops(int count, Repeat kind = Repeat::Restart);
    Tween& OnStep(Action<> call);
    Tween& OnDone(Action<> call);  // not called if the tween is killed early
    Tween& Id(std::string id);
    Tween& During(Scope& scope);  // killed when the scope ends

    // ---- while it runs
    bool Playing() const;
    void Kill(bool complete = false) const;                            // complete: jumps to the end first
    static void KillAll(const Object& target, bool complete = false);  // for a node, also those of its components
    static void KillBelow(const Node& node);                           // the whole subtree
    static void KillId(std::string_view id, bool complete = false);
    static bool AnyPlaying(const Object& target);

    struct Running;
    class Ended : public task::Wait {  // resumes when the tween completes or is killed
      public:
        explicit Ended(std::shared_ptr<Running> run) : run(std::move(run)) {}
        Ended(const Ended&) = delete;
        ~Ended();
        bool await_ready() const;
        template <class P>
        bool await_suspend(std::coroutine_handle<P> waiting) {
            return Enter(waiting) && Begin();
        }
        void await_resume() const { Leave(); }

      private:
        bool Begin();
        std::shared_ptr<Running> run;
        bool waited = false;
    };
    Ended operator co_await() const { return Ended(run); }

  private:
    static Tween Start(Object* target, std::optional<Property> property, const Numbers& to, Pace pace);
    static Tween Start(Node& node, Property::Kind kind, const Numbers& to, Pace pace);
    static Tween Sway(Node& node, Property::Kind kind, Pace pace);
    Tween& Set(const Numbers& from, std::function<void(const Numbers&)> set);
    std::shared_ptr<Running> run;
};

// Runs tweens, pauses and callbacks in sequence. It stops when it is destroyed.
//     tips.Then([this] { return Tween::Fade(node, 1, RealMs(500)); }).Wait(RealMs(3000)).Call({this, &Tips::Next});
//     tips.Endless().Play();
class Sequence {
  public:
    Sequence() = default;
    Sequence(const Sequence&) = delete;
    ~Sequence() { Stop(); }

    Sequence& Then(std::function<Tween()> start);
    Sequence& Wait(Pace pace) {
        return Then([pace] { return Tween::Wait(pace); });
    }
    Sequence& Call(Action<> call) {
        return Then([call] { return call(), Tween(); });
    }
    Sequence& Endless(bool value = true) { return endless = value, *this; }

    const Task<>& Play();  // restarts it if it is playing
    void Stop() { running.Cancel(); }
    bool Playing() const { return running && !running.Finished(); }

  private:
    using Steps = std::vector<std::function<Tween()>>;
    static Task<> Run(std::shared_ptr<const Steps> steps, bool endless);
    std::shared_ptr<Steps> steps = std::make_shared<Steps>();
    Task<> running;
    bool endless = false;
};

template <class T>
Tween Tween::Number(Object* owner, T from, std::type_identity_t<T> to, Pace pace,
                    std::function<void(std::type_identity_t<T>)> set) {
    Numbers target(to);
    if constexpr (std::is_arithmetic_v<T>) target.y = target.z = target.w = Same;  // A speed counts the distance once.
    return Start(owner, {}, target, pace).Set(Numbers(from), [set = std::move(set)](const Numbers& value) {
        if constexpr (std::is_integral_v<T>)
            set(static_cast<T>(std::llround(value.x)));
        else if constexpr (std::is_arithmetic_v<T>)
            set(static_cast<T>(value.x));
        else if constexpr (std::same_as<T, Color>)
            set(value.ToColor());
        else
            set(T(value));
    });
}

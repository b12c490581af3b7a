// Plays the animation states authored in a layout (Motions.h): keyframed node properties and timed events.
//     animator->Play("Show");
//     co_await NextFrame();                                  from then on Length() is that of "Show"
//     co_await Delay(RealSeconds(animator->Length()));
// Position, rotation and scale are applied on top of what the game sets. A finished state writes nothing more.
#pragma once

#include "Engine/MainLoop.h"
#include "Engine/Motion/Motions.h"
#include "Engine/Motion/Property.h"

class Picture;

class Animator : public Component {
  public:
    using Authored = Motions;
    void Apply(std::shared_ptr<const Motions> motions);

    float speed = 1;
    Clock clock = Clock::Real;

    // ---- states; an unknown state is ignored and has length 0
    void Play(std::string_view state);  // does not restart a state that is already playing
    // Plays from this point (0 is the start, 1 the end), even if the state is already playing.
    void Play(std::string_view state, float normalizedTime, std::optional<bool> loop = {}, Action<> onEnd = {});
    void Restart(std::string_view state) { Play(state, 0); }
    void CrossFade(std::string_view state, float part = 0.25f);  // part: a fraction of the current state's length
    // Plays over the current pose: what the state doesn't animate returns to its own look only when the state ends.
    void PlayOver(std::string_view state);
    void Stop();                       // keeps the current pose
    void Rebind();                     // restores the original pose and restarts the default state
    void Advance(double seconds);      // steps it by hand, even while it is disabled
    void Wear(std::string_view skin);  // applies one of its authored skins

    bool Has(std::string_view state) const { return Find(state) != nullptr; }
    const Motions::State* Find(std::string_view state) const;
    float Length(std::string_view state) const;
    struct Clip {
        std::string name;
        float length, frameRate;
    };
    std::vector<Clip> Clips() const;

    // The current state, which changes in the frame after Play. Pass its name and time to a copy to synchronise it.
    const std::string& State() const { return playing.name; }
    float NormalizedTime() const;  // 0.5 is the middle of the state
    float Length() const { return playing.length; }

    // ---- parameters for the transition rules; booleans are 0 or 1, and the default is 0
    void Set(std::string_view parameter, float value) { Parameter(parameter).value = value, Wake(); }
    float Get(std::string_view parameter) const;
    void SetTrigger(std::string_view trigger);  // stays set until a rule consumes it
    void ResetTrigger(std::string_view trigger) { Set(trigger, 0); }
    void ResetTriggers();
    std::vector<std::string> Triggers() const;

  private:
    friend struct Animators;
    struct Value {
        std::string name;
        float value = 0;
        bool trigger = false;
    };
    struct Playing {
        const Motions::State* state = nullptr;  // null if nothing plays
        std::string name;
        float length = 0;
        bool loop = false;
        double time = 0;
        float fade = 0;  // the length of the cross-fade from the previous state, in seconds
        double faded = 0;
        bool settled = false;      // properties that this state doesn't animate have been restored
        bool settlesLate = false;  // they are restored at its end instead of its start
        Action<> onEnd;
    };
    struct Slot {  // one animated property
        Property property;
        Numbers own;      // the value without animation
        Numbers effect;   // the animation's contribution
        Numbers written;  // the last value written; a difference means that other code has set it
        Numbers before;   // the effect when the current state began
        bool used = false;
    };
    struct Channel {
        size_t slot;
        const Motions::Track* track;
    };
    struct PictureSlot {
        Ref<Graphic> graphic;
        std::shared_ptr<Picture>* place;  // the graphic's picture member
        std::shared_ptr<Picture> own, written;
        const Keys<std::string>* keys = nullptr;  // the current state's keys for it, if any
        std::vector<std::shared_ptr<Picture>> pictures;
    };

    void OnEnable() override;
    void OnDisable() override;

    Value& Parameter(std::string_view name);
    Node* Target(const Motions::Track& track) const;
    void AddSlots(const Motions::Track& track);
    void Use(Property property, const Motions::Track& track);
    void Request(std::string_view state, float normalizedTime, float fade = 0, std::optional<bool> loop = {},
                 Action<> onEnd = {});
    void Enter(Playing next);
    bool FollowRules();
    void Step(double seconds);
    void Pose();
    void ShowPictures(float time);
    void Call(double from, double to);
    void Wake();
    static void Notice(Slot& slot);  // picks up changes made by other code
    static void Move(Slot& slot, Numbers effect);

    std::vector<std::shared_ptr<const Motions>> motions;  // its own first, then those named by `use`
    std::vector<Value> parameters;
    std::vector<Slot> slots;
    std::vector<Channel> channels;  // of the current state
    std::vector<PictureSlot> pictures;
    Playing playing;
    std::optional<Playing> requested;  // starts with the next step
    bool awake = false;                // it needs a step every frame
    bool listed = false;               // in the list of stepped animators
    bool restarts = true;              // restarts when it is next enabled
};

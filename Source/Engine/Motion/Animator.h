// Plays the states that a layout authors (Motions.h): how its nodes move, and what is called on the way.
//     animator->Play("Show");
//     co_await NextFrame();                                  from then on Length() is that of "Show"
//     co_await Delay(RealSeconds(animator->Length()));
// Positions, turns and scales ride on whatever placement the game gives a node; a state that has ended writes nothing.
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

    // ---- states. One that it does not have is ignored, and 0 seconds long.
    void Play(std::string_view state);  // goes on where it is when that state is playing already
    // From the start at 0, its end at 1, also when it is playing already.
    void Play(std::string_view state, float normalizedTime, std::optional<bool> loop = {}, Action<> onEnd = {});
    void Restart(std::string_view state) { Play(state, 0); }
    void CrossFade(std::string_view state, float part = 0.25f);  // of the length of the state that plays
    void Stop();                                                 // leaves everything as it is
    void Rebind();                     // all as it was without it, and again from the default state
    void Advance(double seconds);      // shows now what would be seen then, also while disabled
    void Wear(std::string_view skin);  // one of the skins that it was authored with

    bool Has(std::string_view state) const { return Find(state) != nullptr; }
    const Motions::State* Find(std::string_view state) const;
    float Length(std::string_view state) const;
    struct Clip {
        std::string name;
        float length, frameRate;
    };
    std::vector<Clip> Clips() const;

    // What plays now. A state counts from the frame after its Play. Give both to a copy, and it plays in step.
    const std::string& State() const { return playing.name; }
    float NormalizedTime() const;  // 1.5: in the middle of the second round
    float Length() const { return playing.length; }

    // ---- parameters that its rules ask for; numbers and switches (0 and 1) alike, 0 unless set
    void Set(std::string_view parameter, float value) { Parameter(parameter).value = value, Wake(); }
    float Get(std::string_view parameter) const;
    void SetTrigger(std::string_view trigger);  // stays set until a rule has used it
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
        const Motions::State* state = nullptr;  // none: nothing
        std::string name;
        float length = 0;
        bool loop = false;
        double time = 0;
        float fade = 0;  // seconds until nothing is left of the state before
        double faded = 0;
        bool settled = false;  // what it doesn't move has come back to its own
        Action<> onEnd;
    };
    struct Slot {  // something that it moves
        Property property;
        Numbers own;      // without the animator
        Numbers effect;   // what the animator does to it
        Numbers written;  // how it left it; whatever differs now was done by others
        Numbers before;   // the effect when the current state began
        bool used = false;
    };
    struct Channel {
        size_t slot;
        const Motions::Track* track;
    };
    struct PictureSlot {
        Ref<Graphic> graphic;
        std::shared_ptr<Picture>* place;  // in that graphic
        std::shared_ptr<Picture> own, written;
        const Keys<std::string>* keys = nullptr;  // of the current state, if it shows pictures here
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
    static void Notice(Slot& slot);  // what others did to it
    static void Move(Slot& slot, Numbers effect);

    std::vector<std::shared_ptr<const Motions>> motions;  // its own first, then what they use
    std::vector<Value> parameters;
    std::vector<Slot> slots;
    std::vector<Channel> channels;  // of the current state
    std::vector<PictureSlot> pictures;
    Playing playing;
    std::optional<Playing> requested;  // begins with the next step
    bool awake = false;                // there is something to do every frame
    bool listed = false;               // among those that are stepped
    bool restarts = true;              // when it is enabled next
};

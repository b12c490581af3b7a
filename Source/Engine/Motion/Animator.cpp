/*
 * Plays named states, whose tracks change properties of the animator's node and the nodes below
 * it. The Animators service steps the awake animators in the Motion phase and starts late requests
 * in the Late phase. A request is only recorded; the next Step enters it, advances the time, poses
 * the nodes, then calls events and handles the end. Each animated property has one slot that keeps
 * the base value apart from the animation's effect, so that changes by other code survive and a
 * state can fade into another. Motions form a chain through `use`, where earlier ones override
 * later ones.
 */
#include "Engine/Motion/Animator.h"

#include <ranges>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Ui/Image.h"

REGISTER_COMPONENT(Animator);

// ---- active animators -----------------------------------------------------------------------------------------------

struct Animators {
    std::vector<Ref<Animator>> list;  // in order of start
    Subscription motion = Loop().On(Phase::Motion, Action<>([this] { Step(); }));
    Subscription late = Loop().On(Phase::Late, Action<>([this] { BeginLate(); }), -1000);

    void Step() {
        // Stepping can run callbacks that start other animators. These are appended past `count`,
        // so this pass neither steps nor drops them, and the erase at the end removes only the gap
        // between the kept entries and `count`.
        size_t count = list.size(), kept = 0;
        for (size_t i = 0; i < count; ++i) {
            Ref<Animator> animator = list[i];
            if (!animator) continue;
            if (animator->Running()) {
                double seconds = Loop().Delta(animator->clock) * animator->speed;
                Log::Guard(animator->node.name, [&] { animator->Step(seconds); });
            }
            // The step may have destroyed the animator, so the reference is tested again. One that
            // leaves the list clears `listed`, without which Wake would never add it back.
            if (animator && animator->Running() && animator->awake)
                list[kept++] = animator;
            else if (animator)
                animator->listed = false;
        }
        list.erase(list.begin() + static_cast<ptrdiff_t>(kept), list.begin() + static_cast<ptrdiff_t>(count));
    }

    // Starts the states requested after this frame's step, so that the old pose is not drawn.
    void BeginLate() {
        // Goes by index because a step may append to the list and move its storage.
        for (size_t i = 0; i < list.size(); ++i) {
            Ref<Animator> animator = list[i];
            if (!animator || !animator->Running() || !animator->requested) continue;
            Log::Guard(animator->node.name, [&] { animator->Step(0); });
        }
    }
};

void Animator::Wake() {
    awake = true;
    // `listed` keeps an animator from entering the list twice, which would step it twice a frame.
    if (Running() && !std::exchange(listed, true)) Service<Animators>().list.emplace_back(this);
}

// ---- animated properties --------------------------------------------------------------------------------------------

namespace {

using Kind = Property::Kind;
constexpr double Epsilon = 1e-6;  // absorbs the rounding of summed frame times

// Two NaNs count as equal here, unlike with ==, or a value holding one would look changed at each
// comparison.
bool Alike(const Numbers& a, const Numbers& b) {
    for (int i = 0; i < 4; ++i) {
        if (a[i] != b[i] && !(std::isnan(a[i]) && std::isnan(b[i]))) return false;
    }
    return true;
}

bool Switches(Kind kind) { return kind == Kind::Opacity || kind == Kind::Active; }  // these replace the base value

// The effect that makes Combine give back the base value: 0 where effects are added, 1 for scale,
// a weight of 0 for a tint. Opacity and Active have no such number, so their own value is used.
Numbers Neutral(Kind kind, const Numbers& own) {
    if (kind == Kind::Tint) return Color{Numbers::Same, Numbers::Same, Numbers::Same, 0};
    return Switches(kind) ? own : kind == Kind::Scale ? Numbers(1) : Numbers(0);
}

Numbers Combine(Kind kind, const Numbers& own, const Numbers& effect) {
    if (kind == Kind::Tint) {
        Numbers cover = effect;
        cover.w = Numbers::Same;
        return own.Toward(cover, effect.w);
    }
    return Switches(kind) ? effect : kind == Kind::Scale ? Numbers(own * effect) : Numbers(own + effect);
}

Numbers Effect(Kind kind, const Motions::Track& track, float time) {
    switch (kind) {
        case Kind::At: return track.position->At(time);
        case Kind::Extent: return track.size->At(time);
        case Kind::Scale: return track.scale->At(time);
        case Kind::Rotation: return track.rotation->At(time);
        case Kind::Active: return track.active->At(time);
        case Kind::Opacity: return track.alpha->At(time);
        default: return track.color->At(time);
    }
}

std::shared_ptr<Picture>* PictureOf(Graphic* graphic) {
    if (auto* image = dynamic_cast<Image*>(graphic)) return &image->picture;
    if (auto* sprite = dynamic_cast<Sprite*>(graphic)) return &sprite->picture;
    return nullptr;
}

}  // namespace

// Finds out whether other code has written the property since the last Move, and if so takes that
// into the base value. It must run before each write, or the change would be overwritten and lost.
void Animator::Notice(Slot& slot) {
    Numbers now = slot.property.Read();
    if (Alike(now, slot.written)) return;
    Kind kind = slot.property.kind;
    if (kind == Kind::Scale) {
        for (int axis : {0, 1}) {
            // A flip keeps the base scale's magnitude, and so does hiding the node with scale 0.
            double before = slot.written[axis];
            // With base 2, effect 1.5 and 3 written, a read of -3 turns the base to -2, a read of
            // 0 leaves it at 2, and a read of 5 makes it 5.
            if (std::abs(now[axis]) == std::abs(before))
                slot.own[axis] *= now[axis] == before ? 1 : -1;
            else if (now[axis] != 0)
                slot.own[axis] = now[axis];
        }
    } else if (!Switches(kind)) {
        // The value found becomes the base, and the effect is applied on top of it again: if 15
        // was written and 20 is found, an effect of 5 then gives 25.
        slot.own = now;
    }
}

void Animator::Move(Slot& slot, Numbers effect) {
    Notice(slot);
    slot.effect = effect;
    Numbers value = Combine(slot.property.kind, slot.own, effect);
    if (!Alike(value, slot.property.Read())) slot.property.Write(value);
    // Read back rather than copied from `value`, so that a property which stores something
    // slightly different doesn't look changed by other code next time.
    slot.written = slot.property.Read();
}

Node* Animator::Target(const Motions::Track& track) const {
    if (track.node.empty()) return &node;
    Node* found = node.Find(track.node);
    return found ? found : node.FindBelow(track.node);
}

// Tracks for the same property of the same target share a slot, so its base value is captured
// once. Channels refer to slots by index because a later insert can move them, and they point into
// the motions, so they must not outlive these.
void Animator::Use(Property property, const Motions::Track& track) {
    auto slot = std::ranges::find_if(slots, [&](const Slot& known) {
        return known.property.kind == property.kind && known.property.target == property.target;
    });
    if (slot == slots.end()) {
        Numbers own = property.Read();
        Numbers none = property.kind == Kind::Tint ? Numbers(Color{1, 1, 1, 0}) : Neutral(property.kind, own);
        slot = slots.insert(slot, {std::move(property), own, none, own, none});
    }
    slot->used = true;
    channels.push_back({static_cast<size_t>(slot - slots.begin()), &track});
}

void Animator::AddSlots(const Motions::Track& track) {
    Node* target = Target(track);
    if (!target) return;
    if (track.position) Use({Kind::At, *target}, track);
    if (track.size) Use({Kind::Extent, *target}, track);
    if (track.scale) Use({Kind::Scale, *target}, track);
    if (track.rotation) Use({Kind::Rotation, *target}, track);
    if (track.active) Use({Kind::Active, *target}, track);
    // A target without a TransparencyGroup gains one here, already when Apply captures the base
    // values.
    if (track.alpha) Use(Property(target->GetOrAdd<TransparencyGroup>()), track);
    auto* graphic = target->Get<Graphic>();
    if (track.color && graphic) Use(Property(*graphic), track);
    if (auto* place = track.picture ? PictureOf(graphic) : nullptr) {
        auto slot = std::ranges::find(pictures, place, &PictureSlot::place);
        if (slot == pictures.end()) slot = pictures.insert(slot, {graphic, place, *place, *place, nullptr, {}});
        // Null keys mean that the current state doesn't animate this picture; Enter clears them
        // before it adds the new state's tracks.
        slot->keys = &*track.picture;
        slot->pictures.clear();
        for (const auto& key : track.picture->keys) slot->pictures.push_back(LoadPicture(key.value));
    }
}

// ---- states ---------------------------------------------------------------------------------------------------------

void Animator::Apply(std::shared_ptr<const Motions> own) {
    motions.clear();
    slots.clear();
    pictures.clear();
    playing = {};
    requested.reset();
    restarts = true;
    // The limit of 8 also ends a chain that refers back to itself.
    for (auto next = std::move(own); next && motions.size() < 8;) {
        motions.push_back(next);
        next = next->use.empty() ? nullptr : Service<Assets>().Load<Motions>(next->use);
    }
    // Goes from the far end of the chain to the animator's own motions, so that the clock and
    // speed of the nearer ones win.
    for (const auto& used : motions | std::views::reverse) {
        clock = used->clock.value_or(clock);
        speed = used->speed.value_or(speed);
        // Capture the base values now, while every node is still as its layout defines it.
        for (const auto& [name, state] : used->states) {
            for (const auto& track : state.tracks) AddSlots(track);
        }
    }
    // Capturing also filled the channels with tracks of all states; entering an empty state clears
    // them and keeps the slots.
    Enter({});
    if (Running()) OnEnable();
}

// The first match in the chain wins, which is how motions override a state of those they use.
const Motions::State* Animator::Find(std::string_view state) const {
    for (const auto& used : motions) {
        if (auto* found = used->states.Get(std::string(state))) return found;
    }
    return nullptr;
}

float Animator::Length(std::string_view state) const {
    auto* found = Find(state);
    return found ? found->Length() : 0;
}

std::vector<Animator::Clip> Animator::Clips() const {
    std::vector<Clip> clips;
    for (const auto& used : motions) {
        for (const auto& [name, state] : used->states) {
            // Leaves out a state that an earlier motions in the chain overrides.
            if (Find(name) == &state) clips.push_back({name, state.Length(), state.frameRate});
        }
    }
    return clips;
}

float Animator::NormalizedTime() const {
    // A looping time is wrapped only when the next step begins, so the result can pass 1 for a
    // while: at length 1, a step of 0.1 from 0.95 gives 1.05.
    return playing.length > 0 ? static_cast<float>(playing.time / static_cast<double>(playing.length)) : 0;
}

void Animator::Play(std::string_view state) {
    // A pending request counts as the state being played, so asking again for the same state
    // doesn't restart it. The overload below always restarts.
    if ((requested ? requested->name : playing.name) != state) Request(state, 0);
}
void Animator::Play(std::string_view state, float normalizedTime, std::optional<bool> loop, Action<> onEnd) {
    Request(state, normalizedTime, 0, loop, std::move(onEnd));
}
void Animator::CrossFade(std::string_view state, float part) {
    // The fade is a part of the current state's length, not the new one's: 0.25 during a state of
    // 2 s fades for 0.5 s.
    if ((requested ? requested->name : playing.name) != state) Request(state, 0, part * playing.length);
}
void Animator::PlayOver(std::string_view state) {
    Play(state);
    // Marked as settled, the new state leaves alone the properties it doesn't animate.
    // `settlesLate` lifts this when the state ends, and only then do they return to their base
    // values.
    if (requested && requested->name == state) requested->settled = requested->settlesLate = true;
}

void Animator::Request(std::string_view name, float normalizedTime, float fade, std::optional<bool> loop,
                       Action<> onEnd) {
    const Motions::State* state = Find(name);
    // An unknown name changes nothing, so an earlier request stays pending. Rebind and FollowRules
    // rely on this to go on to their next candidate.
    if (!state) return;
    float length = state->Length();
    requested = Playing{.state = state,
                        .name = std::string(name),
                        .length = length,
                        .loop = loop.value_or(state->loop),
                        .time = static_cast<double>(normalizedTime * length),
                        .fade = fade,
                        .onEnd = std::move(onEnd)};
    Wake();
}

// Leaves the nodes in their present pose and drops the end callback without calling it. With no
// state, the next step puts the animator to sleep.
void Animator::Stop() {
    playing = {};
    playing.settled = true;
    requested.reset();
    channels.clear();
    for (PictureSlot& slot : pictures) slot.keys = nullptr;
}

void Animator::Rebind() {
    parameters.clear();
    requested.reset();
    // An empty state uses no slot and has no fade, so the Pose after it returns the animated
    // properties to their base values at once.
    Enter({});
    Pose();
    for (const auto& used : motions) {
        // Stops at the first motions in the chain whose default state can be found.
        if (!requested) Request(used->default_, 0);
    }
}

void Animator::OnEnable() {
    if (std::exchange(restarts, false)) {
        // Rebind clears requests and parameters, but those set while the node was inactive must
        // still count. They are set aside, and a saved request then replaces the default state.
        auto asked = std::exchange(requested, {});
        auto values = parameters;
        Rebind();
        parameters = std::move(values);
        if (asked) requested = std::move(asked);
    }
    Wake();
}

void Animator::OnDisable() {
    if (node.Active()) return;  // only the component was disabled; it will resume
    restarts = true;
    playing = {};
    requested.reset();
    parameters.clear();
}

void Animator::Enter(Playing next) {
    for (Slot& slot : slots) {
        slot.used = false;
        // The fade starts from the effect shown at this moment, so interrupting an unfinished fade
        // causes no jump.
        slot.before = slot.effect;
    }
    for (PictureSlot& slot : pictures) slot.keys = nullptr;
    channels.clear();
    playing = std::move(next);
    if (!playing.state) return;
    for (const auto& track : playing.state->tracks) {
        AddSlots(track);
        if (Target(track)) continue;
        Log::Once(LogLevel::Warning,
                  fmt::format("{} has no '{}' for its animation {}", node.name, track.node, playing.name));
    }
}

// ---- every frame ----------------------------------------------------------------------------------------------------

void Animator::Advance(double seconds) {
    // The step that enters a state ignores its seconds. Entering with a step of 0 first lets the
    // whole time count for the requested state.
    if (requested) Step(0);
    Step(seconds);
}

void Animator::Step(double seconds) {
    // An explicit request goes before the rules, which are then not checked in this step.
    bool begins = requested || FollowRules();
    if (requested) Enter(*std::exchange(requested, {}));
    // The new state shows its starting pose for a frame instead of skipping ahead by the frame's
    // time.
    if (begins) seconds = 0;
    const Motions::State* state = playing.state;
    if (!state) {
        awake = false;
        return;
    }
    // Poses are computed with floats, which could not tell one frame from the next after some days.
    if (playing.loop && playing.length > 0) playing.time = std::fmod(playing.time, playing.length);
    double before = begins && playing.time == 0 ? -1 : playing.time;  // includes events at time 0
    auto given = std::ranges::find(parameters, state->speedBy, &Value::name);
    float factor = given == parameters.end() ? 1 : given->value;
    // Left unwrapped past the end of a loop, so that Call can tell that a new round has begun.
    playing.time += seconds * static_cast<double>(state->speed * factor);
    playing.faded += seconds;
    bool over = !playing.loop && playing.time + Epsilon >= static_cast<double>(playing.length);
    if (over) playing.time = playing.length;
    if (over && std::exchange(playing.settlesLate, false)) playing.settled = false;
    Pose();
    // An event or the end callback may destroy this animator, so members are touched afterwards
    // only if `self` still holds.
    Ref<Animator> self = this;
    Call(before, playing.time);
    // A state requested by an event receiver takes over, and the old state's end is then not
    // handled.
    if (!self || requested || !over) return;
    if (!state->next.empty()) Request(state->next, 0);
    // Taken out before the call, as a finished state can be stepped again and must not report its
    // end twice. The next state is requested first, so a request made in the callback replaces it.
    std::exchange(playing.onEnd, {})();
    if (self) awake = requested || begins || !playing.settled;  // A new state has yet to check its rules.
}

// The current state's rules go before those of the motions, and the first rule that holds and
// names a known state wins. An unset parameter counts as 0.
bool Animator::FollowRules() {
    auto follow = [&](const std::vector<Motions::Rule>& rules) {
        for (const Motions::Rule& rule : rules) {
            if (!rule.Holds(Get(rule.parameter))) continue;
            bool trigger = Parameter(rule.parameter).trigger;
            // A rule that keeps holding would otherwise restart its own state at each step. A
            // trigger may restart it, since it is reset as soon as it is used.
            if (rule.state == playing.name && !trigger) continue;
            if (trigger) ResetTrigger(rule.parameter);
            Request(rule.state, 0);
            if (requested) return true;
        }
        return false;
    };
    if (playing.state && follow(playing.state->rules)) return true;
    return std::ranges::any_of(motions, [&](const auto& used) { return follow(used->rules); });
}

void Animator::Pose() {
    float length = playing.length, time = static_cast<float>(playing.time);
    if (playing.loop && length > 0) time = std::fmod(time, length);
    // The share of the new pose: 0.1 s into a fade of 0.5 s it is 0.2. Without a fade the new pose
    // applies in full.
    float mix = playing.fade > 0 ? std::min(1.0f, static_cast<float>(playing.faded) / playing.fade) : 1;
    for (auto [index, track] : channels) {
        Slot& slot = slots[index];
        if (slot.property.target) Move(slot, slot.before.Toward(Effect(slot.property.kind, *track, time), mix));
    }
    ShowPictures(time);
    if (playing.settled) return;
    // Slots that only earlier states animated go back to their base values over the same fade.
    // Once it is complete they are left alone, which also lets the animator sleep after the state
    // ends.
    for (Slot& slot : slots) {
        if (slot.used || !slot.property.target) continue;
        Kind kind = slot.property.kind;
        if (Switches(kind) && !Alike(slot.property.Read(), slot.written)) continue;  // other code has set it since
        Move(slot, slot.before.Toward(Neutral(kind, slot.own), mix));
    }
    playing.settled = mix >= 1;
}

void Animator::ShowPictures(float time) {
    for (PictureSlot& slot : pictures) {
        if (!slot.graphic || (!slot.keys && playing.settled)) continue;
        if (*slot.place != slot.written) slot.own = *slot.place;  // other code has changed the picture
        // Counts the keys reached so far, which relies on keys in ascending order of time. With
        // keys at 0, 0.5 and 1, time 0.7 gives 2 and shows the second picture; before the first
        // key the node's own picture shows.
        size_t next = 0;
        while (slot.keys && next < slot.pictures.size() && slot.keys->keys[next].at <= time) ++next;
        *slot.place = slot.written = next ? slot.pictures[next - 1] : slot.own;
    }
}

void Animator::Call(double from, double to) {
    if (playing.state->events.empty()) return;
    auto held = motions;  // a receiver may replace the motions
    std::string state = playing.name;
    double length = playing.loop ? playing.length : 0;
    Ref<Animator> self = this;
    for (const auto& [at, call, with] : playing.state->events) {
        // Counts how often the event's moment has passed; the event is called if the count grows.
        // In a loop of 2 s with an event at 0.5, a step from 1.9 to 2.6 goes from 0 to 1. Without
        // a loop the count is -1 before the moment and 0 after it.
        auto rounds = [&](double time) {
            double since = time - at + Epsilon;
            return since < 0 ? -1 : length > 0 ? std::floor(since / length) : 0;
        };
        if (rounds(to) <= rounds(from)) continue;
        bool received = false;
        // Offers the event to the node's components, then to each ancestor's, until one accepts
        // it.
        for (Node* place = &node; place && !received; place = place->Parent()) {
            const auto& components = place->Components();
            for (size_t i = 0; !received && i < components.size(); ++i) received = components[i]->Invoke(call, with);
        }
        if (!self) return;
        if (!received)
            Log::Once(LogLevel::Warning,
                      fmt::format("{}: no receiver for the event '{}' of {}", node.name, call, state));
    }
}

// ---- parameters and skins -------------------------------------------------------------------------------------------

Animator::Value& Animator::Parameter(std::string_view name) {
    auto it = std::ranges::find(parameters, name, &Value::name);
    return it != parameters.end() ? *it : parameters.emplace_back(std::string(name));
}

float Animator::Get(std::string_view name) const {
    auto it = std::ranges::find(parameters, name, &Value::name);
    return it != parameters.end() ? it->value : 0;
}

void Animator::SetTrigger(std::string_view name) {
    Parameter(name).trigger = true;
    Set(name, 1);
}

void Animator::ResetTriggers() {
    for (Value& parameter : parameters) {
        // The trigger flag stays, so Triggers still lists the parameter after a reset.
        if (parameter.trigger) parameter.value = 0;
    }
}

std::vector<std::string> Animator::Triggers() const {
    std::vector<std::string> names;
    for (const Value& parameter : parameters) {
        if (parameter.trigger) names.push_back(parameter.name);
    }
    return names;
}

// Only the first motions in the chain that has the skin applies it. Colours and pictures are
// written past the slots, so an animator that also animates them sees a change by other code and
// takes it as the new base.
void Animator::Wear(std::string_view skin) {
    for (const auto& used : motions) {
        const auto* tracks = used->skins.Get(std::string(skin));
        if (!tracks) continue;
        for (const auto& track : *tracks) {
            Node* target = Target(track);
            auto* graphic = target ? target->Get<Graphic>() : nullptr;
            if (target && track.active) target->SetActive(track.active->At(0));
            if (graphic && track.color) graphic->color = track.color->At(0);
            if (auto* place = track.picture ? PictureOf(graphic) : nullptr) *place = LoadPicture(track.picture->At(0));
        }
        return;
    }
}

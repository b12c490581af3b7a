/*
 * Computes eased progress, and reads and samples keyframe strings. Parse cuts the text at commas
 * into keys and each key at spaces into a time, a value and an optional ease; the ReadValue
 * overload for the value's type decides which words are valid. At finds the keys around a time,
 * eases the part between them and blends their values, which relies on the keys being sorted by
 * time.
 */
#include "Engine/Motion/Curve.h"

#include "Engine/Numbers.h"

// ---- eases ----------------------------------------------------------------------------------------------------------

namespace {

// Four parabolas that meet at 1: at t = 4/11 the first gives 7.5625 * 16/121 = 1 and the second
// 0.25 + 0.75 = 1, so changing one constant opens a jump.
float BounceOut(float t) {
    constexpr float Steep = 7.5625f;
    auto hop = [&](float middle, float height) { return Steep * (t - middle) * (t - middle) + height; };
    if (t < 4 / 11.0f) return hop(0, 0);
    if (t < 8 / 11.0f) return hop(6 / 11.0f, 0.75f);
    if (t < 10 / 11.0f) return hop(9 / 11.0f, 0.9375f);
    return hop(10.5f / 11, 0.984375f);
}

// Family numbers follow the order of the Ease enum, with three enumerators to a family, so the two
// must change together.
float In(int family, float t) {
    switch (family) {
        case 0: return 1 - std::cos(t * Pi / 2);
        case 1: return t * t;
        case 2: return t * t * t;
        case 3: return t * t * t * t;
        case 4: return t * t * t * t * t;
        case 5: return t * t * (2.70158f * t - 1.70158f);
        case 6: return -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * Pi / 0.3f);
        default: return 1 - BounceOut(1 - t);
    }
}

}  // namespace

float Eased(Ease ease, float t) {
    // Clamping also makes the ends exact: the elastic formula alone gives about -0.0005 at 0.
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    if (ease == Ease::Linear) return t;
    // OutBack is 17, so index 16 gives family 5 and remainder 1: the In curve turned around.
    int index = static_cast<int>(ease) - 1, family = index / 3;
    switch (index % 3) {
        case 0: return In(family, t);
        case 1: return 1 - In(family, 1 - t);
        default: return t < 0.5f ? In(family, t * 2) / 2 : 1 - In(family, 2 - t * 2) / 2;
    }
}

// ---- keys -----------------------------------------------------------------------------------------------------------

namespace {

std::string_view Cut(std::string_view& rest, char end) {
    size_t at = std::min(rest.find(end), rest.size());
    std::string_view part = rest.substr(0, at);
    rest.remove_prefix(std::min(at + 1, rest.size()));
    return part;
}

std::vector<std::string_view> Words(std::string_view text) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        if (std::string_view word = Cut(text, ' '); !word.empty()) words.push_back(word);
    }
    return words;
}

// Parses the words between a key's time and its easing.
bool ReadValue(std::span<const std::string_view> words, float& value) {
    auto number = words.size() == 1 ? ParseNumber<float>(words[0]) : std::nullopt;
    if (number) value = *number;
    return number.has_value();
}
bool ReadValue(std::span<const std::string_view> words, Vec2& value) {  // one number sets both axes
    if (words.empty() || words.size() > 2) return false;
    return ReadValue(words.first(1), value.x) && ReadValue(words.last(1), value.y);
}
bool ReadValue(std::span<const std::string_view> words, Color& value) {
    return words.size() == 1 && value.Parse(words[0]);
}
bool ReadValue(std::span<const std::string_view> words, bool& value) {
    value = words.size() == 1 && words[0] == "on";
    return value || (words.size() == 1 && words[0] == "off");
}
bool ReadValue(std::span<const std::string_view> words, std::string& value) {
    if (words.size() == 1) value = words[0];
    return words.size() == 1;
}

template <class T>
T Between(const T& a, const T& b, float part) {
    // These can't be blended, so the earlier value holds until the eased progress reaches 1. An
    // ease that overshoots gets there before the next key's time.
    if constexpr (std::same_as<T, bool> || std::same_as<T, std::string>)
        return part < 1 ? a : b;
    else
        return Lerp(a, b, part);
}

}  // namespace

template <class T>
bool Keys<T>::Parse(std::string_view text) {
    keys.clear();
    if constexpr (std::same_as<T, float>) {
        if (auto ease = EnumValue<Ease>(text)) {
            keys = {{0, 0, Ease::Linear}, {1, 1, *ease}};
            return true;
        }
    }
    while (!text.empty()) {
        std::vector<std::string_view> all = Words(Cut(text, ','));
        std::span<const std::string_view> words = all;
        Key<T> key;
        // An ease is looked for only after a time and a value, so in a key of two words the second
        // is always the value.
        if (words.size() > 2) {
            if (auto ease = EnumValue<Ease>(words.back())) {
                key.ease = *ease;
                words = words.first(words.size() - 1);
            }
        }
        if (words.size() < 2 || !ReadValue(words.first(1), key.at) || !ReadValue(words.subspan(1), key.value))
            return false;
        // Equal times are allowed and make a jump. End() is 0 before the first key, so a negative
        // time fails too.
        if (key.at < End()) return false;
        keys.push_back(std::move(key));
    }
    return !keys.empty();
}

template <class T>
T Keys<T>::At(float time) const {
    if (keys.empty()) {
        if constexpr (std::same_as<T, float>)
            return Eased(DefaultEase, time);
        else
            return T{};
    }
    // Finds the first key later than the time. Of keys with equal times the last one wins, as "0
    // 0, 1 1, 1 0" gives 0 at 1, and the division below never has a zero divisor.
    size_t next = 0;
    while (next < keys.size() && keys[next].at <= time) ++next;
    if (next == 0) return keys.front().value;
    if (next == keys.size()) return keys.back().value;
    const Key<T>&from = keys[next - 1], &to = keys[next];
    return Between(from.value, to.value, Eased(to.ease, (time - from.at) / (to.at - from.at)));
}

template struct Keys<float>;
template struct Keys<Vec2>;
template struct Keys<Color>;
template struct Keys<bool>;
template struct Keys<std::string>;

// Easing curves, given by name or by keyframes. Tweens, animators and scroll lists accept both.
// In layouts and tables a curve is a string:
//     "OutBack"                              from 0 to 1 with that easing
//     "0 0, 0.5 1 OutSine, 1 0 InSine"       each key's time and value, and the easing that leads to it
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"

enum class Ease : uint8_t {
    Linear,
    InSine,
    OutSine,
    InOutSine,
    InQuad,
    OutQuad,
    InOutQuad,
    InCubic,
    OutCubic,
    InOutCubic,
    InQuart,
    OutQuart,
    InOutQuart,
    InQuint,
    OutQuint,
    InOutQuint,
    InBack,
    OutBack,
    InOutBack,  // the Back and Elastic curves overshoot
    InElastic,
    OutElastic,
    InOutElastic,
    InBounce,
    OutBounce,
    InOutBounce,
};
constexpr Ease DefaultEase = Ease::OutQuad;
float Eased(Ease ease, float part);  // maps a time in 0 to 1, clamped, to progress

template <class T>
struct Key {
    float at = 0;
    T value{};
    Ease ease = DefaultEase;  // from the previous key to this one
};

// Keyframes of a number, point, colour, bool or string. The value is constant before the first key and after the last.
template <class T>
struct Keys {
    std::vector<Key<T>> keys;  // sorted by time; without keys, a number goes from 0 to 1 with the default easing

    bool Parse(std::string_view text);
    T At(float time) const;
    float End() const { return keys.empty() ? 0 : keys.back().at; }
};
extern template struct Keys<float>;
extern template struct Keys<Vec2>;
extern template struct Keys<Color>;
extern template struct Keys<bool>;
extern template struct Keys<std::string>;

using Curve = Keys<float>;

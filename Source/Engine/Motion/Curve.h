// How a movement runs: by a named ease, or through a handful of points. Tweens, animators and scroll lists take either.
// In layouts and tables a curve is a text:
//     "OutBack"                              from 0 to 1 in that way
//     "0 0, 0.5 1 OutSine, 1 0 InSine"       time and value of each point, and how it gets there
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
    InOutBack,  // these two leave 0 to 1 on their way
    InElastic,
    OutElastic,
    InOutElastic,
    InBounce,
    OutBounce,
    InOutBounce,
};
constexpr Ease DefaultEase = Ease::OutQuad;
float Eased(Ease ease, float part);  // part of the way for part of the time; before 0 and after 1 it stands still

template <class T>
struct Key {
    float at = 0;
    T value{};
    Ease ease = DefaultEase;  // from the key before to this one
};

// Values over time: of a number, a point, a colour, a switch or a name. Before the first key and after the last it
// holds.
template <class T>
struct Keys {
    std::vector<Key<T>> keys;  // in order of time; without any, a number runs from 0 to 1 in the default way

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

// The synthesiser that the build runs (Tools/Sounds.cpp): sine partials and a band of noise under an envelope, in a
// small room. What it renders is as loud as its recipe asks, never clips, and ends in silence or where it began.
#pragma once

#include "Synth/Recipe.h"

namespace synth {

constexpr int Rate = 44100;
constexpr float Ceiling = 0.7f;  // no sample is higher, even if the sound stays softer than asked

using Channel = std::vector<float>;

std::vector<Channel> Render(const Recipe& recipe);  // left and right of a loop, one channel of an effect
std::string WaveFile(const std::vector<Channel>& channels);

}  // namespace synth

// The synthesiser that the build runs (Tools/Sounds.cpp): sine partials and a noise band under an envelope, with a
// short reverb. Its output is normalised to the recipe's loudness, never clips, and either ends in silence or loops
// seamlessly.
#pragma once

#include "Synth/Recipe.h"

namespace synth {

constexpr int Rate = 44100;
constexpr float Ceiling = 0.7f;  // The peak limit, which takes precedence over the requested loudness.

using Channel = std::vector<float>;

std::vector<Channel> Render(const Recipe& recipe);  // A loop is stereo and an effect is mono.
std::string WaveFile(const std::vector<Channel>& channels);

}  // namespace synth

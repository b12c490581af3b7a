/*
 * Renders a recipe to samples and packs samples into a WAV file. Each distinct note is synthesised
 * once in mono, then mixed with its level, pan and reverb into two channels for a loop or one for
 * a one-shot effect. Render() filters the result, wraps or trims it, and only then measures it, so
 * that the gain fits the final samples. The random generators start from their default seed each
 * time, so rendering a recipe again gives the same samples.
 */
#include "Synth/Synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <stdexcept>
#include <tuple>

namespace synth {
namespace {

constexpr double Pi = std::numbers::pi;
constexpr double Highest = 12000;  // In hertz. Higher partials would only sound harsh.
constexpr double ReverbTail = 2;   // The length of the reverb tail in seconds.

size_t Samples(double seconds) { return static_cast<size_t>(std::lround(seconds * Rate)); }
double Hertz(double pitch) { return 440 * std::exp2((pitch - 69) / 12); }
// A smooth step from 0 to 1 that is flat at both ends, so fades start and stop without a click.
// For example, 0.25 gives 0.156.
double Ease(double x) { return x >= 1 ? 1 : x <= 0 ? 0 : x * x * (3 - 2 * x); }
double RandomSigned(std::minstd_rand& random) { return 2.0 * random() / random.max() - 1; }  // From -1 to 1.

class LowPass {
  public:
    // The share of the remaining distance that the output covers per sample. The state carries
    // over between calls, so each signal needs its own filter.
    explicit LowPass(double hertz) : share(1 - std::exp(-2 * Pi * hertz / Rate)) {}
    double operator()(double in) { return value += share * (in - value); }

  private:
    double share, value = 0;
};

class NoiseBand {  // White noise through a state-variable band-pass, about as loud as a sine at any frequency.
  public:
    double operator()(double hertz, double focus) {
        double g = std::tan(Pi * std::min(hertz, Highest) / Rate);
        double band = (g * (RandomSigned(random) - lowState) + bandState) / (1 + g * (g + 1 / focus));
        bandState = 2 * band - bandState;
        lowState += 2 * g * band;
        // The filter's peak gain is the focus and its bandwidth grows with g / focus, so its power
        // grows with g * focus. The root evens that out.
        return band / std::sqrt(g * focus);
    }

  private:
    std::minstd_rand random;
    double bandState = 0, lowState = 0;
};

Channel Play(const Note& note) {
    constexpr double VibratoHertz = 5.5, VibratoOnset = 0.3;
    const Voice& voice = *note.voice;
    Channel out(Samples(note.length + voice.release));
    NoiseBand noise;
    // The phase is summed up because the pitch may change; computing it from t alone would make it
    // jump. It isn't wrapped either, as that would break partials with a fractional ratio.
    double phase = 0;
    for (size_t i = 0; i < out.size(); ++i) {
        double t = static_cast<double>(i) / Rate;
        double hertz = Hertz(std::lerp(note.pitch, note.endPitch, Ease(t / note.length)) +
                             voice.sweep * std::exp(-t / voice.glide) +
                             voice.vibrato * Ease(t / VibratoOnset) * std::sin(2 * Pi * VibratoHertz * t));
        double sum = voice.noise ? voice.noise * noise(hertz, voice.focus) : 0;
        for (auto [ratio, level] : voice.partials) {
            // Fades a partial out between 6000 and 12000 Hz, so that a slide doesn't switch it off
            // abruptly. At 9000 Hz half is left.
            double audible = Ease((Highest - ratio * hertz) / (Highest / 2));
            sum += audible * level * std::exp(-t * voice.damp * std::max(ratio - 1, 0.0)) * std::sin(ratio * phase);
        }
        phase += 2 * Pi * hertz / Rate;
        // The attack, the decay towards the sustain level, and the release. The last factor stays
        // 1 until the note's length has passed.
        double envelope = Ease(t / voice.attack) * std::lerp(voice.sustain, 1.0, std::exp(-t / voice.decay)) *
                          Ease(1 - (t - note.length) / voice.release);
        out[i] = static_cast<float>(sum * envelope);
    }
    return out;
}

// A feedback delay network of eight lines, each with a low-pass filter in its loop.
void AddReverb(const Channel& sent, Channel& left, Channel& right) {
    // In samples. The lengths are distinct primes, so the echoes of different lines seldom
    // coincide.
    constexpr std::array<size_t, 8> delays = {1031, 1327, 1523, 1871, 2213, 2647, 3079, 3671};
    constexpr double Feedback = 0.72, Wet = 0.35;
    std::vector<Channel> lines;
    for (size_t delay : delays) lines.emplace_back(delay);
    std::vector damping(lines.size(), LowPass(4500));
    for (size_t i = 0; i < sent.size(); ++i) {
        std::array<double, delays.size()> output;
        double sum = 0;
        // The slot still holds what was written one delay ago. All lines are read before any is
        // written, because the feedback needs their sum.
        for (size_t k = 0; k < lines.size(); ++k) sum += output[k] = damping[k](lines[k][i % delays[k]]);
        for (size_t k = 0; k < lines.size(); ++k) {
            double input = k & 2 ? sent[i] : -sent[i];
            // Subtracting a quarter of the sum from each of the eight outputs mixes the lines
            // without changing their total energy, so a feedback below 1 makes the tail die away.
            lines[k][i % delays[k]] = static_cast<float>(input + Feedback * (output[k] - 2 * sum / lines.size()));
            (k & 1 ? left : right)[i] += static_cast<float>(Wet * output[k]);
        }
    }
}

std::vector<Channel> Mix(const Recipe& recipe) {
    // The mix is at least as long as the loop, even if the notes end earlier.
    double end = recipe.loop;
    for (const Note& note : recipe.notes) end = std::max(end, note.start + note.length + note.voice->release);
    Channel left(Samples(end + ReverbTail)), right = left, sent = left;
    std::map<std::tuple<const Voice*, size_t, double, double>, Channel> played;  // A cache, because most notes repeat.
    std::minstd_rand random;
    for (const Note& note : recipe.notes) {
        const Voice& voice = *note.voice;
        // Start and level are left out of the key because they are applied below. The voice's
        // address can serve as a key since the recipe's notes keep it alive.
        Channel& tone = played[{&voice, Samples(note.length), note.pitch, note.endPitch}];
        if (tone.empty()) tone = Play(note);
        double level = note.level * (1 + 0.1 * RandomSigned(random));  // Humanises the velocity.
        // The squares of both factors add up to the same power for any pan. In the centre, both
        // equal the level.
        double toLeft = level * std::sqrt(1 - voice.pan), toRight = level * std::sqrt(1 + voice.pan);
        for (size_t i = 0, at = Samples(note.start); i < tone.size(); ++i, ++at) {
            left[at] += static_cast<float>(tone[i] * toLeft);
            right[at] += static_cast<float>(tone[i] * toRight);
            sent[at] += static_cast<float>(tone[i] * level * voice.echo);
        }
    }
    AddReverb(sent, left, right);
    if (recipe.loop) return {left, right};
    std::ranges::transform(left, right, left.begin(), std::plus());
    return {left};
}

void Soften(Channel& channel) {  // Removes DC offset and hiss.
    LowPass offset(25), hiss(8000);
    for (float& sample : channel) sample = static_cast<float>(hiss(sample - offset(sample)));
}

void Wrap(Channel& channel, size_t length) {  // Mixes the tail beyond the loop's end into its start.
    // The remainder lets a tail longer than the loop wrap several times: with a length of 100,
    // sample 230 is added to sample 30.
    for (size_t i = length; i < channel.size(); ++i) channel[i % length] += channel[i];
    channel.resize(length);
}

float Peak(const Channel& channel) {
    return std::abs(std::ranges::max(channel, {}, [](float x) { return x * x; }));
}

void Trim(Channel& channel) {  // Cuts off the inaudible tail and fades out.
    // About 46 dB below the peak. The peak itself isn't below this, so the loop stops before the
    // channel is empty; a silent channel isn't shortened at all.
    float faint = Peak(channel) / 200;
    while (std::abs(channel.back()) < faint) channel.pop_back();
    size_t fade = channel.size() / 5;
    // Runs backwards from the last sample, which becomes 0, over the final fifth.
    for (size_t i = 0; i < fade; ++i) channel[channel.size() - 1 - i] *= static_cast<float>(Ease(1.0 * i / fade));
}

// The RMS level of the loudest 200 ms. Low frequencies are weighted down, as they are by the ear.
double Loudness(const Channel& channel) {
    const size_t window = Samples(0.2);
    LowPass deep(100);
    std::vector<double> energy{0};  // Prefix sums.
    double most = 0;
    for (float sample : channel) {
        energy.push_back(energy.back() + std::pow(sample - deep(sample), 2));
        // The difference of two sums is the energy of the latest window, or of everything so far
        // if that is shorter.
        most = std::max(most, energy.back() - energy[energy.size() - std::min(energy.size(), window)]);
    }
    // Short sounds are divided by the whole window, too: 50 ms at an even level count as half that
    // level.
    return std::sqrt(most / window);
}

}  // namespace

std::vector<Channel> Render(const Recipe& recipe) {
    std::vector<Channel> channels = Mix(recipe);
    double loudness = 0, peak = 0;
    for (Channel& channel : channels) {
        // Filtering comes before Wrap(), since filters that start from zero at the loop's
        // beginning would leave a jump at the seam.
        Soften(channel);
        if (recipe.loop)
            Wrap(channel, Samples(recipe.loop));
        else
            Trim(channel);
        loudness = std::max(loudness, Loudness(channel));
        peak = std::max<double>(peak, Peak(channel));
    }
    if (peak == 0) throw std::runtime_error(recipe.name + " is silent");
    // A loudness of 0.05 and a target of -20 dB, which is 0.1, give a gain of 2, unless the peak
    // would then exceed the ceiling. One gain for both channels preserves the stereo balance.
    auto gain = static_cast<float>(std::min(std::pow(10, recipe.loud / 20) / loudness, Ceiling / peak));
    for (Channel& channel : channels) {
        for (float& sample : channel) sample *= gain;
    }
    return channels;
}

std::string WaveFile(const std::vector<Channel>& channels) {
    std::string file;
    // Writes the lowest bytes first, as the format requires.
    auto put = [&](size_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
    };
    // Needs at least one channel, and all of equal length. For 1000 stereo samples, a frame is 4
    // bytes and the data 4000.
    size_t frame = 2 * channels.size(), size = frame * channels[0].size();
    file += "RIFF";
    // Counts everything after this field: 36 more bytes of headers, then the data.
    put(36 + size, 4);
    file += "WAVEfmt ";
    put(16, 4);  // The size of the format chunk.
    put(1, 2);   // PCM.
    put(channels.size(), 2);
    put(Rate, 4);
    put(Rate * frame, 4);
    put(frame, 2);
    put(16, 2);  // Bits per sample.
    file += "data";
    put(size, 4);
    for (size_t i = 0; i < channels[0].size(); ++i) {
        // A negative sample wraps in the cast, and its two lowest bytes are the two's complement
        // that the format expects.
        for (const Channel& channel : channels) put(static_cast<size_t>(std::lround(channel[i] * 32767)), 2);
    }
    return file;
}

}  // namespace synth

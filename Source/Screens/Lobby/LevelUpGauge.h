// The level-up popup's gauge as the experience particles arrive, without widgets or time. Three particles fill the old
// level; the fourth rolls the gauge over, and together with the rest fills it to the player's experience.
#pragma once

#include <cstdint>

class LevelUpGauge {
  public:
    static constexpr int MinParticles = 4;

    LevelUpGauge() = default;
    // `oldNeed` and `newNeed` are the experience that the old and the new level need.
    LevelUpGauge(int oldNeed, int newNeed, int64_t exp, int particles)
        : need(oldNeed), newNeed(newNeed), exp(exp), particles(particles) {}

    float Fill() const { return need > 0 ? static_cast<float>(Have()) / static_cast<float>(need) : 0; }
    int64_t Have() const {  // The text is "Have/Need".
        if (arrived <= FillingParticles) return int64_t{need} * (10 - FillingParticles + arrived) / 10;
        return exp * (arrived - FillingParticles) / (particles - FillingParticles);
    }
    int Need() const { return need; }
    int Arrived() const { return arrived; }

    bool GainExp() {  // True if this particle rolls the gauge over.
        const bool rollsOver = arrived++ == FillingParticles;
        if (rollsOver) need = newNeed;
        return rollsOver;
    }

  private:
    static constexpr int FillingParticles = MinParticles - 1;

    int need = 0, newNeed = 0;
    int64_t exp = 0;
    int particles = MinParticles, arrived = 0;
};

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
        : have(oldNeed - FillingParticles * ExpPerParticle),
          need(oldNeed),
          newNeed(newNeed),
          exp(exp),
          particles(particles) {}

    float Fill() const { return fill; }
    int64_t Have() const { return have; }  // The text is "Have/Need".
    int Need() const { return need; }
    int Arrived() const { return arrived; }

    bool GainExp() {  // True if this particle rolls the gauge over.
        bool rollsOver = arrived == FillingParticles;
        if (rollsOver) {
            fill = 0;
            have = exp;
            need = newNeed;
        }
        if (arrived++ < FillingParticles) {
            fill += 0.1f;
            have += ExpPerParticle;
        } else if (newNeed > 0) {
            fill += static_cast<float>(exp) / static_cast<float>(newNeed) /
                    static_cast<float>(particles - FillingParticles);
        }
        return rollsOver;
    }

  private:
    static constexpr int FillingParticles = MinParticles - 1, ExpPerParticle = 100;

    float fill = 0.7f;
    int64_t have = 0;
    int need = 0, newNeed = 0;
    int64_t exp = 0;
    int particles = MinParticles, arrived = 0;
};

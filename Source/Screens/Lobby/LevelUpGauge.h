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

    int64_t Have() const {  // The text is "Have/Need".
        return HasRolledOver() ? exp : int64_t{need} * (10 - Filling + arrived) / 10;
    }
    float Fill() const {
        if (need <= 0) return 0;
        const float full = static_cast<float>(Have()) / static_cast<float>(need);
        if (!HasRolledOver()) return full;
        return full * static_cast<float>(arrived - Filling) / static_cast<float>(particles - Filling);
    }
    int Need() const { return need; }
    int Arrived() const { return arrived; }

    bool GainExp() {  // True if this particle rolls the gauge over.
        if (++arrived != MinParticles) return false;
        need = newNeed;
        return true;
    }

  private:
    static constexpr int Filling = MinParticles - 1;  // The particles that fill the old level, each by a tenth.
    bool HasRolledOver() const { return arrived > Filling; }

    int need = 0, newNeed = 0;
    int64_t exp = 0;
    int particles = MinParticles, arrived = 0;
};

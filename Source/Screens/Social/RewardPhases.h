// The phases of one showing of RewardResultPopup, without widgets or time. Each request returns true if it caused the
// transition, so that the popup runs every step at most once, whatever the player and other grants do meanwhile.
//     Hidden -> Flying -> LaidOut -> Closing -> Hidden
#pragma once

#include <cstdint>
#include <utility>

class RewardPhases {
  public:
    enum class Phase : uint8_t { Hidden, Flying, LaidOut, Closing };

    bool Is(Phase wanted) const { return phase == wanted; }

    void Open(bool isAuto) { phase = Phase::Flying, skippable = !isAuto; }  // A new record restarts from any phase.
    bool Skip() { return skippable && LayOut(); }
    bool LayOut() { return Go(Phase::Flying, Phase::LaidOut); }
    bool Close() { return Go(Phase::LaidOut, Phase::Closing); }
    bool Hide() { return std::exchange(phase, Phase::Hidden) != Phase::Hidden; }

  private:
    bool Go(Phase from, Phase to) {
        if (phase != from) return false;
        phase = to;
        return true;
    }

    Phase phase = Phase::Hidden;
    bool skippable = true;
};

// Limits how many pixels a frame of the main loop paints and uploads, so that a screen opens without a hitch: the
// sprites and texts beyond the limit appear in the next frames, in the order in which they are drawn.
#pragma once

#include <algorithm>
#include <limits>
#include <utility>

class PaintBudget {
  public:
    static constexpr float Unlimited = std::numeric_limits<float>::infinity();

    void Start(float pixels) { whole = left = pixels; }
    void Spend(float pixels) { left -= pixels; }
    // A large sprite waits for a frame with half of its budget left, so that it can neither exceed it much nor starve.
    bool Affords(float pixels) const { return isExempt || left >= std::min(pixels, whole / 2); }

    class Exemption {  // Lets one graphic exceed the limit.
      public:
        Exemption(PaintBudget& budget, bool on) : budget(budget), before(std::exchange(budget.isExempt, on)) {}
        ~Exemption() { budget.isExempt = before; }
        Exemption(const Exemption&) = delete;

      private:
        PaintBudget& budget;
        bool before;
    };

  private:
    float whole = Unlimited, left = Unlimited;  // Outside the main loop's frames, such as for a screenshot.
    bool isExempt = false;
};

// Limits how many pixels a frame of the main loop paints and uploads, so that a screen opens without a hitch: the
// sprites and texts beyond the limit appear in the next frames, in the order in which they are drawn.
#pragma once

#include <limits>
#include <utility>

class PaintBudget {
  public:
    static constexpr float Unlimited = std::numeric_limits<float>::infinity();

    void Start(float pixels) { left = pixels; }
    void Spend(float pixels) { left -= pixels; }
    bool IsSpent() const { return left <= 0 && !isExempt; }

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
    float left = Unlimited;  // Outside the main loop's frames, such as for a screenshot.
    bool isExempt = false;
};

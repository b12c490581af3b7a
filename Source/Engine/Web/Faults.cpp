/*
 * Builds a fault plan that draws from its own seeded generator.
 */
#include "Engine/Web/Faults.h"

#include <random>

FaultPlan SeededFaults(uint64_t seed, FaultOdds odds) {
    return [random = std::mt19937_64(seed), odds](ConnectionStep step, std::string_view) mutable {
        // The top 53 bits give a number from 0 up to, but not including, 1, so odds of 0 never
        // strike and odds of 1 always do.
        auto draw = [&] { return static_cast<double>(random() >> 11) * 0x1p-53; };
        // Always three draws, so that changing the odds doesn't shift the later ones.
        double cut = draw(), delayed = draw(), delay = draw();
        return Fault{
            .cut = cut < (step == ConnectionStep::Connect ? odds.refused : odds.cut),
            .delay = delayed < odds.delayed ? odds.longestDelay * delay : RealSeconds(0),
        };
    };
}

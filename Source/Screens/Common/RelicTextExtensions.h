// Builds the description of a relic at a level, as markup.
#pragma once

#include <string>

namespace Table {
struct Relic;
}

namespace RelicTextExtensions {

// With `displayUpgrade`, each value is followed by its gain at the next level, or highlighted at the maximum level.
std::string GetDescription(const Table::Relic& relic, int level, bool displayUpgrade = true);

}  // namespace RelicTextExtensions

// What is written about units: their names in the colour of their grade. Ready for labels with markup.
#pragma once

#include <string>

namespace Table { struct PlayerUnit; }

class UnitTextExtensions {
  public:
    static std::string GetUnitColorName(const Table::PlayerUnit& unit);
    static std::string GetUnitColorNameNoBR(const Table::PlayerUnit& unit);  // in one line
};

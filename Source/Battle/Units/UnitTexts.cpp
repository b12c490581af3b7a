#include "Battle/Units/UnitTexts.h"

#include "Data/ShortTexts.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Units.h"
#include "Framework/LocalizationManager.h"

static std::string InColor(std::string_view name, EUnitGradeType grade) {
    return ToColorText(name, Table::GameConfig::Get().GradeColors.at(static_cast<size_t>(grade)));
}

std::string UnitTextExtensions::GetUnitColorName(const Table::PlayerUnit& unit) { return InColor(LocalizationManager::GetText(unit.Name), unit.Grade); }

std::string UnitTextExtensions::GetUnitColorNameNoBR(const Table::PlayerUnit& unit) {
    constexpr std::string_view Break = "<br>";
    std::string name = LocalizationManager::GetText(unit.Name);
    for (size_t at; (at = name.find(Break)) != std::string::npos;) name.erase(at, Break.size());
    return InColor(name, unit.Grade);
}

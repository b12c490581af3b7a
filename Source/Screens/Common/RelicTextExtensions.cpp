/*
 * Fills the numbered placeholders of a relic's localized description with its values at a level.
 * GetDescription searches for each parameter's placeholder forms, and GetParamText supplies the
 * text, with colour and the next gain if upgrades are displayed.
 */
#include "Screens/Common/RelicTextExtensions.h"

#include "Data/ShortTexts.h"
#include "Data/Tables/Collection.h"
#include "Framework/LocalizationManager.h"

constexpr std::string_view LobbyNotiColor = "DB570A", LobbyUpColor = "27981B";

static std::string GetParamText(const Table::Relic& relic, int level, size_t index, std::string_view suffix,
                                bool displayUpgrade) {
    std::string value = Format("{0}{1}", relic.GetParam(static_cast<int>(index), level), suffix);
    if (!displayUpgrade) return value;
    if (level >= Table::RelicConfig::GetMaxLevel()) return ToColorText(value, LobbyNotiColor);
    float gain = index < relic.UpgradeParameters.size() ? relic.UpgradeParameters[index] : 0;
    // A value of 15 with a gain of 5 and the suffix % gives 15%(+5%), with only the bracket
    // coloured.
    return gain > 0 ? value + ToColorText(Format("(+{0}{1})", gain, suffix), LobbyUpColor) : value;
}

std::string RelicTextExtensions::GetDescription(const Table::Relic& relic, int level, bool displayUpgrade) {
    std::string text = LocalizationManager::GetText(relic.Description);
    for (size_t i = 0; i < relic.Parameters.size(); ++i) {
        std::string slot = fmt::format("{{{}}}", i);
        // The bare slot comes last, since the other two contain it and would be left with a stray
        // + or %.
        for (const std::string& placeholder : {"+" + slot, slot + "%", slot}) {
            std::string value = GetParamText(relic, level, i, placeholder.ends_with('%') ? "%" : "", displayUpgrade);
            for (size_t at; (at = text.find(placeholder)) != text.npos;) text.replace(at, placeholder.size(), value);
        }
    }
    return text;
}

/*
 * Reads a boolean setting regardless of case and outer spaces; other words give no value, which
 * ConvertToType turns into an exception.
 */
#include "OutGame/DynamicConfig.h"

#include "Data/Split.h"
#include "Engine/Utf8.h"

std::optional<bool> DynamicConfig::ParseTruth(std::string_view text) {
    std::string word = Utf8::Lower(Trim(text));
    if (word == "true" || word == "false") return word == "true";
    return std::nullopt;
}

// Looks up player-facing texts by key.
//     Toast::Show(LocalizationManager::GetText("reset_time", time));      a label has Say(key, values...) for this
// The texts are always Simplified Chinese, whatever language is selected.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Action.h"
#include "Engine/Format.h"
#include "Engine/Scene/Component.h"

namespace Table {
struct DailyLuck;
}

enum class ESupportedLanguage { Korean, English, Japanese, ChineseTraditional, ZH_CN };

class LocalizationManager {
  public:
    // Returns the key itself if it is unknown or the tables are not loaded; a few texts are built in. Without values,
    // placeholders stay as they are. A text whose placeholders don't match the values is prefixed with "!".
    template <class... A>
    static std::string GetText(std::string_view key, const A&... values) {
        if constexpr (sizeof...(A) == 0) {
            return Fill(key, {});
        } else {
            const FormatValue list[] = {format::Value(values)...};
            return Fill(key, list);
        }
    }
    static std::string Fill(std::string_view key, std::span<const FormatValue> values);

    static std::string ToBuffLocalize(const Table::DailyLuck& luck);  // The description of a daily luck buff.

    static void SetLanguage(ESupportedLanguage language);  // Saved on this device.
    static Event<>& LanguageChanged();
};

// Sets the node's label to a localised text: "LocalizationText": {"key": "button_ok"}
class LocalizationText : public Component {
  public:
    struct Authored {
        std::string key;
        std::vector<std::string> args;
        bool useCallback = false;  // Refreshes the text when the language changes.
    };
    void Apply(const Authored& authored) { text = authored; }
    void OnCreate() override;

  private:
    void Show();
    Authored text;
};

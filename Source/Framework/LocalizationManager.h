// Every text that the player sees, by its key.
//     label.SetText(LocalizationManager::GetText("reset_time", TimeHelper::ToLocalText(timer.RemainTime())));
// The texts are Simplified Chinese, whatever language was chosen.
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
    // A key that is unknown, or asked for before the tables are loaded, stands for itself. A few texts are there from
    // the start. Without values the braces of a text stay; a text whose places don't fit the values is marked with "!".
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

    static std::string ToBuffLocalize(const Table::DailyLuck& luck);  // what the luck of a day brings

    static void SetLanguage(ESupportedLanguage language);  // kept on this device
    static Event<>& LanguageChanged();
};

// Shows the text of a key on the label beside it: "LocalizationText": {"key": "button_ok"}
class LocalizationText : public Component {
  public:
    struct Authored {
        std::string key;
        std::vector<std::string> args;
        bool useCallback = false;  // looks it up again when the language changes
    };
    void Apply(const Authored& authored) { text = authored; }
    void OnCreate() override;

  private:
    void Show();
    Authored text;
};

/*
 * Turns text keys into the texts players see. GetText, luck buffs, LocalizationText and the
 * engine's labels all end in Fill, which tries the built-in texts first, then the table, and
 * finally falls back to the key. A language change only saves the choice and raises an event, on
 * which the components that asked for it look up their text again.
 */
#include "Framework/LocalizationManager.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "Engine/Ui/Label.h"

REGISTER_COMPONENT(LocalizationText);
// The variable exists only to run this assignment at start-up, which hooks Fill into the labels.
[[maybe_unused]] static const auto localizesLabels = Label::Localize = LocalizationManager::Fill;

namespace {

constexpr std::pair<std::string_view, std::string_view> BuiltIn[] = {
    // Texts that are needed before the tables are loaded. Text.tsv has no rows for them.
    {"loading_description1", "加载中…"},
    {"popup_system_title", "通知"},
    {"tips_confirm", "确定"},
    {"popup_system_network_error_title", "网路错误"},
    {"popup_system_network_server_error_intro", "目前网络状态不稳定，<br>将返回主画面。"},
    {"button_ok", "确认"},
    {"force_update_title", "新版本提示"},
    {"force_update_content", "检测到有新版本, 请跳转到应用商店下载"},
    {"button_clear_cache_ok", "清除缓存成功!"},
};

// Formats one parameter of a daily luck buff; nullopt if the description does not show it.
std::optional<std::string> ShowLuck(ELuckBuffType type, size_t index, float value) {
    using enum ELuckBuffType;
    // For most types the first parameter says what is affected and the second by how much:
    // AttackSpeed with {0, 15} shows the general unit text and "15%".
    bool first = index == 0;
    std::string number = NumberText(value);
    int id = ToWhole<int>(value);
    auto name = [](const auto* row) {
        return row ? std::optional(LocalizationManager::GetText(row->Name)) : std::nullopt;
    };
    switch (type) {
        case GameReward: return first ? name(Table::Item::Get(id)) : "+" + number;
        case AttackDamage:
        case AttackSpeed:
            if (!first) return number + "%";
            return value == 0 ? LocalizationManager::GetText("dailyluck_unit") : name(Table::PlayerUnit::Get(id));
        case SpecialSpawn: {
            if (!first) return number + "%";
            // Without a grade this parameter is left out, so the percentage becomes the first
            // value of the description.
            if (id == -1) return std::nullopt;
            std::string grade(EnumName(static_cast<EUnitGradeType>(id)));
            // Takes unsigned char because std::tolower is undefined for negative values.
            std::ranges::transform(grade, grade.begin(), [](unsigned char c) { return std::tolower(c); });
            return LocalizationManager::GetText("unit_grade_" + grade);
        }
        case SpawnBonusUnit: return first ? std::optional(number + "%") : std::nullopt;
        case DailyShopResetCount:
        case StartPoint:
        case StartSpecialPoint: return first ? std::optional("+" + number) : std::nullopt;
        default: return std::nullopt;
    }
}

struct Languages {
    Event<> changed;
};

}  // namespace

std::string LocalizationManager::Fill(std::string_view key, std::span<const FormatValue> values) {
    for (const auto& [name, text] : BuiltIn) {
        // Built-in texts win over table rows and ignore the values.
        if (name == key) return std::string(text);
    }
    const Table::Text* row = Table::Text::Get(std::string(key));
    if (!row) return std::string(key);
    if (values.empty()) return row->zh_cn;
    return TryFormatText(row->zh_cn, values).value_or("!" + row->zh_cn);
}

std::string LocalizationManager::ToBuffLocalize(const Table::DailyLuck& luck) {
    std::vector<FormatValue> shown;
    for (size_t i = 0; i < luck.BuffParams.size() && i < 2; ++i) {
        // Hidden parameters are skipped rather than left blank, so later ones move up a
        // placeholder.
        if (auto text = ShowLuck(luck.BuffType, i, luck.BuffParams[i])) shown.emplace_back(std::move(*text));
    }
    return Fill(luck.Description, shown);
}

void LocalizationManager::SetLanguage(ESupportedLanguage language) {
    // Stored as the enumerator's number, so reordering ESupportedLanguage would change the meaning
    // of saved settings.
    Service<Preferences>().SetInt("Language", static_cast<int>(language));
    LanguageChanged()();
}

Event<>& LocalizationManager::LanguageChanged() { return Service<Languages>().changed; }

void LocalizationText::OnCreate() {
    Show();
    // useCallback is read only here, so Apply() has to come before OnCreate(). A later Apply()
    // wouldn't refresh the label by itself.
    if (text.useCallback) LocalizationManager::LanguageChanged().Add({this, &LocalizationText::Show});
}

void LocalizationText::Show() {
    std::vector<FormatValue> values(text.args.begin(), text.args.end());
    if (auto* label = node.Get<Label>()) label->SetText(LocalizationManager::Fill(text.key, values), true);
}

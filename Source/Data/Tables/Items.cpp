#include "Data/Tables/Items.h"

#include "Data/ResetCalculator.h"
#include "Data/Split.h"
#include "Data/TableInfo.h"
#include "Engine/Numbers.h"
#include "Engine/Utf8.h"

namespace Table {

REGISTER_TABLE(ChargeItem);
REGISTER_TABLE(Item);
REGISTER_TABLE(Box);
REGISTER_TABLE(Text);
REGISTER_TABLE(BanWord);
REGISTER_TABLE(MailFormat);
REGISTER_TABLE(ConfigVer);

int ChargeItem::CalculateChargeCount(DateTime lastCharge) const {
    return Saturate<int>(int64_t{ResetCalculator::GetResetCount(lastCharge, Cooltime)} * ChargeCount);
}

namespace {

struct Letter {  // of a banned word; the last one has no next
    std::unordered_map<char32_t, Letter> next;
};
struct BannedWords {
    Letter start;
};

// Passes over letters that lead nowhere, and so finds a word that is pulled apart.
bool EndsAWord(const Letter* letter, std::u32string_view text) {
    for (char32_t character : text) {
        auto next = letter->next.find(character);
        if (next == letter->next.end()) continue;
        letter = &next->second;
        if (letter->next.empty()) return true;
    }
    return false;
}

std::u32string Normalize(std::string_view text) { return Utf8::Decode(Utf8::Lower(Trim(text))); }

}  // namespace

void BanWord::LinkAll() {
    Letter start;
    for (const BanWord& word : Items()) {
        Letter* letter = &start;
        for (char32_t character : Normalize(word.Text)) letter = &letter->next[character];
    }
    Service<BannedWords>().start = std::move(start);
}

bool BanWord::IsBanned(std::string_view text) {
    std::u32string letters = Normalize(text);
    for (size_t i = 0; i < letters.size(); ++i) {
        if (EndsAWord(&Service<BannedWords>().start, std::u32string_view(letters).substr(i))) return true;
    }
    return false;
}

}  // namespace Table

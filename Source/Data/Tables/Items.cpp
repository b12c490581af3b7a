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

// The places of a word's letters, or none. Passes over letters that lead nowhere, and so finds a word that is pulled apart.
std::vector<size_t> FindWord(const Letter* letter, std::u32string_view text, size_t start) {
    std::vector<size_t> places;
    for (size_t i = start; i < text.size(); ++i) {
        auto next = letter->next.find(text[i]);
        if (next == letter->next.end()) continue;
        places.push_back(i);
        letter = &next->second;
        if (letter->next.empty()) return places;
    }
    return {};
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
        if (!FindWord(&Service<BannedWords>().start, letters, i).empty()) return true;
    }
    return false;
}

std::string BanWord::Masked(std::string_view text) {
    std::u32string shown = Utf8::Decode(text), letters = Utf8::Decode(Utf8::Lower(text));
    if (letters.size() != shown.size()) return IsBanned(text) ? "***" : std::string(text);  // some letters are two in small
    for (size_t i = 0; i < letters.size(); ++i) {
        for (size_t place : FindWord(&Service<BannedWords>().start, letters, i)) shown[place] = U'*';
    }
    return Utf8::Encode(shown);
}

}  // namespace Table

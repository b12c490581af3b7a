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

// A trie of all banned words; node 0 is the root.
class BannedWords {
  public:
    void Insert(std::u32string_view word) {
        size_t at = 0;
        for (char32_t character : word) {
            letters[at].isLast = false;
            at = next.try_emplace(Step(at, character), letters.size()).first->second;
            if (at == letters.size()) letters.emplace_back();
        }
    }

    // Returns the positions of a banned word's letters, or nothing. Other letters are skipped, so that a word with
    // filler in between is found too.
    std::vector<size_t> SearchWord(std::u32string_view text, size_t start) const {
        std::vector<size_t> places;
        size_t at = 0;
        for (size_t i = start; i < text.size(); ++i) {
            auto step = next.find(Step(at, text[i]));
            if (step == next.end()) continue;
            places.push_back(i);
            at = step->second;
            if (letters[at].isLast) return places;
        }
        return {};
    }

  private:
    struct Letter {
        bool isLast = true;
    };
    static uint64_t Step(size_t from, char32_t character) { return uint64_t{from} << 32 | character; }

    std::vector<Letter> letters = std::vector<Letter>(1);
    std::unordered_map<uint64_t, size_t> next;
};

std::u32string Normalize(std::string_view text) { return Utf8::Decode(Utf8::Lower(Trim(text))); }

}  // namespace

void BanWord::LinkAll() {
    auto& words = Service<BannedWords>() = {};
    for (const BanWord& word : Items()) words.Insert(Normalize(word.Text));
}

bool BanWord::IsBanned(std::string_view text) {
    std::u32string letters = Normalize(text);
    for (size_t i = 0; i < letters.size(); ++i) {
        if (!Service<BannedWords>().SearchWord(letters, i).empty()) return true;
    }
    return false;
}

std::string BanWord::Masked(std::string_view text) {
    std::u32string shown = Utf8::Decode(text), letters = Utf8::Decode(Utf8::Lower(text));
    for (size_t i = 0; i < letters.size(); ++i) {
        for (size_t place : Service<BannedWords>().SearchWord(letters, i)) shown[place] = U'*';
    }
    return Utf8::Encode(shown);
}

}  // namespace Table

/*
 * Counts item refills and finds or masks banned words. LinkAll must first build the shared trie
 * from the BanWord rows; IsBanned and Masked then search it from each position of the text.
 */
#include "Data/Tables/Items.h"

#include "Data/ResetCalculator.h"
#include "Data/Split.h"
#include "Data/TableInfo.h"
#include "Data/TrieNode.h"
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
    // Multiplies in 64 bits, so a long absence can't overflow before the result is narrowed.
    // MaxCount is not applied here.
    return Saturate<int>(int64_t{ResetCalculator::GetResetCount(lastCharge, Cooltime)} * ChargeCount);
}

using BannedWords = TrieNode<char32_t>;

// Stored words and text checked by IsBanned must pass through the same steps, or they would not
// match.
static std::u32string Normalize(std::string_view text) { return Utf8::Decode(Utf8::Lower(Trim(text))); }

void BanWord::LinkAll() {
    // Starts from an empty trie, so a reload drops words that have left the table.
    auto& words = Service<BannedWords>() = {};
    for (const BanWord& word : Items()) words.Insert(Normalize(word.Text));
}

bool BanWord::IsBanned(std::string_view text) {
    std::u32string letters = Normalize(text);
    BannedWords::Steps steps;
    for (size_t i = 0; i < letters.size(); ++i) {
        if (!Service<BannedWords>().SearchWord(letters, i, steps).empty()) return true;
    }
    return false;
}

std::string BanWord::Masked(std::string_view text) {
    // Places found in one string are overwritten in the other, so both must keep the same length.
    // Trimming here would shift them.
    std::u32string shown = Utf8::Decode(text), letters = Utf8::Decode(Utf8::Lower(text));
    // Blanks and marks may hide a banned word, but ordinary lines have other letters between those of many words.
    auto hasLettersBetween = [&](size_t one, size_t next) {
        return std::ranges::any_of(std::u32string_view(letters).substr(one + 1, next - one - 1), Utf8::IsLetter);
    };
    BannedWords::Steps steps;
    for (size_t i = 0; i < letters.size(); ++i) {
        std::vector<size_t> word = Service<BannedWords>().SearchWord(letters, i, steps);
        if (word.empty()) continue;
        i = word.front();  // Until there, every search finds the same.
        // Skips a match with a letter in any gap, which IsBanned would still report.
        if (std::ranges::adjacent_find(word, hasLettersBetween) != word.end()) continue;
        for (size_t place : word) shown[place] = U'*';
    }
    return Utf8::Encode(shown);
}

}  // namespace Table

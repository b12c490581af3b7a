/*
 * Holds the longer bodies of the local services: a web view that refuses every call, an event log
 * that writes to the client's log, and a word filter. The filter's check is built on its
 * replacement, so both agree on what a match is.
 */
#include "Platform/DeveloperServices.h"

#include "Engine/Log.h"
#include "Engine/Utf8.h"

// ---- In-game browser ------------------------------------------------------------------------------------------------

static NotImplemented NoWebView() { return NotImplemented("this edition has no web view"); }

void CorvaleWebView::LoadURL(std::string) { throw NoWebView(); }
// Not a coroutine, so it throws at the call and not when the task is awaited.
Task<bool> CorvaleWebView::LoadUrlAsync(std::string, int) { throw NoWebView(); }
void CorvaleWebView::OpenWebView() { throw NoWebView(); }

// ---- Event log ------------------------------------------------------------------------------------------------------

void EventLoggerManager::SendGameEvent(std::string_view eventName,
                                       const OrderedMap<std::string, std::string>& eventData) {
    Log::Info("Event Name: {}", eventName);
    for (const auto& [key, value] : eventData) Log::Info("{}: {}", key, value);
}

// ---- Profanity filter -----------------------------------------------------------------------------------------------

bool BanWordProcessor::HasBanWord(std::string_view text) const {
    return ReplaceBanWord(text, [](const std::string&) { return ""; }) != text;
}

// Works through the words in the set's order, each on the result of the one before, so a later
// word can also match inserted text.
std::string BanWordProcessor::ReplaceBanWord(std::string_view text, const Replacer& replacer) const {
    std::string result(text);
    auto isWord = [](std::u32string_view characters, size_t at) {
        if (at >= characters.size()) return false;
        return Utf8::IsLetter(characters[at]) || Utf8::IsDigit(characters[at]) || characters[at] == '_';
    };
    for (const std::string& word : words) {
        std::u32string wanted = Utf8::Decode(Utf8::Lower(word));
        std::u32string whole = Utf8::Decode(result), lower = Utf8::Decode(Utf8::Lower(result)), replaced;
        // Lowercasing changed the length, so positions wouldn't match.
        if (lower.size() != whole.size()) lower = whole;
        size_t done = 0;
        for (size_t at = lower.find(wanted); at != lower.npos; at = lower.find(wanted, at + 1)) {
            // At the start of the text at - 1 wraps to a huge index, which isWord reports as no
            // word character. "badword1!" matches, "badword12" doesn't.
            if (at < done || isWord(lower, at - 1) || isWord(lower, at + wanted.size())) continue;
            // Copies from `whole`, so the text between matches keeps its case.
            replaced += whole.substr(done, at - done) + Utf8::Decode(replacer(word));
            done = at + wanted.size();
        }
        // Zero means no match, since even a match at the start moves `done` past the word.
        if (done) result = Utf8::Encode(replaced + whole.substr(done));
    }
    return result;
}

/*
 * Decodes animation data from JSON, derives the length of a state that has none authored, and
 * parses and tests transition rules. Parse reduces each form of a rule to a parameter, a relation
 * and a number, which Holds compares.
 */
#include "Engine/Motion/Motions.h"

#include "Engine/Numbers.h"

std::shared_ptr<Motions> Motions::Decode(std::string_view text, std::string_view address) {
    std::string source = fmt::format("{}.json", address);
    return std::make_shared<Motions>(FromJson<Motions>(text, {source, true}));
}

float Motions::State::Length() const {
    if (length > 0) return length;
    float last = 0;
    for (const Event& event : events) last = std::max(last, event.at);
    for (const Track& track : tracks) {
        // The node path is the only plain string and has no keys. Tracks that are absent count as
        // 0.
        ForEachField(track, [&]<class K>(std::string_view, const K& keys) {
            if constexpr (!std::same_as<K, std::string>) last = std::max(last, keys ? keys->End() : 0);
        });
    }
    return last;
}

bool Motions::Rule::Parse(std::string_view text) {
    auto trim = [](std::string_view part) {
        while (part.starts_with(' ')) part.remove_prefix(1);
        while (part.ends_with(' ')) part.remove_suffix(1);
        return part;
    };
    size_t colon = text.find(':');
    if (colon == text.npos) return false;
    state = trim(text.substr(colon + 1));
    std::string_view test = trim(text.substr(0, colon));
    size_t sign = test.find_first_of("<>=");
    // Without a sign the whole test is the name, and the default relation and value make "Open"
    // mean "Open > 0". "!Open" becomes "Open = 0". Both need a rule that still has its defaults.
    parameter = trim(test.substr(0, sign));
    if (sign != test.npos) {
        relation = test[sign];
        auto number = ParseNumber<float>(trim(test.substr(sign + 1)));
        if (!number) return false;
        value = *number;
    } else if (parameter.starts_with('!')) {
        parameter.erase(0, 1);
        relation = '=';
    }
    return !parameter.empty() && !state.empty();
}

bool Motions::Rule::Holds(float now) const {
    return relation == '>' ? now > value : relation == '<' ? now < value : now == value;
}

/*
 * Turns recipe text into timed notes. The text is broken into lines of names, settings and notes,
 * which Read() takes in order while it keeps the current defaults, sound and chords. For an
 * instrument's line within a sound, it layers the settings and has a Part turn the steps into
 * notes for each recipe of that sound. Order matters: "all" only affects sounds that begin later,
 * and a new sound clears the chords. Errors in the text are thrown by Require(), and Read() puts
 * the file and line in front.
 */
#include "Synth/Recipe.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <sstream>

namespace synth {
namespace {

using Words = std::vector<std::string>;
constexpr int BeatsPerBar = 4, Octave = 7;

void Require(bool holds, std::string_view message, std::string_view word) {
    if (!holds) throw std::runtime_error(fmt::format("{}: {}", message, word));
}

// An empty text gives no words, and a separator at the end adds none, but two in a row enclose an
// empty word.
Words Split(const std::string& text, char separator) {
    Words words;
    std::istringstream stream(text);
    for (std::string word; std::getline(stream, word, separator);) words.push_back(word);
    return words;
}

double Number(std::string_view word) {
    double value = 0;
    auto [end, error] = std::from_chars(word.begin(), word.end(), value);
    // The whole word must be used up, so "3x" is refused. from_chars accepts "inf" and "nan",
    // hence the check for a finite value.
    Require(error == std::errc() && end == word.end() && std::isfinite(value), "not a number", word);
    return value;
}

// ---- Keys: only white keys exist, counted from c0, so that all sounds harmonise ------------------------------------

int Letter(std::string_view word) {
    size_t letter = word.size() == 1 ? std::string_view("cdefgab").find(word) : word.npos;
    Require(letter != word.npos, "not a note", word);
    return static_cast<int>(letter);
}

// For example, c4 is 0 + 7 * 4 = 28 and a4 is 33.
int Key(std::string_view word) {
    Require(word.size() == 2 && word[1] >= '0' && word[1] <= '9', "not a note", word);
    return Letter(word.substr(0, 1)) + Octave * (word[1] - '0');
}

double Pitch(int key) {
    constexpr int semitones[Octave] = {0, 2, 4, 5, 7, 9, 11};
    // A negative shift can lead below c0, where the remainder would index before the table. Key 33
    // gives 12 * (4 + 1) + 9 = 69.
    Require(key >= 0, "too low", "a shifted note");
    return 12 * (key / Octave + 1) + semitones[key % Octave];
}

// ---- Settings: a part inherits from "all", its sound and its instrument, in that order -----------------------------

struct Settings : Voice {
    Words groups;
    double loud = -20, loop = 0, vary = 0;
    // The step is in beats. Swing is the share of a step by which every second step is delayed.
    double tempo = 60, step = 0.0625, swing = 0;
    // "at" is in beats; "from" and "to" are bars, counted from 1 and both included. If "to" is 0,
    // the part lasts until the loop's end.
    double at = 0, from = 1, to = 0;
    // The gain is in decibels, and the shift is in white keys.
    double gain = 0, shift = 0;
    int home = Key("c4");

    void Set(const std::string& word) {
        // Pointers to the inherited Voice members convert to pointers to Settings members, so one
        // table serves both.
        static const std::map<std::string, double Settings::*> numbers = {
            {"damp", &Settings::damp},       {"noise", &Settings::noise}, {"focus", &Settings::focus},
            {"attack", &Settings::attack},   {"decay", &Settings::decay}, {"sustain", &Settings::sustain},
            {"release", &Settings::release}, {"sweep", &Settings::sweep}, {"glide", &Settings::glide},
            {"vibrato", &Settings::vibrato}, {"pan", &Settings::pan},     {"echo", &Settings::echo},
            {"loud", &Settings::loud},       {"loop", &Settings::loop},   {"vary", &Settings::vary},
            {"tempo", &Settings::tempo},     {"step", &Settings::step},   {"swing", &Settings::swing},
            {"at", &Settings::at},           {"from", &Settings::from},   {"to", &Settings::to},
            {"gain", &Settings::gain},       {"shift", &Settings::shift}};
        size_t sign = word.find('=');
        Require(sign != word.npos, "not a setting", word);
        std::string name = word.substr(0, sign), value = word.substr(sign + 1);
        if (name == "groups")
            groups = Split(value, ',');
        else if (name == "home")
            home = Key(value);
        else if (name == "partials")
            SetPartials(value);
        else if (numbers.contains(name))
            this->*numbers.at(name) = Number(value);
        else
            Require(false, "no such setting", name);
        // These values are divisors, here or in the synthesis. The checks run after each word, so
        // the error names the word that broke them.
        Require(std::min({attack, decay, release, glide, focus, tempo, step}) > 0, "must be above 0", word);
        Require(at >= 0 && from >= 1 && loop >= 0 && swing >= 0 && std::abs(pan) <= 1, "out of range", word);
    }

    void SetPartials(const std::string& list) {  // The format is "1:1,2:0.5".
        partials.clear();
        for (const std::string& partial : Split(list, ',')) {
            Words halves = Split(partial, ':');
            Require(halves.size() == 2, "not ratio:level", partial);
            partials.push_back({Number(halves[0]), Number(halves[1])});
        }
    }

    // Later words win over earlier ones and over the inherited values; this object stays as it is.
    Settings With(const Words& words) const {
        Settings changed = *this;
        for (const std::string& word : words) changed.Set(word);
        return changed;
    }
    double Seconds(double beats) const { return beats * 60 / tempo; }
};

// ---- Parts ---------------------------------------------------------------------------------------------------------

// One instrument's notes in a sound. They play once, or repeat to fill the given bars of a loop.
class Part {
  public:
    Part(const Settings& settings, const Words& chords)
        : settings(settings), chords(chords), voice(std::make_shared<Voice>(settings)) {}

    std::vector<Note> Play(Words steps) {
        RemoveBarLines(steps);
        double begin = settings.at + (settings.from - 1) * BeatsPerBar;
        double end = (settings.to ? settings.to : settings.loop) * BeatsPerBar;
        // With loop=2 and step=0.5, the 8 beats hold 16 steps, so 8 written steps play twice.
        // Without bars to fill, the steps play once.
        size_t count = end > begin ? static_cast<size_t>(std::lround((end - begin) / settings.step)) : steps.size();
        Require(!steps.empty() && count % steps.size() == 0, "the notes don't fill their bars",
                fmt::format("{} steps in {}", steps.size(), count));
        // Odd steps come late: with step=0.5 and swing=0.2, step 3 starts at beat 0.5 * 3.2 = 1.6.
        auto time = [&](size_t i) { return begin + settings.step * (i + i % 2 * settings.swing); };
        // A note lasts until the next step that isn't "-", so "c4 - . e4" holds c4 for two steps.
        // The index runs on through the repeats, so a "-" at the start of the list prolongs the
        // last note of the previous round.
        for (size_t i = 0; i < count;) {
            const std::string& word = steps[i % steps.size()];
            double start = time(i++);
            while (i < count && steps[i % steps.size()] == "-") ++i;
            if (word != ".") Strike(word, start, time(i) - start);
        }
        return notes;
    }

  private:
    // The count isn't reset at a bar line, so each line is compared with its distance from the
    // first step: with step=0.5 the lines belong after 8, 16 and 24 steps.
    void RemoveBarLines(Words& steps) const {
        int passed = 0, bar = 1;
        for (const std::string& word : steps) {
            if (word != "|") {
                ++passed;
                continue;
            }
            bool full = std::abs(passed * settings.step - bar * BeatsPerBar) < 0.01;
            // The argument is evaluated even if the check holds, and that is what advances the bar
            // number.
            Require(full, "wrong length of bar", std::to_string(bar++));
        }
        std::erase(steps, "|");
    }

    void Strike(std::string word, double beat, double beats) {
        bool soft = word.ends_with('?');
        if (soft) word.pop_back();
        auto add = [&](int first, int last) {
            // The cast drops the fraction, so vary=0.5 only moves every second variant by a key.
            int shift = static_cast<int>(settings.shift);
            notes.push_back({voice, settings.Seconds(beat), settings.Seconds(beats), Pitch(first + shift),
                             Pitch(last + shift), std::pow(10, settings.gain / 20) * (soft ? 0.5 : 1)});
        };
        for (const std::string& tone : Split(word, '+')) {
            if (tone == "*") {
                // Each note of the triad is moved near home by itself, which may invert the chord:
                // with home c4, the chord a becomes a4, c4 and e4.
                for (int third : {0, 2, 4}) add(NearHome(Root(beat) + third), NearHome(Root(beat) + third));
            } else {
                // Without a '>', find() returns npos and npos + 1 wraps to 0, so both halves are
                // the whole tone.
                std::string first = tone.substr(0, tone.find('>')), last = tone.substr(tone.find('>') + 1);
                add(KeyAt(first, beat), KeyAt(last, beat));  // The two keys differ only in a slide.
            }
        }
    }

    // A digit counts white keys up from the chord's root, which is 1. With home c4 and the chord
    // g, the root is g4 and "3" is b4. The result may lie more than an octave above home, unlike
    // the notes of "*".
    int KeyAt(const std::string& word, double beat) const {
        if (word == "x") return settings.home;
        bool degree = word.size() == 1 && word[0] >= '1' && word[0] <= '9';
        return degree ? NearHome(Root(beat)) + (word[0] - '1') : Key(word);
    }
    int Root(double beat) const {
        Require(!chords.empty(), "a line must come first", "chords");
        // Each chord lasts one bar, and the list repeats. The small addition keeps a beat that
        // rounding left just before a bar line from getting the previous chord.
        return Letter(chords[static_cast<size_t>(beat / BeatsPerBar + 1e-6) % chords.size()]);
    }
    // Finds the lowest key of the same letter that isn't below home. The remainder is negative for
    // keys below home, hence the second addition and remainder.
    int NearHome(int key) const { return settings.home + ((key - settings.home) % Octave + Octave) % Octave; }

    // Settings and chords are only referenced, so they must outlive the Part. The notes share
    // ownership of the voice and may outlive it.
    const Settings& settings;
    const Words& chords;
    std::shared_ptr<const Voice> voice;
    std::vector<Note> notes;
};

// ---- Files ---------------------------------------------------------------------------------------------------------

struct Line {
    int number = 0;
    bool indented = false;
    Words names, settings, notes;  // For example "bell gain=-3 : c5 e5".
};

// A line that starts with a lone ":" adds its notes to the line before and keeps that line's
// number, which is then the one in error messages. Blank lines and comments in between don't
// matter.
std::vector<Line> Lines(const std::string& text) {
    std::vector<Line> lines;
    int number = 0;
    for (const std::string& written : Split(text, '\n')) {
        Line line{.number = ++number, .indented = written.starts_with(' ')};
        std::istringstream stream(written.substr(0, written.find('#')));
        Words words(std::istream_iterator<std::string>(stream), {});
        if (words.empty()) continue;
        auto colon = std::ranges::find(words, ":");
        for (auto word = words.begin(); word != colon; ++word)
            (word->contains('=') ? line.settings : line.names).push_back(*word);
        bool continues = colon == words.begin() && !lines.empty();
        if (!continues) lines.push_back(line);
        if (colon != words.end()) lines.back().notes.insert(lines.back().notes.end(), colon + 1, words.end());
    }
    return lines;
}

Words Expand(const Words& names) {  // Expands "hit{1,2}" to hit1 and hit2.
    Words all;
    for (const std::string& name : names) {
        // Only the first pair of braces is expanded. Without a '{', the second search starts at
        // npos and finds nothing either.
        size_t open = name.find('{'), close = name.find('}', open);
        if (close == name.npos) {
            all.push_back(name);
            continue;
        }
        for (const std::string& choice : Split(name.substr(open + 1, close - open - 1), ','))
            all.push_back(name.substr(0, open) + choice + name.substr(close + 1));
    }
    return all;
}

}  // namespace

void RecipeBook::Read(std::string_view file, const std::string& text) {
    // These start afresh with each file, whereas instruments and recipes carry over to the next
    // one.
    Settings all, sound;
    Words chords;
    size_t first = recipes.size();  // The index of the first recipe that the following parts belong to.

    // All names on the line become recipes, and the parts that follow are added to each of them.
    // With loop=4 and tempo=120, the 16 beats give a loop of 8 seconds.
    auto beginSound = [&](const Line& line) {
        sound = all.With(line.settings);
        chords.clear();
        first = recipes.size();
        for (const std::string& name : Expand(line.names)) {
            Require(std::ranges::count(recipes, name, &Recipe::name) == 0, "has a recipe already", name);
            Require(!sound.groups.empty(), "is in no group", name);
            recipes.push_back({name, sound.groups, sound.loud, sound.Seconds(sound.loop * BeatsPerBar), {}});
        }
    };
    auto addPart = [&](const Line& line) {
        // A second bare word is taken for a setting that lacks its '='.
        Require(line.names.size() == 1, "not a setting", line.names.back());
        Require(instruments.contains(line.names[0]), "no such instrument", line.names[0]);
        Require(first < recipes.size(), "belongs to no sound", line.names[0]);
        // Instruments are kept as words because a complete Settings would overwrite the sound's
        // values with defaults.
        Settings part = sound.With(instruments.at(line.names[0])).With(line.settings);
        // With vary=2, the parts of hit1, hit2 and hit3 are shifted by 0, 2 and 4 keys.
        for (size_t i = first; i < recipes.size(); ++i, part.shift += part.vary)
            std::ranges::copy(Part(part, chords).Play(line.notes), std::back_inserter(recipes[i].notes));
    };

    // Keywords are tested before the indentation, so "chords" may be indented under its sound.
    // Other indented lines are parts, and the rest begin sounds.
    for (const Line& line : Lines(text)) {
        try {
            Require(!line.names.empty(), "something is missing", "a name");
            Settings changed = all.With(line.settings);  // Also validates an instrument's settings on its own line.
            if (line.names[0] == "all")
                all = changed;
            else if (line.names[0] == "instrument")
                instruments[line.names.back()] = line.settings;
            else if (line.names[0] == "chords")
                chords = line.notes;
            else if (line.indented)
                addPart(line);
            else
                beginSound(line);
        } catch (const std::runtime_error& error) {
            throw std::runtime_error(fmt::format("{}:{}: error: {}", file, line.number, error.what()));
        }
    }
}

}  // namespace synth

// Parses the sound recipes in Content/Sound/ into lists of notes. The build renders them (Synth.h), and the client only
// loads the resulting files. Content/Sound/README.md explains the notation.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace synth {

struct Partial {
    double ratio = 1;  // Relative to the note's frequency.
    double level = 1;
};

struct Voice {  // The timbre and envelope of a note. Times are in seconds and pitches in semitones.
    std::vector<Partial> partials{{}};
    double damp = 0;              // How much faster the high partials decay.
    double noise = 0, focus = 1;  // The level and the Q of a noise band around the note.
    double attack = 0.004;
    double decay = 1, sustain = 0;  // The decay time, and the level that the note decays to.
    double release = 0.1;
    double sweep = 0, glide = 0.03;  // The initial pitch offset, and the time in which it decays.
    double vibrato = 0;
    double pan = 0;     // -1 is left and 1 is right.
    double echo = 0.2;  // The reverb send level.
};

struct Note {
    std::shared_ptr<const Voice> voice;
    double start = 0, length = 0;
    double pitch = 0, endPitch = 0;  // MIDI note numbers; 60 is middle C.
    double level = 1;
};

struct Recipe {
    std::string name;
    std::vector<std::string> groups;  // The folders under Sound/ that get a copy.
    double loud = 0;                  // The level of the loudest moment, in decibels.
    double loop = 0;                  // The loop length in seconds, or 0 for a one-shot effect.
    std::vector<Note> notes;
};

// Reads recipe files in sequence. Later files can use the instruments of earlier ones.
class RecipeBook {
  public:
    void Read(std::string_view file, const std::string& text);  // Throws "FILE:LINE: error: MESSAGE".

    std::vector<Recipe> recipes;

  private:
    std::map<std::string, std::vector<std::string>> instruments;  // The unparsed settings of each instrument.
};

}  // namespace synth

// A sound as people write it in Content/Sound/, read into plain notes. The build renders them (Synth.h); the client
// only ever sees the finished files. Content/Sound/README.md explains the notation.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace synth {

struct Partial {
    double ratio = 1;  // to the note's frequency
    double level = 1;
};

struct Voice {  // how a note sounds. Times are seconds, pitches semitones
    std::vector<Partial> partials{{}};
    double damp = 0;                 // how much sooner the high partials die
    double noise = 0, focus = 1;     // a band of noise around the note: how loud, how narrow
    double attack = 0.004;           // rises for so long,
    double decay = 1, sustain = 0;   // sinks towards a level,
    double release = 0.1;            // and fades when the note is over
    double sweep = 0, glide = 0.03;  // begins so far off the note, and finds it
    double vibrato = 0;
    double pan = 0;     // -1 is left, 1 right
    double echo = 0.2;  // how much goes into the room
};

struct Note {
    std::shared_ptr<const Voice> voice;
    double start = 0, length = 0;
    double pitch = 0, endPitch = 0;  // 60 is the middle C
    double level = 1;
};

struct Recipe {
    std::string name;
    std::vector<std::string> groups;  // folders below Sound/ that get it
    double loud = 0;                  // decibels of its loudest moment
    double loop = 0;                  // seconds after which it begins again; 0 for an effect
    std::vector<Note> notes;
};

// Reads the files one after the other; instruments stay known for those that follow.
class RecipeBook {
  public:
    void Read(std::string_view file, const std::string& text);  // throws "FILE:LINE: error: what is wrong"

    std::vector<Recipe> recipes;

  private:
    std::map<std::string, std::vector<std::string>> instruments;  // their settings, as written
};

}  // namespace synth

/*
 * Checks both halves of the synthesizer: how recipe text turns into timed notes, and how a recipe
 * turns into samples. The recipe tests parse through Read and compare one field over a whole sound
 * with All, so a single list shows order and values together. The synth tests pass a parsed recipe
 * on to Render and measure its first channel instead of comparing exact samples.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Synth/Synth.h"

using namespace synth;
using Values = std::vector<double>;

namespace {

std::vector<Recipe> Read(const std::string& text) {
    RecipeBook book;
    book.Read("Start.txt", "instrument sine sustain=1 echo=0 release=0.01");
    book.Read("Test.txt", "all groups=Lobby\n" + text);
    return book.recipes;
}

Values All(const Recipe& recipe, double Note::* member) {
    Values values;
    for (const Note& note : recipe.notes) values.push_back(note.*member);
    return values;
}

}  // namespace

TEST(RecipeTest, ReadsNotesRestsChordsAndSlides) {
    auto recipes = Read("hit{1,2} vary=1 step=0.5  # a remark\n  sine at=1 : a4 - . c4+e4?\n   : g4>c5");
    ASSERT_EQ(recipes.size(), 2u);
    // Steps last 0.5: a4 starts at 1, "-" holds it until 2, "." rests until 2.5, the chord sounds
    // there and the slide at 3. The "?" halves the level of both chord notes.
    EXPECT_EQ(All(recipes[0], &Note::start), Values({1, 2.5, 2.5, 3}));
    EXPECT_EQ(All(recipes[0], &Note::length), Values({1, 0.5, 0.5, 0.5}));
    EXPECT_EQ(All(recipes[0], &Note::level), Values({1, 0.5, 0.5, 1}));
    EXPECT_EQ(All(recipes[0], &Note::pitch), Values({69, 60, 64, 67}));
    EXPECT_EQ(All(recipes[0], &Note::endPitch), Values({69, 60, 64, 72}));
    EXPECT_EQ(recipes[1].name, "hit2");
    // The second variation moves along the white keys, not by a fixed interval: a4 goes from 69 to
    // 71, but e4 from 64 to 65.
    EXPECT_EQ(All(recipes[1], &Note::pitch), Values({71, 62, 65, 69})) << "one white key higher";
}

TEST(RecipeTest, APatternFillsItsBarsAndFollowsTheChords) {
    Recipe song = Read("song loop=3 tempo=120\n chords : c a f\n sine from=2 step=2 home=g3 : 3 * |").at(0);
    // Three bars of four beats at 120 beats a minute last 6 seconds.
    EXPECT_EQ(song.loop, 6);
    EXPECT_EQ(All(song, &Note::start), Values({2, 3, 3, 3, 4, 5, 5, 5}));
    // The pattern starts in bar 2, over the chord a: "3" is its third, 60, and "*" the whole
    // chord. In bar 3, over f, the same signs give 69 and then 65, 57, 60.
    EXPECT_EQ(All(song, &Note::pitch), Values({60, 57, 60, 64, 69, 65, 57, 60}));
}

TEST(RecipeTest, ReportsErrorsWithTheirLine) {
    const std::pair<std::string, std::string> cases[] = {
        {"a\n tuba : c4", "Test.txt:3: error: no such instrument: tuba"},
        {"a\n sine : h4", "3: error: not a note: h"},
        {"a\n sine : - c4", "3: error: not a note: -"},
        {"a\n sine : 1", "3: error: a line must come first: chords"},
        {"a\n sine step=1 : x x x x | x x x |", "3: error: wrong length of bar: 2"},
        {"a loop=1\n sine step=1 : x x x", "3: error: the notes don't fill their bars"},
        {"a\n\na", "4: error: has a recipe already: a"},
        {" sine : c4", "2: error: belongs to no sound"},
        {"instrument tuba size=3", "2: error: no such setting: size"},
        {"a loud=very", "2: error: not a number: very"},
        {"a attack=0", "2: error: must be above 0"}};
    for (const auto& [text, message] : cases) {
        try {
            Read(text);
            ADD_FAILURE() << "accepted: " << text;
        } catch (const std::runtime_error& error) {
            EXPECT_TRUE(std::string(error.what()).contains(message)) << error.what();
        }
    }
}

TEST(SynthTest, ANoteHasItsPitchAndItsLoudness) {
    Channel tone = Render(Read("a loud=-20 step=1\n sine : a5").at(0)).at(0);
    int waves = 0;
    double energy = 0;
    // The middle half second stays clear of the note's start and end. An a5 of 880 Hz crosses zero
    // upwards 440 times in it, and -20 dB is an RMS of 0.1.
    for (size_t i = Rate / 4; i < Rate * 3 / 4; ++i) {
        waves += tone.at(i - 1) < 0 && tone.at(i) >= 0;
        energy += tone[i] * tone[i];
    }
    EXPECT_EQ(waves, 440);
    EXPECT_NEAR(std::sqrt(energy / (Rate / 2)), 0.1, 0.003);
}

TEST(SynthTest, ALoopsTailWrapsToItsStart) {
    // The note fills the last of the four seconds, so its release of one second runs past the end.
    // The first hundredth of a second, otherwise a rest, can be loud only through that wrapped
    // tail.
    Channel loop = Render(Read("a loop=1 step=1\n sine release=1 : . . . a3").at(0)).at(0);
    EXPECT_EQ(loop.size(), 4u * Rate);
    EXPECT_GT(*std::max_element(loop.begin(), loop.begin() + Rate / 100), 0.1);
    // Extends the line through the last two samples by one step: the first sample must lie close
    // to it, or the loop would click at its seam.
    EXPECT_NEAR(loop[0], 2 * loop.back() - loop[loop.size() - 2], 0.001);
}

// Checks the sounds that the build rendered: every referenced clip exists, and none clips or clicks.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <regex>
#include <set>
#include <sstream>
#include <utility>

#include "Synth/Synth.h"

namespace fs = std::filesystem;

namespace {

using Names = std::set<std::string>;

// A missing folder gives an empty list instead of an exception, because the iterator reports it
// through the error code and starts at its end.
std::vector<fs::path> Files(const fs::path& folder, const Names& endings) {
    std::vector<fs::path> files;
    std::error_code absent;
    for (const auto& entry : fs::recursive_directory_iterator(folder, absent)) {
        if (endings.contains(entry.path().extension())) files.push_back(entry.path());
    }
    return files;
}

std::string Read(const fs::path& file) { return (std::ostringstream() << std::ifstream(file).rdbuf()).str(); }

// Empty pieces in the middle stay, but one at the end is dropped: "a,,b," gives "a", "" and "b".
std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
    return pieces;
}

Names Clips(const std::vector<std::string>& groups) {  // Includes both rendered and recorded clips.
    Names names;
    for (const std::string& group : groups) {
        for (fs::path root : {BUILT_SOUNDS, "Content/Sound"}) {
            for (const fs::path& file : Files(root / group, {".wav", ".ogg"})) names.insert(file.stem());
        }
    }
    return names;
}

// Expects a clip for every name that the pattern's group captures. A name with "{0}" needs at least one match.
void ExpectClips(const std::vector<fs::path>& files, const std::regex& naming) {
    const Names clips = Clips({""});
    for (const fs::path& file : files) {
        for (const std::string& line : Split(Read(file), '\n')) {
            // The patterns of both callers contain one of these words, so this cheap test loses no
            // match.
            if (!line.contains("Sound") && !line.contains("clipName")) continue;
            for (std::sregex_iterator match(line.begin(), line.end(), naming), end; match != end; ++match) {
                // For "hit_{0}_a" the start is "hit_". The set is sorted, so lower_bound lands on
                // the first clip with that prefix if there is one. A name without a brace is its
                // own start and needs an equal clip: "hit_big" doesn't satisfy "hit".
                std::string name = match->str(1), start = name.substr(0, name.find('{'));
                auto clip = clips.lower_bound(start);
                bool exists = clip != clips.end() && (name == start ? *clip == name : clip->starts_with(start));
                EXPECT_TRUE(exists) << file.string() << " names " << name << ", which has no recipe in Content/Sound";
            }
        }
    }
}

}  // namespace

// A literal counts directly after the bracket, after a condition's "? " or inside fmt::format:
// PlaySound(fmt::format("hit_{}", i)) gives "hit_{}", which is checked by its prefix.
TEST(GameSoundsTest, ClipsNamedInCodeExist) {
    ExpectClips(Files("Source", {".cpp", ".h"}),
                std::regex(R"re(Sound\w*(?:::\w+)?\((?:[^"();]*\? |fmt::format\()?"([a-z]+_[\w{}]+)")re"));
}

TEST(GameSoundsTest, ClipsNamedInLayoutsExist) {
    ExpectClips(Files("Content", {".json"}),
                std::regex(R"re((?:"Sound",\s*"with"|"playSoundClipName"|"clipName"):\s*"([^"]+)")re"));
}

TEST(GameSoundsTest, ClipsNamedInTablesAreLoadedInBattle) {
    const Names clips = Clips({"Common", "InGame"});
    for (const fs::path& file : Files("Content/Tables", {".tsv"})) {
        std::vector<std::string> columns;
        for (const std::string& line : Split(Read(file), '\n')) {
            if (line.starts_with('#')) continue;
            std::vector<std::string> cells = Split(line, '\t');
            // The first line that isn't a comment names the columns. The exchange empties its
            // cells, so the loop below doesn't check the header as data.
            if (columns.empty()) columns = std::exchange(cells, {});
            // A row whose last cell is empty comes out of Split one piece short.
            for (size_t i = 0; i < std::min(cells.size(), columns.size()); ++i) {
                if (!columns[i].contains("SoundName")) continue;
                for (const std::string& name : Split(cells[i], '|'))
                    EXPECT_TRUE(clips.contains(name)) << file.string() << " names " << name << ", which has no recipe";
            }
        }
    }
    EXPECT_EQ(Clips({"Tutorial"}), clips) << "a tutorial loads only its own group";
}

TEST(GameSoundsTest, NoneClipsOrClicks) {
    constexpr size_t Header = 44, ChannelsAt = 22;
    constexpr double Full = 32767;
    const auto files = Files(BUILT_SOUNDS, {".wav"});
    // Without this, an empty or missing build folder would pass.
    ASSERT_FALSE(files.empty());
    for (const fs::path& file : files) {
        if (file.parent_path().filename() == "Tutorial") continue;  // This group holds only copies.
        SCOPED_TRACE(file.string());
        std::string bytes = Read(file);
        std::vector<int16_t> samples((bytes.size() - Header) / 2);
        std::memcpy(samples.data(), bytes.data() + Header, samples.size() * 2);
        auto [lowest, highest] = std::ranges::minmax(samples);
        // The lowest sample is negated as an int, so -32768 doesn't overflow.
        double peak = std::max<int>(-lowest, highest) / Full;
        EXPECT_GT(peak, 0.01);
        EXPECT_LT(peak, synth::Ceiling + 0.001);
        EXPECT_NEAR(std::accumulate(samples.begin(), samples.end(), 0.0) / samples.size() / Full, 0, 0.001);
        bool loop = bytes[ChannelsAt] == 2;
        // Stereo clips are treated as loops: the first left sample must lie within 327 steps of
        // the last left one, which is second from the end. Other clips must start and end near
        // zero: the two absolute values can't cancel, and may add up to 3 at most.
        int step = loop ? samples[0] - samples[samples.size() - 2] : abs(samples.front()) + abs(samples.back());
        EXPECT_NEAR(step / Full, 0, loop ? 0.01 : 0.0001);
    }
}

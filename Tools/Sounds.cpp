// sounds OUTPUT RECIPES...
// Renders the recipes to OUTPUT/GROUP/NAME.wav, except those that have a recording GROUP/NAME.ogg or .wav beside them.
#include <filesystem>
#include <fstream>
#include <future>
#include <iostream>

#include "Synth/Synth.h"

namespace fs = std::filesystem;

// Returns the whole file as text. A file that can't be opened throws, which ends the program with
// its name in the message.
static std::string Read(const fs::path& file) {
    std::ifstream in(file);
    if (!in) throw std::runtime_error("can't read " + file.string());
    return {std::istreambuf_iterator<char>(in), {}};
}

// Creates the group's folder if needed. Flushing before the check brings out write errors here,
// where the destructor would swallow them.
static void Write(const fs::path& file, const std::string& bytes) {
    fs::create_directories(file.parent_path());
    std::ofstream out(file, std::ios::binary);
    if (!(out << bytes << std::flush)) throw std::runtime_error("can't write " + file.string());
}

int main(int count, char** words) try {
    if (count < 3) {
        std::cerr << "sounds OUTPUT RECIPES...\n";
        return 2;
    }
    synth::RecipeBook book;
    // The path goes along with the text as the name of the source.
    for (int i = 2; i < count; ++i) book.Read(words[i], Read(words[i]));
    std::vector<std::future<std::string>> waves;
    for (const synth::Recipe& recipe : book.recipes) {
        // The tasks refer to the recipes in the book, so it must stay unchanged until they are
        // done. Deferred ones run inside get() below, on this thread.
        auto when = recipe.loop ? std::launch::async : std::launch::deferred;  // The long loops render in parallel.
        waves.push_back(std::async(when, [&] { return synth::WaveFile(synth::Render(recipe)); }));
    }
    // Recordings are looked for beside the first recipe file, even if others lie elsewhere.
    fs::path output = words[1], recordings = fs::path(words[2]).parent_path();
    for (size_t i = 0; i < waves.size(); ++i) {
        // Waves and recipes share their index. A future yields its result once, so it is fetched
        // before the loop over the groups, and an error in rendering is thrown again here.
        std::string wave = waves[i].get();
        for (const std::string& group : book.recipes[i].groups) {
            std::string clip = group + "/" + book.recipes[i].name;
            bool recorded = fs::exists(recordings / (clip + ".ogg")) || fs::exists(recordings / (clip + ".wav"));
            if (!recorded) Write(output / (clip + ".wav"), wave);
        }
    }
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}

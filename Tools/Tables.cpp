// tables SHEETS OUTPUT
// Compiles the sheets in a folder to the binary tables that the client loads. It prints all errors and fails on any.
#include <filesystem>
#include <iostream>

#include "Engine/Files.h"
#include "Sheets/Sheets.h"

int main(int count, char** words) {
    if (count != 3) {
        std::cerr << "tables SHEETS OUTPUT\n";
        return 2;
    }
    namespace fs = std::filesystem;
    MainLoop loop;
    Sheets sheets;
    for (const auto& entry : fs::directory_iterator(words[1])) {
        if (entry.path().extension() == ".tsv") sheets.Add(entry.path().stem(), ReadFile(entry.path()));
    }
    if (sheets.problems.empty()) sheets.Check();
    for (const std::string& problem : sheets.problems) std::cerr << (fs::path(words[1]) / problem).string() << '\n';
    if (!sheets.problems.empty()) return 1;
    fs::create_directories(words[2]);
    for (const auto& [name, bytes] : sheets.files) ReplaceFile(fs::path(words[2]) / (name + ".bytes"), bytes);
}

// tables SHEETS OUTPUT      compiles the sheets in a folder to the binary tables that the client loads. It prints all
//                           errors and fails on any.
// tables --class FILE.csv   prints the row class of a spreadsheet's export; see Sheets/SheetValue.h
// tables --sheet FILE.csv   prints its sheet for Content/Tables
#include <filesystem>
#include <fstream>
#include <iostream>

#include "Engine/Files.h"
#include "Sheets/SheetValue.h"
#include "Sheets/Sheets.h"

namespace fs = std::filesystem;

static int Compile(const fs::path& folder, const fs::path& output) {
    MainLoop loop;
    Sheets sheets;
    for (const auto& entry : fs::directory_iterator(folder)) {
        if (entry.path().extension() == ".tsv") sheets.Add(entry.path().stem(), ReadFile(entry.path()));
    }
    if (sheets.problems.empty()) sheets.Check();
    for (const std::string& problem : sheets.problems) std::cerr << (folder / problem).string() << '\n';
    if (!sheets.problems.empty()) return 1;
    fs::create_directories(output);
    for (const auto& [name, bytes] : sheets.files) {  // Not by ReplaceFile(), because any user of the machine may play.
        fs::path file = output / (name + ".bytes");
        fs::remove(file);
        std::ofstream out(file, std::ios::binary);
        if (!out.write(bytes.data(), std::ssize(bytes)).flush())
            throw std::runtime_error("can't write " + file.string());
    }
    return 0;
}

int main(int count, char** words) try {
    if (count != 3) {
        std::cerr << "tables SHEETS OUTPUT\ntables --class FILE.csv\ntables --sheet FILE.csv\n";
        return 2;
    }
    std::string_view task = words[1];
    if (task != "--class" && task != "--sheet") return Compile(words[1], words[2]);
    SheetValue sheet(fs::path(words[2]).stem(), ReadFile(words[2]));
    std::cout << (task == "--class" ? TableClassGenerator::GenerateClassFile(sheet)
                                    : TableClassGenerator::GenerateSheet(sheet));
} catch (const std::exception& error) {
    std::cerr << "tables: " << error.what() << '\n';
    return 1;
}

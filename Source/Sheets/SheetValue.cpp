/*
 * Cuts the exported text into lines once, in the constructor, and splits those lines into cells
 * anew whenever a caller asks for them. The two generators build their output from these cells: a
 * struct and a tab-separated sheet. Both apply IsValidateName to the type and the name of a
 * column, and the two tests must agree, or the struct and the sheet would differ in their columns.
 * Config sheets take a shorter path, with one value per line.
 */
#include "Sheets/SheetValue.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "Data/Split.h"

// ---- reading --------------------------------------------------------------------------------------------------------

SheetValue::SheetValue(std::string name, std::string_view text)
    : Name(std::move(name)), Values(1), IsConfig(Name.contains("Config")) {
    bool isQuoted = false;
    for (char letter : text) {
        // A doubled quote flips this twice, so an escaped quote inside a cell leaves the state
        // unchanged.
        isQuoted ^= letter == '"';
        if (letter == '\r') continue;
        if (letter != '\n')
            Values.back() += letter;
        else if (isQuoted)
            Values.back() += "<br>";
        else
            Values.emplace_back();
    }
    // A final line break leaves an empty last entry, which would otherwise count as one more row.
    // Empty text ends up with no lines.
    if (Values.back().empty()) Values.pop_back();
}

bool SheetValue::IsValidateName(std::string_view text) {
    return !text.empty() && text.find_first_of("~-") == std::string_view::npos;
}

SheetValue::Cells SheetValue::SheetSplit(std::string_view line) {
    Cells cells;
    // A comma separates cells if an even number of quotes follows it. In 1,"a,b",2 the three
    // commas have 2, 1 and 0 quotes after them, so the middle one stays inside its cell.
    auto quotes = std::ranges::count(line, '"');  // From here to the line's end.
    auto add = [&](std::string_view cell) {
        cell = Trim(cell);
        while (cell.starts_with('"')) cell.remove_prefix(1);
        while (cell.ends_with('"')) cell.remove_suffix(1);
        cells.emplace_back(cell);
    };
    size_t start = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        quotes -= line[i] == '"';
        if (line[i] != ',' || quotes % 2) continue;
        add(line.substr(start, i - start));
        start = i + 1;
    }
    add(line.substr(start));
    return cells;
}

// Splits at commas even inside quotes, unlike LinesFrom. If the sheet is too short to have this
// line, the result is empty and the generators see no columns.
SheetValue::Cells SheetValue::LineOf(size_t line) const {
    Cells entries;
    if (line >= Values.size()) return entries;
    for (std::string_view entry : Split(Values[line], ',')) entries.emplace_back(Trim(entry));
    return entries;
}

std::vector<SheetValue::Cells> SheetValue::LinesFrom(size_t line) const {
    std::vector<Cells> lines;
    for (; line < Values.size(); ++line) lines.push_back(SheetSplit(Values[line]));
    return lines;
}

// ---- writing --------------------------------------------------------------------------------------------------------

static std::string TypeInCode(std::string_view type) {
    if (type == "long") return "int64_t";
    return std::string(type == "string" ? "std::string" : type);
}

static std::string Member(std::string_view type, std::string_view name) {
    size_t brackets = type.find("[]");
    // Without brackets the position is npos, and substr keeps the whole type. With them, int[]
    // becomes std::vector<int>.
    std::string item = TypeInCode(type.substr(0, brackets));
    if (brackets != std::string_view::npos) return fmt::format("    std::vector<{}> {};\n", item, name);
    if (item == "int" || item == "int64_t" || item == "float") return fmt::format("    {} {} = 0;\n", item, name);
    if (item == "bool") return fmt::format("    bool {} = false;\n", name);
    // Whatever is none of the types tested here counts as an enumeration. Its {} makes it start at
    // 0 instead of an undefined value.
    bool isEnumeration = item != "std::string" && item != "Reward" && item != "DateTime";
    return fmt::format("    {} {}{};\n", item, name, isEnumeration ? "{}" : "");
}

// Rows can be shorter than the header, so a missing cell counts as empty. A tab inside a cell
// would start a new column in the finished sheet.
static std::string Cell(const std::vector<std::string>& cells, size_t index) {
    std::string cell = index < cells.size() ? cells[index] : "";
    std::ranges::replace(cell, '\t', ' ');
    return cell;
}

std::string TableClassGenerator::GenerateClassFile(const SheetValue& sheet) {
    std::string members;
    if (sheet.IsConfig) {
        for (const auto& value : sheet.ConfigValues()) members += Member(Cell(value, 0), Cell(value, 1));
        return fmt::format("struct {0} {{\n    CONFIG_TABLE({0});\n{1}}};\n", sheet.Name, members);
    }
    auto types = sheet.ValidateTypes(), names = sheet.ValidateNames();
    std::vector<size_t> skipped, unread;  // Columns without a member matter only if others follow.
    for (size_t i = 0; i < names.size(); ++i) {
        // An empty type fails this test, so types[i] exists below even if the line of types is
        // shorter than the line of names.
        if (SheetValue::IsValidateName(Cell(types, i)) && SheetValue::IsValidateName(names[i])) {
            members += Member(types[i], names[i]);
            // Takes over the skipped columns once a member follows them. For Id, ~a, Name, ~b the
            // result is 1, as column 3 has no member after it.
            unread = skipped;
        } else {
            skipped.push_back(i);
        }
    }
    std::string gaps;
    if (!unread.empty()) gaps = fmt::format("    static constexpr int Unread[] = {{{}}};\n", fmt::join(unread, ", "));
    return fmt::format("struct {0} {{\n    KEYED_TABLE({0}, {1});\n{2}{3}}};\n", sheet.Name, TypeInCode(Cell(types, 0)),
                       gaps, members);
}

std::string TableClassGenerator::GenerateSheet(const SheetValue& sheet) {
    std::string lines;
    if (sheet.IsConfig) {
        for (const auto& value : sheet.ConfigValues()) lines += Cell(value, 1) + '\t' + Cell(value, 2) + '\n';
        return lines;
    }
    auto types = sheet.ValidateTypes(), names = sheet.ValidateNames();
    for (size_t i = 0; i < names.size(); ++i) {
        // Sheets::Add ignores columns marked with #. Their cells are still written, which keeps
        // the later cells under the right names.
        bool isRead = SheetValue::IsValidateName(Cell(types, i)) && SheetValue::IsValidateName(names[i]);
        lines += (i ? "\t" : "") + std::string(isRead ? "" : "#") + names[i];
    }
    lines += '\n';
    for (const auto& row : sheet.Datas()) {
        for (size_t i = 0; i < names.size(); ++i) lines += (i ? "\t" : "") + Cell(row, i);
        lines += '\n';
    }
    return lines;
}

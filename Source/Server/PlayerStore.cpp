/*
 * Stores encoded player records in a folder and reads them back. Write() replaces a few records
 * file by file, or puts the whole set into one numbered batch and remembers it in `behind`.
 * Update() then moves these records to the players' own files in rounds: CatchUpSome() takes
 * `behind` over as `due`, writes it out, and deletes the batches it came from only when all of it
 * is written. Load() must run before the first Write(), because it finds the highest batch number
 * in use.
 */
#include "Server/PlayerStore.h"

#include <fmt/format.h>
#include <unistd.h>

#include <cstring>

#include "Engine/Files.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t MaxSingleWrites = 4, MaxCatchUps = 16;  // Per frame.
constexpr RealSeconds CatchUpDelay{1};
constexpr std::string_view BatchPrefix = "batch-";

// A batch is a sequence of entries: this header, then the record.
struct EntryHeader {
    int64_t role;
    uint64_t size;
};

PlayerStore::Records ParseBatch(std::string_view bytes) {
    PlayerStore::Records records;
    // Cuts the next `size` bytes off the front. The check is needed because substr() would
    // silently shorten a truncated record.
    auto take = [&](size_t size) {
        if (size > bytes.size()) throw std::runtime_error("the file ends inside an entry");
        return std::exchange(bytes, bytes.substr(size)).substr(0, size);
    };
    while (!bytes.empty()) {
        EntryHeader header;
        // Copied rather than cast, because entries follow each other without padding: after a
        // 16-byte header and a 10-byte record, the next header starts at offset 26.
        std::memcpy(&header, take(sizeof header).data(), sizeof header);
        if (header.role <= 0) throw std::runtime_error("an entry names no player");
        records[header.role] = take(header.size);
    }
    return records;
}

fs::path RenameToBroken(const fs::path& file, std::string_view damage) {
    // An earlier damaged copy must survive the rename: 7.kiv becomes 7.kiv.broken, and the next
    // time 7.kiv.broken2.
    fs::path broken = file.string() + ".broken";
    for (int i = 2; fs::exists(broken); ++i) broken = fmt::format("{}.broken{}", file.string(), i);
    Log::Error("{} is damaged ({}) and renamed to {}", file.string(), damage, broken.filename().string());
    fs::rename(file, broken);
    return broken;
}

}  // namespace

fs::path PlayerStore::FileOf(int64_t role) const { return folder / fmt::format("{}.kiv", role); }
fs::path PlayerStore::BatchFile(int64_t number) const { return folder / fmt::format("{}{}.kiv", BatchPrefix, number); }

PlayerStore::Records PlayerStore::Load() {
    fs::create_directories(folder);
    if (access(folder.c_str(), W_OK) != 0) throw std::system_error(errno, std::generic_category(), folder.string());
    Records records;
    std::map<int64_t, fs::path> numbered;
    // The folder is listed completely first, because the loop removes files from it.
    for (const fs::path& file : std::vector<fs::path>(fs::directory_iterator(folder), {})) {
        std::string name = file.filename();
        size_t end = name.find(".kiv");
        if (end == name.npos) continue;
        bool isBatch = name.starts_with(BatchPrefix);
        size_t begin = isBatch ? BatchPrefix.size() : 0;
        // Only the text before the first ".kiv" counts, so 12.kiv.broken2 also raises highestRole
        // to at least 12. Names without a number give 0.
        int64_t number = ParseNumber<int64_t>(name.substr(begin, end - begin)).value_or(0);
        if (!isBatch) highestRole = std::max(highestRole, number);
        if (IsDraft(file))
            fs::remove(file);
        else if (number > 0 && file == FileOf(number))
            records[number] = ReadFile(file);
        else if (file == BatchFile(number))
            numbered[number] = file;  // The host's own copies have other names.
        else if (!isBatch && name.contains(".kiv.broken"))
            broken.push_back(file);
    }

    // The map yields ascending numbers, so newer batches overwrite older records, and lastBatch
    // ends at the highest number even if that file is damaged. ParseBatch() throws before any
    // entry is applied, so a damaged batch is skipped as a whole.
    for (const auto& [number, file] : numbered) {
        lastBatch = number;
        std::string all = ReadFile(file);
        try {
            for (const auto& [role, bytes] : ParseBatch(all)) {
                records[role] = behind[role] = bytes;
                highestRole = std::max(highestRole, role);
            }
            batches.push_back(file);
        } catch (const std::exception& error) {
            RenameToBroken(file, error.what());
        }
    }
    CatchUp();
    return records;
}

void PlayerStore::SetAside(int64_t role, std::string_view damage) {
    broken.push_back(RenameToBroken(FileOf(role), damage));
}

std::map<std::string, std::string> PlayerStore::Broken() const {
    std::map<std::string, std::string> files;
    for (const fs::path& file : broken) {
        if (fs::exists(file)) files[file.filename()] = TryReadFile(file).value_or("");
    }
    return files;
}

// While a batch exists, Load() would prefer it to any player's file, so later records must go into batches too.
bool PlayerStore::PrefersBatch(size_t players) const { return players > MaxSingleWrites || !batches.empty(); }

void PlayerStore::Write(const Records& records) {
    if (!PrefersBatch(records.size())) {
        for (const auto& [role, bytes] : records) ReplaceFile(FileOf(role), bytes);
        return;
    }
    buffer.clear();
    for (const auto& [role, bytes] : records) {
        EntryHeader header{role, bytes.size()};
        buffer.append(reinterpret_cast<const char*>(&header), sizeof header).append(bytes);
    }
    // The number is used up even if the write throws. `batches` and `behind` change only after
    // success.
    fs::path file = BatchFile(++lastBatch);
    ReplaceFile(file, buffer);

    // Later batches don't move the deadline, or steady writing would postpone the catching up
    // forever.
    if (batches.empty()) catchUpAt = Loop().RealTime() + CatchUpDelay;
    batches.push_back(std::move(file));
    for (const auto& [role, bytes] : records) behind[role] = bytes;
}

void PlayerStore::Update() {
    if (batches.empty() || Loop().RealTime() < catchUpAt) return;
    // Set before the work, so that a failure is retried after a second. An unfinished round clears
    // it and goes on in the next frame.
    catchUpAt = Loop().RealTime() + CatchUpDelay;
    Log::Guard("writing the players' files", [this] {
        if (!CatchUpSome(MaxCatchUps)) catchUpAt = {};
    });
}

void PlayerStore::CatchUp() {
    while (!batches.empty()) CatchUpSome(SIZE_MAX);
}

bool PlayerStore::CatchUpSome(size_t files) {
    // Starts a round. Batches written during it are not counted in dueBatches, and their records
    // wait in `behind` for the next one.
    if (dueBatches == 0) {
        due = std::exchange(behind, {});
        dueBatches = batches.size();
    }
    // A record leaves `due` only after its file is written, so a failed one is tried again. With
    // 40 records and 16 per call, a round takes three calls: 16, 16 and 8.
    for (; files > 0 && !due.empty(); --files, due.erase(due.begin()))
        ReplaceFile(FileOf(due.begin()->first), due.begin()->second);
    if (!due.empty()) return false;
    // The oldest goes first: after a crash in between, the remaining batches must not hold outdated records.
    for (; dueBatches > 0; --dueBatches, batches.pop_front()) fs::remove(batches.front());
    return true;
}

#include "Server/PlayerStore.h"

#include <fmt/format.h>

#include <cstring>

#include "Engine/Files.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t MaxSingleWrites = 4;  // Per frame.
constexpr RealSeconds CatchUpDelay{1};
constexpr std::string_view BatchPrefix = "batch-";

// A batch is a sequence of entries: this header, then the record.
struct EntryHeader {
    int64_t role;
    uint64_t size;
};

PlayerStore::Records ParseBatch(std::string_view bytes) {
    PlayerStore::Records records;
    auto take = [&](size_t size) {
        if (size > bytes.size()) throw std::runtime_error("the file ends inside an entry");
        return std::exchange(bytes, bytes.substr(size)).substr(0, size);
    };
    while (!bytes.empty()) {
        EntryHeader header;
        std::memcpy(&header, take(sizeof header).data(), sizeof header);
        records[header.role] = take(header.size);
    }
    return records;
}

// ReplaceFile writes "10001.kiv.a1B2c3" first.
bool IsDraft(const fs::path& file) {
    return file.stem().extension() == ".kiv" && file.extension().string().size() == 7 && file.extension() != ".broken";
}

void RenameToBroken(const fs::path& file) { fs::rename(file, file.string() + ".broken"); }

}  // namespace

fs::path PlayerStore::FileOf(int64_t role) const { return folder / fmt::format("{}.kiv", role); }

PlayerStore::Records PlayerStore::Load() {
    fs::create_directories(folder);
    Records records;
    std::map<int64_t, fs::path> numbered;
    for (const fs::path& file : std::vector<fs::path>(fs::directory_iterator(folder), {})) {
        std::string name = file.filename(), number = name.substr(0, name.find('.'));
        int64_t role = ParseNumber<int64_t>(number).value_or(0);
        highestRole = std::max(highestRole, role);
        if (IsDraft(file))
            fs::remove(file);
        else if (role > 0 && file == FileOf(role))
            records[role] = TryReadFile(file).value_or("");
        else if (name.starts_with(BatchPrefix) && file.extension() == ".kiv")
            numbered[ParseNumber<int64_t>(number.substr(BatchPrefix.size())).value_or(0)] = file;
    }

    for (const auto& [number, file] : numbered) {
        lastBatch = number;
        try {
            for (const auto& [role, bytes] : ParseBatch(ReadFile(file))) {
                records[role] = behind[role] = bytes;
                highestRole = std::max(highestRole, role);
            }
            batches.push_back(file);
        } catch (const std::exception& error) {
            Log::Error("{} can't be read and is renamed to .broken: {}", file.string(), error.what());
            RenameToBroken(file);
        }
    }
    CatchUp();
    return records;
}

void PlayerStore::SetAside(int64_t role) { RenameToBroken(FileOf(role)); }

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
    fs::path file = folder / fmt::format("{}{}.kiv", BatchPrefix, ++lastBatch);
    ReplaceFile(file, buffer);

    if (batches.empty()) catchUpAt = Loop().RealTime() + CatchUpDelay;
    batches.push_back(std::move(file));
    for (const auto& [role, bytes] : records) behind[role] = bytes;
}

void PlayerStore::Update() {
    if (batches.empty() || Loop().RealTime() < catchUpAt) return;
    catchUpAt = Loop().RealTime() + CatchUpDelay;
    Log::Guard("writing the players' files", [this] { CatchUp(); });
}

void PlayerStore::CatchUp() {
    for (; !behind.empty(); behind.erase(behind.begin()))
        ReplaceFile(FileOf(behind.begin()->first), behind.begin()->second);
    // The oldest goes first: after a crash in between, the remaining batches must not hold outdated records.
    for (; !batches.empty(); batches.pop_front()) fs::remove(batches.front());
}

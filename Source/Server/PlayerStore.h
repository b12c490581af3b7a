// Keeps the game server's players on disk, one file "ROLE.kiv" each. Whatever Write() has accepted survives a crash of
// the process.
//
// Replacing a file costs more than a command does. So when many players change in one frame, they go into a single
// "batch-N.kiv", and their own files catch up later, a few in each frame. Load() applies the batches that a crash left
// behind.
#pragma once

#include <deque>
#include <filesystem>
#include <map>
#include <string>

#include "Engine/Time.h"

class PlayerStore {
  public:
    using Records = std::map<int64_t, std::string>;  // Encoded PlayerFiles by role id.

    explicit PlayerStore(std::filesystem::path folder) : folder(std::move(folder)) {}

    // Also removes what interrupted writes have left. Throws if a file can't be read.
    Records Load();
    void SetAside(int64_t role, std::string_view damage);  // Renames a damaged file to "ROLE.kiv.broken".
    int64_t HighestRole() const { return highestRole; }    // Among all files that Load() saw, broken ones included.
    std::map<std::string, std::string> Broken() const;     // The contents of the broken files that are left, by name.

    bool PrefersBatch(size_t players) const;  // If not, write each player alone, so that one failure stops no other.
    void Write(const Records& records);       // Throws on failure.
    void Update();                            // Call it once per frame.
    void CatchUp();                           // Moves all batches into the players' files. Throws on failure.

  private:
    bool CatchUpSome(size_t files);  // Returns whether `due` has caught up.
    std::filesystem::path FileOf(int64_t role) const;
    std::filesystem::path BatchFile(int64_t number) const;

    std::filesystem::path folder;
    std::vector<std::filesystem::path> broken;  // Players' files that were found or set aside.
    std::deque<std::filesystem::path> batches;  // Oldest first.
    Records behind;         // The latest records of the players whose files are older than the batches.
    Records due;            // Those that are being written to the players' files now. They may have changed since.
    size_t dueBatches = 0;  // The oldest batches; they are outdated once `due` is written.
    std::string buffer;     // Reused, because growing a megabyte per frame costs more than writing it.
    int64_t lastBatch = 0, highestRole = 0;
    RealSeconds catchUpAt;
};

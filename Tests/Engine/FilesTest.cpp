/*
 * Checks that a file is created whole and by one caller, or not at all. The first test lets
 * processes compete for the same path, and the second simulates a full disk; both then look for
 * leftovers in the folder.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Engine/Files.h"
#include "Engine/MainLoop.h"
#include "Engine/Web/Faults.h"
#include "TempFolder.h"

namespace {

TEST(FilesTest, OneOfSeveralProcessesCreatesAFile) {
    TempFolder folder;
    for (int round = 0; round < 5; ++round) {
        std::filesystem::path file = folder.path / std::to_string(round);
        std::vector<pid_t> children(8);
        for (size_t i = 0; i < children.size(); ++i) {
            // The child leaves with _exit so that it doesn't go on to run the tests or the
            // parent's cleanup.
            if ((children[i] = fork()) == 0) _exit(CreateFile(file, std::to_string(i)) ? 0 : 1);
        }
        std::string winners;
        for (size_t i = 0; i < children.size(); ++i) {
            int status = -1;
            waitpid(children[i], &status, 0);
            if (status == 0) winners += std::to_string(i);
        }
        // Two winners, say 2 and 5, would give "25", which no child writes, so a match means one
        // winner and its text.
        EXPECT_EQ(ReadFile(file), winners);
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 5) << "a temporary file is left";
}

TEST(FilesTest, FullDiskLeavesNoUnfinishedFile) {
    TempFolder folder;
    MainLoop loop;
    Service<Faults>().diskIsFull = true;
    EXPECT_THROW(CreateFile(folder.path / "new", "whole"), std::system_error);
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
    Service<Faults>().diskIsFull = false;
    // Succeeds just when the failed attempt hasn't left the name taken.
    EXPECT_TRUE(CreateFile(folder.path / "new", "whole"));
}

}  // namespace

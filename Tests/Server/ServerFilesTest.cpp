// The files in the server's folder: what happens when one can't be read, is damaged, or isn't the server's own.
#include <gtest/gtest.h>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Files.h"
#include "Engine/TempFolder.h"
#include "Loops.h"
#include "Rpc/Sender.h"
#include "Server/LocalServers.h"

namespace fs = std::filesystem;

namespace {

// Starts the local servers on a temporary folder, changes the files there between starts, and
// checks what the next start and the next logins make of them. Restart destroys the running
// servers, builds new ones over the same folder and points the shared sender at their address, so
// accounts survive only through the files. ErrorOfStart turns a start that throws into its
// message. Authenticate signs with the running server's key, and LogIn continues from it to a
// connected role, so both need a successful Restart first.
struct ServerFiles : testing::Test {
    TempFolder folder;
    MainLoop loop;
    std::optional<LocalServers> servers;
    // The default sender isn't rebuilt with the servers, so its address goes stale at every
    // restart until Restart sets it again.
    Sender& sender = Sender::Default();

    ServerFiles() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    // Valid only while the servers run: after servers.reset() or a failed start the optional is
    // empty and must not be dereferenced.
    GameServer& Server() { return *servers->game; }

    // If the constructor throws, servers stays empty and the sender keeps the previous address.
    void Restart() {
        servers.reset();
        servers.emplace(folder.path);
        sender.options.url = Server().Url();
    }
    // The text for a successful start contains none of the expected messages, so a start that
    // should have failed shows up as "it starts" in the test's output.
    std::string ErrorOfStart() {
        try {
            Restart();
            return "it starts";
        } catch (const std::exception& error) {
            return error.what();
        }
    }
    // Returns the whole answer, so that a test can read the code and error of a refusal. The user
    // goes into the JSON unescaped and must not contain quotes or backslashes.
    auto Authenticate(const std::string& user) {
        std::string sign = Publisher::SignLogin(user, Server().settings.publisherKey);
        std::string info = fmt::format(R"({{"encryptCombUser":"{}","sign":"{}"}})", user, sign);
        return Wait(Send(Login_AuthUser{.platform = "vemmel-mix", .info = info}));
    }
    // The role token from the first step opens the connection, and only then is the role logged
    // in. The id returned is also the name of the account's file, as in 10001.kiv.
    int64_t LogIn(const std::string& user) {
        Login_AuthUserR login = Authenticate(user).data;
        EXPECT_TRUE(Wait(sender.Connect({.token = login.roleToken})));
        EXPECT_TRUE(Wait(Send(Role_Login{})).Ok());
        return login.roleId;
    }
    std::set<std::string> Names() const {
        std::set<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder.path)) names.insert(entry.path().filename());
        return names;
    }
};

TEST_F(ServerFiles, UnreadableOneStopsTheStartAndStaysAsItIs) {
    Restart();
    LogIn("first");
    servers.reset();
    for (std::string name : {"10001.kiv", "batch-3.kiv", "server.key", "publisher.key", "relay.key", "settings.json"}) {
        SCOPED_TRACE(name);
        fs::path file = folder.path / name, saved = folder.path / "saved";
        // A name that doesn't exist yet is only planted and removed again; nothing is put back for
        // it.
        bool existed = fs::exists(file);
        if (existed) fs::rename(file, saved);

        fs::create_symlink(name, file);  // Even root can't read a link to itself.
        // Taken with the link in place. The directory that replaces it has the same name, so one
        // set serves to show that neither start added, renamed or removed anything.
        std::set<std::string> before = Names();
        std::string error = ErrorOfStart();
        EXPECT_TRUE(error.contains(file.string()) && error.contains("symbolic links")) << error;
        fs::remove(file);
        fs::create_directory(file);
        error = ErrorOfStart();
        EXPECT_TRUE(error.contains(file.string()) && error.contains("Is a directory")) << error;
        EXPECT_EQ(Names(), before);

        // Removes only an empty directory and throws otherwise, so a start that had written into
        // it would fail here.
        fs::remove(file);
        if (existed) fs::rename(saved, file);
    }
    Restart();
    EXPECT_EQ(LogIn("first"), 10001);
}

TEST_F(ServerFiles, EmptyKeyStopsTheStart) {  // A power cut can leave one.
    Restart();
    for (std::string name : {"server.key", "publisher.key", "relay.key"}) {
        for (const std::string& rest : {std::string(), std::string(64, '\0')}) {
            // Each round puts the key back before the next, so only one file is bad at a time and
            // the error must name that one.
            std::string key = folder.Read(name);
            folder.Write(name, rest);
            std::string error = ErrorOfStart();
            EXPECT_TRUE(error.contains((folder.path / name).string() + " is empty")) << error;
            folder.Write(name, key);
        }
    }
}

// Their progress can still be restored, so they must not quietly start from the beginning.
TEST_F(ServerFiles, PlayerWhoseFileIsDamagedIsTold) {
    Restart();
    for (const char* user : {"first", "second", "third"}) LogIn(user);
    servers.reset();
    std::string whole = folder.Read("10002.kiv");
    folder.Write("10002.kiv", whole.substr(0, whole.size() / 2));
    Restart();
    auto refused = Authenticate("second");
    EXPECT_EQ(refused.code, -20007);
    EXPECT_TRUE(refused.error.contains("10002.kiv.broken")) << refused.error;
    EXPECT_EQ(LogIn("first"), 10001);
    // Ids 10001 to 10003 were given out before, and the damaged account keeps its own, so the next
    // is 10004.
    EXPECT_EQ(LogIn("newcomer"), 10004);

    servers.reset();
    // An empty file can't tell its owner. Anyone without a known account might be the one, so a
    // newcomer is refused as well as the third player.
    folder.Write("10003.kiv", "");
    Restart();
    for (const char* user : {"third", "another newcomer"}) {
        EXPECT_TRUE(Authenticate(user).error.contains("10003.kiv.broken")) << "it doesn't say whose it was";
    }
    EXPECT_TRUE(Authenticate("second").error.contains("10002.kiv.broken"));

    servers.reset();
    folder.Write("10002.kiv", whole);
    // With the broken files gone nobody is refused any more: the second player is back from the
    // whole file, while the third has no file left and gets a new id.
    for (const char* file : {"10002.kiv.broken", "10003.kiv.broken"}) fs::remove(folder.path / file);
    Restart();
    EXPECT_EQ(LogIn("second"), 10002);
    EXPECT_GT(LogIn("third"), 10004);
}

TEST_F(ServerFiles, OneWhoseEndIsZerosIsDamaged) {  // As after a power cut.
    Restart();
    for (const char* user : {"first", "second"}) LogIn(user);
    servers.reset();
    std::string file = folder.Read("10001.kiv");
    std::fill(file.begin() + std::ssize(file) / 2, file.end(), '\0');
    folder.Write("10001.kiv", file);
    folder.Write("batch-3.kiv", std::string(4096, '\0'));
    Restart();
    EXPECT_TRUE(Authenticate("first").error.contains("10001.kiv.broken"));
    EXPECT_EQ(LogIn("newcomer"), 10003) << "the batch is nobody's account";
    EXPECT_TRUE(Names().contains("batch-3.kiv.broken"));
}

TEST_F(ServerFiles, OnlyItsOwnLeftoversAreDeleted) {
    Restart();
    LogIn("first");
    servers.reset();
    std::map<std::string, std::string> copies;
    for (const char* name : {"10001.kiv.backup", "10001.kiv.a1B2c3", "10001.kiv.old", "10001 (copy).kiv",
                             "batch-old.kiv", "batch-7 (copy).kiv", "99999.tar", "10001.kiv.broken"}) {
        copies[name] = std::string("a copy, ") + name;
        folder.Write(name, copies[name]);
    }
    // A broken file from earlier already has the name this one would be set aside under, and it
    // must keep its bytes too.
    folder.Write("10001.kiv", "damaged");
    Restart();
    for (const auto& [name, bytes] : copies) EXPECT_EQ(folder.Read(name), bytes) << name;
    EXPECT_EQ(Server().Enroll("test", "second").role.id, 10002);
}

TEST_F(ServerFiles, TokenOfALostAccountDoesntOpenTheNextOnes) {
    Restart();
    LogIn("first");
    // Authenticating is enough to create the account and get a token for it; this player never
    // connects.
    Login_AuthUserR lost = Authenticate("lost").data;
    servers.reset();
    fs::remove(folder.path / "10002.kiv");  // Or the folder was restored from an older copy.
    Restart();
    // The rest proves something only if the newcomer really got the same id, hence the assertion.
    ASSERT_EQ(LogIn("newcomer"), lost.roleId);
    EXPECT_FALSE(Wait(Send(Login_SAuth{lost.roleToken, lost.roleId})).Ok());
    std::string end;
    // Connecting with the old token is refused through the close reason, so the listener must be
    // in place before Connect.
    Subscription listening = sender.OnClose.Subscribe([&](const CloseReason& reason) { end = reason.error; });
    Wait(sender.Connect({.token = lost.roleToken}));
    ASSERT_TRUE(StepUntil([&] { return end == "not logged in"; })) << end;
}

}  // namespace

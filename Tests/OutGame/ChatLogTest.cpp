// The chat's lines and partners, without a server.
#include <gtest/gtest.h>

#include "Engine/MainLoop.h"
#include "OutGame/ChatLog.h"

namespace {

using Ids = std::vector<int64_t>;

// The server clock stands still at 1,700,000,000 seconds, so a line without a time of its own gets
// a known timestamp. Line builds a message from player 7 as player 1 reads it.
struct ChatLogTest : testing::Test {
    MainLoop loop;
    ChatLog log;

    ChatLogTest() {
        ResetCalculator::Initialize([] { return DateTime::FromUnixSeconds(1'700'000'000).ToChina(); });
    }
    static ChatRoomMsg Line(int64_t id) { return ChatRoomMsg::Of({.id = id, .from = {.id = 7}}, 1); }
    static Ids IdsOf(const ChatLog::Lines& lines) {
        Ids ids;
        for (const ChatRoomMsg& line : lines) ids.push_back(line.msg.id);
        return ids;
    }
};

// The second argument of Of is the reading player's id: 1 sees a User line with the sender's
// extra, while 7 is the sender and gets the message's own extra. The time is in milliseconds, so
// 1500 becomes second 1.
TEST_F(ChatLogTest, LineKnowsItsSenderAndTime) {
    RIMMsg message{.id = 1, .from = {.id = 7, .extra = "theirs"}, .time = 1500, .extra = "mine"};
    ChatRoomMsg other = ChatRoomMsg::Of(message, 1), own = ChatRoomMsg::Of(message, 7);
    EXPECT_TRUE(other.type == ChatRoomWorldMsgType::User && other.extra == "theirs" && other.timestamp == 1);
    EXPECT_TRUE(own.type == ChatRoomWorldMsgType::Myself && own.extra == "mine");
    EXPECT_EQ(Line(1).timestamp, 1'700'000'000);
}

TEST_F(ChatLogTest, SenderExtraHasExactlyFourNumbers) {
    auto info = ChatRoomChatUserInfo::FormatExtra("12|1|2|3");
    ASSERT_TRUE(info);
    EXPECT_TRUE(info->lv == 12 && info->hasVip && !info->hasVVip && info->currentFrameId == 3);
    // Each of these breaks the format in one way: nothing at all, three numbers, a trailing
    // separator, an empty field, a letter, and 2^32, which doesn't fit in 32 bits.
    for (const char* extra : {"", "12|1|0", "12|1|0|3|", "12||0|3", "12|1|0|x", "4294967296|1|0|3"})
        EXPECT_FALSE(ChatRoomChatUserInfo::FormatExtra(extra)) << extra;
}

TEST_F(ChatLogTest, HistoryAddsWhatIsMissingAndMovesNothing) {
    struct Case {
        const char* what;
        Ids held, history, after;  // 0 is the notice of a joined channel.
    };
    // History only fills in behind the last notice. In the fifth case 6 is already held after the
    // second 0, so 2, 3 and 5 go before it and 7 after it, while 0, 1, 4 stay untouched.
    for (const Case& one : std::vector<Case>{
             {"lines were pushed while it loaded", {3, 4}, {0, 1, 2, 3}, {0, 1, 2, 3, 4}},
             {"the first load", {}, {0, 1, 2}, {0, 1, 2}},
             {"it loads again", {0, 1, 2}, {1, 2}, {0, 1, 2}},
             {"lines were missed, and one was pushed since", {0, 1, 2, 5}, {1, 2, 3, 4}, {0, 1, 2, 3, 4, 5}},
             {"the player has changed the channel", {0, 1, 4, 0, 6}, {2, 3, 5, 6, 7}, {0, 1, 4, 0, 2, 3, 5, 6, 7}},
             {"nobody has written in that channel since", {0, 1, 4, 0}, {2, 3, 5}, {0, 1, 4, 0, 2, 3, 5}}}) {
        log = {};
        for (int64_t id : one.held) log.AddWorld(Line(id));
        ChatLog::Lines history;
        for (int64_t id : one.history) history.push_back(Line(id));
        log.AddWorldHistory(std::move(history));
        EXPECT_EQ(IdsOf(log.worldMsgList), one.after) << one.what;
    }
}

TEST_F(ChatLogTest, PrivateLinesAreSortedWithoutRepeatingThem) {
    // The newer line comes first here, so the order 8, 9 below is the log's doing. AddPrivate
    // returns false for an id it already holds.
    for (int id : {9, 8}) EXPECT_TRUE(log.AddPrivate(7, Line(id)));
    EXPECT_FALSE(log.AddPrivate(7, Line(9)));
    EXPECT_EQ(IdsOf(log.Conversation(7)), (Ids{8, 9}));
    EXPECT_EQ(log.LastMessageId(7), 9);
    EXPECT_EQ(log.LastMessageId(8), 0);
}

TEST_F(ChatLogTest, ListsKeepAHundredLines) {
    for (int id = 1; id <= 101; ++id) {
        log.AddWorld(Line(id));
        log.AddPrivate(7, Line(id));
    }
    log.AddWorldHistory({Line(1), Line(2)});
    for (const auto& lines : {log.worldMsgList, log.Conversation(7)}) {
        EXPECT_EQ(lines.size(), 100u);
        EXPECT_EQ(lines.front().msg.id, 2);
    }
}

TEST_F(ChatLogTest, SixthPartnerEvictsTheFirstWhoIsNotKept) {
    struct Case {
        Ids before, kept, after;
        bool admitted;
    };
    for (const Case& one : {Case{{1, 2}, {}, {1, 2, 9}, true},
                            {{1, 2, 9, 4, 5}, {}, {1, 2, 9, 4, 5}, true},
                            {{1, 2, 3, 4, 5}, {1, 3}, {1, 3, 4, 5, 9}, true},
                            {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5}, {1, 2, 3, 4, 5}, false},
                            {{1, 2, 3, 4, 5, 6}, {}, {1, 2, 3, 4, 5, 6}, true}}) {
        log = {.privateRoleIds = one.before};
        // Gives partner 2 a conversation. In the third case 1 and 3 are kept, so 2 is the first
        // who may go, and its lines must go with it.
        log.AddPrivate(2, Line(1));
        EXPECT_EQ(log.CanAdmit(9, one.kept), one.admitted);
        EXPECT_EQ(log.Admit(9, one.kept), one.admitted);
        EXPECT_EQ(log.privateRoleIds, one.after);
        EXPECT_EQ(log.Conversation(2).empty(), !log.IsPartner(2));
    }
    // The list is still that of the last case, 1 to 6. Moving returns false for a partner who is
    // already in front and for one who isn't listed.
    EXPECT_TRUE(log.MoveToFront(3));
    EXPECT_FALSE(log.MoveToFront(3) || log.MoveToFront(9));
    EXPECT_EQ(log.privateRoleIds, (Ids{3, 1, 2, 4, 5, 6}));
}

}  // namespace

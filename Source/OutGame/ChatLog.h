// The chat lines that the client holds: the world channel and up to five private conversations. It sends nothing and
// knows no screen; ChatRoomCtr fills it from the server.
#pragma once

#include <map>
#include <optional>

#include "Protocol/Social.h"

enum class ChatRoomWorldMsgType { User, Myself, WXQrcode, JoinChannel };

struct ChatRoomMsg {
    ChatRoomWorldMsgType type{};
    std::string extra;      // The sender's "level|VIP|VVIP|frame", or the channel of a join line.
    RIMMsg msg;             // Its id is 0 in the lines that no player wrote.
    int64_t timestamp = 0;  // Unix seconds.

    static ChatRoomMsg Of(const RIMMsg& message, int64_t localRoleId);
    static ChatRoomMsg Notice(ChatRoomWorldMsgType type, std::string extra = {});
};

struct ChatRoomChatUserInfo {
    int lv = 0;
    bool hasVip = false, hasVVip = false;
    int currentFrameId = 0;

    static std::optional<ChatRoomChatUserInfo> FormatExtra(std::string_view extra);  // Empty if it is malformed.
};

struct ChatLog {
    static constexpr size_t MaxLines = 100;  // Of the world, and of each conversation.
    static constexpr size_t MaxPartners = 5;
    using Lines = std::vector<ChatRoomMsg>;

    Lines worldMsgList;                         // In order of arrival.
    std::map<int64_t, Lines> privateMsgDict;    // By partner, sorted by message id.
    std::vector<int64_t> privateRoleIds;        // The partner that the player last wrote to comes first.
    std::vector<GDSimpleRole> privateUserList;  // The partners as the server last described them.
    int64_t currentPrivateId = 0;               // The selected partner, who may have been evicted since; 0 for none.

    void AddWorld(ChatRoomMsg line);
    // Adds the lines that are missing, each in its place in the history. Lines that are held don't move.
    void AddWorldHistory(Lines history);
    bool AddPrivate(int64_t partner, ChatRoomMsg line);  // False if the line is already held.

    // If all places are taken, the first partner who isn't among `kept` is evicted, and the selected one only if nobody
    // else can be. False if all of them are kept.
    bool Admit(int64_t partner, const std::vector<int64_t>& kept);
    bool CanAdmit(int64_t partner, const std::vector<int64_t>& kept) const;
    bool MoveToFront(int64_t partner);  // False if nothing changed.

    bool IsPartner(int64_t roleId) const;
    const Lines& Conversation(int64_t partner) const;  // Empty if there is none.
    int64_t LastMessageId(int64_t partner) const;      // 0 if there is none.
};

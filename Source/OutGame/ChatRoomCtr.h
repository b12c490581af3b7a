// The lobby's chat towards the server: it loads the history, merges pushed messages, and sends. Screens read its log
// and listen to the Event_ChatRoom... signals; it knows none of them.
//     ChatRoomCtr& chat = ChatRoomCtr::Instance();
//     if (co_await chat.SendWordMsg(role.chatChannel, text)) ...      the line comes back as a push
#pragma once

#include "Engine/MainLoop.h"
#include "Engine/Scope.h"
#include "Framework/TimerInstance.h"
#include "OutGame/ChatLog.h"

class Picture;
struct RIM_NewMsgNotify;

class ChatRoomCtr {
  public:
    static ChatRoomCtr& Instance() { return Service<ChatRoomCtr>(); }
    void SetLobbyHooks();

    // ---- one visit to the lobby
    void Initialize();  // Starts loading, unless this visit already has.
    void ClearChat();   // Also cancels every task below that waits for the server, except the two that send.
    void StartTimer();  // Loads the chat again when the next day begins. Nothing calls it.
    bool IsReady() const { return state == State::Ready; }
    Event<> ready;  // The world history has arrived. Private histories follow one by one.

    const ChatLog& Lines() const { return log; }

    // ---- the world
    Task<bool> SendWordMsg(int64_t channel, std::string content);
    Task<bool> ChangeRoom(int64_t channel);

    bool hasJoinWXGroup = true;  // While false, the world has a line with the QR code of the players' group.
    static Task<std::shared_ptr<Picture>> GetWXGroupQrcode();

    // ---- private conversations
    Task<bool> SendPrivateMsg(int64_t roleId, std::string content);
    bool CanAddPartner(int64_t roleId) const;
    Task<bool> AddPartner(int64_t roleId);  // May evict a partner to whom the player hasn't written today.
    void ChangeCurrentPrivate(int64_t roleId) { log.currentPrivateId = roleId; }
    Task<> ChangeUserToFront(int64_t roleId);
    Task<bool> Shield(int64_t roleId);  // Blocks that player.
    static bool IsShielded(int64_t roleId);

    // The text as an HTTP or HTTPS URL, with "http://" before it if it has neither scheme. Empty if it names no host.
    static std::optional<std::string> ValidHttpURL(std::string text);
    static double ConvertMillisecondsToSeconds(double milliseconds) { return milliseconds / 1000; }

  private:
    enum class State { Empty, Loading, Ready };

    Task<> Load();
    Task<> Reload();
    Task<> GetAllWorldMessage();
    Task<> GetAllPrivateMessage();
    Task<bool> GetPrivateMessage(int64_t partner);
    Task<> RefreshPrivateUser();
    Task<> RejoinChannel();
    void LoadMissed();

    void AddNotice(const RIM_NewMsgNotify& push);
    Task<> AddPrivateChat(RIMMsg message);
    void AddUserChatMsg(const RIMMsg& message);
    void AddWorldChat(ChatRoomMsg line);
    void AnnounceWorld();

    ChatLog log;
    State state = State::Empty;
    Scope visit;          // Ends with ClearChat(), so that a late reply finds nobody waiting.
    Subscription pushes;  // Outlives the visit: messages that arrive during a battle are kept.
    Subscription newSessions;
    TimerInstance dailyTimer;
};

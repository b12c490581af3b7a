/*
 * Loads the chat in stages and keeps it current from pushes. Initialize takes the state from Empty
 * to Loading, the end of the world request makes it Ready, and the private histories follow one at
 * a time. The requests that load run in the `visit` scope, which ClearChat ends before it empties
 * the log. Pushes and history meet in the same log, and a signal then tells listeners to read it.
 * Private lines need a partner with a place in the list, so a push from somebody new goes through
 * AddPartner before its line is stored.
 */
#include "OutGame/ChatRoomCtr.h"

#include <set>

#include "Engine/Utf8.h"
#include "Framework/RemoteImgHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "Framework/UrlHost.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/OutGameClient.h"
#include "Platform/Platform.h"
#include "Protocol/Pushes.h"

using Controller::OnRefusal;

namespace {

constexpr RealSeconds HistoryPause{1};  // Between the requests for two partners' histories.
constexpr RealSeconds RejoinDelay{3};

const GDRole& Role() { return OutGameClient::Role(); }
// The player's own messages are pushed back too. Their sender is the player, so the partner is
// then the other side.
int64_t PartnerOf(const RIMMsg& message) { return message.from.id == Role().id ? message.oppId : message.from.id; }

ChatRoomMsg JoinLine() {
    return ChatRoomMsg::Notice(ChatRoomWorldMsgType::JoinChannel, std::to_string(Role().chatChannel));
}

template <class Command>
Task<bool> SendLine(Command command) {
    // Nothing is added to the log here, and the request doesn't belong to the visit, so a line
    // that is being sent survives ClearChat.
    auto reply = co_await Send(command);
    if (reply.Ok()) co_return true;
    auto code = static_cast<EErrorCode>(reply.code);
    if (code == EErrorCode::CHAT_MUTED)
        SystemPopup::Ok("popup_mute_title", reply.error);
    else
        Controller::HandleRefusal(code == EErrorCode::CHAT_BLOCKED ? OnRefusal::Toast : OnRefusal::ToastAndLogIn,
                                  reply.code, reply.error);
    co_return false;
}

}  // namespace

void ChatRoomCtr::SetLobbyHooks() {
    auto& hooks = Service<LobbyHooks>();
    hooks.startChat = {this, &ChatRoomCtr::Initialize};
    hooks.clearChat = {this, &ChatRoomCtr::ClearChat};
    // The lambdas read the log when they are called, not now. The partner list is returned as a
    // copy, so later evictions don't change what the caller holds.
    hooks.isChatReady = [this] { return IsReady(); };
    hooks.chatPartners = [this] { return log.privateRoleIds; };
    hooks.lastPrivateMessage = [this](int64_t roleId) { return log.LastMessageId(roleId); };
}

// ---- loading --------------------------------------------------------------------------------------------------------

void ChatRoomCtr::Initialize() {
    // Loading counts as started too, so a second call can't begin another load.
    if (state != State::Empty) return;
    state = State::Loading;
    // Subscribed before the history is asked for, so that no line falls between the two.
    if (!pushes) pushes = Sender::Default().On<RIM_NewMsgNotify>({this, &ChatRoomCtr::AddNotice});
    // Kept across visits like `pushes`, so LoadMissed must check for itself whether a visit is
    // open.
    if (!newSessions)
        newSessions = EventManager::Of(GlobalSignal::Event_NetReconnectOk).Subscribe({this, &ChatRoomCtr::LoadMissed});
    visit.Listen(EventManager::Of(GlobalSignal::Event_WXOnShow), {this, &ChatRoomCtr::RejoinChannel});
    visit.Start(Load());
}

void ChatRoomCtr::ClearChat() {
    // Ends the visit first, so that no reply still on its way writes into the log that is emptied
    // next.
    visit.End();
    // Everything but the partner ids is reset. The selection becomes 0, which lets the next
    // RefreshPrivateUser choose a partner again.
    log = {.privateRoleIds = std::move(log.privateRoleIds)};  // CanAddPartner() is also asked after a battle.
    state = State::Empty;
}

Task<> ChatRoomCtr::Load() {
    co_await GetAllWorldMessage();
    // Also reached if the world request was refused, since GetAllWorldMessage then just returns.
    // After a new session, LoadMissed runs this again, so listeners of `ready` must cope with
    // being called more than once in a visit.
    state = State::Ready;
    ready();
    co_await GetAllPrivateMessage();
}

void ChatRoomCtr::StartTimer() { dailyTimer.Start(ResetCalculator::NextDay(), {}, {this, &ChatRoomCtr::Reload}); }

Task<> ChatRoomCtr::Reload() {
    if (state == State::Empty) co_return;  // The next visit loads it.
    ClearChat();
    Initialize();
    co_await visit.During(Until([this] { return IsReady(); }));
    EventManager::emit(OutGameSignal::Event_ChatRoomClear);
}

Task<> ChatRoomCtr::GetAllWorldMessage() {
    Chat_GetMessage request{.channelId = Role().chatChannel, .roleId = Role().id, .chatType = EMChatType::worldChat};
    auto reply = co_await visit.During(Controller::Request(request));
    if (!reply) co_return;
    log.privateRoleIds = std::move(reply->sessionIds);
    if (log.currentPrivateId != 0) {
        // They may not have written yet. The server lists the latest first, so the last makes room.
        std::ranges::reverse(log.privateRoleIds);
        // Admit evicts from the front and appends at the back, hence the two reversals. If nobody
        // is kept and 9 is selected, the server's 1 2 3 4 5 is turned into 5 4 3 2 1, loses 5,
        // gains 9 at the end, and is turned back into 9 1 2 3 4.
        log.Admit(log.currentPrivateId, Role().chatInfo.roleList);
        std::ranges::reverse(log.privateRoleIds);
    }
    co_await RefreshPrivateUser();

    ChatLog::Lines history;
    // Only a first load announces the channel; a reload for missed lines finds the state Ready.
    // With its id of 0, the line is sorted ahead of the messages from the server.
    if (!IsReady()) history.push_back(JoinLine());
    for (const RIMMsg& message : reply->messageList) history.push_back(ChatRoomMsg::Of(message, Role().id));
    log.AddWorldHistory(std::move(history));
    AnnounceWorld();
}

Task<> ChatRoomCtr::GetAllPrivateMessage() {
    // The list is read again at each step, because partners join, leave and move to the front meanwhile.
    std::set<int64_t> asked;
    auto next = [&] {
        return std::ranges::find_if_not(log.privateRoleIds, [&](int64_t id) { return asked.contains(id); });
    };
    for (auto found = next(); found != log.privateRoleIds.end(); found = next()) {
        // Copied, because `found` may dangle once the list changes during the request.
        int64_t partner = *found;
        // Marked before the answer is known. A partner whose request fails is therefore not asked
        // for again, and the loop comes to an end.
        asked.insert(partner);
        if (co_await GetPrivateMessage(partner)) co_await visit.During(Delay(HistoryPause));
    }
}

Task<bool> ChatRoomCtr::GetPrivateMessage(int64_t partner) {
    // Here roleId names the partner, while the request for the world history carries the player's
    // own id.
    auto reply = co_await visit.During(Send(Chat_GetMessage{.roleId = partner, .chatType = EMChatType::privateChat}));
    if (!reply.Ok()) {
        Log::Warning("no private chat history: {} {}", reply.code, reply.error);
        co_return false;
    }
    // The partner may have been evicted during the request. Adding the lines anyway would create a
    // conversation for somebody without a place.
    if (log.IsPartner(partner)) {
        for (const RIMMsg& message : reply.data.messageList) AddUserChatMsg(message);
    }
    co_return true;
}

Task<> ChatRoomCtr::RefreshPrivateUser() {
    if (log.privateRoleIds.empty()) co_return;
    auto reply = co_await visit.During(Send(Role_GetOtherRoleInfo{log.privateRoleIds}));
    if (!reply.Ok()) co_return Log::Warning("no chat partners: {} {}", reply.code, reply.error);
    log.privateUserList = std::move(reply.data.roles);
    if (log.currentPrivateId != 0) co_return;  // Only the player changes the recipient of what they are writing.
    auto first = std::ranges::find_if_not(log.privateRoleIds, IsShielded);
    // Stays 0 if all partners are shielded. After a failed request this isn't reached, so a
    // missing selection waits for the next refresh.
    log.currentPrivateId = first == log.privateRoleIds.end() ? 0 : *first;
}

// Lines that came while there was no session were never pushed. The log keeps those that it has.
void ChatRoomCtr::LoadMissed() {
    // With no visit open there is nothing to catch up on: the next Initialize loads the whole
    // history.
    if (state != State::Empty) visit.Start(Load());
}

// ---- incoming messages ----------------------------------------------------------------------------------------------

void ChatRoomCtr::AddNotice(const RIM_NewMsgNotify& push) {
    // The lines below are sorted into the player's own and others' by the id in Role(), so they
    // need a logged-in player.
    if (!OutGameClient::IsLoggedIn()) return;
    switch (push.msg.convType) {
        case RIMConversationType::peer: return visit.Start(AddPrivateChat(push.msg));
        case RIMConversationType::chatRoom: return AddWorldChat(ChatRoomMsg::Of(push.msg, Role().id));
        default: Log::Info("dropped a chat message of type {}", EnumName(push.msg.convType));
    }
}

// Takes the message by value, because the push may be gone by the time AddPartner has its answer.
Task<> ChatRoomCtr::AddPrivateChat(RIMMsg message) {
    if (co_await AddPartner(PartnerOf(message)))
        AddUserChatMsg(message);
    else
        Log::Info("dropped a private message: the partner list is full");
}

void ChatRoomCtr::AddUserChatMsg(const RIMMsg& message) {
    // A line without an id could be neither sorted nor recognised when it comes again, so it is
    // dropped. The signal is sent only for lines that are new to the log.
    if (message.id != 0 && log.AddPrivate(PartnerOf(message), ChatRoomMsg::Of(message, Role().id)))
        EventManager::emit(OutGameSignal::Event_ChatRoomPrivateNewMsg);
}

void ChatRoomCtr::AddWorldChat(ChatRoomMsg line) {
    log.AddWorld(std::move(line));
    AnnounceWorld();
}

void ChatRoomCtr::AnnounceWorld() {
    constexpr auto Qrcode = ChatRoomWorldMsgType::WXQrcode;
    // The log drops old lines, and this notice with them. The hundredth line after it pushes it
    // out, and it is then appended anew at the end.
    if (!hasJoinWXGroup && std::ranges::count(log.worldMsgList, Qrcode, &ChatRoomMsg::type) == 0)
        log.AddWorld(ChatRoomMsg::Notice(Qrcode));
    EventManager::emit(OutGameSignal::Event_ChatRoomWorldNewMsg);
}

// ---- the world ------------------------------------------------------------------------------------------------------

Task<bool> ChatRoomCtr::SendWordMsg(int64_t channel, std::string content) {
    return SendLine(Chat_WorldChat{.channelId = channel, .content = std::move(content)});
}

Task<bool> ChatRoomCtr::ChangeRoom(int64_t channel) {
    if (!co_await visit.During(Controller::Succeeds(Chat_ChangeChannel{channel}))) co_return false;
    // JoinLine takes the channel from the player's record and not from the argument, so it must
    // follow the successful request. Lines from the previous channel stay in the log.
    AddWorldChat(JoinLine());
    co_return true;
}

Task<> ChatRoomCtr::RejoinChannel() {
    co_await visit.During(Delay(RejoinDelay));
    // The channel is read after the delay, so a switch that the player made meanwhile isn't
    // undone.
    co_await ChangeRoom(Role().chatChannel);
}

Task<std::shared_ptr<Picture>> ChatRoomCtr::GetWXGroupQrcode() {
    auto group = co_await Platform::GetWechatGroupQrCode({.attr = "group"});
    // Without an active code there is no picture to load, and callers must expect null.
    if (group.activeQrCode.empty()) co_return nullptr;
    co_return co_await RemoteImgHelper::LoadRemoteUrl(group.activeQrCode);
}

std::optional<std::string> ChatRoomCtr::ValidHttpURL(std::string text) {
    std::string lower = Utf8::Lower(text.substr(0, text.find_first_of("?#")));
    std::string scheme = lower.starts_with("http://") || lower.starts_with("https://") ? "" : "http://";
    if (HostOf(scheme + lower).empty()) return {};
    return scheme + text;
}

// ---- private conversations ------------------------------------------------------------------------------------------

Task<bool> ChatRoomCtr::SendPrivateMsg(int64_t roleId, std::string content) {
    if (IsShielded(roleId)) {
        Toast::Show(LocalizationManager::GetText("popup_mute_des_2"));
        co_return false;
    }
    // With 0, which means that no partner is selected, nothing is sent and no message appears.
    co_return roleId != 0 && co_await SendLine(Chat_PrivateChat{.toRoleId = roleId, .content = std::move(content)});
}

bool ChatRoomCtr::CanAddPartner(int64_t roleId) const { return log.CanAdmit(roleId, Role().chatInfo.roleList); }

Task<bool> ChatRoomCtr::AddPartner(int64_t roleId) {
    // Must be read before Admit, which adds the partner to the list.
    const bool isNew = !log.IsPartner(roleId);
    if (!log.Admit(roleId, Role().chatInfo.roleList)) co_return false;
    co_await RefreshPrivateUser();  // A new line is announced once, and the room then draws its sender too.
    // Before the state is Ready this isn't needed, because GetAllPrivateMessage will still go
    // through the list. The caller doesn't wait for the history.
    if (isNew && IsReady()) GetPrivateMessage(roleId).Detach();  // They may have talked on another day.
    co_return true;
}

Task<> ChatRoomCtr::ChangeUserToFront(int64_t roleId) {
    // The server is asked again only if the order really changed.
    if (log.MoveToFront(roleId)) co_await RefreshPrivateUser();
}

Task<bool> ChatRoomCtr::Shield(int64_t roleId) {
    if (!co_await visit.During(Controller::Succeeds(Chat_ShieldRole{roleId}))) co_return false;
    // RefreshPrivateUser leaves an existing selection alone, so it has to be cleared first. The
    // blocked player keeps their place in the list, but the choice skips whoever is in the shield
    // list.
    log.currentPrivateId = 0;  // Selects the next.
    co_await RefreshPrivateUser();
    co_return true;
}

bool ChatRoomCtr::IsShielded(int64_t roleId) { return Role().shieldList.contains(roleId); }

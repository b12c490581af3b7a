/*
 * Holds world lines in the order they arrived and private lines sorted by message id, each list
 * capped at MaxLines. A message can arrive both as a push and as history, so the methods that
 * merge history look up its id first; AddWorld appends without looking. The partner list is
 * separate from the conversations: Admit makes room by erasing a partner together with their
 * lines, while AddPrivate doesn't consult the list, so its callers see to the place first.
 */
#include "OutGame/ChatLog.h"

#include <ranges>

#include "Data/Lists.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"

using std::ranges::find;

namespace {

int64_t NowInSeconds() { return ResetCalculator::Now().UnixSeconds(); }
int64_t IdOf(const ChatRoomMsg& line) { return line.msg.id; }
// Lines with id 0 never count as held. Otherwise the join line and the QR code line would be taken
// for the same message.
auto FindHeld(ChatLog::Lines& lines, const ChatRoomMsg& line) {
    return IdOf(line) == 0 ? lines.end() : find(lines, IdOf(line), IdOf);
}

void DropOldest(ChatLog::Lines& lines) {
    if (lines.size() > ChatLog::MaxLines) lines.erase(lines.begin(), lines.end() - ChatLog::MaxLines);
}

}  // namespace

// Message times are in milliseconds: 5500 becomes second 5. A message without a time gets the
// current one.
ChatRoomMsg ChatRoomMsg::Of(const RIMMsg& message, int64_t localRoleId) {
    bool isMine = message.from.id == localRoleId;
    return {.type = isMine ? ChatRoomWorldMsgType::Myself : ChatRoomWorldMsgType::User,
            .extra = isMine ? message.extra : message.from.extra,
            .msg = message,
            .timestamp = message.time != 0 ? message.time / 1000 : NowInSeconds()};
}

ChatRoomMsg ChatRoomMsg::Notice(ChatRoomWorldMsgType type, std::string extra) {
    return {.type = type, .extra = std::move(extra), .timestamp = NowInSeconds()};
}

// "12|1|0|7" gives level 12, VIP, no VVIP and frame 7. A flag is set only by 1. A missing field,
// or one that isn't a number, makes the whole text malformed.
std::optional<ChatRoomChatUserInfo> ChatRoomChatUserInfo::FormatExtra(std::string_view extra) {
    std::vector<std::optional<int>> fields;
    for (auto part : std::views::split(extra, '|'))
        fields.push_back(ParseNumber<int>(std::string_view(part.begin(), part.end())));
    if (fields.size() == 4 && find(fields, std::optional<int>()) == fields.end())
        return ChatRoomChatUserInfo{*fields[0], *fields[1] == 1, *fields[2] == 1, *fields[3]};
    Log::Error("a chat line has a malformed sender: {:?}", extra);
    return {};
}

// ---- lines ----------------------------------------------------------------------------------------------------------

void ChatLog::AddWorld(ChatRoomMsg line) {
    worldMsgList.push_back(std::move(line));
    DropOldest(worldMsgList);
}

void ChatLog::AddWorldHistory(Lines history) {
    // Works backwards from the newest line, so that `next` marks where the following line went.
    // With 5 and 9 held and a history of 3, 5, 7: 7 goes before 9, 5 is found and becomes `next`,
    // and 3 goes before it.
    std::ranges::stable_sort(history, {}, IdOf);
    auto next = worldMsgList.end();  // The line that follows in the history, or the first that was pushed since.
    for (ChatRoomMsg& line : history | std::views::reverse) {
        if (auto held = FindHeld(worldMsgList, line); held != worldMsgList.end()) {
            next = held;
            continue;
        }
        while (next != worldMsgList.begin() && IdOf(next[-1]) > IdOf(line)) --next;
        // Inserting invalidates iterators, so `next` must take the returned one.
        next = worldMsgList.insert(next, std::move(line));
    }
    DropOldest(worldMsgList);
}

bool ChatLog::AddPrivate(int64_t partner, ChatRoomMsg line) {
    Lines& lines = privateMsgDict[partner];
    if (FindHeld(lines, line) != lines.end()) return false;
    lines.push_back(std::move(line));
    DropOldest(lines);
    // History can arrive after newer pushes. LastMessageId relies on the highest id being last.
    std::ranges::stable_sort(lines, {}, IdOf);
    return true;
}

const ChatLog::Lines& ChatLog::Conversation(int64_t partner) const {
    static const Lines none;
    auto found = privateMsgDict.find(partner);
    return found == privateMsgDict.end() ? none : found->second;
}

int64_t ChatLog::LastMessageId(int64_t partner) const {
    const Lines& lines = Conversation(partner);
    return lines.empty() ? 0 : IdOf(lines.back());
}

// ---- partners -------------------------------------------------------------------------------------------------------

bool ChatLog::IsPartner(int64_t roleId) const { return find(privateRoleIds, roleId) != privateRoleIds.end(); }

bool ChatLog::CanAdmit(int64_t partner, const std::vector<int64_t>& kept) const {
    return IsPartner(partner) || privateRoleIds.size() < MaxPartners ||
           !std::ranges::all_of(privateRoleIds, [&](int64_t id) { return Has(kept, id); });
}

bool ChatLog::Admit(int64_t partner, const std::vector<int64_t>& kept) {
    // Only the server's own list can be longer than the limit. It is left as it is.
    if (IsPartner(partner) || privateRoleIds.size() > MaxPartners) return true;
    if (!CanAdmit(partner, kept)) return false;
    if (privateRoleIds.size() == MaxPartners) {
        // Pairs compare their first part first: partners outside `kept` come before the kept ones,
        // and among them the selected one comes last. CanAdmit has already made sure that somebody
        // outside `kept` exists.
        auto evicted = std::ranges::min_element(
            privateRoleIds, {}, [&](int64_t id) { return std::pair(Has(kept, id), id == currentPrivateId); });
        // The conversation goes first, because `evicted` points into the list that the next line
        // changes.
        privateMsgDict.erase(*evicted);
        privateRoleIds.erase(evicted);
    }
    privateRoleIds.push_back(partner);
    return true;
}

bool ChatLog::MoveToFront(int64_t partner) {
    auto place = find(privateRoleIds, partner);
    if (place == privateRoleIds.end() || place == privateRoleIds.begin()) return false;
    std::rotate(privateRoleIds.begin(), place, place + 1);
    return true;
}

// Chat commands: world channels and private messages.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Items.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

// A UTF-16 unit takes at most three bytes in UTF-8, so 200 units fit in 600 bytes and the byte
// limit refuses no text that the length limit would allow.
constexpr size_t MaxMessageLength = 200, MaxMessageBytes = 3 * MaxMessageLength;
constexpr int MaxMessages = 100;  // Per channel or pair of players.
constexpr int MaxPartners = 5;    // The client shows this many private conversations.
constexpr size_t MaxBlocked = 1000;
constexpr int64_t LastChannel = 9999;

using Channels = OrderedMap<int64_t, std::vector<RIMMsg>>;

// Refuses a message by throwing, before anything is stored or pushed. The caller then sets
// convType and, for a private message, oppId.
RIMMsg MakeMessage(Player& player, const std::string& content) {
    if (player.file.mutedUntil > Now()) {
        DateTime end = DateTime::FromUnixSeconds(player.file.mutedUntil).ToChina();
        throw Refusal::WithText(CHAT_MUTED, "refusal_muted", {end});
    }
    Demand(!content.empty(), UNKOWN_ERROR);
    if (content.size() > MaxMessageBytes || Utf8::Utf16Length(content) > MaxMessageLength)
        throw Refusal::WithText(UNKOWN_ERROR, "refusal_text_too_long");
    const GDRole& role = player.role;
    std::string extra = fmt::format("{}|{:d}|{:d}|{}", role.lv, role.HasVIP(), role.HasVVIP(), role.currentFrameId);
    std::string avatar = role.UseAvatarUrl() ? role.GetAvatarUrl(true) : std::to_string(role.currentProfileId);
    return {.id = player.server.NextId(),
            .from = {role.id, player.DisplayName(), avatar, extra},
            .time = NowMs(),
            .content = Table::BanWord::Masked(content),
            .extra = extra};
}

void SendToChannel(Channels& channels, Player& player, const Chat_WorldChat& command) {
    int64_t channel = player.role.chatChannel;
    // A client that still shows its former channel is refused here instead of writing into another
    // one.
    Demand(command.channelId == channel, UNKOWN_ERROR);
    RIMMsg message = MakeMessage(player, command.content);
    message.convType = RIMConversationType::chatRoom;
    std::vector<RIMMsg>& messages = channels[channel];
    messages.push_back(message);
    // One call adds one message, so dropping the front one is enough: 101 become 100, without the
    // oldest.
    if (messages.size() > MaxMessages) messages.erase(messages.begin());
    const RIM_NewMsgNotify push{message};
    for (const auto& [id, other] : player.server.Players()) {
        if (other.role.chatChannel == channel) player.server.Push(id, push);
    }
}

// Both players store the same message, so the partner depends on whose file it is in: when 7
// writes to 9, this gives 9 for player 7 and 7 for player 9.
int64_t PartnerOf(const Player& player, const RIMMsg& message) {
    return message.from.id == player.role.id ? message.oppId : message.from.id;
}

std::vector<int64_t> PartnersOf(const Player& player) {  // The latest first.
    std::vector<int64_t> partners;
    for (const RIMMsg& message : player.file.messages | std::views::reverse) {
        int64_t partner = PartnerOf(player, message);
        if (!Has(partners, partner)) partners.push_back(partner);
    }
    return partners;
}

// Keeps one list for all partners, oldest message first, within 100 messages per pair and 500 in
// total.
void Store(Player& player, const RIMMsg& message) {
    auto& messages = player.file.messages;
    auto isWith = [&](int64_t partner) {
        return [&player, partner](const RIMMsg& one) { return PartnerOf(player, one) == partner; };
    };
    messages.push_back(message);
    auto isOfPair = isWith(PartnerOf(player, message));
    // The difference is signed: with 101 messages of the pair it is 1 and the oldest one goes,
    // with 40 it is -60 and nothing does.
    auto excess = std::ranges::count_if(messages, isOfPair) - MaxMessages;
    std::erase_if(messages, [&](const RIMMsg& one) { return isOfPair(one) && excess-- > 0; });
    if (messages.size() <= MaxMessages * MaxPartners) return;

    // Drops the oldest line of the conversation that rested longest, if possible one in which the player never wrote.
    std::vector<int64_t> partners = PartnersOf(player);
    // Moves the latest partner and those to whom the player wrote to the front, in unchanged
    // order, so back() is the one to lose a message. From 9, 4, 6, 2 with messages written to 4
    // and 2 comes 9, 4, 2, 6, and 6 loses one. The latest is captured by value because the
    // partition moves the elements.
    std::ranges::stable_partition(partners, [&, latest = partners.front()](int64_t partner) {
        return partner == latest || std::ranges::any_of(messages, [&](const RIMMsg& one) {
                   return one.from.id == player.role.id && one.oppId == partner;
               });
    });
    messages.erase(std::ranges::find_if(messages, isWith(partners.back())));
}

void SendPrivate(Player& player, const Chat_PrivateChat& command) {
    Demand(command.toRoleId != player.role.id, UNKOWN_ERROR);
    Player& other = Demand(player.server.Find(command.toRoleId), INGAME_NOT_FOUND_USER);
    // Only the receiver's list counts here: a player can still write to someone on their own list.
    Demand(!other.role.shieldList.contains(player.role.id), CHAT_BLOCKED);
    RIMMsg message = MakeMessage(player, command.content);
    message.convType = RIMConversationType::peer;
    message.oppId = other.role.id;
    // The checks, including those in MakeMessage, have passed by now, so a refused message leaves
    // both files unchanged.
    for (Player* side : {&player, &other}) {
        Store(*side, message);
        player.server.Push(side->role.id, RIM_NewMsgNotify{message});
    }
    GDChatInfo& today = player.role.chatInfo;  // The client never evicts a partner to whom the player wrote today.
    today.lastTime = Now();
    if (!Has(today.roleList, other.role.id)) today.roleList.push_back(other.role.id);
}

Chat_GetMessageR Read(const Channels& channels, Player& player, const Chat_GetMessage& command) {
    Chat_GetMessageR reply{.sessionIds = PartnersOf(player)};
    // The order by latest message holds within both groups: with partners 1 to 7 and today's list
    // holding 6, the reply names 6, 1, 2, 3, 4.
    if (reply.sessionIds.size() > MaxPartners) {  // Nobody displaces a partner to whom the player wrote today.
        std::ranges::stable_partition(reply.sessionIds,
                                      [&](int64_t partner) { return Has(player.role.chatInfo.roleList, partner); });
        reply.sessionIds.resize(MaxPartners);
    }
    if (command.chatType == EMChatType::worldChat) {
        reply.messageList = Entry(channels, player.role.chatChannel);
    } else {
        // Any type but worldChat ends up here. A partner cut from sessionIds above can still be
        // read, and an unknown id gives an empty list.
        std::ranges::copy_if(player.file.messages, std::back_inserter(reply.messageList),
                             [&](const RIMMsg& message) { return PartnerOf(player, message) == command.roleId; });
    }
    return reply;
}

void ToggleShield(Player& player, const Chat_ShieldRole& command) {
    auto& blocked = player.role.shieldList;
    if (blocked.erase(command.roleId)) return;
    Demand(blocked.size() < MaxBlocked && player.server.Look(command.roleId), INGAME_NOT_FOUND_USER);
    blocked[command.roleId] = Now();
}

}  // namespace

// World messages are kept in this map, in memory, while private ones go into player.file. The two
// handlers that use it hold copies of the pointer, so they share one map, which lives as long as
// they do.
void AddChatCommands(GameServer& server) {
    auto channels = std::make_shared<Channels>();
    server.On<Chat_WorldChat>(
        [=](Player& player, const Chat_WorldChat& command) { SendToChannel(*channels, player, command); });
    server.On<Chat_PrivateChat>(SendPrivate);
    server.On<Chat_GetMessage>(
        [=](Player& player, const Chat_GetMessage& command) { return Read(*channels, player, command); });
    server.On<Chat_ChangeChannel>([](Player& player, const Chat_ChangeChannel& command) {
        Demand(command.channelId >= 0 && command.channelId <= LastChannel, UNKOWN_ERROR);
        player.role.chatChannel = command.channelId;
    });
    server.On<Chat_ShieldRole>(ToggleShield);

    // This client never sends these commands.
    server.On<RIM_GetConversationList>([](Player&, const RIM_GetConversationList&) {});
    server.On<RIM_GetHistory>([](Player&, const RIM_GetHistory&) {});
    server.On<RIM_SendMsg>([](Player&, const RIM_SendMsg&) {});
    server.On<RIM_DelConversation>([](Player&, const RIM_DelConversation&) {});
    server.On<Call_LiveCallback>([](Player&, const Call_LiveCallback&) {});
}

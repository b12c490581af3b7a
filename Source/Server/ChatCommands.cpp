// Chat between players, in channels and in private.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Items.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

constexpr size_t LongestLine = 600;  // bytes
constexpr size_t MostLines = 100;    // of a channel, or between two players
constexpr size_t MostPartners = 5;   // that the client keeps
constexpr size_t MostBlocked = 1000;
constexpr int64_t LastChannel = 9999;

using Channels = OrderedMap<int64_t, std::vector<RIMMsg>>;

void Append(std::vector<RIMMsg>& lines, const RIMMsg& line, size_t most) {
    lines.push_back(line);
    if (lines.size() > most) lines.erase(lines.begin());
}

RIMMsg Line(Player& player, const std::string& content) {
    if (player.file.mutedUntil > Now()) {
        DateTime end = DateTime::FromUnixSeconds(player.file.mutedUntil).ToLocal();
        throw Refusal(CHAT_MUTED, "禁言至 " + end.Text("yyyy-MM-dd HH:mm"));
    }
    Demand(!content.empty() && content.size() <= LongestLine, UNKOWN_ERROR);
    const GDRole& role = player.role;
    std::string extra = fmt::format("{}|{:d}|{:d}|{}", role.lv, role.HasVIP(), role.HasVVIP(), role.currentFrameId);
    std::string avatar = role.UseAvatarUrl() ? role.GetAvatarUrl(true) : std::to_string(role.currentProfileId);
    return {.id = player.server.NextId(),
            .from = {role.id, role.userInfo.name, avatar, extra},
            .time = NowMs(),
            .content = Table::BanWord::Masked(content),
            .extra = extra};
}

void SayToAll(Channels& channels, Player& player, const Chat_WorldChat& command) {
    int64_t channel = player.role.chatChannel;
    Demand(command.channelId == channel, UNKOWN_ERROR);
    RIMMsg line = Line(player, command.content);
    line.convType = RIMConversationType::chatRoom;
    Append(channels[channel], line, MostLines);
    for (const auto& [id, other] : player.server.Players()) {
        if (other.role.chatChannel == channel) player.server.Push(id, RIM_NewMsgNotify{line});
    }
}

void SayTo(Player& player, const Chat_PrivateChat& command) {
    Demand(command.toRoleId != player.role.id, UNKOWN_ERROR);
    Player& other = Demand(player.server.Find(command.toRoleId), INGAME_NOT_FOUND_USER);
    if (other.role.shieldList.contains(player.role.id)) throw Refusal(CHAT_BLOCKED, "对方已屏蔽你");
    RIMMsg line = Line(player, command.content);
    line.convType = RIMConversationType::peer;
    line.oppId = other.role.id;
    for (Player* side : {&player, &other}) {
        Append(side->file.messages, line, MostLines * MostPartners);
        player.server.Push(side->role.id, RIM_NewMsgNotify{line});
    }
    GDChatInfo& today = player.role.chatInfo;  // whom he wrote to today keeps his place among the partners
    if (ResetPeriod::Daily().IsOver(DateTime::FromUnixSeconds(today.lastTime).ToLocal())) today.roleList.clear();
    today.lastTime = Now();
    if (!Has(today.roleList, other.role.id)) today.roleList.push_back(other.role.id);
}

int64_t PartnerOf(const Player& player, const RIMMsg& line) {
    return line.from.id == player.role.id ? line.oppId : line.from.id;
}

Chat_GetMessageR Read(const Channels& channels, Player& player, const Chat_GetMessage& command) {
    Chat_GetMessageR reply;
    for (const RIMMsg& line : player.file.messages | std::views::reverse) {
        int64_t partner = PartnerOf(player, line);
        if (reply.sessionIds.size() < MostPartners && !Has(reply.sessionIds, partner))
            reply.sessionIds.push_back(partner);
    }
    if (command.chatType == EMChatType::worldChat) {
        reply.messageList = Entry(channels, player.role.chatChannel);
    } else {
        std::ranges::copy_if(player.file.messages, std::back_inserter(reply.messageList),
                             [&](const RIMMsg& line) { return PartnerOf(player, line) == command.roleId; });
        auto& lines = reply.messageList;
        if (lines.size() > MostLines) lines.erase(lines.begin(), lines.end() - MostLines);
    }
    return reply;
}

void ToggleShield(Player& player, const Chat_ShieldRole& command) {
    auto& blocked = player.role.shieldList;
    if (blocked.erase(command.roleId)) return;
    Demand(blocked.size() < MostBlocked && player.server.Look(command.roleId), INGAME_NOT_FOUND_USER);
    blocked[command.roleId] = Now();
}

}  // namespace

void AddChatCommands(GameServer& server) {
    auto channels = std::make_shared<Channels>();
    server.On<Chat_WorldChat>(
        [=](Player& player, const Chat_WorldChat& command) { SayToAll(*channels, player, command); });
    server.On<Chat_PrivateChat>(SayTo);
    server.On<Chat_GetMessage>(
        [=](Player& player, const Chat_GetMessage& command) { return Read(*channels, player, command); });
    server.On<Chat_ChangeChannel>([](Player& player, const Chat_ChangeChannel& command) {
        Demand(command.channelId >= 1 && command.channelId <= LastChannel, UNKOWN_ERROR);
        player.role.chatChannel = command.channelId;
    });
    server.On<Chat_ShieldRole>(ToggleShield);

    // What this client never sends.
    server.On<RIM_GetConversationList>([](Player&, const RIM_GetConversationList&) {});
    server.On<RIM_GetHistory>([](Player&, const RIM_GetHistory&) {});
    server.On<RIM_SendMsg>([](Player&, const RIM_SendMsg&) {});
    server.On<RIM_DelConversation>([](Player&, const RIM_DelConversation&) {});
    server.On<Call_LiveCallback>([](Player&, const Call_LiveCallback&) {});
}

#include "Server/SamplePlayer.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Server/GameServer.h"

namespace {

constexpr int64_t MailLastsMs = 7 * 86'400'000;
constexpr const char* Partners[] = {"阿橙", "小满", "石头", "豆芽"};

void GiveGoods(Player& player) {
    GDRole& role = player.role;
    player.Grant(Rewards::List{
        {ItemType::Gold, 0, 20'000},
        {ItemType::Diamond, 0, 3000},
        {ItemType::Scroll, 0, 300},
        {ItemType::MythPoint, 0, 100},
        {ItemType::MythReset, 0, 1},
        {ItemType::RelicKey, 0, 10},
    });
    for (const Table::PlayerUnit& unit : Table::PlayerUnit::Items()) {
        if (!unit.IsMythical() || !unit.IsOwnable) continue;
        if (!role.IsUnitOwned(unit.Id)) player.Give({ItemType::Unit, unit.Id, 1});
        role.units[unit.Id].level = 2;
        break;
    }
    for (const Table::UnitSkin& skin : Table::UnitSkin::Items()) {
        if (!role.IsUnitOwned(skin.UnitId)) continue;
        player.Give({ItemType::Skin, skin.Id, 1});
        break;
    }
    for (const Table::ProfileFrame& frame : Table::ProfileFrame::Items()) {
        if (role.GetFrameItem(frame.Id)) continue;
        role.frameList.push_back({.id = frame.Id, .isRewarded = true, .expireTime = Now() + 60});
        break;
    }
    player.Offer(EShopTriggerType::UserLevel);
}

void AddBattle(GDRole& role) {
    GDBattleHistoryPlayerData he{.userId = std::to_string(role.id), .nickName = role.userInfo.name, .level = role.lv};
    GDBattleHistoryPlayerData computer{.userId = ComputerId, .nickName = "帮手", .level = role.lv};
    role.AddBattleHistory({.waveGroup = 1, .wave = 12, .score = 120'900, .amount = 0.6f, .players = {he, computer}});
}

void SendMails(Player& player) {
    auto send = [&](RMailMailType type, const char* title, const char* content, const Rewards::List& attached) {
        player.Send({.type = type, .title = title, .content = content, .expireAt = NowMs() + MailLastsMs}, attached);
    };
    send(RMailMailType::user, "欢迎来到营地", "一点见面礼，请收好。", {{ItemType::Gold, 0, 500}});
    send(RMailMailType::global, "营地公告", "今晚风大，记得关好栅栏。", {});
    send(RMailMailType::server, "维护补偿", "久等了！", {{ItemType::Diamond, 0, 50}, {ItemType::Scroll, 0, 10}});
}

void HearFromOthers(Player& player) {
    GameServer& server = player.server;
    std::string greeting = KivUtils::O2D(Chat_PrivateChat{.toRoleId = player.role.id, .content = "一起来一局？"});
    for (std::string name : Partners) {
        Player& other = server.Enroll("sample", "sample " + name);
        other.LogIn({});
        other.role.userInfo.name = name;
        server.Answer({other.role.id, WireName<Chat_PrivateChat>(), greeting});
    }
}

}  // namespace

void MakeSample(Player& player) {
    GiveGoods(player);
    AddBattle(player.role);
    SendMails(player);
    HearFromOthers(player);
}

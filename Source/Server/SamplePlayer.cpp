/*
 * Fills a player's account, and the server around it, with believable progress. MakeSample drives
 * it: it first finds or creates the extra players, then gives the player a name, goods, battles, a
 * stream, mail and chats. Many steps go through Run as real commands, while others write to the
 * role or file directly where a command would take too long or has no equivalent. The order
 * matters, since wave road claims need the battles before them, and the battles and chats need the
 * extras to exist.
 */
#include "Server/SamplePlayer.h"

#include "Data/Tables/Collection.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Engine/Files.h"
#include "Server/GameServer.h"

namespace {

constexpr int64_t MailKeepMs = 7 * 86'400'000;
constexpr int CoOpMode = 0, ComputerMode = 300, Normal = 1, Hard = 2;

struct Extra {
    const char* name;
    int level;
    const char* says;
};
// Neighbours in this list play together, and the first four write to the sample player.
constexpr Extra Extras[] = {
    {"阿橙", 41, "困难之路 60 波有人一起吗？"},
    {"小满", 38, "我来！等我先领一下体力"},
    {"石头", 33, "刚才连着祈愿失败七次，心都碎了"},
    {"豆芽", 30, "摸摸头，下一把就出传说"},
    {"月亮不打烊", 26, "新手求问：神话伙伴先养哪个比较好？钻石只够买一个，纠结了一晚上，有没有大佬指点一下"},
    {"Momo", 24, "先把牛仔神枪手升到 3 级，够用很久"},
    {"今天也要守住呀呀", 19, "终于过 50 波啦！"},
    {"老王", 17, "恭喜恭喜"},
    {"一只咸鱼", 12, "每日商店今天有五折卡，别忘了看"},
    {"糯米团子", 9, "谢谢刚才带我的大佬"},
    {"K", 6, "有人吗"},
    {"晚风", 4, "在的，一起来一局？"},
};
// Chat indexes the extras with this number minus one, so it must stay between 1 and the length of
// the list above.
constexpr size_t PrivatePartners = 4;

// The sample is built from real commands, so that it stays consistent with the rules.
template <class C>
void Run(Player& player, const C& command) {
    player.server.Answer({player.role.id, WireName<C>(), KivUtils::O2D(command)});
}

// Picks a varied but repeatable element.
template <class List>
auto Pick(const List& list, int64_t index) {
    return list[static_cast<size_t>(index) % list.size()];
}

// Derives all counts from the wave, so that they look plausible together. Wave 42 gives 126
// spawns, of them 10 epic, 4 legendary and 2 mythical, with 21 gambles and 3 missions.
GDPlayerContext Statistics(const std::string& userId, int wave, int64_t variation) {
    GDPlayerContext context{.userId = userId,
                            .spawnCount = wave * 3,
                            .epicSpawnCount = wave / 4,
                            .legendSpawnCount = wave / 10,
                            .mythicalSpawnCount = wave / 15,
                            .gambleCount = wave / 2,
                            .missionClearCount = wave / 12};
    auto myths = Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical);
    for (int i = 0; i < context.mythicalSpawnCount; ++i)
        context.mythUnitList.push_back({.unitId = Pick(myths, variation * 3 + i * 5)->Id});
    return context;
}

// A single player gets the computer as a team mate.
void PlayBattle(const std::vector<Player*>& team, int group, int wave) {
    InGame_Enter enter{.roomName = std::to_string(team[0]->server.NextId()),
                       .config = {.gameMode = team.size() == 1 ? ComputerMode : CoOpMode, .waveGroup = group}};
    InGame_Finish finish{.wave = wave, .isClear = wave == Table::Wave::GetMaxWave(group)};
    auto& contexts = finish.context.playerContexts;
    for (Player* player : team) {
        enter.playerIds.push_back(std::to_string(player->role.id));
        contexts.push_back(Statistics(enter.playerIds.back(), wave, player->role.id + group));
    }
    if (team.size() == 1) contexts.push_back(Statistics(ComputerId, wave, wave));

    // The whole team enters the same room before anyone finishes, so the battle has all its
    // members when the results arrive.
    for (Player* player : team) {
        // Adds the difference to 30, so a player with 12 gets 18 more, whatever earlier battles
        // have used up.
        player->role.AddItem(ItemType::Stamina, 30 - player->role.GetItemCount(ItemType::Stamina));
        Run(*player, enter);
        Run(*player, InGame_InitializeWave{});
    }
    // Ranges from 0.35 to 0.65. Wave 27 gives 27 % 7 = 6 and so 0.65 for the first player; the
    // exchange below leaves 0.35 for the second, and the two add up to 1.
    float share = 0.35f + 0.05f * static_cast<float>(wave % 7);
    for (Player* player : team) {
        if (player->file.battles.empty()) continue;
        GDInGame& battle = player->file.battles.front().progress;
        battle.currentWave = wave;
        battle.waveList.clear();
        // No wave is really played, so the progress is written by hand before the finish command.
        // The times vary from 12,000 to 28,000: the first of 42 waves gets 12 + 42 % 17 = 20,
        // times 1000.
        for (int i = 1; i <= wave; ++i) battle.waveList.push_back({i, 0, (12 + i * wave % 17) * 1000, true});
        finish.context.contributionAmount = std::exchange(share, 1 - share);
        Run(*player, finish);
    }
}

// Claims only the stops up to the given wave. MakeSample passes 30 after a battle that reached 42,
// so any stops in between stay claimable.
void ClaimWaveRoad(Player& player, int upToWave) {
    for (const Table::WaveRoad* stop : Table::WaveRoad::All(Normal)) {
        if (stop->Wave <= upToWave) Run(player, WavePass_RoadReward{stop->Id});
    }
}

// ---- the other players ----------------------------------------------------------------------------------------------

void SetUpExtra(Player& player, const Extra& extra) {
    GDRole& role = player.role;
    player.LogIn({});
    role.userInfo.name = extra.name;
    role.lv = extra.level;
    const auto& avatars = Table::Profile::Items();
    if (Table::Profile avatar = Pick(avatars, extra.level); !avatar.isCanView) role.currentProfileId = avatar.Id;
    if (extra.level > 15) role.currentFrameId = Pick(Table::ProfileFrame::Items(), extra.level).Id;
}

std::vector<Player*> FindOrCreateExtras(GameServer& server) {
    std::vector<Player*> extras;
    for (const Extra& extra : Extras) extras.push_back(&server.Enroll("sample", fmt::format("sample {}", extra.name)));
    // The first extra stands for all of them: once it has logged in, an earlier sample has set
    // them up, and their battles and chat lines are not repeated.
    if (extras[0]->HasLoggedIn()) return extras;

    for (size_t i = 0; i < extras.size(); ++i) SetUpExtra(*extras[i], Extras[i]);
    const int lastWave = Table::Wave::GetMaxWave(Normal);
    for (size_t i = 0; i + 1 < extras.size(); ++i) {
        // The first three pairs reach the last wave, and each later pair stops 7 waves earlier
        // than the one before: pair 3 at lastWave - 7, pair 10 at lastWave - 56.
        int wave = lastWave - 7 * std::max(0, static_cast<int>(i) - 2);
        PlayBattle({extras[i + 1], extras[i]}, Normal, wave);
        if (wave < lastWave) continue;
        // Both claim the whole normal road first, which is also what MoveMode demands before the
        // hard group. The three hard battles then end at waves 45, 54 and 63.
        for (Player* player : {extras[i], extras[i + 1]}) ClaimWaveRoad(*player, lastWave);
        PlayBattle({extras[i], extras[i + 1]}, Hard, 45 + 9 * static_cast<int>(i));
    }
    for (size_t i = 0; i < extras.size(); ++i)
        Run(*extras[i], Chat_WorldChat{.channelId = extras[i]->role.chatChannel, .content = Extras[i].says});
    return extras;
}

// ---- the sample player ----------------------------------------------------------------------------------------------

void GiveGoods(Player& player) {
    GDRole& role = player.role;
    player.Grant(Rewards::List{
        {ItemType::Exp, 0, 8000},
        {ItemType::PassPoint, 0, 4500},
        {ItemType::Gold, 0, 20'000},
        {ItemType::Diamond, 0, 3000},
        {ItemType::Scroll, 0, 300},
        {ItemType::MythPoint, 0, 100},
        {ItemType::MythReset, 0, 1},
        {ItemType::RelicKey, 0, 10},
    });
    for (const Table::PlayerUnit* unit : Table::PlayerUnit::GetDefaultUnits()) {
        // Higher grades get lower levels, and odd ids one less, but never below 1. A grade of
        // value 1 with an odd id gives 5 - 1 - 1 = 3.
        role.units[unit->Id].level = std::max(1, 5 - static_cast<int>(unit->Grade) - unit->Id % 2);
        role.AddUnit(unit->Id, unit->Id * 7 % 23);
    }
    int myth = Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical).front()->Id;
    player.Give({ItemType::Unit, myth, 1});
    role.units[myth].level = 2;
    for (const Table::Relic* relic : Table::Relic::Availiable()) {
        // Gives two of every five consecutive ids, in varying numbers: relic 6 passes with 6 % 5 =
        // 1 and comes 1 + 6 % 4 = 3 times.
        if (relic->Id % 5 < 2) player.Give({ItemType::Relic, relic->Id, 1 + relic->Id % 4});
    }
    player.Give({ItemType::Skin, Table::UnitSkin::Items().front().Id, 1});
    for (const Table::ProfileFrame& frame : Table::ProfileFrame::Items()) {
        if (frame.LimitTime > 0)
            FindOrAdd(role.frameList, frame.Id) = {.id = frame.Id, .isRewarded = true, .expireTime = Now() + 60};
    }
}

void SendMails(Player& player) {
    auto send = [&](RMailUserMail mail, const Rewards::List& attached) {
        mail.expireAt = NowMs() + MailKeepMs;
        player.Send(std::move(mail), attached);
    };
    send(
        {.type = RMailMailType::server, .title = "维护补偿", .content = "久等了！营地已经修整完毕，请收下这点心意。"},
        {{ItemType::Diamond, 0, 50}, {ItemType::Scroll, 0, 10}, {ItemType::Gold, 0, 2000}, {ItemType::Stamina, 0, 10}});
    send({.title = "举报已受理", .content = "谢谢你的反馈，我们会尽快处理。"}, {});
    send({.title = "上周的守护奖励", .content = "辛苦啦，这是你应得的。"}, {{ItemType::Gold, 0, 500}});
    // Claims the newest mail, so it must directly follow the sending of the one with the gold.
    Run(player, Mail_ClaimAttachment{player.file.mail.back().id});
    send(
        {.type = RMailMailType::global, .category = NoticeCategory, .title = "今晚有大风", .content = "记得关好栅栏。"},
        {});
}

void Chat(Player& player, const std::vector<Player*>& extras) {
    for (Player* partner : extras | std::views::take(PrivatePartners))
        Run(*partner, Chat_PrivateChat{.toRoleId = player.role.id, .content = "一起来一局？"});
    Player& last = *extras[PrivatePartners - 1];
    Run(player, Chat_PrivateChat{.toRoleId = last.role.id, .content = "好呀，我来开房间"});
    Run(last, Chat_PrivateChat{.toRoleId = player.role.id, .content = "把房间号发给我就行"});
    Run(player, Chat_WorldChat{.channelId = player.role.chatChannel, .content = "大家晚上好"});
}

}  // namespace

void UseSampleWorld(const std::filesystem::path& serverFolder) {
    std::filesystem::create_directories(serverFolder);
    // Replaces the whole settings file, so settings written there earlier are gone.
    ReplaceFile(serverFolder / "settings.json", R"({"samplePlayers": true})");
}

void MakeSample(Player& player) {
    player.server.WhileOffline(player, [&] {
        GDRole& role = player.role;
        std::vector<Player*> extras = FindOrCreateExtras(player.server);
        Run(player, Role_ChangeNickName{.nickName = "小守卫"});
        // The rename is refused as a duplicate when another sample player already has the name.
        // Appending the role's id then tells them apart.
        if (role.userInfo.name.empty()) role.userInfo.name = fmt::format("小守卫{}", role.id);
        Run(player, Role_SkipTutorial{});
        GiveGoods(player);

        PlayBattle({&player}, Normal, 18);
        PlayBattle({extras.back(), &player}, Normal, 27);
        PlayBattle({&player, extras[extras.size() / 2]}, Normal, 42);
        ClaimWaveRoad(player, 30);

        role.inviteCount = 3;
        // Opens the first two rows of the invitation rewards, as ClaimInvitation asks for more
        // invitations than the row's position.
        role.inviteInfo.inviteTimes = 2;
        Run(player, Role_StartLive{});
        // Moves the start back by 720 seconds, so the stop that follows counts 12 minutes without
        // any waiting.
        player.file.liveSince -= 12 * 60;
        Run(player, Role_StopLive{});
        SendMails(player);
        Chat(player, extras);
    });
}

// A player as the game server keeps him, and what commands do to him: pay, receive, be counted. They change his record
// as they like; the client is told afterwards what is different.
//     player.Pay(ItemType::Gold, cost);
//     reply.reward = player.Grant(row.Rewards);
// A command that refuses has changed nothing of its player, whatever it did before.
#pragma once

#include "Data/RewardRoll.h"
#include "Protocol/Commands.h"
#include "Protocol/ErrorCodes.h"

namespace Table {
struct GameLiveQuest;
}
class GameServer;

struct Refusal : std::runtime_error {
    EErrorCode code;
    // empty: the code's own
    explicit Refusal(EErrorCode code, const std::string& text = {}) : runtime_error(text), code(code) {}
};
inline void Demand(bool condition, EErrorCode otherwise) {
    if (!condition) throw Refusal(otherwise);
}
template <class T>
T& Demand(T* entry, EErrorCode otherwise = EErrorCode::TABLE_DATA_NOT_EXISTS) {
    if (!entry) throw Refusal(otherwise);
    return *entry;
}

inline constexpr auto ComputerId = "AIPlayer";  // of the team mate, in battles and in the history

struct BattleBonus {                    // for an ad after a battle
    int ratio = 0;                      // into GameConfig::BonusRatioValues
    std::vector<GDRewardData> rewards;  // of the battle
    std::optional<std::vector<GDRewardData>> given;
};

struct PlayerFile {
    GDRole role;
    GDBanInfo ban;
    int32_t seed = 0;                     // of the last roll
    std::vector<std::string> codes;       // redeemed
    OrderedMap<std::string, int> orders;  // not paid yet, with their products
    std::optional<GDInGame> battle;       // under way
    std::optional<BattleBonus> bonus;
    OrderedMap<int, GDRankingData> best;  // by wave group
    OrderedMap<int, int> offers;          // how often each came up by itself
    std::vector<RMailUserMail> mail;
    std::vector<RIMMsg> messages;  // private ones, sent and received
    std::vector<GDTipOffInfo> reports;
    int64_t mutedUntil = 0, liveSince = 0;  // in seconds
    int64_t lastLogin = 0;
};

class Player {
  public:
    Player(GameServer& server, PlayerFile file) : server(server), file(std::move(file)) {}
    Player(const Player&) = delete;

    GameServer& server;
    PlayerFile file;
    GDRole& role = file.role;

    void LogIn(const Role_Login& command);
    bool HasLoggedIn() const { return file.lastLogin != 0; }  // ever; until then his record is empty
    void Renew();                                             // what became due since the last command

    void Pay(int item, int64_t count);  // refuses when there is too little

    int32_t NextSeed();
    Rewards::List Roll(const std::vector<Reward>& rewards) { return Roll(rewards, NextSeed()); }
    Rewards::List Roll(const std::vector<Reward>& rewards, int32_t seed) const;
    using Given = std::vector<GDRewardData>;
    Given Grant(const std::vector<Reward>& rewards) { return Grant(Roll(rewards)); }
    Given Grant(const Rewards::List& rewards);
    GDRewardData Give(const FixedReward& reward);

    // For the tasks of the day, achievements and avatars.
    void Note(EQuest what, int64_t count = 1);
    void NoteTotal(EQuest what, int value);  // of what isn't added up
    void NoteAd();
    void NoteLevels();  // of all units and relics
    void NoteLive(const Table::GameLiveQuest& quest, int64_t count);
    using Fits = std::function<bool(const std::vector<float>& parameters)>;
    void Offer(EShopTriggerType why, const Fits& fits = [](const auto&) { return true; });  // what comes up by itself

    void Send(RMailUserMail mail, const Rewards::List& attached);
    void SendDailyPart(int subscription);  // what a product gives every day; others give nothing

    KivValue Changes();  // of his record, since the last time
    GDSimpleRole Card() const;

  private:
    void Complete();  // gives what every player has
    void RenewDay();
    void GainExp(int64_t exp);
    void GainPassPoints(int64_t points);
    void TellSteps(EQuest what);
    void TellItems();  // those that have changed without a reply to say so

    std::optional<GDRole> told;      // as the client has it
    OrderedMap<int, GDItem> pushed;  // since then

    friend GameServer;
    bool touched = false;  // since it was saved
    std::string saved;
};

int64_t Now();  // in seconds since 1970
int64_t NowMs();

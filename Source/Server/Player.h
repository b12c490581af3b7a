// A player on the game server, and the operations that commands share: paying, granting rewards, counting for quests.
// Commands edit the record freely; the reply carries the difference.
//     player.Pay(ItemType::Gold, cost);
//     reply.reward = player.Grant(row.Rewards);
// When a command is refused, all its changes to the sender's record are rolled back.
#pragma once

#include "Data/RewardRoll.h"
#include "Engine/Format.h"
#include "Engine/Time.h"
#include "Protocol/Commands.h"
#include "Protocol/ComputerId.h"
#include "Protocol/ErrorCodes.h"
#include "Protocol/MailCategory.h"

namespace Table {
struct GameLiveQuest;
struct ShopTrigger;
enum class QuestType;
}  // namespace Table
class GameServer;

struct Refusal : std::runtime_error {
    EErrorCode code;
    // An empty text selects the error code's default text.
    explicit Refusal(EErrorCode code, const std::string& text = {}) : runtime_error(text), code(code) {}
    // For a refusal that the code's text would describe wrongly. The key names a row of Table::Text.
    static Refusal WithText(EErrorCode code, const std::string& key, const std::vector<FormatValue>& values = {});
};
inline void Demand(bool condition, EErrorCode otherwise) {
    if (!condition) throw Refusal(otherwise);
}
template <class T>
T& Demand(T* entry, EErrorCode otherwise = EErrorCode::TABLE_DATA_NOT_EXISTS) {
    if (!entry) throw Refusal(otherwise);
    return *entry;
}

struct BattleRecord {  // A battle that the player has entered. Everybody in it has a record of their own.
    std::string roomName;
    GDInGame progress;
    std::vector<GDRoomPlayer> players;  // Those who have entered it, without their units and relics.
    std::vector<int> liveQuests;        // Those that the client has reported.
    bool isWon = false;
    std::optional<InGame_FinishR> answer;            // What it has paid. Until then, the player can return to it.
    std::optional<std::vector<GDRewardData>> bonus;  // The extra reward for watching an ad, once it has been claimed.
};

struct PlayerFile {
    GDRole role;
    GDBanInfo ban;
    std::vector<std::string> codes;       // Codes already redeemed.
    OrderedMap<std::string, int> orders;  // Unpaid orders and their products.
    std::vector<BattleRecord> battles;    // The most recent ones, the last one first.
    OrderedMap<int, GDRankingData> best;  // The best result of each wave group.
    OrderedMap<int, int> offers;          // How often each offer was triggered.
    std::vector<RMailUserMail> mail;
    std::vector<RIMMsg> messages;  // Private messages, sent and received.
    std::vector<GDTipOffInfo> reports;
    int64_t mutedUntil = 0, liveSince = 0;  // Unix seconds.
    int64_t lastLogin = 0;
    int64_t loginNumber = 0;              // Of the client to which the account belongs; see GameServer::Admit().
    OrderedMap<int, int> mailedDays;      // How many days' goods each running subscription has mailed.
    std::vector<std::string> paidOrders;  // The most recent ones.
};

class Player {
  public:
    Player(GameServer& server, PlayerFile file) : server(server), file(std::move(file)) {}
    Player(const Player&) = delete;

    GameServer& server;
    PlayerFile file;
    GDRole& role = file.role;

    void LogIn(const Role_Login& command);
    bool HasLoggedIn() const { return file.lastLogin != 0; }  // The record is empty until the first login.
    void Renew();                                             // Applies the resets that are due.
    // The guest has followed this player's invitation. A new player counts for the share quests, too, but only once.
    void CountInvitation(Player& guest, bool isNew);

    void Pay(int item, int64_t count);  // Refuses if the player has too few.

    int32_t rollSeed = 0;  // The seed of the current command's first roll, which replies tell the client.
    Rewards::List Roll(const std::vector<Reward>& rewards);
    Rewards::List Roll(const std::vector<Reward>& rewards, int32_t seed) const;
    using Given = std::vector<GDRewardData>;
    Given Grant(const std::vector<Reward>& rewards) { return Grant(Roll(rewards)); }
    Given Grant(const Rewards::List& rewards);
    GDRewardData Give(const FixedReward& reward);

    // Counts towards daily quests, achievements and avatars.
    void Count(EQuest what, int64_t count = 1);
    void SetCount(EQuest what, int value);  // Sets a counter that is a level or a best value, not a sum.
    void CountAd();
    void CountLevels();  // Updates the total unit and relic levels and the number of myth units.
    void CountLive(const Table::GameLiveQuest& quest, int64_t count);
    bool IsStreaming() const;
    // Counts for each live quest of this type whose condCount is at most `reached`.
    void CountLive(Table::QuestType type, int64_t count, int reached = 0);
    using Fits = std::function<bool(const std::vector<float>& parameters)>;
    void Offer(EShopTriggerType why, const Fits& fits = [](const auto&) { return true; });  // Triggers shop offers.
    void Offer(const Table::ShopTrigger& trigger);  // Unless it was shown or bought too often already.

    void Send(RMailUserMail mail, const Rewards::List& attached);
    void Send(int mailFormat, const Rewards::List& attached, int64_t category = MailCategory, int64_t createdAt = 0);
    void SendSubscriptionMail(int subscription, DateTime day);  // Mails the next day's goods; ignores other products.

    // Marks everything that the wave pass has reached as claimed, and returns it. `tracks` names one track for each of
    // these levels: 1 for the free one, 2 for the paid one or both.
    std::vector<Reward> TakePassRewards(OrderedMap<int, int>& tracks);

    KivValue Changes();  // The changes to the record since the last call.
    // Stores the client's own data. The reply must not repeat it, because the client may have changed it again.
    void SetConfig(const GDConfig& config);
    GDSimpleRole Summary() const;
    std::string DisplayName() const;  // What others see; a placeholder until the player has chosen a name.

  private:
    void AddDefaults();  // Adds the items, units and avatars that every player has.
    void CorrectTimes();
    void MailPaidGoods();
    void RenewDay();
    void GainExp(int64_t exp);
    void GainPassPoints(int64_t points);
    void PushAchievements(EQuest what);
    void PushItemChanges();  // Pushes item changes that no reply has carried.

    std::optional<GDRole> synced;    // The record as the client has it.
    OrderedMap<int, GDItem> pushed;  // Item changes pushed since the last reply.

    friend GameServer;
    std::string saved;
    RealSeconds saveAt;   // The earliest time for the next attempt after a failed save.
    int64_t session = 0;  // The session in which role_login was last sent.
};

int64_t Now();  // Unix seconds.
int64_t NowMs();

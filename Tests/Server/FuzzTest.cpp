// Fuzz tests: the server against arbitrary commands, and the client's record against arbitrary server data.
#include <set>

#include "Data/TableInfo.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Engine/Assets/Assets.h"
#include "Engine/MainLoop.h"
#include "Mutator.h"
#include "Rpc/KivBytes.h"
#include "Seeds.h"
#include "Server/LocalServers.h"
#include "Server/SamplePlayer.h"

namespace {

using Numbers = std::vector<int64_t>;

// The member pointer names both the table and its column, so a call such as
// IdsOf(&Table::Relic::Id) needs no template arguments.
template <class Row, class Id>
Numbers IdsOf(Id Row::* id) {
    Numbers ids;
    for (const Row& row : Row::Items()) ids.push_back(static_cast<int64_t>(row.*id));
    return ids;
}

// Generates commands from their record types. Most values are plausible, so that the rules behind the first check are
// reached; the rest are extremes or have the wrong type.
class Forger {
  public:
    // The likely values are read from the tables while a Forger is constructed, so
    // TableSheetHelper::LoadTable must have run by then. Only references are kept: chance and
    // server must outlive the forger.
    Forger(Mutator& chance, GameServer& server) : chance(chance), server(server) {}

    // Leaves the sender and the command name in members, because the recursive Value and its
    // helpers choose by them. The root record passes through Value like any field, so now and then
    // the whole body is an odd value.
    std::string Forge(const Player& sender, const std::string& name, const TypeInfo& record) {
        player = &sender;
        command = name;
        // Drawn once per command. A record with three plain fields takes four draws, one for
        // itself and one per field: at 200 about 98% of such commands hold no odd value, at 5
        // about 41%.
        oddness = OneIn(4) ? 5 : 200;
        std::string bytes = KivUtils::B2D(Value(record, ""));
        return OneIn(20) ? chance.Mutate(bytes, {bytes}) : bytes;
    }

  private:
    using Kind = TypeInfo::Kind;

    bool OneIn(size_t odds) { return chance.Below(odds) == 0; }
    template <class T>
    T Any(const std::vector<T>& list) {
        // An empty list gives a default value instead of an index into nothing; a player without
        // mail thus yields the id of a default mail.
        return list.empty() ? T() : list[chance.Below(list.size())];
    }
    // Relies on the round's three players having consecutive ids: if the first is 10001, this
    // gives 10001 to 10003.
    int64_t AnyRole() { return server.Players().begin()->first + static_cast<int64_t>(chance.Below(3)); }

    KivValue Value(const TypeInfo& type, const std::string& member) {
        // Comes first and applies at every level, so lists, map entries and nested records can
        // turn odd as well as plain fields.
        if (OneIn(oddness)) return Odd();
        if (member == "playerIds") return Team();
        switch (type.kind) {
            case Kind::Bool: return OneIn(2);
            case Kind::Float: return static_cast<double>(chance.Below(11)) / 10;
            case Kind::Text: return Text(member);
            case Kind::Record: {
                KivDocument members;
                for (const FieldInfo& field : type.fields) {
                    members[std::string(field.name)] = Value(field.type(), std::string(field.name));
                }
                return members;
            }
            case Kind::List: {
                KivArray items(chance.Below(3));
                // Items keep the name of their list, so that the numbers in mailIds are still
                // drawn from the player's mail.
                for (KivValue& item : items) item = Value(type.item(), member);
                return items;
            }
            case Kind::Map: {
                KivDocument entries;
                // Draws up to three entries; equal keys fall together. The map's name chooses the
                // keys, while the values get no name and so take the general choices.
                for (size_t i = chance.Below(4); i > 0; --i) {
                    entries[std::to_string(Number(member))] = Value(type.item(), "");
                }
                return entries;
            }
            default: return Number(member);
        }
    }

    KivValue Odd() {
        return Any<KivValue>({{},
                              -1,
                              0,
                              INT32_MAX,
                              INT32_MIN,
                              INT64_MAX,
                              INT64_MIN,
                              NAN,
                              1e300,
                              "",
                              "10001",
                              "010001",
                              "\xff\xfe",
                              "<b>{0}</b>",
                              std::string(3000, 'x'),
                              KivArray{1, "x"},
                              KivDocument{{"a", 1}}});
    }

    KivValue Team() {
        // The set drops a duplicate: sender 10002 with a drawn 10002 makes a team of one, with
        // 10001 a team of two in ascending order.
        std::set<int64_t> roles{player->role.id, AnyRole()};
        KivArray ids;
        for (int64_t role : roles) ids.push_back(std::to_string(role));
        return ids;
    }

    std::string Text(const std::string& member) {
        if (member == "userId") return std::to_string(AnyRole());
        // A real token for the sender, since a random one would never get past the token check.
        // Forging ends before Ask takes its snapshot, so whatever Admit changes isn't blamed on
        // the command.
        if (member == "token") return server.Admit(*player).roleToken;
        if (member == "roomName" || member == "roomId") return Any<std::string>({"", "14711"});
        if (member == "info") {
            // Signed with the server's own key, so that logins get beyond the signature check.
            std::string sign = Publisher::SignLogin(player->role.platformUId, server.settings.publisherKey);
            return fmt::format(R"({{"encryptCombUser":"{}","sign":"{}"}})", player->role.platformUId, sign);
        }
        // GIFT is the code that Restart configures, and "bad" is a word that the chat masks.
        return Any<std::string>({"", "GIFT", "Milo", "旅人甲", "a bad day", fmt::format("p{}", chance.Below(1000))});
    }

    int64_t Number(const std::string& member) {
        if (member.starts_with("roleId") || member == "toRoleId" || member == "inviteUid") return AnyRole();
        if (member == "mailId" || member == "mailIds") return Any(player->file.mail).id;
        // configId and TableDataId mean a different table in each command, so the command's name
        // is looked up instead: configId in relic_upgrade draws a relic's id.
        auto known = likely.find(member == "configId" || member == "TableDataId" ? command : member);
        if (known != likely.end()) return Any(known->second);
        if (member == "configId" && command.starts_with("unit_")) return Any(likely["unitId"]);
        // Favours small numbers but still leaves their range: 0 comes up in about 14 of 100 draws,
        // 39 in one of 80.
        return static_cast<int64_t>(chance.Below(OneIn(2) ? 4 : 40));
    }

    Mutator& chance;
    GameServer& server;
    const Player* player = nullptr;
    std::string command;
    size_t oddness = 1;
    // Repeated entries weigh the draw: gameMode is 0 in three of seven cases.
    std::map<std::string, Numbers> likely = {
        // By member name; for configId and TableDataId, by command name.
        {"gameMode", {0, 0, 0, 100, 101, 103, 300}},
        {"waveGroup", {1, 1, 2}},
        {"rankType", {1, 2}},
        {"channelId", {1, 2}},
        {"category", {0}},
        {"startAt", {0}},
        {"remainingMonsterCount", {-1, 0, 30}},
        {"wave", {1, 2, 3, 10, 20, Table::Wave::GetMaxWave(1), Table::Wave::GetMaxWave(2)}},
        {"unitId", IdsOf(&Table::PlayerUnit::Id)},
        {"profileUnlockInfos", IdsOf(&Table::PlayerUnit::Id)},
        {"skinId", IdsOf(&Table::UnitSkin::Id)},
        {"profileId", IdsOf(&Table::Profile::Id)},
        {"frameId", IdsOf(&Table::ProfileFrame::Id)},
        {"tutorialId", IdsOf(&Table::Tutorial::Id)},
        {"monsterConfigId", IdsOf(&Table::Monster::Id)},
        {"quest", IdsOf(&Table::SocialQuest::Id)},
        {"relic_upgrade", IdsOf(&Table::Relic::Id)},
        {"shop_buyproduct", IdsOf(&Table::ShopProduct::Id)},
        {"shop_createorder", IdsOf(&Table::ShopProduct::Id)},
        {"role_claiminvitereward", IdsOf(&Table::InviteReward::Id)},
        {"ingame_setlivequest", IdsOf(&Table::GameLiveQuest::id)},
        {"quest_livequestreward", IdsOf(&Table::GameLiveQuest::id)},
        {"quest_dailyreward", IdsOf(&Table::DailyQuest::Id)},
        {"quest_dailyboxreward", IdsOf(&Table::DailyQuestReward::Id)},
        {"quest_achievementreward", IdsOf(&Table::AchievementQuest::Id)},
        {"quest_socialreward", IdsOf(&Table::SocialQuest::Id)},
        {"quest_sharequestreward", IdsOf(&Table::ShareQuest::Id)},
        {"wavepass_roadreward", IdsOf(&Table::WaveRoad::Id)},
        {"setunitlevelreq", IdsOf(&Table::PlayerUnit::Id)},
        {"setreliclevelreq", IdsOf(&Table::Relic::Id)},
        {"showtriggerpackagereq", IdsOf(&Table::ShopTrigger::Id)},
    };
};

// Uses the shipped content.
struct Fuzz : testing::Test {
    // Declared before the server so that it is destroyed after it.
    MainLoop loop;
    Own<GameServer> server;
    std::map<std::string, int> granted;  // How often each command succeeded.

    Fuzz() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }

    // A fixed clock and fixed rolls make a seed repeatable. granted and copies survive a restart:
    // the counts add up over all rounds, and a role's copy starts afresh at its next role_login.
    void Restart() {
        loop.SetUtcMicroseconds(DateTime::Of(2026, 3, 4, 12, 0, 0, DateTime::Kind::China)->UnixMs() * 1000);
        server = Make<GameServer>(GameServerSettings{.development = true, .codes = {{"GIFT", "[102,100,100]"}}});
        server->newSeed = SeededRolls(1);  // So that a seed of FUZZ_SEED replays its rewards too.
    }

    // Gives the player resources, so that most commands can succeed.
    void GiveResources(Player& player, Mutator& chance) {
        GDRole& role = player.role;
        auto any = [&](const auto& rows) { return rows[chance.Below(rows.size())].Id; };
        switch (chance.Below(8)) {
            case 0: return MakeSample(player);
            case 1: return role.AddItem(ItemType::Stamina, 50);
            case 2: return role.AddRelic(any(Table::Relic::Items()), 20);
            case 3: return void(player.Give({ItemType::Unit, any(Table::PlayerUnit::Items()), 20}));
            // The chained assignment raises inviteTimes by two and then copies it, so both
            // counters end up equal.
            case 4: return void(role.inviteCount = role.inviteInfo.inviteTimes += 2);
            case 5:
                for (const Table::WaveRoad* stop : Table::WaveRoad::All(1)) {
                    // True in 39 of 40 cases, which leaves only a few stops unclaimed.
                    bool isClaimed = chance.Below(40) > 0;
                    FindOrAdd(role.waveRoadRewarded, stop->Id, &GDWaveRoadItem::configId).isRewarded = isClaimed;
                }
                return;
            case 6:  // Makes one-time rewards available again.
                role.tutorialList.clear();
                role.waveRoadRewarded.clear();
                role.isFirstPurchaseRewarded = false;
                player.file.codes.clear();
                return;
            // Pays all open orders, then buys what was paid. The loop ends because Paid takes the
            // order out of the file; the id is copied first, as the original goes with it.
            default:
                while (!player.file.orders.empty()) server->Paid(std::string(player.file.orders.begin()->first));
                // Runs over a copy, because each purchase may change orderList.
                for (const GDOrderItem& paid : std::vector(role.orderList)) {
                    Ask(player, "shop_buyproduct", KivUtils::O2D(Shop_BuyProduct{paid.goodsId}));
                }
        }
    }

    // Either the command succeeds and the client's copy matches the record, or it is refused and changes nothing.
    void Ask(Player& player, const std::string& command, const std::string& body) {
        SCOPED_TRACE(command + " " + LogText(body).substr(0, 1000));
        // Brings the record up to date under the server's clock before the snapshot. Otherwise a
        // change that was merely due by time would look like the work of a refused command.
        if (player.HasLoggedIn()) {
            ResetCalculator::ClockScope serverClock(DateTime::UtcNow, server->timeOffset);
            player.Renew();
        }
        // Covers all players, since a command can also touch somebody other than its sender.
        auto everybody = [&] {
            std::string files;
            for (const auto& [id, one] : server->Players()) files += KivUtils::O2D(one.file);
            return files;
        };
        std::string before = everybody();
        int levels = player.role.GetTotalUnitLevel();
        std::optional<RpcAnswer> answer = server->Answer({player.role.id, command, body});
        if (answer && answer->code != 0) {
            ASSERT_FALSE(EnumName(static_cast<EErrorCode>(answer->code)).empty()) << answer->code;
            ASSERT_TRUE(answer->code > RpcCode::Skip && !answer->error.empty());
            // A plain comparison keeps the encoded files out of the failure message. ASSERT only
            // leaves Ask; the round stops because its loop looks at HasFailure.
            ASSERT_TRUE(everybody() == before);
            return;
        }
        // No answer at all counts as success too; only a code other than 0 is a refusal.
        ++granted[command];
        GDRole& role = player.role;
        if (role.GetTotalUnitLevel() != levels && player.HasLoggedIn()) {
            ASSERT_EQ(Find(role.achievementQuest.questList, &GDAchievementQuestItem::id, EQuest::TotalUnitLevel)->count,
                      role.GetTotalUnitLevel());
        }
        for (const auto& [id, item] : role.items) ASSERT_GE(item.quantity, 0) << id;
        for (const auto& [id, unit] : role.units) ASSERT_GE(unit.quantity, 0) << id;
        for (const auto& [id, relic] : role.relics) ASSERT_GE(relic.quantity, 0) << id;
        // Only answers that carry the role are merged. Such an answer must bring everything that
        // has changed since the last one, including what GiveResources wrote directly, or the
        // comparison below fails.
        if (!answer || !KivUtils::D2B(answer->body).AsDocument()->contains("role")) return;
        DataRoot& copy = copies[role.id];
        if (command == "role_login") copy = {};
        if (command == "role_saveconfig") copy.role.config = role.config;  // The client saves what it already has.
        KivUtils::D2O(answer->body, copy);
        ASSERT_TRUE(copy.role == role) << KivUtils::B2J(KivUtils::Difference(copy.role, role));
    }
    // The record that each player's client would hold, by role id.
    std::map<int64_t, DataRoot> copies;
};

TEST_F(Fuzz, ServerSurvivesArbitraryCommands) {
    std::map<std::string, const TypeInfo*> commands;
    auto round = [&](Mutator& chance) {
        Restart();
        // Belongs to the new server and is kept outside the lambda, because neverGranted reads it
        // after the last round.
        commands = server->Commands();
        std::vector<Player*> players;
        for (const char* user : {"first", "second", "third"}) players.push_back(&server->Enroll("test", user));
        Forger forger(chance, *server);
        for (int i = 0; i < 30'000 && !HasFailure(); ++i) {
            Player& player = *players[chance.Below(players.size())];
            const auto& [name, record] = *std::next(commands.begin(), static_cast<int>(chance.Below(commands.size())));
            if (name == WireName<IUserRpc::DeleteAccountReq>() && chance.Below(20)) continue;  // Little could grow.
            Ask(player, name, forger.Forge(player, name, *record));
            // As if over HTTP.
            if (chance.Below(100) == 0) server->Answer({0, name, forger.Forge(player, name, *record)});
            if (chance.Below(50) == 0 && player.HasLoggedIn()) GiveResources(player, chance);
            if (chance.Below(50) == 0) loop.Step(RealSeconds(static_cast<double>(chance.Below(100))));
            if (chance.Below(1000) == 0) {  // Days pass, or the clock is set back.
                // Gives -20 to 179 hours. The cast comes before the subtraction, which would wrap
                // around in an unsigned type.
                int64_t hours = static_cast<int64_t>(chance.Below(200)) - 20;
                loop.SetUtcMicroseconds(loop.UtcMicroseconds() + hours * 3'600'000'000);
            }
        }
        for (Player* player : players) EXPECT_EQ(KivUtils::D2O<PlayerFile>(KivUtils::O2D(player->file)), player->file);
    };
    PlaySeeds(round);

    // Every command must succeed at least once. One short round may miss a rare one.
    const std::vector<std::string> alwaysRefused{"login_uploadmanifest", "payment_createorder"};
    auto neverGranted = [&] {
        std::vector<std::string> names;
        for (const auto& [name, record] : commands)
            if (!granted[name]) names.push_back(name);
        return names;
    };
    Mutator more;
    more.random.seed(1);
    // Up to three more rounds share one generator, so each differs from the last; they stop as
    // soon as only the expected names are left.
    for (int i = 0; i < 3 && neverGranted() != alwaysRefused; ++i) round(more);
    EXPECT_EQ(neverGranted(), alwaysRefused);
}

// Replaces some numbers of a record by extremes.
void Distort(KivValue& value, Mutator& chance) {
    constexpr int64_t extremes[] = {-1, 0, INT32_MAX, INT32_MIN, INT64_MAX, INT64_MIN};
    if (KivDocument* members = value.AsDocument()) {
        for (auto& [name, member] : *members) Distort(member, chance);
    } else if (KivArray* items = value.AsArray()) {
        for (KivValue& item : *items) Distort(item, chance);
    } else if (chance.Below(10) == 0) {
        // Anything that is neither a document nor a list gets here, so texts and flags can become
        // numbers too.
        value = extremes[chance.Below(std::size(extremes))];
    }
}

// Runs the queries and resets that screens run on a record.
void RunQueries(GDRole& role) {
    // The results are dropped: what counts is that each call returns, whatever keys and numbers
    // the record holds.
    for (const auto& [key, unit] : role.units) {
        // A distorted unit.id can differ from the key it is stored under, so both are tried.
        for (int id : {key, unit.id}) {
            role.CanUpgrade(id);
            role.IsUnitNew(id);
            role.IsUnitSkinNew(id);
            role.GetUnitCurrentSkin(id);
        }
    }
    for (const auto& [id, relic] : role.relics) role.RelicCanUpgrade(id);
    for (auto& [id, item] : role.items) item.Refill();
    for (auto& [id, product] : role.shopProducts) {
        role.CanBuyProduct(id);
        ResetCalculator::Reset(product);
    }
    for (const GDDailyShopItem& slot : role.dailyShop) role.GetPrice(slot.id);
    for (const GDShopTriggerItem& offer : role.shopTriggers) offer.CanShowTrigger();
    for (const GDLinkShopItem& steps : role.linkShop) steps.GetEndDate();
    for (const GDAchievementQuestItem& quest : role.achievementQuest.questList) quest.CanReward();
    for (const auto& [key, count] : role.statistics) role.GetStatisticsByWeek(key);
    role.GetTotalUnitLevel();
    role.wavePass.LastWavePassForcusIndex();
    role.ResetInviteReward();
    ResetCalculator::Reset(role);
    ResetCalculator::Reset(role.dailyQuest);
    ResetCalculator::Reset(role.weekShop);
    ResetCalculator::Reset(role.wavePass);
}

TEST_F(Fuzz, ClientRecordSurvivesArbitraryServerData) {
    QuietConsole quiet;
    Restart();
    Player& player = server->Enroll("test", "first");
    player.LogIn({});
    MakeSample(player);
    for (const char* command : {"role_dailyluck", "wavepass_boost", "wavepass_reward"}) {
        Ask(player, command, std::string(EmptyRecord));
    }
    Ask(player, "shop_buyproduct", KivUtils::O2D(Shop_BuyProduct{Table::ShopConfig::Get().FreeGoldProductId}));
    const KivValue whole = KivUtils::O2B(DataRoot{player.role});
    PlaySeeds([&](Mutator& chance) {
        // Kept for all 500 merges, so that damage piles up. A merge that throws may have changed a
        // part already, and the queries run on that as well.
        DataRoot root;
        int merged = 0;
        for (int i = 0; i < 500; ++i) {
            KivValue received = whole;
            Distort(received, chance);
            std::string bytes = KivUtils::B2D(received);
            try {
                KivUtils::D2O(chance.Mutate(bytes, {bytes}), root);
                ++merged;
            } catch (const KivError&) {
            }
            RunQueries(root.role);
        }
        // Makes sure that a fair share of the records gets decoded; otherwise the queries would
        // hardly see any distorted data.
        EXPECT_GT(merged, 100);
    });
}

}  // namespace

// player-days [BATTLES [DAYS [SEED [videos]]]]
// Simulates the first days of a player who pays no money. The computer really plays the battles, and the game server's
// commands grant, sell and upgrade everything in between. Prints each evening's progress, what is left over, and how
// many upgrades lack nothing but gold. With "videos", the player also watches those that bring rewards.
#include <fmt/format.h>

#include "ComputerPlay.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/MailCategory.h"
#include "Server/GameServer.h"

namespace {

constexpr int Normal = 1, Hard = 2;
constexpr int MinutesBetweenBattles = 60;

class PlayerDays {
  public:
    PlayerDays(int seed, bool watchesVideos) : watchesVideos(watchesVideos), server(Make<GameServer>()) {
        Service<Random>().Seed(static_cast<uint64_t>(seed));
        server->newSeed = [] { return Service<Random>().Range(1, INT32_MAX); };
        player = &server->Enroll("player-days", "player");
        Ask(Role_Login{});
        for (const Table::Tutorial& tutorial : Table::Tutorial::Items())
            Ask(Role_CompleteTutorial{static_cast<int>(tutorial.Id)});
    }

    const GDRole& Role() const { return player->role; }

    void BeginDay() {
        Ask(Role_Login{});
        const auto& shop = Table::ShopConfig::Get();
        for (int product : shop.DailyShopFreeProductIds) BuyUnlessVideo(product);
        for (int product : {shop.FreeGoldProductId, shop.AdsGoldProductId, shop.RelicBoxIds.back()})
            BuyUnlessVideo(product);
        for (const Table::ShopProduct* step : Table::Shop::GetProducts(GrowingShop)) BuyUnlessVideo(step->Id);
        if (watchesVideos) Ask(Role_DailyLuck{});
        Spend();
    }

    // Plays on normal until all of its road's rewards are claimed, which opens hard. Returns whether it was won.
    bool PlayBattle() {
        int waveGroup = Role().IsWaveRoadAllRewarded(Normal) ? Hard : Normal;
        if (watchesVideos && !Role().IsBoost()) Ask(WavePass_Boost{});
        bool isWon = Fight(waveGroup);
        if (watchesVideos) Ask(InGame_ClaimBonusReward{});
        Claim();
        Spend();
        return isWon;
    }

    int UpgradesWithoutGold() const {
        int waiting = 0;
        for (const Upgrade& upgrade : Upgrades()) waiting += upgrade.gold > Role().GetItemCount(ItemType::Gold);
        return waiting;
    }

  private:
    static constexpr int GrowingShop = 1000;

    // Sends a command. Returns none if the server refuses it.
    template <class C>
    std::optional<typename C::Reply> Ask(const C& command) {
        auto answer = server->Answer({player->role.id, WireName<C>(), KivUtils::O2D(command)});
        if (!answer || answer->code != 0) return std::nullopt;
        return KivUtils::D2O<typename C::Reply>(answer->body);
    }

    bool BuyUnlessVideo(int id) {
        const Table::ShopProduct* product = Table::ShopProduct::Get(id);
        bool isVideo = product->PayType == EShopProductPayType::Ads;
        return (!isVideo || watchesVideos) && Ask(Shop_BuyProduct{id}).has_value();
    }

    bool Fight(int waveGroup) {
        MainLoop& ours = Loop();
        match::Client client({.config = {.gameMode = PracticeMode, .waveGroup = waveGroup, .maxPlayers = 1},
                              .players = {match::Participant(std::to_string(Role().id))},
                              .seed = Service<Random>().Next()});
        UseLoop battle(&client.loop);
        OutGameClient::Instance().root->role = Role();
        Sender::Default().answer = [&](const std::string& command, std::string_view body) {
            UseLoop here(&ours);
            RpcAnswer reply = server->Answer({player->role.id, command, body}).value_or(RpcAnswer());
            return ServerMsg{.cmd = command, .code = reply.code, .error = reply.error, .body = BinaryOf(reply.body)};
        };
        client.Begin();
        return ComputerPlay(client).isWon;
    }

    void Claim() {
        for (const Table::DailyQuest& quest : Table::DailyQuest::Items())
            Ask(Quest_DailyReward{static_cast<int>(quest.Id)});
        for (const Table::DailyQuestReward& box : Table::DailyQuestReward::Items()) Ask(Quest_DailyBoxReward{box.Id});
        for (const Table::WaveRoad& stop : Table::WaveRoad::Items()) Ask(WavePass_RoadReward{stop.Id});
        Ask(Quest_AchievementAllReward{});
        Ask(WavePass_Reward{});
        Ask(Mail_ClaimAllAttachment{MailCategory});
    }

    // Spends all scrolls and relic keys, saves diamonds for myth units, and gold goes to the cheapest upgrade.
    void Spend() {
        constexpr size_t BoxForAKey = 1;
        while (Ask(Unit_Recruit{1})) {
        }
        while (Ask(Shop_BuyProduct{Table::ShopConfig::Get().RelicBoxIds[BoxForAKey]})) {
        }
        BuyMyths();
        for (auto upgrades = Upgrades(); !upgrades.empty(); upgrades = Upgrades()) {
            const Upgrade& cheapest = *std::ranges::min_element(upgrades, {}, &Upgrade::gold);
            if (cheapest.isRelic ? !Ask(Relic_Upgrade{cheapest.id}) : !Ask(Unit_Upgrade{cheapest.id})) break;
        }
    }

    void BuyMyths() {
        std::vector<const Table::MythicalUnit*> myths;
        for (const Table::MythicalUnit& myth : Table::MythicalUnit::Items()) {
            if (!Role().IsUnitOwned(myth.Id) && Role().IsUnitUnlocked(myth.Id)) myths.push_back(&myth);
        }
        std::ranges::stable_sort(myths, {}, &Table::MythicalUnit::Price);
        for (const Table::MythicalUnit* myth : myths) Ask(Unit_Buy{myth->Id});
    }

    struct Upgrade {
        int id, gold;
        bool isRelic;
    };
    std::vector<Upgrade> Upgrades() const {  // Those for which everything but the gold is there.
        std::vector<Upgrade> all;
        for (const auto& [id, unit] : Role().units) {
            const Table::PlayerUnit* row = Table::PlayerUnit::Get(id);
            if (!row || unit.level < 1 || unit.level >= Table::UnitConfig::GetMaxLevel(row->Grade)) continue;
            int cards = row->IsMythical() ? Role().GetItemCount(ItemType::MythPoint) : unit.quantity;
            if (cards >= Table::UnitConfig::GetNeedCount(row->Grade, unit.level))
                all.push_back({id, Table::UnitConfig::GetNeedGoldCost(row->Grade, unit.level), false});
        }
        for (const auto& [id, relic] : Role().relics) {
            if (relic.level < 1 || relic.level >= Table::RelicConfig::GetMaxLevel()) continue;
            if (relic.quantity >= Table::RelicConfig::GetNeedCount(relic.level))
                all.push_back({id, Table::RelicConfig::GetNeedGoldCost(relic.level), true});
        }
        return all;
    }

    bool watchesVideos;
    Own<GameServer> server;
    Player* player = nullptr;
};

void PrintDay(int day, const PlayerDays& days, const std::array<int, 2>& won) {
    const GDRole& role = days.Role();
    auto count = [&](int item) { return role.GetItemCount(item); };
    auto myths = Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical);
    auto owned = std::ranges::count_if(myths, [&](const auto* unit) { return role.IsUnitOwned(unit->Id); });
    fmt::print("{:3}  {:6} {:4}  {:4} {:4}  {:4}  {:5}  {:5} {:5} {:6} {:6}  {:6} {:8} {:5} {:8}\n", day,
               role.GetOrNewWaveGroup(Normal).bestWave, won[0], role.GetOrNewWaveGroup(Hard).bestWave, won[1],
               role.wavePass.wavePassLevel, role.lv, role.GetTotalUnitLevel(), owned, role.relics.size(),
               role.GetTotalRelicLevel(), count(ItemType::Gold), count(ItemType::Diamond), count(ItemType::MythPoint),
               days.UpgradesWithoutGold());
    std::fflush(stdout);
}

}  // namespace

int main(int count, char** words) {
    auto word = [&](int at, int otherwise) { return count > at ? std::stoi(words[at]) : otherwise; };
    int battles = word(1, 3), lastDay = word(2, 28), seed = word(3, 1);
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    Log::SetConsole(LogLevel::Error);
    auto morning = *DateTime::Of(2026, 3, 2, 8, 0, 0, DateTime::Kind::China);
    auto setClock = [&](int day, int minutes) {
        loop.SetUtcMicroseconds((morning.UnixSeconds() + day * 86400 + minutes * 60) * 1'000'000);
    };
    setClock(0, 0);
    PlayerDays days(seed, count > 4);
    fmt::print(
        "day  normal  won  hard  won  pass  level  units myths relics levels    gold diamonds myth+ need gold\n");
    std::array<int, 2> won{}, firstWin{};
    int fullPass = 0;
    for (int day = 1; day <= lastDay; ++day) {
        setClock(day - 1, 0);
        days.BeginDay();
        for (int battle = 0; battle < battles; ++battle) {
            setClock(day - 1, battle * MinutesBetweenBattles);
            size_t isHard = days.Role().IsWaveRoadAllRewarded(Normal);
            if (!days.PlayBattle()) continue;
            ++won[isHard];
            if (!firstWin[isHard]) firstWin[isHard] = day;
        }
        if (!fullPass && days.Role().wavePass.wavePassLevel >= Table::WavePass::GetMaxLevel()) fullPass = day;
        PrintDay(day, days, won);
    }
    auto onDay = [](int day) { return day ? fmt::format("on day {}", day) : std::string("not"); };
    fmt::print("normal won {}, hard {}, pass full {}\n", onDay(firstWin[0]), onDay(firstWin[1]), onDay(fullPass));
}

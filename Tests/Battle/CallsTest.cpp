// Whatever the other device sends: it acts for nobody but its own player, and wild values do nothing.
#include <gtest/gtest.h>

#include <limits>

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/WaveRewardController.h"
#include "Match.h"

namespace {

constexpr float Nan = std::numeric_limits<float>::quiet_NaN();

struct Sent {
    const char* what;
    void (*send)(InGameController& match, NetPlayer& self, Ref<NetPlayer> other);  // by the second player, who isn't the host
};

const Sent Calls[] = {
    {"a summon for the other", [](auto& match, auto&, auto other) { match.Rpc_Spawn(other->UserId, 5); }},
    {"a summon of a unit by name", [](auto& match, auto& self, auto) { match.Rpc_Spawn(self.UserId, -5001); }},
    {"a summon for nobody", [](auto& match, auto&, auto) { match.Rpc_Spawn("nobody", 5); }},
    {"a gamble for the other", [](auto& match, auto&, auto other) { match.Rpc_GamblingSpawn(other->UserId, EUnitGradeType::Rare, 5); }},
    {"a gamble for no grade", [](auto& match, auto& self, auto) { match.Rpc_GamblingSpawn(self.UserId, static_cast<EUnitGradeType>(99), 5); }},
    {"a free gamble for the other", [](auto& match, auto&, auto other) { match.Rpc_GamblingReward(other->UserId, EUnitGradeType::Epic, 5); }},
    {"a myth for the other", [](auto& match, auto&, auto other) { match.Rpc_MythicalSpawn(other, 5001); }},
    {"a myth for nobody", [](auto& match, auto&, auto) { match.Rpc_MythicalSpawn(nullptr, -1); }},
    {"a purchase for the other", [](auto& match, auto&, auto other) { match.Rpc_BuyUnitShopSpawn(other, 1001); }},
    {"a purchase of nothing", [](auto& match, auto& self, auto) { match.Rpc_BuyUnitShopSpawn(Ref(self), -7); }},
    {"a boss for the other", [](auto& match, auto&, auto other) { match.Rpc_SpawnChallengeMonster(other, 101); }},
    {"a boss that there isn't", [](auto& match, auto& self, auto) { match.Rpc_SpawnChallengeMonster(Ref(self), 123456); }},
    {"a pause in the other's name", [](auto& match, auto&, auto) { match.Rpc_InGamePause(PlayerId{1}, true); }},
    {"a unit out of nothing", [](auto& match, auto& self, auto) { match.Rpc_SpawnPlayerCheat(self.UserId, 5001); }},
    {"a monster out of nothing", [](auto& match, auto&, auto) { match.Rpc_SpawnMonsterCheat(1003, 1); }},
    {"coins for the other", [](auto&, auto&, auto other) { other->Rpc_AddPoint(1000); }},
    {"special points for the other", [](auto&, auto&, auto other) { other->Rpc_AddSpecialPoint(1000); }},
    {"more coins with each wave", [](auto&, auto&, auto other) { other->Rpc_AddWaveAddPoint(1000); }},
    {"coins that are no number", [](auto&, auto& self, auto) { self.Rpc_AddPoint(Nan); }},
    {"a merge for the other", [](auto&, auto&, auto other) { BoardController::Instance()->Rpc_Upgrade(other->UserId, 0, 5); }},
    {"a sale for the other", [](auto&, auto&, auto other) { BoardController::Instance()->Rpc_Sell(other->UserId, 0, 5); }},
    {"a sale off the board", [](auto&, auto& self, auto) { BoardController::Instance()->Rpc_Sell(self.UserId, 1 << 30, 5); }},
    {"a hunt for the other", [](auto&, auto&, auto other) { BoardController::Instance()->Rpc_Hunt(other, 0); }},
    {"a reward for the other", [](auto&, auto&, auto other) { WaveRewardController::Instance()->Rpc_SelectUnitReward(other, 0); }},
    {"a reward that isn't offered", [](auto&, auto& self, auto) { WaveRewardController::Instance()->Rpc_SelectUnitReward(Ref(self), -5); }},
};

std::string Summary(match::Client& client) {
    return client.Do([&] {
        std::string all = fmt::format("speed {}, {} objects;", client.loop.TimeScale(), ClientSession::Runner()->Objects().size());
        for (const NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
            all += fmt::format(" {}: {} {} {} {}, {} summons, {} units;", player->UserId.Get(), player->Point.Get(), player->SpecialPoint.Get(),
                               player->WaveAddPoint.Get(), player->WaveAddSpecialPoint.Get(), player->SpawnCount.Get(), player->GetCount());
        }
        return all;
    });
}

TEST(Calls, OfTheWrongPeerAndWithWildValuesChangeNothing) {
    CoOp battle;
    for (match::Client* client : {&battle.first, &battle.second}) client->Summon(1005);
    battle.Run(1);
    bool secondHosts = battle.second.Do([] { return ClientSession::Runner()->Host(); });
    ASSERT_FALSE(secondHosts);
    std::string before = Summary(battle.first);
    for (const Sent& call : Calls) {
        battle.second.Do([&] { call.send(*InGameController::Instance(), *PlayerContainer::LocalPlayer(), PlayerContainer::OtherPlayer()); });
        battle.Run(0.1f);
        EXPECT_EQ(Summary(battle.first), before) << call.what;
        EXPECT_EQ(Summary(battle.second), before) << call.what;
    }
    battle.second.Do([] { InGameController::Instance()->Rpc_Spawn(PlayerContainer::LocalPlayer()->UserId, 5); });
    battle.Run(0.1f);
    EXPECT_NE(Summary(battle.first), before) << "his own summon";
}

}  // namespace

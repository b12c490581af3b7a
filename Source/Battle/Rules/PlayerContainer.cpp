/*
 * Keeps the users who joined and their player objects, and applies to all players what the rules
 * award. A user is first added by id, then spawned, and AddNetPlayer puts the object on the list
 * that lookups, grants and sums walk. Grants work out an amount for each player and book it in the
 * Ledger, on the match's owner only. Sums can be read on any peer, since they only add up the
 * players' current values.
 */
#include "Battle/Rules/PlayerContainer.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Ledger.h"
#include "Battle/Rules/Relics.h"

namespace {

struct LocalId {
    std::string userId;
};

// If each peer granted for itself, every award would be booked once per peer. Validity is tested
// first because there may be no controller to ask.
bool Grants() { return InGameController::IsValid() && InGameController::Instance()->Mine(); }

// Loops over a fresh list of pointers, so the callback may add players without disturbing the
// loop. Without a world it does nothing, which is why the sums are then 0.
template <class F>
void ForEach(F&& f) {
    if (!BattleWorld::Current()) return;
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) f(*player);
}
// The member pointer selects the currency. The amount is computed per player, so relics and
// balances can make it differ between them.
template <class F>
void Grant(F&& amount, void (Ledger::*add)(NetPlayer&, float)) {
    if (Grants()) ForEach([&](NetPlayer& player) { (Ledger::Instance()->*add)(player, amount(player)); });
}
// The caller chooses how a player is matched to the group: by their own side for bonuses, by the
// side they fight for penalties.
template <class F>
float Sum(int group, int (NetPlayer::*groupOf)() const, F&& value) {
    float sum = 0;
    ForEach([&](const NetPlayer& player) {
        if ((player.*groupOf)() == group) sum += value(player);
    });
    return sum;
}

}  // namespace

void PlayerContainer::SetLocalId(std::string userId) { Service<LocalId>().userId = std::move(userId); }
const std::string& PlayerContainer::GetLocalId() { return Service<LocalId>().userId; }

NetPlayer* PlayerContainer::LocalPlayer() {
    return BattleWorld::Current() ? Controllers::GetOrNew<PlayerContainer>().GetNetPlayer(GetLocalId()) : nullptr;
}
NetPlayer* PlayerContainer::OtherPlayer() {
    NetPlayer* other = nullptr;
    // Takes the first player who is not local, and stays null while there is none.
    ForEach([&](NetPlayer& player) {
        if (!other && !player.IsLocalPlayer()) other = &player;
    });
    return other;
}
BoardObject* PlayerContainer::LocalBoard() { return LocalPlayer() ? LocalPlayer()->Board() : nullptr; }

NetPlayer* PlayerContainer::Actor(const Caller& caller, const Ref<NetPlayer>& player) {
    // The reference is tested first because the other two checks read the player. The sender is
    // checked against the player's own user id, not against an id that came with the call.
    return player && player->IsMine() && caller.MayActFor(player->UserId.Get()) ? player.Get() : nullptr;
}
NetPlayer* PlayerContainer::Actor(const Caller& caller, std::string_view userId) {
    return Actor(caller, Ref<NetPlayer>(Controllers::GetOrNew<PlayerContainer>().GetNetPlayer(userId)));
}

// ---- membership -----------------------------------------------------------------------------------------------------

void PlayerContainer::AddPlayer(PlayerId player, std::string userId) { joined[std::move(userId)] = player; }

void PlayerContainer::RemovePlayer(std::string_view userId) {
    if (auto found = joined.find(userId); found != joined.end()) joined.erase(found);
}

std::vector<std::string> PlayerContainer::GetPlayerIds() const {
    std::vector<std::pair<PlayerId, std::string>> byPlayer;
    for (const auto& [user, player] : joined) byPlayer.emplace_back(player, user);
    // The map is ordered by user id, so the pairs are sorted to get the order of player ids
    // instead: users "a" with 2 and "b" with 1 give b, a.
    std::ranges::sort(byPlayer);
    std::vector<std::string> ids;
    for (auto& [player, user] : byPlayer) ids.push_back(std::move(user));
    return ids;
}

Task<bool> PlayerContainer::TrySpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before) {
    if (!joined.contains(userId)) co_return false;
    co_await SpawnPlayer(std::move(userId), std::move(before));
    co_return true;
}

Task<> PlayerContainer::SpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before) {
    // The id is set before the caller's callback runs, so the callback can already read it. Both
    // are captured by copy, as the spawn may use them later.
    auto setUp = [=](NetObject& object) {
        auto& player = *object.Part<NetPlayer>();
        player.UserId = userId;
        if (before) before(player);
    };
    co_await BattleWorld::Current()->Runner().Spawn(PlayerTemplatePath, {.user = userId, .before = setUp});
}

void PlayerContainer::AddNetPlayer(NetPlayer& player) {
    // Compares user ids, not objects. References that have become empty don't count, so a user
    // whose object is gone can be added again.
    if (!GetNetPlayer(player.UserId.Get())) players.emplace_back(player);
}

NetPlayer* PlayerContainer::GetNetPlayer(std::string_view userId) const {
    for (const Ref<NetPlayer>& player : players)
        if (player && player->UserId == userId) return player.Get();
    return nullptr;
}

std::vector<NetPlayer*> PlayerContainer::GetNetPlayers() const {
    std::vector<NetPlayer*> all;
    for (const Ref<NetPlayer>& player : players)
        if (player) all.push_back(player.Get());
    return all;
}

// ---- grants ---------------------------------------------------------------------------------------------------------

void PlayerContainer::AddPoint(float point) {
    Grant([&](NetPlayer&) { return point; }, &Ledger::AddPoint);
    // Stands outside the grant, so it also runs on peers that grant nothing.
    Screens().Refresh();
}
void PlayerContainer::AddSpecialPoint(float point) {
    Grant([&](NetPlayer&) { return point; }, &Ledger::AddSpecialPoint);
}
void PlayerContainer::AddKillPoint(float point) {
    Grant([&](NetPlayer& player) { return player.Relic().PlusKillPoint + point; }, &Ledger::AddPoint);
}
void PlayerContainer::AddRoundPoint(float point) {
    // Interest is taken from the balance before this grant. With 200 coins, a rate of 0.1, a relic
    // bonus of 10, a wave bonus of 5 and 30 points, the player gets 5 + (20 + 40) = 65.
    auto amount = [&](NetPlayer& player) {
        float interest = player.Point * player.Relic().PlusInterestPercentage;
        return player.WaveAddPoint + (interest + (player.Relic().PlusRoundPoint + point));
    };
    Grant(amount, &Ledger::AddPoint);
}
void PlayerContainer::AddRoundSpecialPoint() {
    Grant([](NetPlayer& player) { return player.WaveAddSpecialPoint.Get(); }, &Ledger::AddSpecialPoint);
}
void PlayerContainer::AddRelicSpecialPoint() {
    Grant([](NetPlayer& player) { return player.Relic().Plus10RoundSpecialPoint; }, &Ledger::AddSpecialPoint);
}
void PlayerContainer::AddMissionPoint(float point) {
    // The relic value multiplies the whole reward, so 1 leaves it unchanged and 0 would pay
    // nothing.
    Grant([&](NetPlayer& player) { return player.Relic().PlusMissionRewardPercentage * point; }, &Ledger::AddPoint);
}
void PlayerContainer::AddMissionSpecialPoint(float point) {
    Grant(
        [&](NetPlayer& player) {
            // The flat bonus is added before scaling: a factor of 1.5 with 2 + 4 points pays 9,
            // not 8.
            const PlayerRelicStatus& relic = player.Relic();
            return relic.PlusMissionRewardPercentage * (relic.PlusMissionClearSpecialPoint + point);
        },
        &Ledger::AddSpecialPoint);
}
void PlayerContainer::ResetWaveReward() {
    // Uses the player's call instead of writing the flag, since the flag belongs to the player's
    // own peer.
    if (Grants()) ForEach([](NetPlayer& player) { player.Rpc_ResetWaveReward(); });
}
void PlayerContainer::AddNewbeePoint(float point) {  // Rewards the partner of a beginner.
    if (!Grants()) return;
    auto all = Controllers::GetOrNew<PlayerContainer>().GetNetPlayers();
    // Pays at most one player, the first who is not a newcomer. Nobody is paid if there is no
    // newcomer, or if all are newcomers.
    if (std::ranges::none_of(all, [](const NetPlayer* player) { return player->IsFirstEnter.Get(); })) return;
    for (NetPlayer* player : all)
        if (!player->IsFirstEnter) return Ledger::Instance()->AddPoint(*player, point);
}

// ---- sums -----------------------------------------------------------------------------------------------------------

int PlayerContainer::GetDeadCount() {
    int sum = 0;
    ForEach([&](const NetPlayer& player) { sum += player.Relic().PlusDeadCount; });
    return sum;
}
float PlayerContainer::GetGlobalAttackDamageValue(int group) {
    return Sum(group, &NetPlayer::AllyGroupId, [](const NetPlayer& player) { return player.GlobalAttackDamage.Get(); });
}
float PlayerContainer::GetGlobalAttackSpeedValue(int group) {
    return Sum(group, &NetPlayer::AllyGroupId, [](const NetPlayer& player) { return player.GlobalAttackSpeed.Get(); });
}
float PlayerContainer::GetGlobalRegenSpValue(int group) {
    return Sum(group, &NetPlayer::AllyGroupId, [](const NetPlayer& player) { return player.GlobalRegenSp.Get(); });
}
float PlayerContainer::GetGlobalSlowValue(int group) {
    // The group here is the side that suffers the penalty. The relic's part is added on reading
    // and is not contained in the player's own total.
    return Sum(group, &NetPlayer::TargetGroupId,
               [](const NetPlayer& player) { return player.GlobalSlow + player.Relic().PlusGlobalSlowValue; });
}
float PlayerContainer::GetGlobalDefenseValue(int group) {
    return Sum(group, &NetPlayer::TargetGroupId,
               [](const NetPlayer& player) { return player.GlobalDefense + player.Relic().PlusGlobalDefenseValue; });
}

// ---- at the start ---------------------------------------------------------------------------------------------------

bool PlayerContainer::ShowFastButton() {
    NetPlayer* local = LocalPlayer();
    if (!ClientSession::IsSetUp() || !local) return false;
    auto all = Controllers::GetOrNew<PlayerContainer>().GetNetPlayers();
    // Unless all players have the pass, each one's own pass decides. If all have it, only the one
    // with the highest level qualifies, and a tie goes to the earlier in the list. The list can't
    // be empty here, because the local player was found.
    if (!std::ranges::all_of(all, [](const NetPlayer* player) { return player->HasVVIP.Get(); })) return local->HasVVIP;
    return *std::ranges::max_element(all, {}, [](const NetPlayer* player) { return player->Level.Get(); }) == local;
}

bool PlayerContainer::IsFriendNewbeePlayer() {
    bool newcomer = false;
    // The local player is left out, so their own first match doesn't count.
    ForEach([&](const NetPlayer& player) { newcomer |= player.IsFirstEnter && !player.IsLocalPlayer(); });
    return newcomer;
}

/*
 * Collects, for each barrier, the ids of the users who have reached it, and lets coroutines wait
 * until all listed players are among them. Ready sends an RPC with the barrier's type;
 * GlobalRpc::Ready files the caller's id under that type, and WaitAllReady resumes once the list
 * is covered. PlayerJoin works only while the session is connecting and fills the PlayerContainer
 * instead.
 */
#include "Session/ReadyContainer.h"

#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Log.h"
#include "Session/GameSession.h"

void ReadyContainer::SetReady(PlayerReadyType type, std::string userId) { reached[type].insert(std::move(userId)); }

void ReadyContainer::Forget(std::string_view userId) {
    for (auto& [type, users] : reached) users.erase(std::string(userId));
}

bool ReadyContainer::IsReady(PlayerReadyType type, const std::string& userId) const {
    auto there = reached.find(type);
    return !players.empty() && there != reached.end() && there->second.contains(userId);
}

bool ReadyContainer::IsAllReady(PlayerReadyType type) const {
    // The test for an empty list is needed because all_of is true for no elements: without it, the
    // barrier would open before SetUp.
    return !players.empty() && std::ranges::all_of(players, [&](const auto& id) { return IsReady(type, id); });
}

Task<> ReadyContainer::WaitReady(PlayerReadyType type, std::string userId) {
    co_await Until([&] { return IsReady(type, userId); });
}

Task<> ReadyContainer::WaitAllReady(PlayerReadyType type) {
    co_await Until([this, type] { return IsAllReady(type); });
}

Task<> ReadyContainer::Ready(PlayerReadyType type) {
    BattleWorld::Current()->Runner().Common().Part<GlobalRpc>()->Rpc_Ready(type);
    co_await WaitAllReady(type);
    Log::Info("All Ready : {}", EnumName(type));
}

void GlobalRpc::PlayerJoin(const Caller& caller, std::string roomName) {
    GameSession* session = GameSession::Current();
    if (!session || session->GetGameState() != GameSession::State::Connect) return;  // The list of players is final.
    Controllers::GetOrNew<PlayerContainer>().AddPlayer(caller.player, std::string(caller.user));
    if (caller.host && !roomName.empty()) session->roomName = std::move(roomName);
}

void GlobalRpc::Ready(const Caller& caller, PlayerReadyType type) {
    Controllers::GetOrNew<ReadyContainer>().SetReady(type, std::string(caller.user));
}

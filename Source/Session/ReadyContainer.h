// The barriers before a battle starts. A player who reaches one notifies the others and waits for them.
//     co_await Controllers::GetOrNew<ReadyContainer>().Ready(PlayerReadyType::SceneLoaded);
#pragma once

#include <map>
#include <set>

#include "Battle/World.h"

enum class PlayerReadyType { SceneLoaded, JoinedPlayer, SpawendPlayer, GameInitialize };  // Not in chronological order.

class ReadyContainer final : public Controllers::Controller {
  public:
    void SetUp(std::vector<std::string> userIds) { players = std::move(userIds); }  // The users to wait for.
    void SetReady(PlayerReadyType type, std::string userId);                        // May be called before SetUp.
    void Forget(std::string_view userId);                                           // The user has left.
    bool IsReady(PlayerReadyType type, const std::string& userId) const;            // False before SetUp.
    bool IsAllReady(PlayerReadyType type) const;
    Task<> WaitReady(PlayerReadyType type, std::string userId);
    Task<> WaitAllReady(PlayerReadyType type);
    Task<> Ready(PlayerReadyType type);  // Marks the local player ready and waits for the others.

  private:
    std::vector<std::string> players;
    std::map<PlayerReadyType, std::set<std::string>> reached;
};

// Session-wide calls that belong to no spawned object. It is a part of Runner::Common().
class GlobalRpc final : public Behaviour {
  public:
    Call<std::string> Rpc_PlayerJoin{this, &GlobalRpc::PlayerJoin, From::Any};  // The host passes the room name.
    Call<PlayerReadyType> Rpc_Ready{this, &GlobalRpc::Ready, From::Any};

  private:  // The user comes from the Caller, so no peer can speak for another.
    void PlayerJoin(const Caller& caller, std::string roomName);
    void Ready(const Caller& caller, PlayerReadyType type);
};

// Before a battle starts, its players meet at a few stages: whoever has reached one tells the others and waits for
// them.
//     co_await Controllers::GetOrNew<ReadyContainer>().Ready(PlayerReadyType::SceneLoaded);
#pragma once

#include <map>
#include <set>

#include "Battle/World.h"

enum class PlayerReadyType { SceneLoaded, JoinedPlayer, SpawendPlayer, GameInitialize };  // not in the order of time

class ReadyContainer final : public Controllers::Controller {
  public:
    void SetUp(std::vector<std::string> userIds) { players = std::move(userIds); }  // who is waited for
    void SetReady(PlayerReadyType type, std::string userId);                        // may come before SetUp
    bool IsAllReady(PlayerReadyType type) const;
    Task<> Ready(PlayerReadyType type);  // of the player before the screen

  private:
    std::vector<std::string> players;
    std::map<PlayerReadyType, std::set<std::string>> reached;
};

// What peers tell each other outside of any object: a part of what every peer has from the start.
class GlobalRpc final : public Behaviour {
  public:
    Call<std::string> Rpc_PlayerJoin{this, &GlobalRpc::PlayerJoin, From::Any};  // the room's name, from the host
    Call<PlayerReadyType> Rpc_Ready{this, &GlobalRpc::Ready, From::Any};

  private:  // who calls is known: nobody speaks for another one
    void PlayerJoin(const Caller& caller, std::string roomName);
    void Ready(const Caller& caller, PlayerReadyType type);
};

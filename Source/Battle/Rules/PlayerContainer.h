// The players of the match: the local player, the other one, and the grants that go to all of them.
#pragma once

#include <map>

#include "Battle/Rules/NetPlayer.h"

class PlayerContainer final : public Controllers::Controller {
  public:
    static constexpr auto PlayerTemplatePath = "NetPlayer/NetPlayer";

    static void SetLocalId(std::string userId);  // Set before a match and kept until the next.
    static const std::string& GetLocalId();
    static NetPlayer* LocalPlayer();  // Null until the local player is spawned.
    static NetPlayer* OtherPlayer();
    static BoardObject* LocalBoard();

    // The first line of every action call. Returns the player on the peer that owns them, and null on other peers or
    // when the sender may not act for them.
    static NetPlayer* Actor(const Caller& caller, const Ref<NetPlayer>& player);
    static NetPlayer* Actor(const Caller& caller, std::string_view userId);

    // ---- the users who have joined the session, and their player objects
    void AddPlayer(PlayerId player, std::string userId);
    void RemovePlayer(std::string_view userId);  // Only before the match.
    std::vector<std::string> GetPlayerIds() const;
    int GetJoinedCount() const { return static_cast<int>(joined.size()); }
    // Returns false if the user has not joined.
    Task<bool> TrySpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before);
    Task<> SpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before);
    void AddNetPlayer(NetPlayer& player);  // A second object for the same user is ignored.
    NetPlayer* GetNetPlayer(std::string_view userId) const;
    std::vector<NetPlayer*> GetNetPlayers() const;  // In spawn order.
    int GetPlayerCount() const { return static_cast<int>(GetNetPlayers().size()); }

    // ---- grants to every player, through the Ledger; they do nothing except on the match's owner
    static void AddPoint(float point);
    static void AddSpecialPoint(float point);
    static void AddKillPoint(float point);
    static void AddRoundPoint(float point);
    static void AddRoundSpecialPoint();
    static void AddRelicSpecialPoint();
    static void AddNewbeePoint(float point);
    static void AddMissionPoint(float point);
    static void AddMissionSpecialPoint(float point);
    static void ResetWaveReward();

    // ---- sums over the players of a group; 0 between matches
    static int GetDeadCount();
    static float GetGlobalAttackDamageValue(int allyGroupId);
    static float GetGlobalAttackSpeedValue(int allyGroupId);
    static float GetGlobalRegenSpValue(int allyGroupId);
    static float GetGlobalSlowValue(int targetGroupId);
    static float GetGlobalDefenseValue(int targetGroupId);

    static bool ShowFastButton();
    static bool IsFriendNewbeePlayer();

  private:
    std::map<std::string, PlayerId, std::less<>> joined;
    std::vector<Ref<NetPlayer>> players;
};

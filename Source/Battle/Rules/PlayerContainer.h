// The players of the match: who sits here, who else plays, and what is granted to all of them at once.
#pragma once

#include <map>

#include "Battle/Rules/NetPlayer.h"

class PlayerContainer final : public Controllers::Controller {
  public:
    static constexpr auto PlayerTemplatePath = "NetPlayer/NetPlayer";

    static void SetLocalId(std::string userId);  // before the match; stays until the next
    static const std::string& GetLocalId();
    static NetPlayer* LocalPlayer();  // null while there is none
    static NetPlayer* OtherPlayer();
    static BoardObject* LocalBoard();

    // The opening line of every call by which a player acts: he, where his own peer runs it. Null elsewhere, and when
    // the sender may not act for him.
    static NetPlayer* Actor(const Caller& caller, const Ref<NetPlayer>& player);
    static NetPlayer* Actor(const Caller& caller, std::string_view userId);

    // ---- who has joined the session, and whose player object stands on the field
    void AddPlayer(PlayerId player, std::string userId);
    std::vector<std::string> GetPlayerIds() const;
    int GetJoinedCount() const { return static_cast<int>(joined.size()); }
    Task<bool> TrySpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before);  // false: he has not joined
    Task<> SpawnPlayer(std::string userId, std::function<void(NetPlayer&)> before);
    void AddNetPlayer(NetPlayer& player);  // the first of a user stays
    NetPlayer* GetNetPlayer(std::string_view userId) const;
    std::vector<NetPlayer*> GetNetPlayers() const;  // in the order in which they came
    int GetPlayerCount() const { return static_cast<int>(GetNetPlayers().size()); }

    // ---- to every player; only the match's own peer grants, elsewhere these do nothing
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

// The interface through which the rules of a match drive the UI. The battle page implements it. The default
// implementation completes every operation immediately, so a match can run headless. The rules only ever ask it for a
// player's choice.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Data/Enums.h"
#include "Engine/Geometry.h"
#include "Engine/Task.h"

class BoardCellObject;
class NetPlayer;
struct UnitDamageWrapper;
struct GameResult;
namespace Table {
struct Mission;
struct Monster;
struct PlayerUnit;
struct WaveReward;
}  // namespace Table

enum class EPointType { Point, SpecialPoint, SelectPoint };

class BattleScreens {
  public:
    virtual ~BattleScreens() = default;
    static BattleScreens& None();
    static BattleScreens*& OfClient();  // The UI for this client's battles; null when headless.

    virtual bool Watched() const { return false; }  // Whether the field is drawn and its sounds are played.

    // The page
    virtual Task<> Load() { co_return; }  // Builds the page, still hidden.
    virtual bool Loaded() const { return true; }
    virtual Task<> Show() { co_return; }  // Plays its opening animation.
    virtual void Refresh() {}             // Redraws everything, for both players.

    // The bottom bar: the local player's counters
    virtual void RefreshButtons() {}
    virtual void RefreshPoint() {}
    virtual void RefreshMissions() {}
    virtual void RefreshGlobalBuff(std::string_view /*property, or "all"*/) {}
    virtual void PlayFullPopulation() {}
    virtual void PlayNotEnouphPoint(EPointType) {}
    virtual void PlayPlusPointEffect(float /*point*/) {}
    virtual void PlayPlusCoinEffect(float /*special points*/) {}
    virtual void ShowPerformanceTip(bool) {}
    virtual Vec2 SpawnTrallPosition() const { return {}; }  // Where the trail of a summoned unit starts.

    // The top bar: waves, enemies, bosses
    virtual void RefreshTopDisplay() {}
    virtual void RefreshTimer(float /*seconds left*/, bool /*boss wave*/) {}
    virtual void ShowEnemyCount() {}
    virtual void ShowBossTimer(bool) {}
    virtual void HideEmergency() {}
    virtual void RefreshChallenge() {}
    virtual void HideChallengeButton() {}
    virtual bool ChallengeButtonShown() const { return true; }

    // The hunt
    virtual void ShowHuntButton(bool) {}
    virtual void RefreshDungeonTimer(float /*seconds left*/) {}
    virtual void RefreshHuntStep() {}
    virtual void RefreshHuntHp(int64_t /*hp*/, int64_t /*max hp*/, bool /*a new monster*/) {}
    virtual void RefreshDeal(int64_t /*own*/, int64_t /*other*/) {}
    virtual bool HuntPopupShown() const { return false; }
    virtual void SuccessHunt() {}
    virtual void ClearHunt() {}
    virtual Vec2 HuntPosition() const { return {}; }  // Where the trail of a unit sent to the hunt ends.

    // Banners. Each task lasts as long as its banner; those queued by InGameAnimation are shown one at a time.
    virtual Task<> Started(bool /*with a newcomer*/) { co_return; }
    virtual Task<> DungeonStarted(float /*seconds*/) { co_return; }
    virtual Task<> WaveStarted(int /*wave*/, bool /*boss*/) { co_return; }
    virtual Task<> MythSpawned(NetPlayer&, const Table::PlayerUnit&, int /*its other form*/) { co_return; }
    virtual Task<> LuckySpawned(NetPlayer&, EUnitGradeType, float /*percentage*/) { co_return; }
    virtual Task<> Cleared(std::string /*title*/, EPointType, int /*count*/, bool /*in record time*/) { co_return; }
    virtual Task<> MissionCleared(const Table::Mission&, EPointType, int /*count*/, int /*extra special points*/) {
        co_return;
    }
    virtual Task<> DungeonRewarded(EPointType, int /*count*/, int /*extra special points*/) { co_return; }
    virtual Task<> GameOver(std::string /*view*/, const Table::Monster*, int /*monster limit*/) { co_return; }

    // Messages
    virtual void Message(const std::string& /*text with markup*/) {}  // Shows up to five; the oldest is removed.
    virtual void Chat(NetPlayer&, const std::string& /*text, as the player wrote it*/) {}
    virtual void Wait(float /*seconds left for the partner to rejoin; negative ends the wait*/) {}
    virtual void ShowStall(std::string_view /*text key of what the battle waits for; empty if for nothing*/) {}

    // Prompts. The rules continue with the answer, or without one after a timeout.
    virtual Task<> GambleRolled(EUnitGradeType, const Table::PlayerUnit* /*unit won, or null*/,
                                const Table::PlayerUnit* /*consolation unit, or null*/, bool /*is a wave reward*/) {
        co_return;  // Completes when the wheel stops; the unit is spawned then.
    }
    // A challenge reward; the unit is spawned afterwards.
    virtual Task<> RandomUnitDrawn(const Table::PlayerUnit&) { co_return; }
    // Returns the chosen index, -1 to reroll for coins, or an index past the end for no unit.
    virtual Task<int> SelectUnit(std::vector<const Table::PlayerUnit*> /*choice*/) { co_return 0; }
    virtual void OfferWaveReward(NetPlayer&, const Table::WaveReward&,
                                 std::vector<const Table::PlayerUnit*> /*choice*/) {}
    virtual void RefreshWaveReward(float /*seconds left*/) {}
    // The card that the local player has marked: an index into the choice, past its end for the gamble, or -1 for none.
    virtual int MarkedWaveReward() const { return -1; }
    virtual void HideWaveReward() {}
    virtual void AwaitResult(bool) {}                            // The server's answer is late, or has arrived.
    virtual Task<> ShowResult(const GameResult&) { co_return; }  // Completes when the player closes it.

    // On the field
    // Returns false if the number was skipped because the field is too crowded.
    virtual bool ShowDamage(Vec2, const UnitDamageWrapper&) { return true; }
    virtual void ShowGain(Vec2, EPointType, float /*count*/) {}
    virtual void Select(BoardCellObject*) {}  // Also shows its units' details; null clears the selection.
    virtual void RefreshSelection() {}        // The units in the selected cell may have changed.
    virtual void HideUnitInformation() {}
};

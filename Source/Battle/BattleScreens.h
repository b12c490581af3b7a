// All that the rules of a match say to whoever watches it. The battle page answers it; where nobody looks, every
// operation completes at once, so a whole match runs without a screen. Rules never ask screens for anything but a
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
    static BattleScreens*& OfClient();  // who will look at the client's battles; null: nobody

    virtual bool Watched() const { return false; }  // somebody sees the field and hears it

    // The page
    virtual Task<> Load() { co_return; }  // makes it, unseen
    virtual bool Loaded() const { return true; }
    virtual Task<> Show() { co_return; }  // with its animation
    virtual void Refresh() {}             // all of it, for both players

    // Counters of the local player, at the bottom
    virtual void RefreshButtons() {}
    virtual void RefreshPoint() {}
    virtual void RefreshMissions() {}
    virtual void RefreshGlobalBuff(std::string_view /*property, or "all"*/) {}
    virtual void PlayFullPopulation() {}
    virtual void PlayNotEnouphPoint(EPointType) {}  // SpecialPoint: for a gamble
    virtual void PlayPlusPointEffect(float /*point*/) {}
    virtual void PlayPlusCoinEffect(float /*special points*/) {}
    virtual void ShowPerformanceTip(bool) {}
    virtual Vec2 SpawnTrallPosition() const { return {}; }  // where the trail of a summoned unit starts

    // The top: waves, enemies, bosses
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
    virtual void RefreshHuntHp(int64_t /*hp*/, int64_t /*most*/, bool /*a new monster*/) {}
    virtual void RefreshDeal(int64_t /*own*/, int64_t /*other*/) {}
    virtual bool HuntPopupShown() const { return false; }
    virtual void SuccessHunt() {}
    virtual void ClearHunt() {}
    virtual void PlayHuntSlot(int /*slot*/, bool /*enters*/) {}
    virtual Vec2 HuntPosition() const { return {}; }  // where the trail of a hunter ends

    // Banners; each task lasts as long as its banner. What InGameAnimation calls comes one at a time
    virtual Task<> Started(bool /*with a newcomer*/) { co_return; }
    virtual Task<> DungeonStarted(float /*seconds*/) { co_return; }
    virtual Task<> WaveStarted(int /*wave*/, bool /*boss*/) { co_return; }
    virtual Task<> MythSpawned(NetPlayer&, const Table::PlayerUnit&, int /*its other form*/) { co_return; }
    virtual Task<> LuckySpawned(NetPlayer&, EUnitGradeType, float /*percentage*/) { co_return; }
    virtual Task<> Cleared(std::string /*title*/, EPointType, int /*count*/, bool /*in record time*/) { co_return; }
    virtual Task<> MissionCleared(const Table::Mission&, EPointType, int /*count*/, int /*special points on top*/) {
        co_return;
    }
    virtual Task<> DungeonRewarded(EPointType, int /*count*/, int /*special points on top*/) { co_return; }
    virtual Task<> GameOver(std::string /*view*/, const Table::Monster*, int /*dead count*/) { co_return; }

    // Messages
    virtual void Message(const std::string& /*text with markup*/) {}  // five at a time: the oldest goes
    virtual void Chat(NetPlayer&, const std::string& /*text, as the player wrote it*/) {}
    virtual void Wait(float /*seconds left for the other player; below 0: he is back*/) {}

    // What the player is asked. The rules go on with the answer, or without one when its time is over
    virtual Task<> GambleRolled(EUnitGradeType, const Table::PlayerUnit* /*won, or none*/,
                                const Table::PlayerUnit* /*a relic's comfort, or none*/, bool /*given by a wave*/) {
        co_return;  // until the wheel stands; the unit comes then
    }
    virtual Task<> RandomUnitDrawn() { co_return; }  // for a challenge; the unit comes when it has been seen
    // -1: others, for coins
    virtual Task<int> SelectUnit(std::vector<const Table::PlayerUnit*> /*choice*/) { co_return 0; }
    virtual void OfferWaveReward(NetPlayer&, const Table::WaveReward&,
                                 std::vector<const Table::PlayerUnit*> /*choice*/) {}
    virtual void RefreshWaveReward(float /*seconds left*/) {}
    virtual void HideWaveReward() {}
    virtual Task<> ShowResult(const GameResult&) { co_return; }  // until the player leaves it

    // On the field
    // false: in such a crowd nobody would see it
    virtual bool ShowDamage(Vec2, const UnitDamageWrapper&) { return true; }
    virtual void ShowGain(Vec2, EPointType, float /*count*/) {}
    virtual void Select(BoardCellObject*) {}  // and tells about its units; null: nothing
    virtual void RefreshSelection() {}        // other units may stand there
    virtual void HideUnitInformation() {}
};

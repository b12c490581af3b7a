// The client's BattleScreens: it shows what the match rules report. The application root installs it:
//     BattleScreens::OfClient() = &screens;
#pragma once

#include "Screens/Battle/FloatingNumbers.h"

// A declaration is enough here, since the members below are just references. The source file
// includes the full types.
class GamePage;
class WaveRewardPopup;

// Holds no match state of its own: methods forward to the page or to a popup, and the redrawn
// views read the rules again. The rules can call it at any time, even before Load.
class ClientScreens final : public BattleScreens {
  public:
    bool Watched() const override { return true; }

    Task<> Load() override;
    // Tells whether the page has been fetched, not whether it is visible or whether the floating
    // numbers are ready.
    bool Loaded() const override { return page != nullptr; }
    Task<> Show() override;
    void Refresh() override;

    void RefreshButtons() override;
    void RefreshPoint() override;
    void RefreshMissions() override;
    void RefreshGlobalBuff(std::string_view name) override;
    void PlayFullPopulation() override;
    void PlayNotEnouphPoint(EPointType type) override;
    void PlayPlusPointEffect(float point) override;
    void PlayPlusCoinEffect(float point) override;
    void ShowPerformanceTip(bool show) override;
    Vec2 SpawnTrallPosition() const override;

    void RefreshTopDisplay() override;
    void RefreshTimer(float seconds, bool isBossWave) override;
    // The enemy count has no refresh of its own, so the whole top display is redrawn.
    void ShowEnemyCount() override { RefreshTopDisplay(); }
    void ShowBossTimer(bool on) override;
    void HideEmergency() override;
    void RefreshChallenge() override;
    void HideChallengeButton() override;
    bool ChallengeButtonShown() const override;

    void ShowHuntButton(bool on) override;
    void RefreshDungeonTimer(float seconds) override;
    void RefreshHuntStep() override;
    void RefreshHuntHp(int64_t hp, int64_t most, bool isNew) override;
    void RefreshDeal(int64_t own, int64_t other) override;
    bool HuntPopupShown() const override;
    void SuccessHunt() override;
    void ClearHunt() override;
    Vec2 HuntPosition() const override;

    // The tasks from here to GameOver stand for a banner. Awaiting one holds the caller back until
    // the banner is over; where there is nothing to show, the task has nothing to wait for.
    Task<> Started(bool withNewcomer) override;
    Task<> DungeonStarted(float seconds) override;
    Task<> WaveStarted(int wave, bool isBoss) override;
    Task<> MythSpawned(NetPlayer& player, const Table::PlayerUnit& unit, int changeId) override;
    Task<> LuckySpawned(NetPlayer& player, EUnitGradeType grade, float percentage) override;
    Task<> Cleared(std::string title, EPointType type, int count, bool isRecord) override;
    Task<> MissionCleared(const Table::Mission& mission, EPointType type, int count, int plus) override;
    Task<> DungeonRewarded(EPointType type, int count, int plus) override;
    Task<> GameOver(std::string view, const Table::Monster* boss, int deadCount) override;

    void Message(const std::string& markup) override;
    void Chat(NetPlayer& sender, const std::string& message) override;
    void Wait(float seconds) override;
    void ShowStall(std::string_view textKey) override;

    Task<> GambleRolled(EUnitGradeType grade, const Table::PlayerUnit* won, const Table::PlayerUnit* consolation,
                        bool isReward) override;
    Task<> RandomUnitDrawn(const Table::PlayerUnit& unit) override;
    // Gives the index of the chosen unit, or the number of units offered if none was chosen.
    // Compare it with the size before using it as an index.
    Task<int> SelectUnit(std::vector<const Table::PlayerUnit*> choice) override;
    void OfferWaveReward(NetPlayer& player, const Table::WaveReward& reward,
                         std::vector<const Table::PlayerUnit*> choice) override;
    void RefreshWaveReward(float seconds) override;
    // Here -1 stands for no mark, unlike in SelectUnit.
    int MarkedWaveReward() const override;
    void HideWaveReward() override;
    void AwaitResult(bool isLate) override;
    Task<> ShowResult(const GameResult& result) override;

    // Works without the page, as the numbers have their own root in the stage. False means that
    // the number was held back.
    bool ShowDamage(Vec2 at, const UnitDamageWrapper& hit) override { return numbers.ShowDamage(at, hit); }
    void ShowGain(Vec2 at, EPointType type, float count) override { numbers.ShowGain(at, type, count); }
    void Select(BoardCellObject* cell) override;
    void RefreshSelection() override;
    void HideUnitInformation() override;

  private:
    // Null until Load has run, which is why the methods test it first.
    Ref<GamePage> page;
    // Null until the first OfferWaveReward; later offers set it again.
    Ref<WaveRewardPopup> waveReward;
    // Load prepares it, and it builds its root on demand if a number is needed earlier.
    FloatingNumbers numbers;
};

// The wave road behind the lobby's battle tab: a chain of islands, each with a monster and the reward for reaching its
// wave. Claiming a reward makes the avatar beat the monster and walk on. The layouts are "GameMode/ClearRewardMap_N".
#pragma once

#include <map>

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct WaveRoad;
}
class AirplaneObject;
class LobbyPlayer;
class RoadStop;

struct WaveRoadRewardParam {
    int WaveGroup = 0;
    int CurrentWave = 0;  // The best wave of that group.
    const Table::WaveRoad* TableData = nullptr;
    Action<> OnClickReward;  // Called after a successful claim.
    static WaveRoadRewardParam Example();
};

// The marker of one reward: locked, claimable or claimed.
class WaveRoadRewardView final : public View<WaveRoadRewardParam> {
  public:
    WIDGET(ButtonView, rewardButton);
    bool IsClaiming() const { return isClaiming; }

  private:
    void OnRefresh(const Param& param) override;
    void OnClickLocked();
    Task<> OnClickReward();
    bool IsRewarded() const;

    WIDGET(Animator, anim);
    WIDGET(Label, waveText);
    WIDGET(ItemResourceView, itemView);
    bool isClaiming = false;
};

class WaveRoad final : public Component, private Bindings {
  public:
    struct Authored {
        std::vector<std::string> lands;  // The scenery of each stop, from stop 0: keys of the "land" sprite sets.
    };
    void Apply(const Authored& values) { lands = values.lands; }

    WaveRoad();

    // Shows the player's progress. It may be called again at any time; a claim and its walk play on undisturbed.
    void Initialize(int waveGroup);
    void UpdatePosition();   // Glides the camera to the avatar's stop.
    void MoveLobbyPlayer();  // Starts the avatar's entry walk.

    // Null if the row had no monster: it is of another wave group, or it was behind the avatar from the start.
    WaveRoadRewardView* GetWaveRoadRewardView(int rowId) const;
    LobbyPlayer& Avatar() const { return lobbyPlayer; }

    void OnLateUpdate() override;

  private:
    RoadStop& StopOf(const Table::WaveRoad& row) const;
    bool IsBusy() const;
    Task<> OnClickReward();
    Task<> KillMonster(int rowId);
    void ShowFirstMoveMode();

    const WidgetList<RoadStop> stops;
    LobbyPlayer& lobbyPlayer;
    AirplaneObject& airplaneObject;
    std::vector<std::string> lands;
    std::map<int, RoadStop*> guardedStops;  // By row id.
    int runningClaims = 0;                  // Claims that wait for the avatar's walk.
};

// Keeps the road of the current wave group in the scene, and shows it while its own node is active.
class WaveRoadHolder final : public Component {
  public:
    WaveRoad* Road() const { return road.Get(); }  // Null if the wave group has none.
    void Refresh();                                // Builds a new road only if the wave group has changed.

    void OnEnable() override { ShowRoad(); }
    void OnDisable() override { ShowRoad(); }
    void OnDestroy() override;

  private:
    void ShowRoad();
    Ref<WaveRoad> road;
    int waveGroup = 0;
};

// The two actors of the wave road: the player's avatar, which walks from stop to stop, and the airplane at its end.
#pragma once

#include "Battle/Field/Body.h"
#include "Framework/Signals.h"
#include "Framework/Ui/ButtonView.h"

namespace Table {
struct WaveRoad;
}

class LobbyPlayer final : public Component, private Bindings {
  public:
    Action<int> OnStrike;  // Receives the id of the row whose monster it has struck.

    // Takes the stop of the first unclaimed reward. It is placed where the entry walk begins, unless it is there
    // already.
    void Initialize(int waveGroup);
    int Stop() const { return currentPositionIndex; }
    bool IsWalking() const { return walk && !walk.Finished(); }

    void StartMove();   // The entry walk: from the previous island to its place below the stop.
    Task<> NextMove();  // Walks through every claimed stop ahead. It first lets a running walk finish.

  private:
    Task<> Enter();
    Task<> WalkClaimedStops();
    Task<> Move(float targetHeight);
    Task<> PlayAttack();
    void Place(float height);
    void Play(EUnitAnimation kind);
    void ShowBubble();

    void OnAttackLands() {}  // PlayAttack() keeps its own time.
    Operation attackEvent{*this, "Action", &LobbyPlayer::OnAttackLands};

    WIDGET(Animator, playerAnim);
    WIDGET(Animator, bestWaveAnim);
    WIDGET(Label, bestWaveText);
    WIDGET(Label, modeText);

    int waveGroup = 0;
    const Table::WaveRoad* currentRow = nullptr;  // Null when every reward is claimed.
    int currentPositionIndex = 0;
    float currentHeight = 0;
    Task<> walk;
};

// Once every reward is claimed it offers the next difficulty. Otherwise a tap only gets a remark.
class AirplaneObject final : public Component, private Bindings {
  public:
    void Refresh();
    bool CanShowFirstMove() const;  // The player has cleared the normal road and has never left it.
    void ShowMoveMoveBubble();
    void PlayNextDifficultBubble();  // Announces that a harder road lies ahead.

    void OnStart() override { Refresh(); }

  private:
    OPERATION(OnClickAirplane);
    void OnClickAirplane() { Refresh(); }
    Task<> OnClickHardMode();

    WIDGET(Animator, airplaneAnim);
    WIDGET(Label, airplaneText);
    WIDGET(ButtonView, moveModeButton);
    const Subscription refreshing =
        EventManager::Of(GlobalSignal::Event_RefreshAirport).Subscribe({this, &AirplaneObject::Refresh});
};

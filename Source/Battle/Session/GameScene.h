// The scene in which battles are played. On its way in it loads what a battle needs at once and sets the battle up;
// whoever leaves it ends the battle.
#pragma once

#include "Framework/GameSceneManager.h"

class GameSession;

class GameScene final : public GameSceneBase {
  public:
    struct Authored {};
    void Apply(const Authored&) {}

  private:
    Task<> OnEnterAsync(Token) override;
    Task<> OnExitAsync(Token) override;
    void OnAppFocus(bool focused) override;

    Ref<GameSession> session;  // that is played here
    Task<> Uncover();          // for whoever didn't come from the lobby
};

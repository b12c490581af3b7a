// The scene in which battles are played. Entering it preloads the battle's assets and sets the battle up; leaving it
// ends the battle.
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

    Ref<GameSession> session;      // The session that this scene was entered for.
    Task<> Uncover(Token change);  // Hides the loading page when the player did not come from the lobby.
};

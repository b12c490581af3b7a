// The application's root: the one object that stays from the first scene to the end of the program. It connects the rooms
// below, asks the server where to play, and starts the first scene. Every scene's layout that may come first holds one.
#pragma once

#include "Framework/GameSceneManager.h"
#include "Framework/Ui/SingletonScene.h"

struct ServerSettings {
    std::string address = "https://game.tumblewarden.example";  // where the game begins
    std::vector<std::string> hosts{"tumblewarden.example"};     // it may send the client on to these, and to those below them
    bool debug = false;                                         // log every message, without its secrets
};

class GameFramework final : public SingletonScene<GameFramework> {
  public:
    static constexpr bool DontDestroyOnLoad = true;
    struct Authored { GameSceneType CurrentSceneType = GameSceneType::IntroScene; };
    void Apply(const Authored& authored) { first = authored.CurrentSceneType; }

    void OnCreated() override;
    void OnStart() override { Start().Detach(); }

  private:
    Task<> Start();
    Task<> RedirectServer();

    GameSceneType first{};
};

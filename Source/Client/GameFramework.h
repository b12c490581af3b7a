// The application's root: the one object that stays from the first scene to the end of the program. It connects the
// rooms below, asks the server where to play, and starts the first scene. Every scene's layout that may come first
// holds one.
#pragma once

#include "Framework/GameSceneManager.h"
#include "Framework/Ui/SingletonScene.h"

struct ServerSettings {
    std::string address;  // Of a hosted server (docs/hosting.md). If empty, the game runs its own.
    // it may send the client on to these, and to those below them
    std::vector<std::string> hosts{"tumblewarden.example"};
    bool debug = false;  // log every message, without its secrets
};

// The boot scene's one component: "StartupScene": {"introRef": "Scenes/IntroScene"}. The scene takes its place.
class StartupScene final : public Component {
  public:
    static void Boot();  // what a program does to start the game

    struct Authored {
        std::string introRef;
    };
    void Apply(const Authored& authored) { introRef = authored.introRef; }
    void OnStart() override { Service<Stage>().Load(introRef).Detach(); }

  private:
    std::string introRef;
};

class GameFramework final : public SingletonScene<GameFramework> {
  public:
    static constexpr bool DontDestroyOnLoad = true;
    struct Authored {
        GameSceneType CurrentSceneType = GameSceneType::IntroScene;
    };
    void Apply(const Authored& authored) { first = authored.CurrentSceneType; }

    static bool MayServe(std::string_view url);  // whether a manifest may send the client, and its login, there

    void OnCreated() override;
    void OnStart() override { Start().Detach(); }

  private:
    Task<> Start();
    Task<> RedirectServer();

    GameSceneType first{};
};

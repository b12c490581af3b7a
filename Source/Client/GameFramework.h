// The application root, which lives from the first scene until the program ends. It wires the lower libraries together,
// fetches the manifest that names the game server, and starts the first scene. Every scene that can be first has one.
#pragma once

#include "Framework/GameSceneManager.h"
#include "Framework/Ui/SingletonScene.h"

struct ServerSettings {
    std::string address;  // Of a hosted server (docs/hosting.md). If empty, the game runs its own.
    // A manifest may redirect only to these hosts and their subdomains.
    std::vector<std::string> hosts{"tumblewarden.example"};
    bool debug = false;  // Logs every message, with secrets removed.
};

// The boot scene's only component: "StartupScene": {"introRef": "Scenes/IntroScene"}. That scene replaces it.
class StartupScene final : public Component {
  public:
    static void Boot();  // The entry point of the game.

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

    static bool MayServe(std::string_view url);  // True if a manifest may redirect the client to this URL.

    void OnCreated() override;
    void OnStart() override { Start().Detach(); }

  private:
    Task<> Start();
    Task<> RedirectServer();

    GameSceneType first{};
};

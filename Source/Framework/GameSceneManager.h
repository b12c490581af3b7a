// The five scenes of the client, and the only way from one to another: the loading scene covers the old one, which
// leaves, and goes when the new one has entered.
//     GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
// A scene is the layout "Scenes/LobbyScene" with a component LobbyScene, derived from GameSceneBase, on one of its
// nodes.
#pragma once

#include "Engine/Scene/Component.h"
#include "Engine/Scope.h"

enum class GameSceneType { None, SplashScene, IntroScene, LoadingScene, LobbyScene, GameScene };

class GameSceneBase : public Component {
  public:  // a step's token ends when another change takes over
    virtual Task<> OnEnterAsync(Token) { co_return; }
    virtual Task<> OnTransitionAsync(Token) { co_return; }  // once it can be seen
    virtual Task<> OnExitAsync(Token) { co_return; }
};

class GameSceneManager {
  public:
    static Task<> StartScene(GameSceneType type);  // the first one, which may be loaded already

    // Goes on by itself, and ends a change that is under way. A request for the scene that was asked for last is
    // dropped until ClearLoadScene(). A change that fails leads to the intro.
    static void ChangeScene(GameSceneType type);
    static void ClearLoadScene();

    static Ref<GameSceneBase> CurrentScene();  // none during a change
    static GameSceneType CurrentType();
    static bool IsCurrentScene(GameSceneType type) { return CurrentType() == type; }

    // Steps of every change: before the old scene leaves; after it has gone; when the new one has entered.
    static Event<>& OnUnLoadScene();
    static Event<>& OnLoadScene();
    static Event<>& OnLoadComplete();
};

// Changes between the client's five scenes. The loading scene covers the old scene while it exits, and is removed once
// the new scene has entered.
//     GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
// A scene is a layout such as "Scenes/LobbyScene" with a GameSceneBase component of the same name on one of its nodes.
#pragma once

#include "Engine/Scene/Component.h"
#include "Engine/Scope.h"

enum class GameSceneType { None, SplashScene, IntroScene, LoadingScene, LobbyScene, GameScene };

class GameSceneBase : public Component {
  public:  // A hook's token ends when a newer change supersedes this one.
    virtual Task<> OnEnterAsync(Token) { co_return; }
    virtual Task<> OnTransitionAsync(Token) { co_return; }  // Runs once the scene is visible.
    virtual Task<> OnExitAsync(Token) { co_return; }
};

class GameSceneManager {
  public:
    static Task<> StartScene(GameSceneType type);  // Starts the first scene, which may already be loaded.

    // Runs in the background and cancels a change in progress. A repeated request for the same scene is ignored until
    // ClearLoadScene().
    static void ChangeScene(GameSceneType type);
    static void ClearLoadScene();

    static Ref<GameSceneBase> CurrentScene();  // Null between two scenes.
    static GameSceneType CurrentType();
    static bool IsCurrentScene(GameSceneType type) { return CurrentType() == type; }

    // Raised by every change: before the old scene exits, after it is unloaded, and after the new one has entered.
    static Event<>& OnUnLoadScene();
    static Event<>& OnLoadScene();
    static Event<>& OnLoadComplete();
    // The new scene could not be entered, so none is left. Without a listener, the change falls back to the intro.
    static Event<GameSceneType>& OnFailed();
};

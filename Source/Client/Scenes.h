// All scenes except the battle: the splash, the intro that runs the start-up, the loading scene that covers every scene
// change, and the lobby. GameSceneManager calls their hooks.
#pragma once

#include "Client/ClientBootstrap.h"
#include "Framework/GameSceneManager.h"
#include "Screens/Lobby/IntroPage.h"

class SplashScene final : public GameSceneBase {
    Task<> OnEnterAsync(Token) override;
};

class IntroScene final : public GameSceneBase {
    Task<> OnEnterAsync(Token) override;
    Task<> OnTransitionAsync(Token) override;
    Task<> OnExitAsync(Token) override;
    void OnDestroy() override { ClientBootstrap::Now().OnProgress = nullptr; }

    void OnProgress(EBootstrapProgress progress);
    Task<> OnClickLogin(PlatformType type);

    Ref<IntroPage> introPage;
};

class LoadingScene final : public GameSceneBase {};

class LobbyScene final : public GameSceneBase {
    void OnCreate() override;
    Task<> OnEnterAsync(Token) override;
    Task<> OnTransitionAsync(Token) override;
    Task<> OnExitAsync(Token) override;
    void OnAppPause(bool paused) override;
    void OnDestroy() override { ready.Set(); }

    Task<> Uncover(Token change);  // Removes the loading pages.
    Task<> PreloadScreens();
    void HideUntaughtEntries();
    Task<> RunQueueBeforeTutorial();
    Task<> ShowTutorialRewards();
    Task<> TryReview();

    Completion<> ready;      // Input is blocked until this is set.
    Subscription queueHold;  // Of LobbyPopupScheduler.
    bool inBackground = false;
};

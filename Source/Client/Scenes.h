// The client's scenes but for the battle: the studio's splash, the intro with the start-up, the one that covers every change,
// and the lobby. GameSceneManager runs their steps.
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
    void OnDestroy() override { ClientBootstrap::OnProgress() = nullptr; }

    void OnProgress(EBootstrapProgress progress);

    Ref<IntroPage> introPage;
};

class LoadingScene final : public GameSceneBase {};

class LobbyScene final : public GameSceneBase {
    Task<> OnEnterAsync(Token) override;
    Task<> OnTransitionAsync(Token) override;
    Task<> OnExitAsync(Token) override;
    Task<> TryReview();
    void OnAppPause(bool paused) override;
    void OnAppFocus(bool focused) override;
};

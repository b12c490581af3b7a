#include "Screens/Lobby/LoadingPageIntro.h"

#include "Framework/GameSceneManager.h"
#include "Framework/SoundController.h"
#include "OutGame/Controller/InGame.h"

REGISTER_SCREEN(LoadingPageIntro);

using Controller::InGame;

void LoadingPageIntro::PlayHideAnimation(Action<> callback) {
    if (callback) hideAction = std::move(callback);
    if (animator->Find("hideT")) animator->Play("hideT");
}

void LoadingPageIntro::OnForceIdle() { SoundController::Play("intro_intropage", {.Volume = 0.5f}); }

void LoadingPageIntro::OnEventEnter() {
    if (!tutorial) showing.Start(LeadOn());
}

Task<> LoadingPageIntro::LeadOn() {
    if (co_await InGame::handleReconnectLaunch() || co_await InGame::handleJoinOnLaunch()) co_return;
    GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
}

/*
 * Chooses where the start-up leads once the closing animation has sent its event: a running battle
 * first, then a friend's room, and the lobby if neither takes over. In a tutorial that event
 * starts nothing, and a later one runs the callback stored by PlayHideAnimation.
 */
#include "Screens/Lobby/LoadingPageIntro.h"

#include "Framework/GameSceneManager.h"
#include "Framework/SoundController.h"
#include "Session/InGame.h"

REGISTER_SCREEN(LoadingPageIntro);

using Controller::InGame;

void LoadingPageIntro::Enter() {
    tutorial = false;
    if (animator && animator->Find("DefaultShow"))
        animator->Play("DefaultShow");
    else
        OnEventEnter();  // No animation will send the event.
}

void LoadingPageIntro::EnterTutorial() {
    tutorial = true;
    if (animator) animator->Play("DefaultShowT");
}

void LoadingPageIntro::PlayTransAniamtion() {
    if (animator) animator->Restart("Idle4");
}

Task<bool> LoadingPageIntro::JoinRoom() {
    if (InGame::hasJoinRoomOnLaunch()) PlayTransAniamtion();
    co_return co_await InGame::handleJoinOnLaunch();
}

void LoadingPageIntro::PlayHideAnimation(Action<> callback) {
    // An empty callback leaves an earlier one in place.
    if (callback) hideAction = std::move(callback);
    if (animator && animator->Find("hideT")) animator->Restart("hideT");
}

void LoadingPageIntro::OnForceIdle() { SoundController::Play("intro_intropage", {.Volume = 0.5f}); }

void LoadingPageIntro::OnEventEnter() {
    if (!tutorial) showing.Start(LeadOn());
}

Task<> LoadingPageIntro::LeadOn() {
    // True means that the launch is already taken care of, so the steps after it must not run.
    if (co_await InGame::handleReconnectLaunch()) co_return;
    if (co_await JoinRoom()) co_return Log::Info("直接进入邀请房间1");
    GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
}

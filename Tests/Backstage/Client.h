// A whole client with its own main loop, so that a test can run several. It boots on construction and the test steps
// it. As on a desktop, the first client on a pair of ports hosts the servers.
#pragma once

#include "Backstage/Backstage.h"
#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/WaveController.h"
#include "Client/GameFramework.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Loops.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Support/TutorialDriver.h"

struct Client {
    std::unique_ptr<MainLoop> own = NewLoop();
    MainLoop& loop = *own;
    std::optional<Backstage> backstage;

    Client(
        const std::filesystem::path& folder, const std::string& name, uint16_t gamePort, uint16_t relayPort,
        const std::function<void()>& beforeBoot = [] {}) {
        UseLoop mine(&loop);
        Service<Device>().dataFolder = folder / name;
        std::filesystem::create_directories(folder / name);
        Service<Assets>().AddContent();
        Settings<DesktopSdkSettings>().player = name;
        TurnOffTutorials();
        beforeBoot();
        backstage.emplace(folder / "Server", gamePort, relayPort);
        StartupScene::Boot();
    }
    ~Client() {
        UseLoop mine(&loop);
        backstage.reset();
    }

    template <class F>
    decltype(auto) Do(F&& code) {
        UseLoop mine(&loop);
        return code();
    }
    bool InLobby() {
        return Do([] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); });
    }
    bool Plays() {
        return Do([] { return InGameController::IsValid() && InGameController::Instance()->IsStarted; });
    }
    std::string Music() {  // The names of all audible loops.
        UseLoop mine(&loop);
        std::string names;
        for (AudioSource* source : Service<Sound>().Sources()) {
            if (source->loop && source->Playing() && source->Volume() > 0) names += source->Clip()->Name();
        }
        return names;
    }
    int64_t Role() {
        return Do([] { return OutGameClient::Role().id; });
    }
    bool Asked() {
        return Do([] { return Dialog() != nullptr; });
    }
    void Confirm() {
        Do([] { Service<Pointer>().Click(*Dialog()->node.FindBelow("okButton")); });
    }
    bool SeesResult() {
        return Do([] { return Result() != nullptr; });
    }
    int64_t Gold() {
        return Do([] { return OutGameClient::Role().GetItemCount(ItemType::Gold); });
    }
    int Wave() {
        return Do([] { return WaveController::Instance()->GetWaveCnt(); });
    }
    std::map<int, std::vector<uint32_t>> State() {  // The state of every replicated object.
        std::map<int, std::vector<uint32_t>> all;
        for (const NetObject* object : Do([] { return ClientSession::Runner()->Objects(); })) {
            all[object->Id().value].assign(object->State().begin(), object->State().end());
        }
        return all;
    }
    bool LeavesResult() {  // Taps "continue" once the result is shown. True when back in the lobby.
        Do([] {
            GameResultPopup* popup = Result();
            if (!popup) return;
            Node& close = *popup->node.FindBelow("closeButton");  // Shown beside "play again", instead of "continue".
            Service<Pointer>().Click(close.Active() ? close : *popup->node.FindBelow("continueButton"));
        });
        return InLobby();
    }

    static GameResultPopup* Result() {  // Each game mode has its own result popup.
        auto all = Service<Stage>().Persistent().GetAllBelow<GameResultPopup>();
        auto shown = std::ranges::find_if(all, &GameResultPopup::IsShow);
        return shown == all.end() ? nullptr : *shown;
    }
    static SystemPopup* Dialog() {
        auto* popup = PersistantCanvas::IsValid() ? PersistantCanvas::Popups().Find<SystemPopup>() : nullptr;
        if (!(popup && popup->IsRunning()) && CanvasRoot::IsValid()) popup = CanvasRoot::Popups().Find<SystemPopup>();
        return popup && popup->IsRunning() ? popup : nullptr;
    }
};

/*
 * Runs a scene change as one coroutine: cover the screen, leave the old scene, enter the new one,
 * then uncover and show it. The progress lives in the shared Scenes. Each change ends the previous
 * one's scope and takes a fresh token, which stops the older coroutine at its waits. What that one
 * left half loaded is recorded in loading, so the next Leave can unload it.
 */
#include "Framework/GameSceneManager.h"

#include "Engine/Scene/Stage.h"
#include "Framework/Signals.h"

namespace {

struct Scenes {
    Event<> unload, load, complete;
    Event<GameSceneType> failed;
    Ref<GameSceneBase> current;
    GameSceneType requested = GameSceneType::None;
    GameSceneType loading = GameSceneType::None;  // Being loaded, or loaded and not yet entered.
    Scope change;
};

std::string Name(GameSceneType type) { return std::string(EnumName(type)); }

// A newer change cancels the load on the spot, so that it can't add a scene behind that change's back.
Task<> Load(GameSceneType type, Token token) {
    Task<bool> load = Service<Stage>().Load("Scenes/" + Name(type), Stage::Mode::Add);
    Service<Scenes>().change.Add(Subscription([load] { load.Cancel(); }));
    if (!co_await token.During(load)) throw std::runtime_error("场景加载失败: " + Name(type));
}

Task<> Cover(Token token) {
    Stage& stage = Service<Stage>();
    // The loading scene may still be there from a change that was superseded, and is then reused.
    if (std::ranges::count(stage.Loaded(), Name(GameSceneType::LoadingScene))) co_return;
    std::string active = stage.ActiveScene();
    co_await Load(GameSceneType::LoadingScene, token);
    stage.SetActiveScene(active);
}

Task<> Leave(Token token) {
    // Checked before the shared state is touched, so a superseded change can't unload what a newer
    // one is loading.
    token.ThrowIfEnded();
    auto abandoned = std::exchange(Service<Scenes>().loading, GameSceneType::None);
    if (abandoned != GameSceneType::None) Service<Stage>().Unload(Name(abandoned));

    Ref<GameSceneBase> old = GameSceneManager::CurrentScene();
    if (!old) co_return;
    std::string name(old->Type().name);
    std::exception_ptr failure;  // Unload the scene even if it throws, or the fallback to the intro would fail too.
    try {
        co_await token.During(old->OnExitAsync(token));
    } catch (const std::exception&) {
        failure = std::current_exception();
    }
    Service<Stage>().Unload(name);
    Service<Scenes>().current = nullptr;
    if (failure) std::rethrow_exception(failure);
}

Task<> Enter(GameSceneType type, Token token) {
    token.ThrowIfEnded();
    if (Service<Stage>().ActiveScene() != Name(type)) {
        Service<Scenes>().loading = type;
        co_await Load(type, token);
    }
    for (auto* scene : Service<Stage>().FindAll<GameSceneBase>()) {
        if (scene->Type().name != Name(type)) continue;
        // From here on the scene is tracked by current alone; otherwise Leave would unload it
        // twice. It is current before its enter hook runs, so the hook can already find it through
        // CurrentScene().
        Service<Scenes>().loading = GameSceneType::None;
        Service<Scenes>().current = scene;
        co_await token.During(scene->OnEnterAsync(token));
        co_return;
    }
    throw std::runtime_error(fmt::format("there is no {} in its scene", Name(type)));
}

Task<> Show(Token token) {
    Service<Scenes>().complete();
    if (auto scene = GameSceneManager::CurrentScene()) co_await token.During(scene->OnTransitionAsync(token));
}

Task<> Change(GameSceneType type) {
    auto& scenes = Service<Scenes>();
    // Set before the first wait, so that a repeated request is ignored at once. The token must be
    // taken after End(), or it would belong to the change just ended.
    scenes.requested = type;
    scenes.change.End();
    Token token = scenes.change.Token();
    bool covered = true;
    std::string problem = "cancelled";
    try {
        scenes.unload();
        co_await Cover(token);
        // Has to come before Leave, which clears the current scene.
        if (GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && type == GameSceneType::GameScene) {
            EventManager::emit(GlobalSignal::Event_LobbyToGame);
        }
        co_await Leave(token);
        scenes.load();
        co_await Enter(type, token);
        Service<Stage>().Unload(Name(GameSceneType::LoadingScene));
        covered = false;
        co_await Show(token);
        co_return;
    } catch (const std::exception& error) {
        problem = error.what();
    } catch (const Cancelled&) {
        // With a live token, the cancellation came from inside a hook, and counts as a failure of
        // this change.
        if (token.Ended() || Loop().Quitting()) throw;
    }
    Log::Error("the change to {} failed: {}", Name(type), problem);
    // A superseded change stops here, because requested already belongs to the newer one.
    if (token.Ended()) co_return;
    scenes.requested = GameSceneType::None;
    // Once uncovered, the new scene has been entered, so a failing transition is only logged.
    if (!covered) co_return;
    if (!scenes.failed.Empty())
        scenes.failed(type);
    else if (type != GameSceneType::IntroScene)
        GameSceneManager::ChangeScene(GameSceneType::IntroScene);
}

}  // namespace

Task<> GameSceneManager::StartScene(GameSceneType type) {
    // No loading scene, no exit and no unload or load event; Show still raises OnLoadComplete().
    co_await Enter(type, {});
    co_await Show({});
}

void GameSceneManager::ChangeScene(GameSceneType type) {
    if (type != Service<Scenes>().requested) Change(type).Detach();
}

void GameSceneManager::ClearLoadScene() { Service<Scenes>().requested = GameSceneType::None; }

Ref<GameSceneBase> GameSceneManager::CurrentScene() { return Service<Scenes>().current; }

GameSceneType GameSceneManager::CurrentType() {
    auto scene = CurrentScene();
    auto type = scene ? EnumOf<GameSceneType>().Value(scene->Type().name) : std::nullopt;
    return type ? static_cast<GameSceneType>(*type) : GameSceneType::None;
}

Event<>& GameSceneManager::OnUnLoadScene() { return Service<Scenes>().unload; }
Event<>& GameSceneManager::OnLoadScene() { return Service<Scenes>().load; }
Event<>& GameSceneManager::OnLoadComplete() { return Service<Scenes>().complete; }
Event<GameSceneType>& GameSceneManager::OnFailed() { return Service<Scenes>().failed; }

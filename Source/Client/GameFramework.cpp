/*
 * Brings up the application around the first scene. Boot loads the startup scene, whose component
 * loads the scene it refers to. GameFramework fills in the callbacks that the lower libraries
 * leave open, then starts the first scene. If that is the intro, it first fetches the manifest,
 * which may replace the server address in the default Sender's options; everything sent through
 * that Sender afterwards goes to the new server.
 */
#include "Client/GameFramework.h"

#include "Client/ClientBootstrap.h"
#include "Engine/Device.h"
#include "Framework/GameLog.h"
#include "Framework/NetworkHelper.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Settings.h"
#include "Framework/SoundController.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "Framework/UrlHost.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/PlatformController.h"
#include "OutGame/SettingController.h"
#include "Platform/Platform.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Activities/Notices.h"
#include "Screens/Battle/ClientScreens.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Session/SessionLauncher.h"

REGISTER_COMPONENT(StartupScene);
REGISTER_COMPONENT(GameFramework);

void StartupScene::Boot() {
    Platform::AutoPrintSDKInfo();
    Service<Stage>().Load("Scenes/StartupScene").Detach();
}

// ---- hooks that the lower libraries leave to the application --------------------------------------------------------

static void ConnectScenes() {
    GameSceneManager::OnUnLoadScene().Add([] {
        if (CanvasRoot::IsValid()) CanvasRoot::Instance()->Release();
        ResourceAsset::ClearAll();
        // A page that is already fading would soon be gone and uncover the change, so it is shown
        // again.
        if (!Loading::IsShow() || Loading::IsFading()) Loading::Show<LoadingPage>();
    });
    GameSceneManager::OnLoadComplete().Add([] { Loading::Hide(); });
    GameSceneManager::OnFailed().Add([](GameSceneType scene) {
        // Both branches lead to the intro; they differ in the message. If the intro itself failed
        // to load, the network is given as the reason.
        if (scene == GameSceneType::IntroScene) return GameErrorHandler::ShowServerNetworkErrorAndIntro();
        GameErrorHandler::ShowErrorAndIntro("popup_system_scene_failed");
    });
}

// The lambdas read the settings when they are called, so a changed volume or mute needs no new
// wiring.
static void ConnectSounds() {
    auto& sounds = Service<SoundSettings>();
    sounds.muteEffect = [] { return SettingController::Kept().IsMuteSound.Get(); };
    sounds.muteBGM = [] { return SettingController::Kept().IsMuteBGM.Get(); };
    sounds.effectVolume = [] { return SettingController::Kept().EffectVolume.Get(); };
    sounds.bgmVolume = [] { return SettingController::Kept().BGMVolume.Get(); };
    Toast::OnAfter() = [] { SoundController::Play("common_ui_toast", {.Volume = 0.5f}); };
    PopupBase::OnGlobalShowSoundClipName() = "common_ui_popup";
}

static void AskToQuit() {  // While the scene is changing, no dialog can open.
    if (CanvasRoot::IsValid()) SystemPopup::YesNo("popup_system_quit", [] { Loop().Quit(); });
}

// The address must be set before Start runs, because the manifest request is sent to it and
// RedirectServer compares against it.
void GameFramework::OnCreated() {
    Service<Device>().SetScreen(
        {.keepAwake = true, .multiTouch = false, .upsideDown = false, .landscapeLeft = false, .landscapeRight = false});
    const auto& server = Settings<ServerSettings>();
    Log::Info("服务器: {}", server.address);
    Sender::Default().options = {.debug = server.debug, .url = server.address};
    ConnectScenes();
    ConnectSounds();
    // The notices need an existing canvas, so their set-up waits for this callback.
    PersistantCanvas::OnInitialized() = [] {
        ToastNotice::Initialize(*PersistantCanvas::Instance());
        AchievementNotice::Initialize(*PersistantCanvas::Instance());
    };
    BattleScreens::OfClient() = &Service<ClientScreens>();
    SessionLauncher::Init();
    TutorialRunner::Init();
    // The lambda is needed because a plain function pointer would lose the default argument, which
    // stands for the player's current group.
    Service<BattleEntry>().preloadLobby = [] { return ClientBootstrap::preloadRes(); };
    Service<LobbyHooks>().playModeCurtain = CurtainPopup::PlayModeChange;
    BackManager::OnExitGame() = AskToQuit;
    Service<NetworkReports>().error = EventLogger::C_Error;
}

// ---- starting the first scene ---------------------------------------------------------------------------------------

Task<> GameFramework::Start() {
    // If this throws, the error is logged and the first scene still starts, with the address from
    // the settings.
    try {
        if (first == GameSceneType::IntroScene) co_await RedirectServer();
    } catch (const std::exception& error) {
        Log::Error("no manifest: {}", error.what());
    }
    Log::Info("StartScene {}", EnumName(first));
    co_await GameSceneManager::StartScene(first);
}

// The local machine passes with any scheme. Any other host needs https and must be in the list or
// below a listed host: with the default list, a subdomain of tumblewarden.example passes over
// https but not over http.
bool GameFramework::MayServe(std::string_view url) {
    std::string_view host = HostOf(url);
    if (host == "127.0.0.1" || host == "localhost") return true;
    return url.starts_with("https://") && IsWithin(host, Settings<ServerSettings>().hosts);
}

static Task<Login_ManifestR> FetchManifest() {  // Retries until it succeeds.
    constexpr GameSeconds RequestLimit(5);
    ReceiveMsg<Login_ManifestR> manifest;
    co_await TryHelper::TryDo(INT_MAX, 1, [&]() -> Task<bool> {
        auto call = Send(Login_Manifest{.appPlatform = RuntimeEnv::APP_PLATFORM, .version = RuntimeEnv::APP_VERSION});
        try {
            // The first wait only applies the time limit; the second one, below, fetches the reply
            // of the same call.
            co_await Limit(Start([call]() -> Task<> { co_await call; }), RequestLimit);
            manifest = co_await call;
        } catch (const TimedOut&) {
            // Makes the log below name the timeout rather than a code left from an earlier
            // attempt.
            manifest.code = RpcCode::Timeout;
        }
        // While the popup is up, further failures are neither logged nor shown again, although an
        // attempt follows every second.
        if (!manifest.Ok() && !WaitNetworkPopup::IsWaiting()) {
            Log::Warning("manifest error: {}, {}", manifest.error, manifest.code);
            WaitNetworkPopup::ShowWait();
        }
        co_return manifest.Ok();
    });
    WaitNetworkPopup::HideWait();
    co_return manifest.data;
}

Task<> GameFramework::RedirectServer() {
    Login_ManifestR manifest = co_await FetchManifest();
    // Applied whether or not the redirect below is accepted.
    Service<DynamicConfig>().values = manifest.dynamicConfig;
    auto& options = Sender::Default().options;
    const std::string& url = manifest.serverUrl;
    // An empty or unchanged address keeps the current server and leaves the audit flag alone. So
    // does a refused one: it is logged, and the start goes on.
    if (!url.empty() && url != options.url) {
        if (MayServe(url)) {
            Log::Warning("跳转服务器: {}", url);
            PlatformController::isAudit() = url.contains("audit");
            options.url = url;
        } else {
            Log::Error("the manifest names a server that isn't allowed: {}", url);
        }
    }
    GameLog::SetRelease(PlatformController::IsOnline);
    PersistantCanvas::SetVersionText(PlatformController::GetVersionString(), COMMIT_ID);
}

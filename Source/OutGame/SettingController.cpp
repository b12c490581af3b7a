/*
 * Applies the player's options and connects the game to the mail app and the live-streaming
 * status. The mute functions store the option and pass it to SoundController in the same call. A
 * status change from the platform reaches the server through StartLive or StopLive, and a
 * successful status update is announced as Event_GameLiveStatusChanged.
 */
#include "OutGame/SettingController.h"

#include <optional>

#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Settings.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Platform/Platform.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

bool SettingController::IsCloseFormation() {
    return Service<BattleEntry>().isTutorialRunning() || Kept().IsCloseFormation.Get();
}

std::string_view SettingController::GetLanguageCode(ESupportedLanguage language) {
    // The codes must stay in the order of ESupportedLanguage, whose value is the index. A value
    // outside the table, even a negative one, which the cast makes huge, gives "en".
    constexpr std::string_view codes[] = {"ko", "en", "ja", "zh-tw", "zh-cn"};
    auto index = static_cast<size_t>(language);
    return index < std::size(codes) ? codes[index] : "en";
}

void SettingController::SupportMail() {
    std::string body =
        LocalizationManager::GetText("setting_support_form", OutGameClient::Role().id, DateTime::Now().Year());
    // Each replacement removes one tag and adds none, so the loop ends. It must run before
    // EscapeUrl, which would change the tags' characters.
    for (size_t at; (at = body.find("<br>")) != body.npos;) body.replace(at, 4, "\n");
    Service<Device>().OpenAddress(fmt::format("mailto:{}?body={}&subject={}", Settings<PublisherSettings>().support,
                                              EscapeUrl(body), EscapeUrl("[Tumblewarden CS] - ")));
}

void SettingController::TempMuteBGM(bool isMute) {
    Kept().IsMuteBGM.Set(isMute);
    SoundController::SetMuteBGMSound(isMute);
}

void SettingController::TempMuteSound(bool isMute) {
    Kept().IsMuteSound.Set(isMute);
    SoundController::SetMuteEffectSound(isMute);
}

void SettingController::UpdateGameLiveInfo() {
    struct Asked {
        std::optional<RealSeconds> at;
    };
    auto& last = Service<Asked>().at;
    // The first request always passes because the time is unset. After one at 10 s, a call at 12.9
    // s is dropped without an event, and one at 13 s goes out. The time is stored before the
    // answer comes, so a failed request counts too.
    if (last && (Loop().RealTime() - *last).value < 3) return;
    last = Loop().RealTime();
    Log::Info("更新直播数据:{}", PlatformController::isAudit());
    auto updated = [] {
        Log::Info("请求更新直播数据成功.");
        EventManager::emit(GlobalSignal::Event_GameLiveStatusChanged);
    };
    auto failed = [](const std::string& error) { Log::Warning("请求更新直播数据失败: {}", error); };
    auto env = PlatformController::isAudit() ? Vemmel::Env::Audit : Vemmel::Env::Production;
    Platform::UpdateGameLiveInfo(updated, failed, env);
}

static void StartLive() {
    Log::Info("开始直播");
    Send(Role_StartLive{}).Detach();
}

static Task<> StopLive() {
    Log::Info("结束直播");
    // The update waits for the server's reply, so it isn't requested before the stop has been
    // handled.
    co_await Send(Role_StopLive{});
    SettingController::UpdateGameLiveInfo();
}

void SettingController::OnGameLiveStatusChanged() {
    // Removes the earlier handlers first, so that calling this again doesn't stack a second pair.
    Platform::OffGameLiveChanged();
    Platform::OnGameLiveChanged(&StartLive, [] { StopLive().Detach(); });
}

#include "OutGame/SettingController.h"

#include <optional>

#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/PlatformController.h"
#include "Platform/Platform.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

bool SettingController::IsCloseFormation() { return Service<BattleEntry>().isTutorialRunning() || Kept().IsCloseFormation.Get(); }

std::string_view SettingController::GetLanguageCode(ESupportedLanguage language) {
    constexpr std::string_view codes[] = {"ko", "en", "ja", "zh-tw", "zh-cn"};
    auto index = static_cast<size_t>(language);
    return index < std::size(codes) ? codes[index] : "en";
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
    struct Asked { std::optional<RealSeconds> at; };
    auto& last = Service<Asked>().at;
    if (last && (Loop().RealTime() - *last).value < 3) return;
    last = Loop().RealTime();
    Log::Warning("更新直播数据:{}", PlatformController::isAudit());
    Platform::UpdateGameLiveInfo([] { EventManager::emit(GlobalSignal::Event_GameLiveStatusChanged); },
                                 [](const std::string& error) { Log::Warning("请求更新直播数据失败: {}", error); },
                                 PlatformController::isAudit() ? Vemmel::Env::Audit : Vemmel::Env::Production);
}

void SettingController::OnGameLiveStatusChanged() {
    Platform::OffGameLiveChanged();
    Platform::OnGameLiveChanged([] { Send(Role_StartLive{}).Detach(); }, [] {
        Start([]() -> Task<> {
            co_await Send(Role_StopLive{});
            UpdateGameLiveInfo();
        }).Detach();
    });
}

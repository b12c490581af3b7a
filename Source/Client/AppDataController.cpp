/*
 * Asks the settings service for this client's version data unless the settings say the client has
 * it all, unpacks any table package that came along, then records both versions.
 */
#include "Client/AppDataController.h"

#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Framework/Settings.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/SettingController.h"
#include "Platform/DeveloperServices.h"

Task<bool> AppDataController::LoadAppData() {
    const auto& settings = Settings<AppDataSettings>();
    if (settings.local) co_return true;
    KalduneSettingProvider service = co_await KalduneSettingProvider::Download();
    if (service.app.ErrorCode != AppSetting::Flags::None || service.tables.empty()) {
        Log::Error("无法加载应用程序设置. {}", static_cast<int>(service.app.ErrorCode));
        GameErrorHandler::ShowServerNetworkErrorAndIntro();
        co_return false;
    }
    if (!service.package.empty()) {
        auto folder = Service<Device>().dataFolder / settings.folder;
        // The lambda holds its own copies for the worker thread. Awaiting it keeps the caller from
        // loading tables that are still being unpacked.
        co_await OnWorker([=] { Unzip(service.package, folder, true); });
    }
    SettingController::Kept().AppVersion.Set(std::to_string(service.app.Version));
    SettingController::Kept().TableVersion.Set(service.tables.front().Version);
    co_return true;
}

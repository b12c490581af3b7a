/*
 * Holds the start-up settings in one shared AppData record and fills it in order: app setting,
 * notice, then table package. Accept stores the app setting and decides whether the start-up may
 * go on. Only then does LoadTablePackage fetch, cache and unpack the tables and store the parts
 * that GetCryptoKey needs. The other accessors read the record and see defaults until it is
 * filled.
 */
#include "OutGame/AppDataController.h"

#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Framework/Settings.h"
#include "Framework/Ui/View.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/SettingController.h"

namespace {

struct AppData {
    AppSetting app;
    NoticeSetting notice;
    TableSetting table{"Table", "0.0.0", ""};
    std::string fileName, projectId;
    bool useDecryptDataTable = false;
};

// Returns false so that a caller can log the reason and end its step in one statement.
bool Stop(std::string_view reason) {
    Log::Warning("start-up stopped by the settings service: {}", reason);
    return false;
}

}  // namespace

bool AppDataController::IsLocalMode() { return Settings<AppDataSettings>().local; }
const AppSetting& AppDataController::AppSetting() { return Service<AppData>().app; }
const NoticeSetting& AppDataController::NoticeSetting() { return Service<AppData>().notice; }
const TableSetting& AppDataController::TableSetting() { return Service<AppData>().table; }

bool AppDataController::IsMainternenceNotice() {
    int64_t now = DateTime::UtcNow().UnixMs();
    // Both ends are inclusive: a notice from 1000 to 2000 ms is active at exactly 1000 and 2000.
    return NoticeSetting().StartDate.UnixMs() <= now && now <= NoticeSetting().EndDate.UnixMs();
}

void AppDataController::MoveToStoreForUpdate() { Service<Device>().OpenAddress(Settings<AppDataSettings>().store); }

std::string AppDataController::GetCryptoKey() {
    const auto& data = Service<AppData>();
    // The flag and both names come from LoadTablePackage, so the key is meaningful only after it.
    // A missing name throws, because a key built without it would be wrong.
    if (!data.useDecryptDataTable) return "";
    if (data.fileName.empty()) throw std::runtime_error("FileName");
    if (data.projectId.empty()) throw std::runtime_error("ProjectId");
    return data.projectId + "." + data.fileName + Settings<AppDataSettings>().keySuffix;
}

// ---- the start-up step ----------------------------------------------------------------------------------------------

Task<bool> AppDataController::LoadAppData() {
    if (IsLocalMode()) co_return true;
    std::string language(SettingController::GetLanguageCode());
    auto setting = co_await Service<KalduneSettingProvider>().DownloadAppSetting(language);
    // IsClose is now false, so on this path Accept skips its update and closed-server branches. A
    // direct call to Accept with the state Close still reaches them.
    setting.ServerState = ::AppSetting::ServerStateType::InternalOpen;  // The game server reports maintenance itself.
    if (!co_await Accept(std::move(setting))) co_return false;

    co_await LoadTablePackage();
    // Recorded only after the package is in place; if loading throws, the previously kept versions
    // remain.
    SettingController::Kept().AppVersion.Set(std::to_string(AppSetting().Version));
    SettingController::Kept().TableVersion.Set(TableSetting().Version);
    co_return true;
}

Task<bool> AppDataController::Accept(::AppSetting setting) {
    // Must come first, because the checks below read the stored setting and not the parameter.
    Service<AppData>().app = std::move(setting);
    if (IsAppUpdate()) {
        Open(UpdateParam{.OnClick = &MoveToStoreForUpdate}).Detach();
        co_return Stop("更新诱导");
    }
    if (IsError()) {
        auto code = AppSetting().ErrorCode;
        // If the handler takes the code, the start-up stops without an exception. A code that it
        // declines is thrown to the caller.
        if (!GameErrorHandler::OnAppSettingError(static_cast<int>(code))) {
            throw std::runtime_error(std::to_string(static_cast<int>(code)));
        }
        co_return Stop(EnumName(code));
    }
    // Needed before the check for a closed server, because the notice's dates choose between the
    // two dialogs. It is also kept when the server is open.
    Service<AppData>().notice = co_await Service<KalduneSettingProvider>().DownloadNoticeSetting();
    if (!IsClose()) co_return true;
    if (IsMainternenceNotice())
        GameErrorHandler::ShowMainternenceNoticeQuit();
    else
        GameErrorHandler::ShowErrorAndQuit("popup_system_server_mainternence");
    co_return Stop("服务器关闭");
}

Task<> AppDataController::LoadTablePackage() {
    const auto& service = Service<KalduneSettingProvider>();
    const auto& cache = Service<TableCache>();
    auto& data = Service<AppData>();
    auto tables = co_await service.DownloadTableSetting();
    if (tables.empty()) throw std::runtime_error("检索表列表时出错");
    // Only the first entry of the list is used.
    data.table = tables.front();

    // A cached file that passes the check saves the download.
    if (!cache.CheckFileAndHash(data.table)) {
        auto package = co_await service.DownloadTableStream(data.table);
        if (!package) {
            Log::Warning("Failed download : {}", data.table.Text());
            throw std::runtime_error("表下载失败.");
        }
        co_await cache.SaveTableAsync(std::move(*package), data.table);
    }
    std::filesystem::path file = cache.GetFileName(data.table);
    // Set for a cached package too, and before the early return below, so GetCryptoKey works in
    // both cases.
    data.useDecryptDataTable = service.useDecryptDataTable;
    data.projectId = service.projectId;
    data.fileName = file.filename();

    const auto& dataFolder = Service<Device>().dataFolder;
    // Without a data folder there is nowhere to unpack to. This is not an error, and the start-up
    // goes on.
    if (dataFolder.empty()) co_return;
    auto folder = dataFolder / Settings<AppDataSettings>().folder;
    std::filesystem::create_directories(folder);
    // The worker gets its own copies of both paths. Awaiting it ensures that the tables are
    // unpacked before LoadAppData records their version.
    if (!file.empty()) co_await OnWorker([file, folder] { Unzip(file, folder, true); });
}

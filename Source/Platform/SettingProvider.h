// The studio's settings service and its table package cache, which AppDataController queries before the login. In this
// edition both are local and give a fixed answer one frame later. A test can change the answers:
//     Service<KalduneSettingProvider>().app.ErrorCode = AppSetting::Flags::NotFound;
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Engine/DateTime.h"
#include "Engine/MainLoop.h"

struct AppSetting {
    enum class Flags { None, Version_ToLower, NotFound, NotFound_Version, NotSupported };
    enum class ServerStateType { Close, InternalOpen };
    Flags WarningCode{}, ErrorCode{};
    ServerStateType ServerState{};
    int Version = 0;
    std::string Address;
};

struct NoticeSetting {  // Announces a maintenance.
    DateTime StartDate, EndDate;
    std::string Messages;
};

struct TableSetting {  // Describes a package of content tables.
    std::string SettingName, Version, AdditionalInfo;
    std::string Text() const;
};

struct KalduneSettingProvider {
    AppSetting app;
    std::string noticeMessages;
    std::vector<TableSetting> tables{{"Setting1", "Version1", "Additional Info1"},
                                     {"Setting2", "Version1", "Additional Info2"}};
    std::optional<std::string> package = "";  // The package's bytes. Without a value, the download fails.
    std::string projectId = "ProjectId";
    bool useDecryptDataTable = false;

    Task<AppSetting> DownloadAppSetting(std::string languageCode) const;
    Task<NoticeSetting> DownloadNoticeSetting() const;  // The period starts now and lasts a week.
    Task<std::vector<TableSetting>> DownloadTableSetting() const;
    Task<std::optional<std::string>> DownloadTableStream(TableSetting setting) const;
};

struct TableCache {  // Stores nothing and reports every package as cached.
    bool holdsAll = true;
    std::string file;  // The package's path. If empty, there is nothing to unpack.

    bool CheckFileAndHash(const TableSetting&) const { return holdsAll; }
    std::string GetFileName(const TableSetting&) const { return file; }
    Task<bool> SaveTableAsync(std::string package, TableSetting setting) const;
};

// The studio's settings service and the cache of its table packages, which AppDataController asks before the login. In
// this edition the client answers for both, always the same and a frame later. A test changes the answers:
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

struct NoticeSetting {  // of a maintenance
    DateTime StartDate, EndDate;
    std::string Messages;
};

struct TableSetting {  // of a package of content tables
    std::string SettingName, Version, AdditionalInfo;
    std::string Text() const;
};

struct KalduneSettingProvider {
    AppSetting app;
    std::string noticeMessages;
    std::vector<TableSetting> tables{{"Setting1", "Version1", "Additional Info1"},
                                     {"Setting2", "Version1", "Additional Info2"}};
    std::optional<std::string> package = "";  // its bytes; none: the download fails
    std::string projectId = "ProjectId";
    bool useDecryptDataTable = false;

    Task<AppSetting> DownloadAppSetting(std::string languageCode) const;
    Task<NoticeSetting> DownloadNoticeSetting() const;  // from now on, for a week
    Task<std::vector<TableSetting>> DownloadTableSetting() const;
    Task<std::optional<std::string>> DownloadTableStream(TableSetting setting) const;
};

struct TableCache {  // keeps nothing, and says that it has everything
    bool holdsAll = true;
    std::string file;  // where the package lies; empty: there is nothing to unpack

    bool CheckFileAndHash(const TableSetting&) const { return holdsAll; }
    std::string GetFileName(const TableSetting&) const { return file; }
    Task<bool> SaveTableAsync(std::string package, TableSetting setting) const;
};

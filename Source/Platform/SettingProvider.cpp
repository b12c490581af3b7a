/*
 * Answers the settings and table package queries from the provider's own fields through
 * InNextFrame, so callers go through the same asynchronous path as with a real download. The
 * arguments have no influence on the answers.
 */
#include "Platform/SettingProvider.h"

#include <fmt/format.h>

#include "Platform/DeveloperServices.h"

std::string TableSetting::Text() const {
    return fmt::format("TableSetting(Name: {}, Version: {}, Additional Info: {})", SettingName, Version,
                       AdditionalInfo);
}

Task<AppSetting> KalduneSettingProvider::DownloadAppSetting(std::string) const { return InNextFrame(app); }

Task<NoticeSetting> KalduneSettingProvider::DownloadNoticeSetting() const {
    // Read once, so that both ends of the period derive from the same moment.
    DateTime now = DateTime::Now();
    return InNextFrame(NoticeSetting{now, now.AddDays(7), noticeMessages});
}

Task<std::vector<TableSetting>> KalduneSettingProvider::DownloadTableSetting() const { return InNextFrame(tables); }

Task<std::optional<std::string>> KalduneSettingProvider::DownloadTableStream(TableSetting) const {
    return InNextFrame(package);
}

Task<bool> TableCache::SaveTableAsync(std::string, TableSetting) const { return InNextFrame(true); }

#include "OutGame/WebNotice.h"

#include "Data/Split.h"
#include "Engine/Device.h"
#include "Engine/Json.h"
#include "Engine/Preferences.h"
#include "Engine/Web/Http.h"
#include "Framework/Settings.h"
#include "OutGame/SettingController.h"

namespace {

struct NoticeJsonFormat {
    std::string id;
    OrderedMap<std::string, std::string> titles;  // By language code; "default" applies to all.
};
struct NoticeJsonData {
    std::vector<NoticeJsonFormat> data;
};

Task<std::vector<NoticeJsonFormat>> Load(std::string url) {
    HttpReply reply = co_await Http::Get(url);
    try {
        if (!reply.Ok()) throw std::runtime_error(reply.error);
        co_return FromJson<NoticeJsonData>(reply.body, {.source = url}).data;
    } catch (const std::exception& error) {
        Log::Warning("Load notice json data failed!!! : {}", error.what());
        co_return std::vector<NoticeJsonFormat>();
    }
}

}  // namespace

Task<bool> WebNoticeController::CheckNewNotice() {
    const auto& settings = Settings<NoticeSettings>();
    if (settings.contents.empty()) co_return false;
    std::string language(SettingController::GetLanguageCode());
    std::vector<std::string> listed;
    for (const std::string& entry : settings.entryPoints) {
        std::string url = fmt::format("{}/prod/{}/{}.json", settings.contents, entry, settings.gameId);
        for (const NoticeJsonFormat& notice : co_await Load(url)) {
            bool forUs = notice.titles.contains(language) || notice.titles.contains("default");
            if (forUs && !notice.id.empty() && !std::ranges::count(listed, notice.id)) listed.push_back(notice.id);
        }
    }
    auto& preferences = Service<Preferences>();
    std::string saved = preferences.GetText("readNoticeIds"), still;
    auto read = Split(saved, ';');
    bool hasNew = false;
    for (const std::string& id : listed) {
        if (std::ranges::count(read, id))
            still += (still.empty() ? "" : ";") + id;
        else
            hasNew = true;
    }
    if (!still.empty()) preferences.SetText("readNoticeIds", still);  // Drops ids that are no longer listed.
    co_return hasNew;
}

void WebNoticeController::ShowNotice() {
    const auto& settings = Settings<NoticeSettings>();
    if (settings.site.empty()) return;
    Service<Device>().OpenAddress(fmt::format("{}/site/prod/{}/default.html?gameid={}&env=prod", settings.site,
                                              SettingController::GetLanguageCode(), settings.gameId));
}

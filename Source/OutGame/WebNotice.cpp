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
    OrderedMap<std::string, std::string> titles;  // by language; "default" for all
};
struct NoticeJsonData { std::vector<NoticeJsonFormat> data; };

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
        for (const NoticeJsonFormat& notice : co_await Load(fmt::format("{}/prod/{}/{}.json", settings.contents, entry, settings.gameId))) {
            bool forUs = notice.titles.contains(language) || notice.titles.contains("default");
            if (forUs && !notice.id.empty() && std::ranges::find(listed, notice.id) == listed.end()) listed.push_back(notice.id);
        }
    }
    auto& kept = Service<Preferences>();
    std::string read = kept.GetText("readNoticeIds"), still;
    auto known = Split(read, ';');
    for (const std::string& id : listed) {
        if (std::ranges::find(known, id) != known.end()) still += (still.empty() ? "" : ";") + id;
    }
    if (!still.empty()) kept.SetText("readNoticeIds", still);  // those that are gone are forgotten
    co_return std::ranges::any_of(listed, [&](const std::string& id) { return std::ranges::find(known, id) == known.end(); });
}

void WebNoticeController::ShowNotice() {
    const auto& settings = Settings<NoticeSettings>();
    if (settings.site.empty()) return;
    Service<Device>().OpenAddress(fmt::format("{}/site/prod/{}/default.html?gameid={}&env=prod", settings.site, SettingController::GetLanguageCode(), settings.gameId));
}

/*
 * Turns the listed video ids into titles and thumbnails and keeps the results per language.
 * Requested() gives out the shared list for reading and filling; RequestVideoInformations works
 * through it and replaces the stored result, which GetLoadedVideo copies out. Both sides use the
 * code from GetSupportedLanguage as their key, so languages other than Korean share the English
 * entry.
 */
#include "OutGame/VideoController.h"

#include <map>

#include "Engine/Encoding.h"
#include "Engine/Web/Http.h"
#include "Framework/RemoteImgHelper.h"
#include "Framework/Settings.h"
#include "OutGame/SettingController.h"

namespace VideoController {

namespace {

constexpr size_t LargestReply = 64 * 1024;

struct Videos {
    DBRequestVideo requested;
    std::map<std::string, std::vector<LoadedVideoData>> loaded;  // By language code.
};

// The video is taken by value because the caller's list is a temporary that is gone before this
// coroutine resumes.
Task<std::optional<LoadedVideoData>> RequestInformation(DBRequestVideoData video) {
    const auto& settings = Settings<VideoSettings>();
    std::string url = settings.VideoWatchUrlPrefix + EscapeUrl(video.Id);
    try {
        HttpReply reply =
            co_await Http::Get(settings.VideoOEmbedEndpoint + "?url=" + EscapeUrl(url), {.limit = LargestReply});
        // The runtime errors thrown in this block end in the handler below, which logs the id and
        // returns nothing, so one bad video doesn't stop the others.
        if (!reply.Ok()) throw std::runtime_error(reply.error);
        Json info = Json::Parse(reply.body);
        const Json &title = info["title"], &thumbnailUrl = info["thumbnail_url"];
        if (!title.Is(Json::Kind::Text) || !thumbnailUrl.Is(Json::Kind::Text))
            throw std::runtime_error("the reply has no title or no thumbnail");
        auto thumbnail = co_await RemoteImgHelper::LoadRemoteUrl(thumbnailUrl.text);
        if (!thumbnail) throw std::runtime_error("the thumbnail failed to load");
        co_return LoadedVideoData{video.Id, url, title.text, thumbnail, video.Order};
    } catch (const std::runtime_error& error) {
        Log::Error("Error while getting video info. Skip {} : {}", video.Id, error.what());
        co_return std::nullopt;
    }
}

}  // namespace

DBRequestVideo& Requested() { return Service<Videos>().requested; }

std::string GetSupportedLanguage(ESupportedLanguage language) {
    using enum ESupportedLanguage;
    return std::string(SettingController::GetLanguageCode(language == Korean ? Korean : English));
}

std::vector<DBRequestVideoData> GetRequestVideos(ESupportedLanguage language) {
    const auto* videos = Requested().Datas.Get(GetSupportedLanguage(language));
    return videos ? *videos : std::vector<DBRequestVideoData>();
}

Task<> RequestVideoInformations(ESupportedLanguage language) {
    std::vector<Task<std::optional<LoadedVideoData>>> requests;
    // Without an endpoint the rest still runs and stores an empty list in place of an earlier
    // result.
    if (!Settings<VideoSettings>().VideoOEmbedEndpoint.empty()) {
        for (const DBRequestVideoData& video : GetRequestVideos(language))
            requests.push_back(RequestInformation(video));
    }
    std::vector<LoadedVideoData> videos;
    // The requests were all created before the first wait, so they overlap. Collecting them in
    // list order lets the stable sort keep that order for equal values: Orders 1, 3, 1 become 3,
    // first 1, second 1.
    for (auto& request : requests) {
        if (auto video = co_await request) videos.push_back(std::move(*video));
    }
    std::ranges::stable_sort(videos, std::greater(), &LoadedVideoData::Order);
    Service<Videos>().loaded[GetSupportedLanguage(language)] = std::move(videos);
}

std::vector<LoadedVideoData> GetLoadedVideo(ESupportedLanguage language) {
    return Service<Videos>().loaded[GetSupportedLanguage(language)];
}

}  // namespace VideoController

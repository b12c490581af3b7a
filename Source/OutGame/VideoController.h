// The videos about the game: the ids that the operator has listed, and their titles and thumbnails from the video site.
// The video popup and its red dot use it. This edition's server lists none, so the popup stays empty.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Engine/Task.h"
#include "Framework/LocalizationManager.h"
#include "Protocol/Contracts.h"

class Picture;

struct VideoSettings {
    std::string VideoOEmbedEndpoint;  // Without one, no video is loaded.
    std::string VideoWatchUrlPrefix;  // The URL of a watch page, up to and including "v=".
};

struct LoadedVideoData {
    std::string Id, Url, Title;
    std::shared_ptr<Picture> Thumbnail;
    int Order = 0;
};

namespace VideoController {

inline constexpr auto ClientLanguage = ESupportedLanguage::ZH_CN;

DBRequestVideo& Requested();                                    // The listed videos, by language code.
std::string GetSupportedLanguage(ESupportedLanguage language);  // Videos exist in "ko" and "en" only.
std::vector<DBRequestVideoData> GetRequestVideos(ESupportedLanguage language = ClientLanguage);

// Loads the listed videos side by side, and leaves out those that fail.
Task<> RequestVideoInformations(ESupportedLanguage language = ClientLanguage);
std::vector<LoadedVideoData> GetLoadedVideo(ESupportedLanguage language = ClientLanguage);  // The highest Order first.

}  // namespace VideoController

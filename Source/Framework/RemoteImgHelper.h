// Downloads avatars, banners and previews. It caches the last 20 images and runs at most 5 downloads at a time.
#pragma once

#include <memory>
#include <string>

#include "Engine/Draw/Picture.h"
#include "Engine/Task.h"

namespace RemoteImgHelper {

// Logs and returns null on failure. Only HTTPS and loopback URLs are accepted.
Task<std::shared_ptr<Picture>> LoadRemoteUrl(std::string url);
void ClearCache();

}  // namespace RemoteImgHelper

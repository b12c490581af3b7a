// Pictures from the web: avatars, banners, previews. The last 20 are kept, and 5 at a time are fetched.
#pragma once

#include <memory>
#include <string>

#include "Engine/Draw/Picture.h"
#include "Engine/Task.h"

namespace RemoteImgHelper {

// None when it can't be had, which is logged. Only https, or a server on this machine.
Task<std::shared_ptr<Picture>> LoadRemoteUrl(std::string url);
void ClearCache();

}  // namespace RemoteImgHelper

/*
 * Serves images by URL from a cache, from a download already under way, or from a new one, tried
 * in that order. Download() takes a slot or queues for one, then fetches, decodes and stores the
 * picture. The cache, the running downloads and the queue live in one RemoteImages service.
 */
#include "Framework/RemoteImgHelper.h"

#include <deque>
#include <list>

#include "Engine/Web/Http.h"

namespace {

constexpr size_t CacheSize = 20;
constexpr int MaxDownloads = 5;
constexpr size_t LargestFile = 4 * 1024 * 1024;
constexpr int LargestSide = 2048;

using Image = std::shared_ptr<Picture>;

struct RemoteImages {
    std::list<std::pair<std::string, Image>> cached;  // Most recently used first.
    std::map<std::string, Task<Image>> loading;
    int active = 0;
    std::deque<Completion<>> waiting;
};

Task<Image> Download(std::string url) {
    if (!url.starts_with("https://") && !url.starts_with("http://127.0.0.1:")) {
        Log::Warning("[RemoteImgHelper]  图片地址不合法，请检查：{}", url);
        co_return nullptr;
    }
    auto& images = Service<RemoteImages>();
    if (images.active == MaxDownloads)
        co_await images.waiting.emplace_back();  // A finishing download hands over its slot.
    else
        ++images.active;

    HttpReply reply = co_await Http::Get(url, {.limit = LargestFile});
    // With a download waiting, the slot passes on and the count stays: at 5 active, the finished
    // one wakes the sixth and active remains 5.
    if (images.waiting.empty()) {
        --images.active;
    } else {
        images.waiting.front().Set();
        images.waiting.pop_front();
    }

    Image image;
    try {
        if (!reply.Ok()) throw std::runtime_error(reply.error);
        image = Picture::DecodeWithin(reply.body, LargestSide);
        images.cached.emplace_front(url, image);
        if (images.cached.size() > CacheSize) images.cached.pop_back();
    } catch (const std::exception& error) {
        Log::Warning("[RemoteImgHelper]  下载图片失败：{}，错误信息：{}", url, error.what());
    }
    // A failure is not cached, so once this entry is gone the next request tries the URL again.
    images.loading.erase(url);
    co_return image;
}

}  // namespace

Task<Image> RemoteImgHelper::LoadRemoteUrl(std::string url) {
    auto& images = Service<RemoteImages>();
    auto cached = std::ranges::find(images.cached, url, &std::pair<std::string, Image>::first);
    if (cached != images.cached.end()) {
        images.cached.splice(images.cached.begin(), images.cached, cached);
        co_return cached->second;
    }
    if (auto loading = images.loading.find(url); loading != images.loading.end()) co_return co_await loading->second;
    Task<Image> task = Download(url);
    // A refused URL finishes inside the call. Nothing would erase an entry made for it here, and
    // later requests would find that finished task.
    if (!task.Finished()) images.loading.emplace(url, task);
    co_return co_await task;
}

void RemoteImgHelper::ClearCache() { Service<RemoteImages>().cached.clear(); }

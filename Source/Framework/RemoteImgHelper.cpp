#include "Framework/RemoteImgHelper.h"

#include <deque>
#include <list>

#include "Engine/Web/Http.h"

namespace {

constexpr size_t MostKept = 20;
constexpr int MostAtOnce = 5;
constexpr size_t LargestFile = 4 * 1024 * 1024;
constexpr int LargestSide = 2048;

using Image = std::shared_ptr<Picture>;

struct RemoteImages {
    std::list<std::pair<std::string, Image>> kept;  // the latest used first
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
    if (images.active == MostAtOnce)
        co_await images.waiting.emplace_back();  // whoever ends passes its place on
    else
        ++images.active;

    HttpReply reply = co_await Http::Get(url, {.limit = LargestFile});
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
        images.kept.emplace_front(url, image);
        if (images.kept.size() > MostKept) images.kept.pop_back();
    } catch (const std::exception& error) {
        Log::Warning("[RemoteImgHelper]  下载图片失败：{}，错误信息：{}", url, error.what());
    }
    images.loading.erase(url);
    co_return image;
}

}  // namespace

Task<Image> RemoteImgHelper::LoadRemoteUrl(std::string url) {
    auto& images = Service<RemoteImages>();
    auto kept = std::ranges::find(images.kept, url, &std::pair<std::string, Image>::first);
    if (kept != images.kept.end()) {
        images.kept.splice(images.kept.begin(), images.kept, kept);
        co_return kept->second;
    }
    if (auto loading = images.loading.find(url); loading != images.loading.end()) co_return co_await loading->second;
    Task<Image> task = Download(url);
    if (!task.Finished()) images.loading.emplace(url, task);
    co_return co_await task;
}

void RemoteImgHelper::ClearCache() { Service<RemoteImages>().kept.clear(); }

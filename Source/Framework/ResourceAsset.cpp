/*
 * Holds loaded assets in a map keyed by type and address, so that one address can serve several
 * types. LoadAsset() records its results through Keep(), and ClearAll() lets them go again.
 */
#include "Framework/ResourceAsset.h"

#include <map>

namespace {

struct Cache {
    struct Kept {
        std::shared_ptr<void> asset;
        bool persistent = false;
    };
    std::map<std::pair<std::type_index, std::string>, Kept> kept;
    std::unordered_map<std::string, std::string> layouts;  // The results of LayoutOr().
};

}  // namespace

void ResourceAsset::Keep(Key key, const std::shared_ptr<void>& asset, bool persistent) {
    // A missing asset is not recorded, so IsKept() is true only for one that was loaded.
    if (!asset) return;
    auto& kept = Service<Cache>().kept[std::move(key)];
    kept.asset = asset;
    // Once persistent, an asset stays so even if a later load omits the flag.
    kept.persistent |= persistent;
}

bool ResourceAsset::IsKept(const Key& key) { return Service<Cache>().kept.contains(key); }

const std::string& ResourceAsset::LayoutOr(const std::string& address, std::string_view fallback) {
    auto [known, isNew] = Service<Cache>().layouts.try_emplace(address, address);
    auto& assets = Service<Assets>();
    // The entry starts as the address itself and becomes the fallback only if the first lookup
    // finds no layout.
    if (isNew && !(assets.Has<Layout>(address) && assets.Load<Layout>(address))) known->second = fallback;
    return known->second;
}

void ResourceAsset::ThrowMissing(std::string_view type, std::string_view path) {
    throw std::runtime_error(fmt::format("there is no {} at '{}'", type, path));
}

Task<> ResourceAsset::PreInstantiateAssetAsync(std::string path, int count) {
    if (auto layout = co_await LoadAssetAsync<Node>(std::move(path))) ObjectPool::Fill(layout, count);
}

void ResourceAsset::ClearAll(bool includePersistent) {
    Service<Cache>().layouts.clear();
    std::erase_if(Service<Cache>().kept,
                  [&](const auto& entry) { return includePersistent || !entry.second.persistent; });
    ObjectPool::Clear();
    Service<Assets>().Sweep();
}

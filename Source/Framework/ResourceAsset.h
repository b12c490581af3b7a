// Loads and caches layouts, textures, animations and sounds by address. An asset stays cached until the scene changes,
// or permanently if it was loaded as persistent.
//     auto icon = co_await ResourceAsset::LoadAssetAsync<Picture>(row.IconName);  // null if it is missing
//     Ref<WaveRoad> road = ResourceAsset::InstantiateAsset<WaveRoad>("GameMode/ClearRewardMap_1");
//     ResourceAsset::FreeInstance(road);
// T is an asset type, or a node or component type, whose asset is its layout. The default path is T's name.
#pragma once

#include <string>
#include <typeindex>

#include "Engine/Assets/Assets.h"
#include "Framework/ObjectPool.h"

class ResourceAsset {
    template <class T>
    using AssetOf = std::conditional_t<std::derived_from<T, Object>, Layout, T>;

  public:
    template <class T>
    static std::shared_ptr<AssetOf<T>> LoadAsset(std::string path = std::string(NameOf<T>()), bool persistent = false) {
        auto asset = Service<Assets>().Load<AssetOf<T>>(path);
        Keep({typeid(AssetOf<T>), std::move(path)}, asset, persistent);
        return asset;
    }
    template <class T>
    static Task<std::shared_ptr<AssetOf<T>>> LoadAssetAsync(std::string path = std::string(NameOf<T>()),
                                                            bool persistent = false) {
        co_await Service<Assets>().LoadAsync<AssetOf<T>>(path);
        co_return LoadAsset<T>(std::move(path), persistent);
    }
    // True if the asset is in the cache.
    template <class T>
    static bool HasAsset(std::string path) {
        return IsKept({typeid(AssetOf<T>), std::move(path)});
    }

    // Takes an instance from the asset's ObjectPool. Throws if the asset is missing.
    template <class T = Node>
    static Ref<T> InstantiateAsset(std::string path = std::string(NameOf<T>()), bool persistent = false) {
        return Copy<T>(LoadAsset<T>(path, persistent), path, persistent);
    }
    template <class T = Node>
    static Task<Ref<T>> InstantiateAssetAsync(std::string path = std::string(NameOf<T>()), bool persistent = false) {
        auto layout = co_await LoadAssetAsync<T>(path, persistent);
        co_return Copy<T>(layout, path, persistent);
    }
    // Returns `address` if a layout can be loaded from there, or else `fallback`. The result is cached.
    static const std::string& LayoutOr(const std::string& address, std::string_view fallback);

    static void FreeInstance(Ref<Object> instance) { ObjectPool::FreeInstance(std::move(instance)); }

    static Task<> PreInstantiateAssetAsync(std::string path, int count);  // Fills the pool in advance.

    static void ClearAll(bool includePersistent = false);  // Also drops all pools.

  private:
    using Key = std::pair<std::type_index, std::string>;
    static void Keep(Key key, const std::shared_ptr<void>& asset, bool persistent);
    static bool IsKept(const Key& key);
    [[noreturn]] static void ThrowMissing(std::string_view type, std::string_view path);

    template <class T>
    static Ref<T> Copy(const std::shared_ptr<Layout>& layout, std::string_view path, bool persistent) {
        Ref<T> copy = layout ? ObjectPool::GetInstance<T>(layout, persistent) : nullptr;
        if (!copy) ThrowMissing(NameOf<T>(), path);
        return copy;
    }
};

// Loads and caches assets by address: "UI/Popups/SystemPopup", "CacheBin/Text.bytes". An asset type declares:
//     static constexpr std::string_view Endings[] = {".json"};             file extensions, tried in this order
//     static std::shared_ptr<T> Decode(std::string_view bytes, std::string_view address);   throws on bad data
//     static std::shared_ptr<T> WithoutFile(std::string_view address);     optional: generates it, or gives null
// Loaded assets are shared, and stay cached until Sweep() finds them unused. A missing or broken asset is logged once
// and gives null.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "Engine/MainLoop.h"
#include "Engine/Task.h"

class Assets {
  public:
    // Adds a folder of assets. The first root that has a file wins. Addresses can't escape their root.
    void AddRoot(std::filesystem::path folder);
    void AddContent();  // adds the game's authored and generated content

    template <class T>
    std::shared_ptr<T> Load(std::string_view address);
    template <class T>
    Task<std::shared_ptr<T>> LoadAsync(std::string address);  // completes at once if it is cached
    template <class T>
    void Keep(std::string_view address, std::shared_ptr<T> asset) {  // adds one that was loaded by other means
        loaded.emplace(Key(typeid(T), address), std::move(asset));
    }
    template <class T>
    bool Has(std::string_view address) const;
    template <class T>
    bool IsLoaded(std::string_view address) const {
        return loaded.contains({typeid(T), std::string(address)});
    }
    template <class T>
    std::vector<std::string> List(std::string_view folder) const {
        return ListFiles(folder, T::Endings);
    }  // the addresses in that folder

    std::optional<std::string> ReadFile(std::string_view address, std::span<const std::string_view> endings = {}) const;
    void Sweep();  // evicts unused assets

  private:
    using Key = std::pair<std::type_index, std::string>;
    struct KeyHash {
        size_t operator()(const Key& key) const { return key.first.hash_code() ^ std::hash<std::string>()(key.second); }
    };
    using Decoder = std::shared_ptr<void> (*)(std::string_view bytes, std::string_view address);
    using Maker = std::shared_ptr<void> (*)(std::string_view address);

    std::shared_ptr<void> LoadAny(Key key, std::span<const std::string_view> endings, Decoder decode, Maker make);
    bool HasFile(std::string_view address, std::span<const std::string_view> endings) const;
    std::vector<std::string> ListFiles(std::string_view folder, std::span<const std::string_view> endings) const;

    std::vector<std::filesystem::path> roots;
    std::unordered_map<Key, std::shared_ptr<void>, KeyHash> loaded;
};

template <class T>
std::shared_ptr<T> Assets::Load(std::string_view address) {
    Maker make = nullptr;
    if constexpr (requires { T::WithoutFile(address); })
        make = [](std::string_view from) -> std::shared_ptr<void> { return T::WithoutFile(from); };
    return std::static_pointer_cast<T>(LoadAny(
        {typeid(T), std::string(address)}, T::Endings,
        [](std::string_view bytes, std::string_view from) -> std::shared_ptr<void> { return T::Decode(bytes, from); },
        make));
}

template <class T>
Task<std::shared_ptr<T>> Assets::LoadAsync(std::string address) {
    if (!IsLoaded<T>(address)) co_await NextFrame();  // so that the read doesn't stall the caller's frame
    co_return Load<T>(address);
}

template <class T>
bool Assets::Has(std::string_view address) const {
    if (IsLoaded<T>(address) || HasFile(address, T::Endings)) return true;
    if constexpr (requires { T::KnownWithoutFile(address); }) return T::KnownWithoutFile(address);
    return false;
}

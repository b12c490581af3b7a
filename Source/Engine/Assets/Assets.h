// Everything that comes from files, found by address: "UI/Popups/SystemPopup", "CacheBin/Text.bytes".
// An asset type says how it is made from bytes:
//     static constexpr std::string_view Endings[] = {".json"};             tried in this order
//     static std::shared_ptr<T> Decode(std::string_view bytes, std::string_view address);   throws when it can't
//     static std::shared_ptr<T> WithoutFile(std::string_view address);   if it has one: what there is without a file,
//     or none
// Loaded assets are shared, and stay until nobody holds them and Sweep() runs. Whatever is missing or broken is logged
// once and reads as none.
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
    // Folders that hold assets. The first one that has a file serves it. Addresses can't leave them.
    void AddRoot(std::filesystem::path folder);
    void AddContent();  // the game's own: what people wrote, and what this build made of it

    template <class T>
    std::shared_ptr<T> Load(std::string_view address);
    template <class T>
    Task<std::shared_ptr<T>> LoadAsync(std::string address);  // one already loaded is there in the same call
    template <class T>
    bool Has(std::string_view address) const;
    template <class T>
    bool IsLoaded(std::string_view address) const {
        return loaded.contains({typeid(T), std::string(address)});
    }
    template <class T>
    std::vector<std::string> List(std::string_view folder) const {
        return ListFiles(folder, T::Endings);
    }  // addresses

    std::optional<std::string> ReadFile(std::string_view address, std::span<const std::string_view> endings = {}) const;
    void Sweep();  // drops what nobody else holds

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
    if (!IsLoaded<T>(address)) co_await NextFrame();  // reading must not hold up this frame
    co_return Load<T>(address);
}

template <class T>
bool Assets::Has(std::string_view address) const {
    if (IsLoaded<T>(address) || HasFile(address, T::Endings)) return true;
    if constexpr (requires { T::KnownWithoutFile(address); }) return T::KnownWithoutFile(address);
    return false;
}

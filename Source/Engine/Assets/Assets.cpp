/*
 * Finds assets by address in an ordered list of root folders and caches the decoded results by
 * type and address. ReadFile() and HasFile() go through FirstOf(), which refuses unsuitable
 * addresses and stops at the first hit. LoadAny() tries the cache, then a file, then the optional
 * maker. A cached asset is returned without looking at the roots again, so add these before
 * loading.
 */
#include "Engine/Assets/Assets.h"

#include <set>

#include "Engine/Files.h"
#include "Engine/Log.h"

namespace fs = std::filesystem;

void Assets::AddRoot(fs::path folder) { roots.push_back(std::move(folder)); }

void Assets::AddContent() {
    std::error_code error;
    fs::path program = fs::read_symlink("/proc/self/exe", error);  // build/debug/Tools/draw
    // Two levels up from the folder entry Tools/draw is build/debug. Its Content is added first
    // and so wins over the folder below.
    fs::path build = program.parent_path().parent_path();
    AddRoot(build / "Content");
    fs::path written = build.parent_path().parent_path() / "Content";  // independent of the working directory
    AddRoot(fs::is_directory(written, error) ? written : "Content");
}

static bool StaysInside(std::string_view address) {
    if (address.empty() || address.starts_with('/')) return false;
    if (!address.contains("..")) return true;
    fs::path steps(address);
    // Only a whole step of ".." is refused: "a..b" passes, "a/../b" doesn't.
    return std::ranges::count(steps, "..") == 0;
}

// Calls attempt(file) for every root and extension, and returns the first result.
template <class F>
static auto FirstOf(const std::vector<fs::path>& roots, std::string_view address,
                    std::span<const std::string_view> endings, F attempt) -> decltype(attempt("")) {
    if (!StaysInside(address)) return {};
    constexpr std::string_view asItIs[] = {""};
    // The roots are the outer loop, so any extension in an earlier root wins over the preferred
    // extension in a later one.
    for (const fs::path& root : roots) {
        for (std::string_view ending : endings.empty() ? std::span<const std::string_view>(asItIs) : endings) {
            if (auto found = attempt(fmt::format("{}/{}{}", root.native(), address, ending))) return found;
        }
    }
    return {};
}

bool Assets::HasFile(std::string_view address, std::span<const std::string_view> endings) const {
    return FirstOf(roots, address, endings, [](const fs::path& file) {
        std::error_code error;
        return fs::is_regular_file(file, error);
    });
}

std::optional<std::string> Assets::ReadFile(std::string_view address, std::span<const std::string_view> endings) const {
    constexpr size_t largest = 64 << 20;
    return FirstOf(roots, address, endings, [](const std::string& file) { return TryReadFile(file, largest); });
}

std::shared_ptr<void> Assets::LoadAny(Key key, std::span<const std::string_view> endings, Decoder decode, Maker make) {
    if (auto it = loaded.find(key); it != loaded.end()) return it->second;
    const std::string& address = key.second;
    std::shared_ptr<void> asset;
    bool said = false;
    auto attempt = [&](auto&& load) {
        try {
            asset = load();
        } catch (const std::exception& error) {
            Log::Once(LogLevel::Error, fmt::format("can't load {}: {}", address, error.what()));
            said = true;
        }
    };
    attempt([&] {
        auto bytes = ReadFile(address, endings);
        return bytes ? decode(*bytes, address) : nullptr;
    });
    // The maker also gets its turn after a decoder has thrown. A null result isn't cached, so the
    // next request tries everything again.
    if (!asset && make) attempt([&] { return make(address); });
    if (!asset && !said) Log::Once(LogLevel::Warning, fmt::format("no file for {}", address));
    if (asset) loaded.emplace(key, asset);
    return asset;
}

std::vector<std::string> Assets::ListFiles(std::string_view folder, std::span<const std::string_view> endings) const {
    // The set sorts the addresses and merges those found in several roots or with several endings.
    std::set<std::string> addresses;
    for (const fs::path& root : roots) {
        std::error_code error;
        for (const auto& entry : fs::recursive_directory_iterator(root / folder, error)) {
            std::string path = entry.path().lexically_relative(root).generic_string();
            for (std::string_view ending : endings) {
                if (entry.is_regular_file() && path.ends_with(ending))
                    addresses.insert(path.substr(0, path.size() - ending.size()));
            }
        }
    }
    return {addresses.begin(), addresses.end()};
}

void Assets::Sweep() {
    // A count of 1 is the cache's own reference. An asset held by another one that goes in this
    // pass may last until the next.
    std::erase_if(loaded, [](const auto& entry) { return entry.second.use_count() == 1; });
}

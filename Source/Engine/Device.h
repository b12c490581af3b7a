// The machine below the game: its folders, browser, clipboard, screen and network. What a desktop can't do is recorded.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Task.h"

struct NetworkInterface {
    enum class Kind : uint8_t { Loopback, Ethernet, Wireless, Other };
    std::string name;
    Kind kind = Kind::Other;
    bool up = false;
};

struct ScreenFlags {  // what the game wishes; a desktop window has a use for the first only
    bool keepAwake = false;
    bool multiTouch = true;
    bool portrait = true, upsideDown = true, landscapeLeft = true, landscapeRight = true;  // how the device may turn it
};

enum class Vibration : uint8_t { Normal, Pop };

class Device {
  public:
    // ---- settings: what the program may change at its start, and a test at any time
    std::filesystem::path dataFolder;                 // for what the program keeps; empty: it keeps nothing
    std::function<void(const std::string&)> browser;  // gets the addresses; none: they are only logged
    std::function<std::vector<NetworkInterface>()> interfaces = ReadInterfaces;
    bool serverIsHere = false;  // then the loopback interface is a way to it

    static std::filesystem::path UserFolder(std::string_view program);  // where this user's programs keep their data
    static void SystemBrowser(const std::string& address);

    // ---- services
    void OpenAddress(std::string address);  // http and https only
    void SetClipboard(std::string text);
    std::string Clipboard() const;
    void Vibrate(Vibration kind) { ++vibrations[static_cast<size_t>(kind)]; }
    int Vibrations(Vibration kind) const { return vibrations[static_cast<size_t>(kind)]; }
    void SetScreen(const ScreenFlags& flags);
    const ScreenFlags& Screen() const { return screen; }

    bool Reachable() const;  // there is a way to the game's servers, as far as this machine knows
    static std::vector<NetworkInterface> ReadInterfaces();
    // false also when the system doesn't allow it
    Task<bool> Ping(std::string host, RealSeconds limit = RealSeconds(3));

    static std::string Locale();  // "zh_CN", or empty
    static std::string Region();  // "CN", or empty

  private:
    std::string clipboard;
    std::array<int, 2> vibrations{};
    ScreenFlags screen;
};

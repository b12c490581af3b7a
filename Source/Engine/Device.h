// The device that the game runs on: data folder, browser, clipboard, screen and network. Requests that a desktop can't
// fulfil, such as vibration, are only recorded.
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

struct ScreenFlags {  // a desktop window uses keepAwake only
    bool keepAwake = false;
    bool multiTouch = true;
    bool portrait = true, upsideDown = true, landscapeLeft = true, landscapeRight = true;  // allowed orientations
};

enum class Vibration : uint8_t { Normal, Pop };

class Device {
  public:
    // ---- settings, made at start-up or by a test
    std::filesystem::path dataFolder;                 // for saved data; if empty, nothing is saved
    std::function<void(const std::string&)> browser;  // opens URLs; if unset, they are only logged
    std::function<std::vector<NetworkInterface>()> interfaces = ReadInterfaces;
    bool serverIsHere = false;  // the server is local, so loopback counts as a network

    static std::filesystem::path UserFolder(std::string_view program);  // the user's data folder for that program
    static void SystemBrowser(const std::string& address);

    // ---- services
    void OpenAddress(std::string address);  // http and https only
    void SetClipboard(std::string text);
    std::string Clipboard() const;
    void Vibrate(Vibration kind) { ++vibrations[static_cast<size_t>(kind)]; }
    int Vibrations(Vibration kind) const { return vibrations[static_cast<size_t>(kind)]; }
    void SetScreen(const ScreenFlags& flags);
    const ScreenFlags& Screen() const { return screen; }

    bool Reachable() const;  // whether a network interface that can reach the servers is up
    static std::vector<NetworkInterface> ReadInterfaces();
    // Also returns false if the system doesn't permit pings.
    Task<bool> Ping(std::string host, RealSeconds limit = RealSeconds(3));

    static std::string Locale();  // "zh_CN", or empty
    static std::string Region();  // "CN", or empty

  private:
    std::string clipboard;
    std::array<int, 2> vibrations{};
    ScreenFlags screen;
};

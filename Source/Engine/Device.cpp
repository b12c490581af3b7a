/*
 * Talks to Linux and SDL on the game's behalf. Clipboard text and screen flags are kept in the
 * object as well as passed to SDL, which is asked only while its video part is initialized, so the
 * same calls also work without a window. Reachability is judged from the list that `interfaces`
 * returns, while a ping sends a real packet and looks for the answer once a frame. Folders and
 * locale come from environment variables, where an unset one counts as empty.
 */
#include "Engine/Device.h"

#include <SDL.h>
#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <linux/close_range.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netdb.h>
#include <netinet/ip_icmp.h>
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

namespace fs = std::filesystem;

namespace {

std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

bool HasWindows() { return SDL_WasInit(SDL_INIT_VIDEO) != 0; }

}  // namespace

// ---- folders, browser, clipboard, screen ----------------------------------------------------------------------------

fs::path Device::UserFolder(std::string_view program) {
    // A relative or empty XDG_DATA_HOME is ignored, then HOME is tried, then the password
    // database. With only HOME=/home/a set, the program "game" gets /home/a/.local/share/game. The
    // folder isn't created here.
    fs::path data = Environment("XDG_DATA_HOME");
    if (data.is_absolute()) return data / program;
    fs::path home = Environment("HOME");
    if (!home.is_absolute()) {  // As for a service or a scheduled job.
        const passwd* user = getpwuid(getuid());
        home = user ? user->pw_dir : "";
    }
    if (!home.is_absolute()) throw std::runtime_error("HOME isn't set, and the user has no home folder");
    return home / ".local/share" / program;
}

// The descriptors are only marked to close on exec, so they stay open in the game itself. Standard
// input, output and error are still inherited.
void Device::SystemBrowser(const std::string& address) {
    // The browser may outlive the game, so it mustn't inherit the servers' ports and connections.
    close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_CLOEXEC);
    if (SDL_OpenURL(address.c_str()) != 0) Log::Warning("can't open the browser: {}", SDL_GetError());
}

void Device::OpenAddress(std::string address) {
    bool web = address.starts_with("https://") || address.starts_with("http://");
    // Other schemes, such as file:, are logged and never reach `browser`.
    if (!web && !address.starts_with("mailto:")) return Log::Warning("not a web address: {}", address);
    if (browser)
        browser(address);
    else
        Log::Info("open {}", address);
}

void Device::SetClipboard(std::string text) {
    // SDL must get the text first, because the next line moves it away.
    if (HasWindows()) SDL_SetClipboardText(text.c_str());
    clipboard = std::move(text);
}

std::string Device::Clipboard() const {
    // Without a window, or when the system's clipboard holds no text, the answer is what
    // SetClipboard last stored.
    if (!HasWindows() || !SDL_HasClipboardText()) return clipboard;
    // SDL allocates this text, and the caller has to release it with SDL_free.
    std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
    return text.get();
}

void Device::SetScreen(const ScreenFlags& flags) {
    screen = flags;
    if (HasWindows()) flags.keepAwake ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
}

std::string Device::Locale() {
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        std::string value = Environment(name);
        // The first variable that is set decides, even if it yields nothing: "zh_CN.UTF-8" gives
        // "zh_CN", while "C" has no region and gives an empty string.
        if (!value.empty()) return value.contains('_') ? value.substr(0, value.find_first_of(".@")) : "";
    }
    return "";
}

std::string Device::Region() {
    std::string locale = Locale();
    return locale.empty() ? locale : locale.substr(locale.find('_') + 1);
}

// ---- network --------------------------------------------------------------------------------------------------------

std::vector<NetworkInterface> Device::ReadInterfaces() {
    using Kind = NetworkInterface::Kind;
    std::vector<NetworkInterface> found;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return found;
    for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
        std::string name = entry->ifa_name;
        // The system lists an interface once per address.
        if (std::ranges::find(found, name, &NetworkInterface::name) != found.end()) continue;
        fs::path folder = fs::path("/sys/class/net") / name;
        std::error_code error;
        int type = 0;
        std::ifstream(folder / "type") >> type;
        // The order matters: wireless interfaces usually report the Ethernet type too, so their
        // folder is checked first. If the type can't be read, it stays 0 and the kind is Other.
        Kind kind = entry->ifa_flags & IFF_LOOPBACK          ? Kind::Loopback
                    : fs::exists(folder / "wireless", error) ? Kind::Wireless
                    : type == ARPHRD_ETHER                   ? Kind::Ethernet
                                                             : Kind::Other;
        // Both flags are needed: IFF_UP alone says that the interface is enabled, not that it is
        // operational.
        found.push_back({name, kind, (entry->ifa_flags & (IFF_UP | IFF_RUNNING)) == (IFF_UP | IFF_RUNNING)});
    }
    freeifaddrs(list);
    return found;
}

bool Device::Reachable() const {
    return std::ranges::any_of(interfaces(), [&](const NetworkInterface& i) {
        return i.up && (serverIsHere || i.kind != NetworkInterface::Kind::Loopback);
    });
}

Task<bool> Device::Ping(std::string host, RealSeconds limit) {
    // The limit includes the name lookup, so a slow one leaves less time to wait for the answer.
    RealSeconds end = Loop().RealTime() + limit;
    // Shared with the worker's function, so the memory stays valid for the lookup even if this
    // coroutine is destroyed meanwhile. It starts zeroed, and a failed lookup leaves it so.
    auto address = std::make_shared<sockaddr_in>();
    co_await OnWorker([host, address] {  // names are looked up synchronously
        addrinfo wanted{}, *found = nullptr;
        wanted.ai_family = AF_INET;
        if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return;
        std::memcpy(address.get(), found->ai_addr, sizeof *address);
        freeaddrinfo(found);
    });
    if (address->sin_family != AF_INET) co_return false;

    // An unprivileged ICMP socket: the system fills in id and checksum, and delivers only our replies.
    struct Socket {
        int handle = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_ICMP);
        ~Socket() {
            if (handle >= 0) close(handle);
        }
    } connection;
    icmphdr request{};
    request.type = ICMP_ECHO;
    auto* target = reinterpret_cast<sockaddr*>(address.get());
    // If the socket couldn't be opened, its handle is -1 and sending fails here as well.
    if (sendto(connection.handle, &request, sizeof request, 0, target, sizeof *address) < 0) co_return false;
    while (Loop().RealTime() < end) {
        icmphdr answer{};
        ssize_t length = recv(connection.handle, &answer, sizeof answer, 0);
        // The socket doesn't block, so recv returns -1 until something arrives. The size is cast
        // to a signed type because -1 would otherwise compare as a huge number.
        if (length >= static_cast<ssize_t>(sizeof answer) && answer.type == ICMP_ECHOREPLY) co_return true;
        co_await NextFrame();
    }
    co_return false;
}

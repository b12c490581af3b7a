// Runs the game in a window, with its servers in the same process. ./play builds and starts it.
#include <chrono>
#include <ctime>
#include <thread>

#include "Backstage/Backstage.h"
#include "Backstage/RemoteServer.h"
#include "Client/GameFramework.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Encoding.h"
#include "Engine/LogFile.h"
#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Utf8.h"
#include "Framework/Settings.h"
#include "Platform/DesktopSdk.h"
#include "Server/SamplePlayer.h"

namespace {

constexpr auto Usage = R"(
play [PLAYER]                runs the game in a window. Each name is a separate player on this machine
play PICTURE.png SECONDS...  saves screenshots at these times as PICTURE.png, PICTURE-2.png ... and keeps no data
Options, which come first:
  --sample  plays a sample player in a throw-away world, where every screen has something to show
  --splash  shows the studio's name first
)";

// The length of a frame in seconds, both for the drawn steps and for the pace of the window.
constexpr double Frame = 1.0 / MainLoop::TargetRate;

// What the command line asks for. After Read, picture and moments are either both given or both
// empty, and main chooses between Draw and Play by the picture alone.
struct Options {
    std::string player, picture;
    std::vector<double> moments;
    bool splash = false, sample = false;
};

// Reads options first, then a player or a picture, then times. Empty if anything doesn't fit, upon
// which main prints the usage.
std::optional<Options> Read(std::vector<std::string> words) {
    Options options;
    auto word = words.begin();
    for (; word != words.end() && word->starts_with('-'); ++word) {
        if (*word == "--splash")
            options.splash = true;
        else if (*word == "--sample")
            options.sample = true;
        else
            return {};
    }
    // Without a further word the game runs for the player without a name.
    if (word == words.end()) return options;
    (word->ends_with(".png") ? options.picture : options.player) = *word;
    for (++word; word != words.end(); ++word) {
        auto moment = ParseNumber<double>(*word);
        if (!moment) return {};
        options.moments.push_back(*moment);
    }
    // Refuses a picture without times, as in "play a.png", and a player with times, as in "play
    // Ann 5". A player's name also becomes a folder name, hence no leading dot.
    if (options.picture.empty() != options.moments.empty() || options.player.starts_with('.')) return {};
    return options;
}

void Begin(const Options& options) {
    if (options.splash)
        Service<Stage>().Load("Scenes/SplashScene").Detach();
    else
        StartupScene::Boot();
}

// Picks a random path, so that runs at the same time don't meet, but leaves creating it to its
// users. Declare it before whatever keeps files in it: locals are destroyed in reverse order, so
// the folder goes last.
struct ThrowAwayFolder {
    std::filesystem::path path = std::filesystem::temp_directory_path() / Service<Random>().Guid();
    ~ThrowAwayFolder() {
        // With an error code remove_all reports failures instead of throwing, which in a
        // destructor would end the program.
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
};

void Draw(const Options& options) {
    ThrowAwayFolder folder;
    // The sample world has to be in place before the servers start on its folder.
    if (options.sample) UseSampleWorld(folder.path);
    std::string name = options.picture.substr(0, options.picture.rfind('.'));
    Screen& screen = Service<Screen>();
    Backstage backstage(folder.path);
    Begin(options);
    // The times count from the start of the loop and should ascend. Each wait stops about one
    // frame short, and the single frame stepped with an open screen then brings the loop to the
    // moment.
    for (size_t i = 0; i < options.moments.size(); ++i) {
        screen.Close();  // Drawing every frame on the way would be slow.
        while (Loop().RealTime().value < options.moments[i] - Frame) Loop().Step(RealSeconds(Frame));
        screen.OpenHidden(1080, 1920);
        Loop().Step(RealSeconds(Frame));
        screen.Save(i ? fmt::format("{}-{}.png", name, i + 1) : options.picture);
    }
}

// Unlike the standard steady clock, this one goes on while the computer sleeps, as the server's time does.
RealSeconds SinceBoot() {
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return RealSeconds(static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9);
}

// Prepares the player's folder, then the servers, the window and the sound, and steps the game
// until it quits. The log, the servers and the sample folder are locals, so they last as long as
// the loop and are closed in reverse order.
void Play(const Options& options) {
    const std::string& player = options.player;
    // Exists without --sample too, but then nothing is written to its path and there is nothing to
    // remove.
    ThrowAwayFolder sampleFolder;
    auto folder = options.sample ? sampleFolder.path : Device::UserFolder("tumblewarden");
    auto& device = Service<Device>();
    // The folder "me" is taken by the player without a name.
    const std::string name = player.empty() ? "me" : player == "me" ? "%6De" : EscapeUrl(player);
    // In "%6De" the code %6D stands for "m", so a player who is really called "me" gets a folder
    // apart from the nameless one.
    device.dataFolder = folder / "Players" / name;
    device.browser = Device::SystemBrowser;
    // The log and the preferences are opened in this folder next, so it must exist by now.
    std::filesystem::create_directories(device.dataFolder);
    LogFile log(device.dataFolder / "log.txt");
    Log::SetConsole(LogLevel::Warning);
    Service<Preferences>().Open(device.dataFolder / "preferences.json");
    bool isUtf8 = Utf8::Clean(player) == player;  // Some terminals use another encoding.
    // If cleaning changed the name, it wasn't valid UTF-8, and its escaped form is used instead.
    Settings<DesktopSdkSettings>().player = isUtf8 ? player : EscapeUrl(player);
    Settings<DesktopSdkSettings>().showsSheets = true;

    // Empty until the case is known: a sample world gets servers in its own folder, an empty
    // address means servers on this machine at the default ports, and with an address it stays
    // empty.
    std::optional<Backstage> backstage;
    if (options.sample) {
        UseSampleWorld(folder / "Server");
        backstage.emplace(folder / "Server");
    } else if (Settings<ServerSettings>().address.empty()) {  // The first client on this machine hosts the servers.
        Log::SetConsole(LogLevel::Info);  // If a port is taken, the terminal says by whom, as far as that is known.
        backstage.emplace(folder / "Server", LocalServers::DefaultGamePort, LocalServers::DefaultRelayPort);
        Log::SetConsole(LogLevel::Warning);
    } else {
        UseRemoteServer(device.dataFolder / "Accounts");
    }

    // Beside another player's window, which hosts the servers, each has a side of their own: either may start again.
    const bool isSecond = backstage && !backstage->servers;
    // 0 and 1 are opposite sides: the nameless player takes one, a named player the other. A
    // window that isn't second gets 0.5, between them.
    const float place = !isSecond ? 0.5f : player.empty() ? 0 : 1;
    // Two thirds of the greatest height, but at least 960, unless the screen allows less: 2160
    // gives 1440, 1200 gives 960, and 900 stays 900. The width follows as 9/16 of it.
    int most = Screen::MaxWindowHeight(), height = std::min(most, std::max(960, most * 2 / 3));
    Screen& screen = Service<Screen>();
    screen.OpenWindow((player.empty() ? "" : player + " · ") + "翻滚守卫 Tumblewarden", height * 9 / 16, height, place);
    screen.SetIcon(*LoadPicture("Title/Hero/🛡️")->texture);
    Service<Sound>().Open();
    Begin(options);

    // Each step gets the time that really passed since the previous one, so a slow frame is made
    // up for in the next. The clock starts here, which keeps the loading above out of the first
    // step.
    for (RealSeconds last = SinceBoot(); !Loop().Quitting();) {
        RealSeconds now = SinceBoot();
        Loop().Step(now - std::exchange(last, now));
        // Sleeps for what the step has left of the frame. If it took longer, the duration is
        // negative and the sleep returns at once.
        std::this_thread::sleep_for(std::chrono::duration<double>((now + RealSeconds(Frame) - SinceBoot()).value));
    }
}

}  // namespace

// Returns 2 for a wrong command line and 1 for a failure while running. The loop is built before
// any service is used and outlives what Play and Draw hold.
int main(int count, char** words) {
    auto options = Read({words + 1, words + count});
    if (!options) {
        fmt::print(stderr, "{}", Usage);
        return 2;
    }
    try {
        MainLoop loop;
        Service<Assets>().AddContent();
        // Checks for one known scene up front, so that a missing content folder gives a clear
        // message instead of a failure later on.
        if (!Service<Assets>().Has<Layout>("Scenes/StartupScene")) throw std::runtime_error("Content/ was not found");
        if (options->picture.empty())
            Play(*options);
        else
            Draw(*options);
    } catch (const std::exception& error) {
        fmt::print(stderr, "play: {}\n", error.what());
        return 1;
    }
}

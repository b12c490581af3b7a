/*
 * Runs a game server and several complete clients in one process, each on its own main loop, and
 * drives the clients through their pointer and keyboard. TestWorld steps the server and then each
 * registered player by one frame, so time passes for all of them while one waits. Targets are
 * paths of texts, node names or component types; Find resolves them, and Reach waits and scrolls
 * until a tap would get there. Code that touches a client must run while that client's loop is
 * current, which Do and UseLoop see to. A wait that runs out of time ends in Fail, which saves a
 * screenshot and throws.
 */
#include "Support/TestPlayer.h"

#include <fmt/ranges.h>
#include <unistd.h>

#include <unordered_set>

#include "Backstage/Backstage.h"
#include "Battle/Rules/InGameController.h"
#include "Client/GameFramework.h"
#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Engine/TempFolder.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/RecyclingList.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/View.h"
#include "Loops.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Seeds.h"
#include "Server/SamplePlayer.h"
#include "Support/LookCheck.h"
#include "Support/TutorialDriver.h"

namespace {

constexpr double Frame = 0.025;
constexpr double Patience = 15;  // Seconds that an action waits for its target.

// ---- targets --------------------------------------------------------------------------------------------------------

bool IsShown(const Node& node) {  // Regardless of its ancestors, and of scrolling.
    const auto* group = node.Get<TransparencyGroup>();
    return node.ActiveSelf() && !(group && (group->hidden || group->opacity <= 0));
}

// A label matches by its whole text, or by a part of it after '~': "~Gold" matches "100 Gold". A
// label with another text can still match by its node name or a component type, like any other
// node. A '~' alone matches every label.
bool Matches(const Node& node, std::string_view step) {
    if (const auto* label = node.Get<Label>()) {
        std::string text = PlainText(*label);
        if (step.starts_with('~') ? text.contains(step.substr(1)) : text == step) return true;
    }
    return node.name == step ||
           std::ranges::any_of(node.Components(), [&](const auto& part) { return part->Type().name == step; });
}

void CollectShown(const Node& parent, std::vector<Node*>& found) {
    for (size_t i = 0; i < parent.ChildCount(); ++i) {
        Node& child = parent.Child(i);
        // Skips the whole subtree, which is how a hidden ancestor hides its descendants although
        // IsShown looks at one node only.
        if (!IsShown(child)) continue;
        found.push_back(&child);
        CollectShown(child, found);
    }
}

std::vector<Node*> ShownBelow(const std::vector<Node*>& parents) {
    std::vector<Node*> found;
    for (const Node* parent : parents) CollectShown(*parent, found);
    // Parents can be nested in each other, and then the inner one's nodes are collected twice.
    // Only the first occurrence stays, which keeps the order that an index after '#' counts in.
    std::unordered_set<Node*> seen;
    std::erase_if(found, [&](Node* node) { return !seen.insert(node).second; });
    return found;
}

// Returns the shown nodes that match, in tree order. `lastMatched` receives those of the last step that had any.
std::vector<Node*> Find(std::string_view target, std::vector<Node*>* lastMatched = nullptr) {
    // Each step looks below the nodes of the step before, so a root itself can't be a target. For
    // "Shop/3/10" the whole text matches nothing at first, so "Shop" is the first step; below it
    // "3/10" matches a label as a whole and ends the search.
    std::vector<Node*> found = Service<Stage>().Roots();
    while (!target.empty() && !found.empty()) {
        // A text may contain slashes, as in "3/10", so the rest of the path is tried as one step first.
        std::vector<Node*> below = ShownBelow(found);
        bool isLast = std::ranges::any_of(below, [&](const Node* node) { return Matches(*node, target); });
        std::string_view step = isLast ? target : target.substr(0, target.find('/'));
        // Also removes the slash after the step. The last step has none, hence the limit.
        target.remove_prefix(std::min(target.size(), step.size() + 1));

        // "Cell#2" means the third match, counted over all parents together. If the rest matched
        // literally, a '#' in it belongs to the text, and if no number follows, the step stays as
        // it is. An index past the end finds nothing.
        size_t mark = isLast ? step.npos : step.rfind('#');
        auto index = mark == step.npos ? std::nullopt : ParseNumber<uint32_t>(step.substr(mark + 1));
        if (index) step = step.substr(0, mark);
        std::erase_if(below, [&](const Node* node) { return !Matches(*node, step); });
        if (index) below = *index < below.size() ? std::vector{below[*index]} : std::vector<Node*>{};
        found = std::move(below);
        // Keeps the deepest level that was found when a later step fails, so that Reach knows
        // where to look for a list to scroll.
        if (lastMatched && !found.empty()) *lastMatched = found;
    }
    return found;
}

// A container counts as in view once something drawn lies below it. With several matches, the draw
// order decides and not the tree order.
Node* FindInView(std::string_view target) {
    std::vector<Node*> found = Find(target);
    if (found.empty()) return nullptr;
    for (const Node* drawn : NodesInView()) {
        for (Node* node : found) {
            if (drawn->IsBelow(*node)) return node;
        }
    }
    return nullptr;
}

std::vector<ViewBase*> OpenViews() {  // The screens that canvases have opened, in draw order.
    std::vector<ViewBase*> views;
    for (const Node* node : NodesInView()) {
        // Climbs to the root, as an opened screen can lie inside another one.
        for (; node; node = node->Parent()) {
            auto* view = node->Get<ViewBase>();
            if (!view || !view->OwnCanvas() || !view->IsShow()) continue;
            // Cells of a recycling list can be views with their own canvas, but they aren't
            // screens.
            bool isCell = node->Parent()->GetAbove<RecyclingList>();
            if (!isCell && std::ranges::find(views, view) == views.end()) views.push_back(view);
        }
    }
    return views;
}

struct Stroke {
    Vec2 from, to;
};

// The stroke is centred on the viewport and at most 80% of its size, so both ends stay inside. For
// a viewport 1000 high, a distance of 3000 becomes 800, from 400 below the centre to 400 above it.
// A direction in which the area doesn't scroll is multiplied by 0.
Stroke StrokeOn(const ScrollArea& area, Vec2 distance) {
    Rect view = ScreenRect(area.viewport);
    distance = glm::clamp(distance, -view.size * 0.8f, view.size * 0.8f) * Vec2(area.horizontal, area.vertical);
    return {view.Center() - distance / 2.0f, view.Center() + distance / 2.0f};
}

// The drag that brings a node into the view of the scroll areas around it, the outermost first.
std::optional<Stroke> StrokeTowards(const Node& node) {
    std::optional<Stroke> stroke;
    const Node* inner = &node;
    for (const Node* above = node.Parent(); above; above = above->Parent()) {
        const auto* area = above->Get<ScrollArea>();
        if (!area) continue;
        Rect view = ScreenRect(area->viewport);
        Vec2 centre = ScreenRect(*inner).Center();
        // A later, outer area overwrites the stroke of an inner one, because the inner area must
        // be in view before it can be dragged. Content follows the finger, so a node 700 below the
        // centre asks for a drag of 700 upwards.
        if (!view.Contains(centre)) stroke = StrokeOn(*area, view.Center() - centre);
        // For the next area outwards, the thing to bring into view is this area, not the node.
        inner = above;
    }
    return stroke;
}

// The drag that turns a page of a recycling list, whose cells don't exist until they are in view.
std::optional<Stroke> StrokeThrough(const std::vector<Node*>& parents, bool& backwards) {
    std::vector<Node*> nodes = ShownBelow(parents);
    // ShownBelow leaves out the parents themselves, but the last node that matched may be the
    // list.
    nodes.insert(nodes.end(), parents.begin(), parents.end());
    for (const Node* node : nodes) {
        const auto* list = node->Get<RecyclingList>();
        if (!list || !TapPoint(*node)) continue;
        float position = list->Position()[list->vertical];
        // Turns around only at an end of the list and otherwise keeps the caller's direction, so
        // repeated calls sweep to one end and then back.
        if (position >= 0.999f || position <= 0.001f) backwards = position >= 0.999f;
        // Asks for a full page, which StrokeOn shortens to at most 80% of the viewport. Pages
        // therefore overlap, and no cell is skipped between two of them.
        return StrokeOn(*list, ScreenRect(*node).size * Vec2(-1, 1) * (backwards ? -1.0f : 1.0f));
    }
    return std::nullopt;
}

}  // namespace

// ---- the world ------------------------------------------------------------------------------------------------------

struct TestWorld::State {
    TempFolder folder;
    std::string warnings;
    // Declared after `warnings`, so that it is destroyed before the string that its callback
    // writes to.
    Subscription listening = Log::Listen([this](LogLevel level, const std::string& line) {
        if (level != LogLevel::Info) warnings += line + "\n";
    });
    std::unique_ptr<MainLoop> loop = NewLoop();
    std::optional<LocalServers> servers;
    uint16_t gamePort = 0, relayPort = 0;
    int64_t deviceClockLag = 0;  // In microseconds.
    uint64_t seed = 0;           // The last one given to a server or client.
    std::vector<TestPlayer*> players;
    bool hasTutorials = false;
};

TestWorld::TestWorld(Accounts accounts) : state(std::make_unique<State>()) {
    UseLoop server(state->loop.get());
    Log::SetConsole(LogLevel::Warning);  // A start-up logs fifty lines, which would bury a failure.
    // The server's rolls depend on the time, so every world starts at the same one: noon on a Wednesday in China.
    const DateTime start = *DateTime::Of(2027, 1, 13, 4, 0, 0, DateTime::Kind::Utc);
    Loop().SetUtcMicroseconds(start.UnixMs() * 1000);  // From now on it follows the frames.
    // The server takes seed 1, and each client start takes the next number, so a run gives the
    // same rolls as long as clients start in the same order.
    Service<Random>().Seed(++state->seed);
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    if (accounts == Accounts::Sample) UseSampleWorld(state->folder.path / "Server");
    state->hasTutorials = accounts == Accounts::TutorialA || accounts == Accounts::TutorialB;
    if (accounts == Accounts::TutorialA) {
        std::filesystem::create_directories(state->folder.path / "Server");
        // The file must be in place before the servers are created on this folder below.
        state->folder.Write("Server/settings.json", R"({"tutorialB": false})");
    }
    state->servers.emplace(state->folder.path / "Server");
    state->servers->game->newSeed = SeededRolls(1);
    std::string url = state->servers->game->Url();
    // The port is what follows the last colon of the address. Clients get it when they boot, and
    // RestartServers asks for the same one again.
    state->gamePort = *ParseNumber<uint16_t>(url.substr(url.rfind(':') + 1));
    state->relayPort = static_cast<uint16_t>(state->servers->game->settings.relayPort);
}

TestWorld::~TestWorld() {
    // The servers are taken down while their own loop is current, and not later with the other
    // members, when it no longer would be.
    UseLoop server(state->loop.get());
    state->servers.reset();
}

void TestWorld::Run(double seconds) {
    RunUntil([] { return false; }, seconds);
}

// The condition is tested before each step, so a limit of 0 seconds tests it once without letting
// time pass.
bool TestWorld::RunUntil(const std::function<bool()>& done, double seconds) {
    auto step = [] { Loop().Step(RealSeconds(Frame)); };
    for (; !done(); seconds -= Frame) {
        // Half a frame absorbs rounding from the repeated subtraction, so that 0.1 seconds are
        // four steps and not five.
        if (seconds < Frame / 2) return false;
        OnServer([&](GameServer&) { step(); });
        // The list must not change during a step, so a player can't be started or quit from inside
        // one.
        for (TestPlayer* player : state->players) player->Do(step);
    }
    return true;
}

void TestWorld::MoveClock(TimeSpan by, bool devicesToo) {
    int64_t microseconds = by.ticks / (TimeSpan::PerSecond / 1'000'000);
    auto move = [&] { Loop().SetUtcMicroseconds(Loop().UtcMicroseconds() + microseconds); };
    OnServer([&](GameServer&) { move(); });
    if (!devicesToo) {
        // A client that boots later must get the old time, too, so Boot subtracts this from the
        // server's clock. Moving only the server by an hour adds 3,600,000,000.
        state->deviceClockLag += microseconds;
        return;
    }
    for (TestPlayer* player : state->players) {
        player->Do([&] {
            TimeHelper::SyncServer(TimeHelper::CurrentTime() + by);  // After a login it ignores the device's clock.
            move();
        });
    }
}

void TestWorld::OnServer(const std::function<void(GameServer&)>& code) {
    UseLoop server(state->loop.get());
    code(*state->servers->game);
}

void TestWorld::RestartServers() {
    UseLoop server(state->loop.get());
    state->servers.reset();
    Loop().Step(RealSeconds(Frame));  // Frees the ports.
    // The ports are the old ones, because running clients were given them when they booted and
    // must find the server again.
    state->servers.emplace(state->folder.path / "Server", state->gamePort, state->relayPort);
    // The game server is a new object, so it has to be given its seeds again.
    state->servers->game->newSeed = SeededRolls(1);
}

uint16_t TestWorld::RelayPort() const { return state->relayPort; }
const std::string& TestWorld::Warnings() const { return state->warnings; }

// ---- starting and quitting ------------------------------------------------------------------------------------------

TestPlayer::TestPlayer(TestWorld& world, std::string name) : TestPlayer(world, Options{.name = std::move(name)}) {}

TestPlayer::TestPlayer(TestWorld& world, Options settings) : world(world), options(std::move(settings)) {
    Boot();
    try {
        if (options.waitsForLobby) WaitForLobby();
    } catch (...) {
        Quit();
        throw;
    }
}

TestPlayer::~TestPlayer() { Quit(); }

void TestPlayer::Boot() {
    TestWorld::State& shared = *world.state;
    loop = NewLoop();
    // The device starts at the server's time, less what MoveClock has moved the server alone.
    loop->SetUtcMicroseconds(shared.loop->UtcMicroseconds() - shared.deviceClockLag);
    UseLoop mine(loop.get());
    Service<Random>().Seed(++shared.seed);
    // The folder depends only on the name, so a restarted player finds its preferences again.
    Service<Device>().dataFolder = shared.folder.path / options.name;
    std::filesystem::create_directories(Service<Device>().dataFolder);
    Service<Preferences>().Open(Service<Device>().dataFolder / "preferences.json");
    Service<Assets>().AddContent();
    Settings<DesktopSdkSettings>().player = options.account.empty() ? options.name : options.account;
    if (!shared.hasTutorials) TurnOffTutorials();
    if (options.beforeBoot) options.beforeBoot();
    backstage = std::make_unique<Backstage>(shared.folder.path / "Server", shared.gamePort, shared.relayPort);
    StartupScene::Boot();
    // Comes last, so that the world steps only clients that have finished booting.
    shared.players.push_back(this);
}

void TestPlayer::Quit() {
    // Comes first, so that the world can't step a client whose loop is going away.
    std::erase(world.state->players, this);
    Do([&] {
        // The loop quits while the backstage still exists, and both happen while this client's
        // loop is current. The loop itself can be freed only after that.
        Loop().Quit();
        backstage.reset();
    });
    loop.reset();
}

void TestPlayer::Restart() {
    Quit();
    Boot();
}

// The client keeps its loop but is no longer stepped, so it stands still while the server and the
// other players go on. Waiting on this player before OpenLid can't make it progress.
void TestPlayer::CloseLid() {
    std::erase(world.state->players, this);
    asleepSince = world.state->loop->RealTime();
}

void TestPlayer::OpenLid() {
    world.state->players.push_back(this);
    Do([&] {
        Loop().SetUtcMicroseconds(world.state->loop->UtcMicroseconds());
        // The missed time arrives as one long step: after a minute asleep, the client gets a
        // single frame of 60 seconds.
        Loop().Step(world.state->loop->RealTime() - asleepSince);
    });
}

void TestPlayer::SetFault(Fault fault, std::string part) {
    Do([&] {
        // The plan outlives this call, so it holds copies of both arguments. Each call replaces
        // the plan before it, and an empty part matches every address.
        Service<Faults>().plan = [=](ConnectionStep, std::string_view url) {
            return url.contains(part) ? fault : Fault{};
        };
    });
}

// ---- input ----------------------------------------------------------------------------------------------------------

Vec2 TestPlayer::Reach(std::string_view target, Caller caller) {
    std::string problem;
    std::optional<Vec2> previous;
    double reachableFor = 0;
    bool backwards = false;
    for (double waited = 0; waited < Patience; waited += Frame) {
        std::optional<Vec2> point;
        std::optional<Stroke> stroke;
        Do([&] {
            std::vector<Node*> parents, found = Find(target, &parents);
            problem = "is not shown";
            // Without a main camera nothing can be converted to screen points, as may be the case
            // between scenes, so the round only waits.
            if (!Service<Stage>().MainCamera) return;
            for (const Node* node : found) {
                if ((point = TapPoint(*node))) return;
            }
            if (found.empty()) {
                // Paging starts after a second, to give a target that is just appearing the chance
                // to do so without the list being moved.
                if (waited > 1) stroke = StrokeThrough(parents, backwards);
                return;
            }
            const Node& node = *found.front();
            problem = Interactable(node) ? "can't be tapped: the tap hits " + CoverOf(node) : "is disabled";
            stroke = StrokeTowards(node);
        });
        // Wait for it to stop moving, as a tap on a gliding list only stops the list. Some buttons never stop.
        reachableFor = point ? reachableFor + Frame : 0;
        // Needs two rounds in a row with nearly the same point, or 1.5 seconds without a gap, so
        // the first sighting is never used at once.
        if (point && previous && (glm::distance(*point, *previous) < 0.25f || reachableFor > 1.5)) return *point;
        previous = point;
        if (stroke) {
            Swipe(stroke->from, stroke->to);
            // A swipe takes 0.75 seconds of the world's time but costs only 0.1 here, plus the
            // frame of the round. This leaves patience for about 120 swipes through a long list.
            waited += 0.1;
        }
        world.Run(Frame);
    }
    Fail(fmt::format("'{}' {}", target, problem), caller);
}

void TestPlayer::Press(Vec2 point) {
    // Both happen with no frame between them, so the target can't move away from under the finger.
    // The frames after it let the client react.
    Do([&] { Service<Pointer>().Press(point), Service<Pointer>().Release(); });
    world.Run(3 * Frame);
}

void TestPlayer::Swipe(Vec2 from, Vec2 to) {
    constexpr int Moves = 10;
    Do([&] { Service<Pointer>().Press(from); });
    world.Run(2 * Frame);
    for (int move = 1; move <= Moves; ++move) {
        // The finger moves in ten equal parts, one per frame: a swipe of 800 pixels advances by 80
        // at a time.
        Do([&] { Service<Pointer>().Move(Lerp(from, to, static_cast<float>(move) / Moves)); });
        world.Run(Frame);
    }
    world.Run(0.4);  // The finger rests before it lifts, so a list doesn't fling.
    Do([] { Service<Pointer>().Release(); });
    world.Run(2 * Frame);
}

void TestPlayer::Tap(std::string_view target, Caller caller) { Press(Reach(target, caller)); }

int TestPlayer::TapSteadily(double perSecond, const std::vector<std::string>& targets,
                            const std::function<bool()>& done, Caller caller) {
    constexpr int Most = 100;
    std::optional<Vec2> finger;
    // Takes the first target that can be tapped, in the order given. If none can be, the finger
    // stays at its last point, so tapping goes on while a button is briefly covered or gone.
    auto aim = [&] {
        for (const std::string& target : targets) {
            for (const Node* node : Find(target)) {
                if (auto point = TapPoint(*node)) return finger = point, true;
            }
        }
        return finger.has_value();
    };
    Await(aim, Patience, fmt::format("'{}' can't be tapped", fmt::join(targets, "' or '")), caller);
    for (int taps = 1; taps <= Most; ++taps) {
        Do([&] {
            aim();
            Service<Pointer>().Press(*finger), Service<Pointer>().Release();
        });
        // Waits for one interval while testing the condition at each frame: at 4 taps per second
        // these are 10 frames. The returned count includes the tap that fulfilled the condition.
        if (world.RunUntil([&] { return Do(done); }, 1 / perSecond)) return taps;
    }
    Fail(fmt::format("{} taps were not enough", Most), caller);
}

void TestPlayer::Type(std::string_view input, std::string text, Caller caller) {
    Tap(input, caller);
    Await([] { return static_cast<bool>(Service<Keyboard>().Focused()); }, 1, fmt::format("'{}' takes no text", input),
          caller);
    Do([&] {
        auto& keyboard = Service<Keyboard>();
        // Selects and deletes what the field contains, so the new text replaces it instead of
        // being added.
        keyboard.Press(Keyboard::Key::All);
        keyboard.Press(Keyboard::Key::Backspace);
        keyboard.Type(std::move(text));
    });
    world.Run(4 * Frame);
}

void TestPlayer::ChooseName(std::string name, Caller caller) {
    Type("NickNamePopup/nickNameInput", std::move(name), caller);
    Tap("NickNamePopup/paidButton", caller);
    WaitUntilGone("NickNamePopup", Patience, caller);
}

void TestPlayer::SkipRevealsUntil(std::string_view target, Caller caller) {
    auto hideReveal = [] {
        ViewBase* popup = CanvasRoot::Popups().GetCurrent();
        // A popup that is still being animated isn't running yet, so it gives an empty name here
        // and is left alone until a later round.
        std::string_view name = popup && popup->IsRunning() ? popup->Type().name : "";
        if (name.starts_with("Give") || name.starts_with("RelicOpen")) popup->Hide();
    };
    world.RunUntil([&] {
        if (Sees(target)) return true;
        Do(hideReveal);
        return false;
    });
    // The loop's own result is ignored. This looks once more without waiting, and reports the
    // failure if the target still isn't there.
    WaitFor(target, 0, caller);
}

void TestPlayer::TakeRewards(Caller caller) {
    SkipRevealsUntil("RewardResultPopup", caller);
    Tap("RewardResultPopup/Btn", caller);
    WaitUntilGone("RewardResultPopup", Patience, caller);
}

void TestPlayer::Drag(std::string_view from, std::string_view to, Caller caller) {
    Vec2 start = Reach(from, caller);
    // The destination only has to be visible, while the start must be reachable by a tap.
    WaitFor(to, Patience, caller);
    // FindInView can't give null here, as the wait has just succeeded and no frame has passed
    // since.
    Swipe(start, Do([&] { return ScreenRect(*FindInView(to)).Center(); }));
}

static Vec2 ToScreen(Vec2 world) { return Service<Stage>().MainCamera->ToScreen(world); }

// The point is in world coordinates and is converted with the client's own camera, which is why
// this happens inside Do.
void TestPlayer::TapAt(Vec2 point) {
    Press(Do([&] { return ToScreen(point); }));
}

void TestPlayer::Drag(Vec2 from, Vec2 to) {
    Swipe(Do([&] { return ToScreen(from); }), Do([&] { return ToScreen(to); }));
}

void TestPlayer::Back() {
    Do([] { Service<Keyboard>().Press(Keyboard::Key::Back); });
    world.Run(2 * Frame);
}

// ---- waiting --------------------------------------------------------------------------------------------------------

void TestPlayer::Await(const std::function<bool()>& condition, double seconds, const std::string& failure,
                       Caller caller) {
    // RunUntil tests its condition while no client's loop is selected, so it is wrapped in Do to
    // look at this player's game.
    if (!world.RunUntil([&] { return Do(condition); }, seconds)) Fail(failure, caller);
}

void TestPlayer::WaitFor(std::string_view target, double seconds, Caller caller) {
    Await([&] { return Sees(target); }, seconds, fmt::format("'{}' never appeared", target), caller);
}

void TestPlayer::WaitUntilGone(std::string_view target, double seconds, Caller caller) {
    Await([&] { return !Sees(target); }, seconds, fmt::format("'{}' is still shown", target), caller);
}

void TestPlayer::WaitForLobby(double seconds, Caller caller) {
    Await([] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); }, seconds,
          "the lobby never appeared", caller);
}

void TestPlayer::WaitForBattle(double seconds, Caller caller) {
    // The order matters: the instance is asked for only once it is known to be valid.
    Await([] { return InGameController::IsValid() && InGameController::Instance()->IsStarted && !Loading::IsShow(); },
          seconds, "no battle started", caller);
}

void TestPlayer::WaitUntil(const std::function<bool()>& condition, double seconds, Caller caller) {
    Await(condition, seconds, "the condition never held", caller);
}

void TestPlayer::Fail(const std::string& failure, Caller caller) {
    // Counts over all players of the process. Together with the process id in the name, this keeps
    // parallel runs and repeated failures from overwriting each other's pictures.
    static int failures = 0;
    auto file = std::filesystem::temp_directory_path() / fmt::format("test-player-{}-{}.png", getpid(), ++failures);
    // Taken before the exception, as unwinding may destroy the player and with it the screen to be
    // shown.
    Screenshot(file);
    throw std::runtime_error(fmt::format("{}:{}: {}: {}\nopen screens: {}\nscreenshot: {}", caller.file_name(),
                                         caller.line(), options.name, failure, fmt::join(OpenScreens(), ", "),
                                         file.string()));
}

// ---- looking --------------------------------------------------------------------------------------------------------

bool TestPlayer::Sees(std::string_view target) {
    return Do([&] { return FindInView(target) != nullptr; });
}

std::string TestPlayer::Text(std::string_view target, Caller caller) {
    WaitFor(target, Patience, caller);
    UseLoop mine(loop.get());
    const Node& found = *FindInView(target);
    // Returns the first label in draw order below the target, so a target with several texts needs
    // a more precise path.
    for (const Node* node : NodesInView()) {
        if (node->IsBelow(found) && node->Get<Label>()) return PlainText(*node->Get<Label>());
    }
    Fail(fmt::format("'{}' shows no text", target), caller);
}

std::vector<std::string> TestPlayer::OpenScreens() {
    UseLoop mine(loop.get());
    std::vector<std::string> names;
    for (const ViewBase* view : OpenViews()) names.emplace_back(view->Type().name);
    return names;
}

std::vector<std::string> TestPlayer::Tappable() {
    UseLoop mine(loop.get());
    std::vector<std::string> targets;
    if (!Service<Stage>().MainCamera) return targets;
    for (Node* node : ShownBelow(Service<Stage>().Roots())) {
        if (!TakesTaps(*node) || !TapPoint(*node)) continue;
        std::string path = PathOf(*node);
        // Looks the path up again, to make sure that the returned target leads back to this node.
        // If two buttons share the path "ShopPopup/buyButton", they are listed with #0 and #1 at
        // the end.
        std::vector<Node*> alike = Find(path);
        auto own = std::ranges::find(alike, node);
        if (own == alike.end()) continue;  // A node without a name can't be a target.
        targets.push_back(alike.size() > 1 ? fmt::format("{}#{}", path, own - alike.begin()) : path);
    }
    return targets;
}

std::vector<std::string> TestPlayer::LookFaults() {
    UseLoop mine(loop.get());
    std::vector<std::string> faults;
    for (const Node* root : Service<Stage>().Roots())
        std::ranges::move(FindDisplayFaults(*root), std::back_inserter(faults));
    std::vector<ViewBase*> views = OpenViews();
    // Plain views are dropped, so that the last entry is a screen of another kind. Each open
    // view's class must be known to ScreenClass, because the result of the lookup is used
    // directly.
    std::erase_if(views,
                  [](const ViewBase* view) { return ScreenClass::Find(view->Type().name)->kind == ViewKind::View; });
    // Only the last of the open screens is checked for input, since those beneath it are expected
    // to be covered.
    if (!views.empty()) std::ranges::move(FindInputFaults(views.back()->node), std::back_inserter(faults));
    return faults;
}

void TestPlayer::Screenshot(const std::string& pngFile) {
    Do([&] { SaveScreenshot(pngFile); });
}

const GDRole& TestPlayer::Role() { return Do(OutGameClient::Role); }

void TestPlayer::OnServer(const std::function<void(Player&)>& code) {
    // Read from the client before the server's loop becomes current, because the role belongs to
    // this client's state.
    int64_t id = Role().id;
    world.OnServer([&](GameServer& server) {
        Player* player = server.Find(id);
        if (!player) throw std::runtime_error(options.name + " has not logged in yet");
        code(*player);
    });
}

// The change runs twice, once on the server's copy and once on the client's, so that both agree
// without a reply. It must therefore have the same effect on either copy and no effect outside the
// role.
void TestPlayer::EditRole(const std::function<void(GDRole&)>& change) {
    OnServer([&](Player& server) {
        change(server.role);
        server.Changes();  // Counts the edit as sent; replies carry only the difference from what was sent last.
    });
    Do([&] { change(OutGameClient::Role()); });
}

void TestPlayer::SetItemCount(int item, int count) {
    // Adds the difference, computed anew for each copy: to get from 8 to 5 it adds -3. Both copies
    // end at the same count even if they differed before.
    EditRole([=](GDRole& role) { role.AddItem(item, count - role.GetItemCount(item)); });
}

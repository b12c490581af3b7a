// Plays a whole client as a person can: by taps, drags, typing and the back key, against the real servers.
//     TestWorld world;                              new accounts are sample players; or world(Accounts::Fresh)
//     TestPlayer player(world);                     boots and waits for the lobby
//     player.Tap("MailPopup/claimButton");
//     player.WaitFor("RewardPopup");
//     EXPECT_GT(player.Role().GetItemCount(ItemType::Gold), 0);
//
// A target is a path. Each step names something anywhere below the previous one: a class, a node, or a label's whole
// text ("~text" for a part of it). "#2" picks the third match: "MailPopup/MailView#2/领取".
// Texts are compared without their markup. A recycling list is searched if an earlier step names it or its screen; "#2"
// counts only the cells that it has built.
// Every action waits for its target and scrolls it into view. If the target stays hidden or covered, the action throws,
// which fails the test with the caller's line, the open screens and a screenshot.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <source_location>
#include <string>
#include <vector>

#include "Engine/DateTime.h"
#include "Engine/Geometry.h"
#include "Engine/MainLoop.h"
#include "Engine/Web/Faults.h"

class GameServer;
class Node;
class Player;
class TestPlayer;
struct GDRole;

enum class Accounts {
    Sample,
    Fresh,      // New players on devices where the tutorials are turned off.
    TutorialA,  // New players who get the tutorials of this plan; see TutorialDriver.h.
    TutorialB,
};

// The servers, on their own main loop, and the clock of a test. Time passes for all of its players together.
class TestWorld {
  public:
    explicit TestWorld(Accounts accounts = Accounts::Sample);
    ~TestWorld();

    void Run(double seconds);
    bool RunUntil(const std::function<bool()>& done, double seconds = 30);
    // Jumps the date without running frames: for the servers, the devices and the game clocks of logged-in clients.
    void MoveClock(TimeSpan by, bool devicesToo = true);
    void OnServer(const std::function<void(GameServer&)>& code);
    void RestartServers();
    uint16_t RelayPort() const;
    const std::string& Warnings() const;  // All warnings and errors that were logged.

  private:
    friend class TestPlayer;
    struct State;
    std::unique_ptr<State> state;
};

class TestPlayer {
  public:
    using Caller = std::source_location;
    struct Options {
        std::string name = "first";  // The account and its device.
        std::string account = {};    // If it isn't the device's own.
        bool waitsForLobby = true;
        std::function<void()> beforeBoot;  // Runs on the client's loop at every start.
    };
    explicit TestPlayer(TestWorld& world, std::string name = "first");
    TestPlayer(TestWorld& world, Options options);
    ~TestPlayer();

    // ---- input
    void Tap(std::string_view target, Caller = Caller::current());
    // Taps at a steady pace, as a hurried player does, until `done`: each time the first of the targets that a tap can
    // reach, or where it tapped last. Returns the number of taps.
    int TapSteadily(double perSecond, const std::vector<std::string>& targets, const std::function<bool()>& done,
                    Caller = Caller::current());
    void Type(std::string_view input, std::string text, Caller = Caller::current());  // Replaces the input's text.
    void Drag(std::string_view from, std::string_view to, Caller = Caller::current());
    void TapAt(Vec2 world);  // These two take world points, such as board cells, and hit whatever is there.
    void Drag(Vec2 fromWorld, Vec2 toWorld);
    void Back();
    void ChooseName(std::string name, Caller = Caller::current());  // Answers the lobby's question to a new player.
    // Hides the popups that reveal units, relics, skins and frames, until `target` shows.
    void SkipRevealsUntil(std::string_view target, Caller = Caller::current());
    void TakeRewards(Caller = Caller::current());  // Skips the reveals and closes the reward popup.

    // ---- the device
    void Restart();   // Closes the game and starts it again, without waiting.
    void CloseLid();  // The device sleeps until OpenLid().
    void OpenLid();
    // What happens to its connections from now on, or only to those whose URL contains `part`. {} ends the fault.
    void SetFault(Fault fault, std::string part = {});

    // ---- waiting
    void WaitFor(std::string_view target, double seconds = 30, Caller = Caller::current());
    void WaitUntilGone(std::string_view target, double seconds = 30, Caller = Caller::current());
    void WaitForLobby(double seconds = 60, Caller = Caller::current());
    void WaitForBattle(double seconds = 60, Caller = Caller::current());
    // The condition runs on this client's loop.
    void WaitUntil(const std::function<bool()>& condition, double seconds = 30, Caller = Caller::current());

    // ---- looking
    bool Sees(std::string_view target);
    std::string Text(std::string_view target, Caller = Caller::current());  // Of its first visible label.
    std::vector<std::string> OpenScreens();                                 // Their classes, the topmost last.
    std::vector<std::string> Tappable();    // A target for everything that a tap reaches now.
    std::vector<std::string> LookFaults();  // See LookCheck.h; input is checked on the topmost popup or page.
    void Screenshot(const std::string& pngFile);

    // ---- behind the screen
    const GDRole& Role();  // The client's record; the next login replaces it.
    // Reads or edits the server's record. The client receives an edit at its next login, so follow it with Restart().
    void OnServer(const std::function<void(Player&)>& code);
    // These change the server's record and the client's alike, without redrawing.
    void EditRole(const std::function<void(GDRole&)>& change);
    void SetItemCount(int item, int count);
    template <class F>
    decltype(auto) Do(F&& code) {  // Runs code on this client's loop.
        UseLoop mine(loop.get());
        return code();
    }

  private:
    friend class TestWorld;
    friend class TutorialDriver;
    void Boot();
    void Quit();
    void Await(const std::function<bool()>& condition, double seconds, const std::string& failure, Caller caller);
    Vec2 Reach(std::string_view target, Caller caller);
    void Press(Vec2 screenPoint);
    void Swipe(Vec2 from, Vec2 to);
    [[noreturn]] void Fail(const std::string& failure, Caller caller);

    TestWorld& world;
    Options options;
    std::unique_ptr<MainLoop> loop;
    std::unique_ptr<struct Backstage> backstage;
    RealSeconds asleepSince;
};

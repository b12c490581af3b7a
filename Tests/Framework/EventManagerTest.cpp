/*
 * Checks how listeners are added to a signal, called by an emission and removed again: by an
 * explicit off(), after a single call, or because their object was destroyed. The fixture's two
 * objects write their names into one shared list in the order they are called. Emit sends a signal
 * and hands that list back, leaving it empty, so an expectation sees only the calls made since the
 * list was last emptied.
 */
#include <gtest/gtest.h>

#include "Engine/Scope.h"
#include "Framework/EventManager.h"

namespace {

constexpr Signal<> Shop{"Shop"}, Chat{"Chat"};
constexpr Signal<int> Boss{"Boss"};

struct Screen : Object {
    std::vector<std::string>& calls;
    std::string name;
    Screen(std::vector<std::string>& calls, std::string name) : calls(calls), name(std::move(name)) {}
    void Redraw() { calls.push_back(name); }
    void Count(int count) { calls.push_back(name + std::to_string(count)); }
};

struct EventManagerTest : testing::Test {
    MainLoop loop;
    std::vector<std::string> calls;
    Own<Screen> a = Make<Screen>(calls, "a"), b = Make<Screen>(calls, "b");
    Action<> redrawA{a.Get(), &Screen::Redraw}, redrawB{b.Get(), &Screen::Redraw};

    std::vector<std::string> Emit(Signal<> signal) {
        EventManager::emit(signal);
        return std::exchange(calls, {});
    }
    using Lines = std::vector<std::string>;
};

TEST_F(EventManagerTest, CallsEachListenerOnceAndInOrder) {
    EventManager::emit(Shop);
    EXPECT_FALSE(EventManager::has(Shop));
    EventManager::on(Shop, redrawB);
    EventManager::on(Shop, redrawA);
    // An action built anew from the same object and method counts as the same listener, so this
    // adds no second call and b keeps its place before a.
    EventManager::on(Shop, {b.Get(), &Screen::Redraw});
    EXPECT_EQ(Emit(Shop), (Lines{"b", "a"}));
    EventManager::off(Shop, {b.Get(), &Screen::Redraw});
    EXPECT_EQ(Emit(Shop), Lines{"a"});
    EventManager::off(Shop, redrawA);
    EXPECT_FALSE(EventManager::has(Shop));
}

TEST_F(EventManagerTest, PassesThePayload) {
    EventManager::on(Boss, {a.Get(), &Screen::Count});
    EventManager::on(Boss, {a.Get(), &Screen::Count});
    EventManager::emit(Boss, 1);
    EXPECT_EQ(calls, Lines{"a1"});
}

TEST_F(EventManagerTest, EmitUsesASnapshotOfTheListeners) {
    EventManager::on(Shop, [&] {
        // Both changes take effect from the next emission: a still runs in this one although it is
        // removed before its turn, and b doesn't run yet.
        EventManager::off(Shop, redrawA);
        EventManager::on(Shop, redrawB);
    });
    EventManager::on(Shop, redrawA);
    EXPECT_EQ(Emit(Shop), Lines{"a"});
    EXPECT_EQ(Emit(Shop), Lines{"b"});
}

TEST_F(EventManagerTest, OnceIsForOneEmission) {
    // Unlike on(), once() doesn't merge repeats: two once listeners and one lasting listener give
    // three calls, then one.
    EventManager::once(Shop, redrawA);
    EventManager::once(Shop, redrawA);
    EventManager::on(Shop, redrawA);
    EXPECT_EQ(Emit(Shop), (Lines{"a", "a", "a"}));
    EXPECT_EQ(Emit(Shop), Lines{"a"});

    EventManager::once(Chat, redrawB);
    EventManager::off(Chat, redrawB);
    EXPECT_EQ(Emit(Chat), Lines{"b"}) << "off() doesn't remove a once listener";

    bool fails = true;
    EventManager::once(Chat, [&] {
        if (fails) throw std::runtime_error("not yet");
    });
    EXPECT_THROW(EventManager::emit(Chat), std::runtime_error);
    fails = false;
    EventManager::emit(Chat);
    EXPECT_FALSE(EventManager::has(Chat));
}

TEST_F(EventManagerTest, OnceListenerCanSubscribeItselfAgain) {
    int count = 0;
    Action<> listener = [&] {
        // Subscribes again from within its own call, in emissions 1 and 2 only, so the fourth
        // emission leaves the count at 3.
        if (++count < 3) EventManager::once(Shop, listener);
    };
    EventManager::once(Shop, listener);
    for (int expected : {1, 2, 3, 3}) {
        EventManager::emit(Shop);
        EXPECT_EQ(count, expected);
    }
}

TEST_F(EventManagerTest, ListenerNeedsOffBeforeASecondSignal) {
    EventManager::on(Shop, redrawA);
    EventManager::on(Chat, redrawA);
    EXPECT_EQ(Emit(Chat), Lines{});
    for (int showing = 0; showing < 3; ++showing) {
        EventManager::off(Shop, redrawA);
        EventManager::on(Shop, redrawA);
        // The on() for Chat before the loop had no effect because redrawA was already on Shop.
        // This off() makes the next on() count, even in the first round, when Chat doesn't have
        // the listener yet.
        EventManager::off(Chat, redrawA);
        EventManager::on(Chat, redrawA);
    }
    EXPECT_EQ(Emit(Shop), Lines{"a"});
    EXPECT_EQ(Emit(Chat), Lines{"a"});
    EventManager::off(Shop, redrawA);
    EventManager::off(Chat, redrawA);
    EXPECT_FALSE(EventManager::has(Shop) || EventManager::has(Chat)) << "a hidden screen has no subscriptions left";
}

TEST_F(EventManagerTest, DropsDestroyedListeners) {
    Scope showing;
    showing.Listen(EventManager::Of(Shop), redrawA);
    EventManager::once(Shop, redrawB);
    EventManager::on(Chat, redrawB);
    // Destroying b ends its subscriptions to both signals without an off().
    b.Reset();
    EXPECT_FALSE(EventManager::has(Chat));
    EXPECT_EQ(Emit(Shop), Lines{"a"});
    showing.End();
    EXPECT_FALSE(EventManager::has(Shop));
}

}  // namespace

// How screens, controllers and battle objects that don't know each other tell each other what happened.
//     EventManager::on(GlobalSignal::Event_RefreshAvatar, {this, &LobbyMenuPopup::Redraw});
//     EventManager::emit(GlobalSignal::Event_ReadyMyth, 2);
//     showing.Listen(EventManager::Of(GlobalSignal::Event_Data_Refresh), {this, &View::Redraw});   ends with the
//     showing
// Signals.h holds the signals. Listeners are held weakly: one whose object has ended is forgotten.
#pragma once

#include <string_view>
#include <unordered_map>

#include "Engine/MainLoop.h"

template <class... A>
struct Signal {  // A: what comes with it
    std::string_view name;
    consteval explicit Signal(std::string_view name) : name(name) {}
};

class EventManager {
  public:
    template <class... A>
    static Event<A...>& Of(Signal<A...> signal) {
        return Service<Events<A...>>().all[signal.name];
    }

    // A listener without arguments hears one signal at a time: another one is refused until off() was called.
    template <class... A>
    static void on(Signal<A...> signal, std::type_identity_t<Action<A...>> listener) {
        if constexpr (sizeof...(A) == 0) {
            if (!Service<Known>().listeners.Add(listener)) return;
        }
        Of(signal).Add(std::move(listener));
    }
    template <class... A>
    static void once(Signal<A...> signal, std::type_identity_t<Action<A...>> listener) {  // for the next emission only
        if constexpr (sizeof...(A) == 0) {
            if (Service<Known>().listeners.Has(listener)) return;
        }
        Of(signal).AddOnce(std::move(listener));
    }
    template <class... A>
    static void off(Signal<A...> signal, const std::type_identity_t<Action<A...>>& listener) {
        if constexpr (sizeof...(A) == 0) Service<Known>().listeners.Remove(listener);
        if (Of(signal).Has(listener)) Of(signal).Remove(listener);  // what once() has added stays
    }
    template <class... A>
    static void offAll(Signal<A...> signal) {
        Of(signal).Clear();
    }
    template <class... A>
    static bool has(Signal<A...> signal) {
        return !Of(signal).Empty();
    }

    // Calls those who listen now, in the order in which they came. An exception ends it and reaches the caller.
    template <class... A>
    static void emit(Signal<A...> signal, std::type_identity_t<A>... arguments) {
        Of(signal)(arguments...);
    }

  private:
    template <class... A>
    struct Events {
        std::unordered_map<std::string_view, Event<A...>> all;
    };
    struct Known {
        Event<> listeners;
    };  // those whose on() was not followed by an off()
};

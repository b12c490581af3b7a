// The global event bus, for screens, controllers and battle objects that don't know each other.
//     EventManager::on(GlobalSignal::Event_RefreshAvatar, {this, &LobbyMenuPopup::Redraw});
//     EventManager::emit(GlobalSignal::Event_ReadyMyth, 2);
//     showing.Listen(EventManager::Of(GlobalSignal::Event_Data_Refresh), {this, &View::Redraw});  // until hidden
// Signals.h declares the signals. Listeners are held weakly and are dropped when their object is destroyed.
#pragma once

#include <string_view>
#include <unordered_map>

#include "Engine/MainLoop.h"

template <class... A>
struct Signal {  // A is the payload.
    std::string_view name;
    consteval explicit Signal(std::string_view name) : name(name) {}
};

class EventManager {
  public:
    template <class... A>
    static Event<A...>& Of(Signal<A...> signal) {
        return Service<Events<A...>>().all[signal.name];
    }

    // A listener without arguments can be subscribed to one signal at a time; on() ignores it until off() is called.
    template <class... A>
    static void on(Signal<A...> signal, std::type_identity_t<Action<A...>> listener) {
        if constexpr (sizeof...(A) == 0) {
            if (!Service<Known>().listeners.Add(listener)) return;
        }
        Of(signal).Add(std::move(listener));
    }
    template <class... A>
    static void once(Signal<A...> signal, std::type_identity_t<Action<A...>> listener) {  // For the next emission only.
        if constexpr (sizeof...(A) == 0) {
            if (Service<Known>().listeners.Has(listener)) return;
        }
        Of(signal).AddOnce(std::move(listener));
    }
    template <class... A>
    static void off(Signal<A...> signal, const std::type_identity_t<Action<A...>>& listener) {
        if constexpr (sizeof...(A) == 0) Service<Known>().listeners.Remove(listener);
        if (Of(signal).Has(listener)) Of(signal).Remove(listener);  // Listeners added by once() are not removed.
    }
    template <class... A>
    static void offAll(Signal<A...> signal) {
        Of(signal).Clear();
    }
    template <class... A>
    static bool has(Signal<A...> signal) {
        return !Of(signal).Empty();
    }

    // Calls the current listeners in subscription order. An exception stops the emission and reaches the caller.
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
        Event<> listeners;  // Passed to on() and not yet to off().
    };
};

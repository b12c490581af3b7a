// Comparable callbacks, so that a listener can be found, refused as a duplicate and removed.
//   Action<int>{this, &ShopView::OnCount}   equal to every other Action of that object and method
//   Action<int>{[](int count) { ... }}      equal to its own copies only
// An Action whose object has been destroyed does nothing.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "Engine/Object.h"

template <class... A>
class Action {
  public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class T, class Base>
        requires std::derived_from<T, Base>
    Action(T* object, void (Base::*method)(A...)) : target(std::make_shared<Method<T, Base>>(object, method)) {}

    template <class F>
        requires(!std::same_as<std::remove_cvref_t<F>, Action> && std::invocable<F&, A...>)
    Action(F&& function) : target(std::make_shared<Function<std::decay_t<F>>>(std::forward<F>(function))) {}

    void operator()(A... args) const {
        if (auto held = target) held->Call(args...);  // the callee may reassign this Action
    }
    explicit operator bool() const { return target && target->Alive(); }
    bool operator==(const Action& other) const {
        return target == other.target || (target && other.target && target->Same(*other.target));
    }

  private:
    template <class...>
    friend class Event;
    struct Target {
        virtual ~Target() = default;
        virtual void Call(A&... args) = 0;
        virtual bool Alive() const { return true; }
        virtual bool Same(const Target&) const { return false; }
    };

    template <class F>
    struct Function final : Target {
        explicit Function(F function) : function(std::move(function)) {}
        void Call(A&... args) override { std::invoke(function, args...); }
        F function;
    };

    template <class T, class Base>
    struct Method final : Target {
        static constexpr bool Tracked = std::derived_from<T, Object>;
        Method(T* object, void (Base::*method)(A...)) : object(object), method(method) {}
        bool Alive() const override {
            if constexpr (Tracked)
                return static_cast<bool>(object);
            else
                return object != nullptr;
        }
        void Call(A&... args) override {
            if (Alive()) (*object.*method)(args...);
        }
        bool Same(const Target& other) const override {
            auto* o = dynamic_cast<const Method*>(&other);
            return o && o->object == object && o->method == method;
        }
        std::conditional_t<Tracked, Ref<T>, T*> object;
        void (Base::*method)(A...);
    };

    std::shared_ptr<Target> target;
};

// Runs its clean-up when it is destroyed: removes a listener, ends a registration, stops a tween.
class [[nodiscard]] Subscription {
  public:
    Subscription() = default;
    explicit Subscription(std::function<void()> undo) : undo(std::move(undo)) {}
    Subscription(Subscription&& other) noexcept : undo(std::exchange(other.undo, nullptr)) {}
    Subscription& operator=(Subscription&& other) noexcept {
        if (this != &other) {
            End();
            undo = std::exchange(other.undo, nullptr);
        }
        return *this;
    }
    ~Subscription() { End(); }
    void End() {
        if (auto call = std::exchange(undo, nullptr)) call();
    }
    explicit operator bool() const { return static_cast<bool>(undo); }

  private:
    std::function<void()> undo;
};

// A list of listeners. Raising the event calls those that were subscribed at that moment, in order of subscription.
template <class... A>
class Event {
  public:
    bool Add(Action<A...> listener) {  // false if it is already subscribed
        if (!listener || Has(listener)) return false;
        held->Edit().push_back({std::move(listener)});
        return true;
    }
    // The listener is removed after its first call.
    void AddOnce(Action<A...> listener) {
        if (listener) held->Edit().push_back({std::move(listener), ++held->onceCount});
    }
    bool Remove(const Action<A...>& listener) { return held->Remove(listener); }
    void Clear() { held->list = nullptr; }
    bool Has(const Action<A...>& listener) const {
        return held->list &&
               std::ranges::any_of(*held->list, [&](const auto& l) { return !l.once && l.action == listener; });
    }
    bool Empty() const {
        return !held->list ||
               std::ranges::none_of(*held->list, [](const auto& l) { return static_cast<bool>(l.action); });
    }

    Subscription Subscribe(Action<A...> listener) {
        Add(listener);
        return Subscription([weak = std::weak_ptr(held), listener] {
            if (auto alive = weak.lock()) alive->Remove(listener);
        });
    }

    void operator()(A... args) const {
        if (!held->list) return;
        auto alive = held;
        auto walked = held->list;  // keeps the list alive if a listener changes or destroys this event
        for (const Listener& listener : *walked) {
            listener.action.target->Call(args...);
            if (listener.once) alive->RemoveOnce(listener.once);
        }
    }

  private:
    struct Listener {
        Action<A...> action;
        uint32_t once = 0;  // Identifies one AddOnce() call; 0 for a permanent listener.
    };
    struct Held {
        std::shared_ptr<std::vector<Listener>> list;
        uint32_t onceCount = 0;

        std::vector<Listener>& Edit() {  // copies the list if it is being iterated; drops dead listeners
            if (!list)
                list = std::make_shared<std::vector<Listener>>();
            else if (list.use_count() > 1)
                list = std::make_shared<std::vector<Listener>>(*list);
            std::erase_if(*list, [](const Listener& l) { return !l.action; });
            return *list;
        }
        bool Remove(const Action<A...>& listener) {
            return list && std::erase_if(Edit(), [&](const Listener& l) { return l.action == listener; }) > 0;
        }
        void RemoveOnce(uint32_t once) {
            if (list) std::erase_if(Edit(), [&](const Listener& l) { return l.once == once; });
        }
    };
    std::shared_ptr<Held> held = std::make_shared<Held>();
};

// Comparable callbacks, so that a listener can be found, refused as a duplicate and removed.
//   Action<int>{this, &ShopView::OnCount}   equal to every other Action of that object and method
//   Action<>{this, &ShopView::OnBuy, id}    the same with a bound first argument, which is compared too
//   Action<int>{[](int count) { ... }}      equal to its own copies only
// An Action whose object has been destroyed does nothing.
// The method may be a Task<>; it is started and not awaited.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "Engine/Object.h"
#include "Engine/Task.h"

// Records the task that a callback or an operation starts while this object exists, even if it has finished. Button
// uses it to ignore taps until its handler has finished. Event listeners aren't recorded.
class HandlerWatch {
  public:
    explicit HandlerWatch(Task<>& handler) : outer(std::exchange(current, &handler)) {}
    HandlerWatch(const HandlerWatch&) = delete;
    ~HandlerWatch() { current = outer; }
    static void Started(Task<> task) {
        task.Detach();
        if (current && task) *current = std::move(task);
    }

  private:
    static inline Task<>* current = nullptr;
    Task<>* outer;
};

template <class... A>
class Action {
  public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class T, class Base, class R>
        requires std::derived_from<T, Base> && (std::is_void_v<R> || std::same_as<R, Task<>>)
    Action(T* object, R (Base::*method)(A...))
        : target(std::make_shared<Method<T, decltype(method), Unbound>>(object, method, Unbound())) {}

    template <class T, class Base, class R, class B>
        requires std::derived_from<T, Base> && (std::is_void_v<R> || std::same_as<R, Task<>>)
    Action(T* object, R (Base::*method)(B, A...), std::decay_t<B> bound)
        : target(std::make_shared<Method<T, decltype(method), std::decay_t<B>>>(object, method, std::move(bound))) {}

    template <class F>
        requires(!std::same_as<std::remove_cvref_t<F>, Action> && std::invocable<F&, A...>)
    Action(F&& function) : target(std::make_shared<Function<std::decay_t<F>>>(std::forward<F>(function))) {}

    void operator()(A... args) const {
        if (auto held = target) HandlerWatch::Started(held->Call(args...));  // the callee may reassign this Action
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
        virtual Task<> Call(A&... args) = 0;  // Returns the detached task of a coroutine, else an empty one.
        virtual bool Alive() const { return true; }
        virtual bool Same(const Target&) const { return false; }
    };

    template <class F>
    struct Function final : Target {
        explicit Function(F function) : function(std::move(function)) {}
        Task<> Call(A&... args) override {
            std::invoke(function, args...);
            return {};
        }
        F function;
    };

    struct Unbound {
        bool operator==(const Unbound&) const = default;
    };

    template <class T, class M, class B>
    struct Method final : Target {
        static constexpr bool Tracked = std::derived_from<T, Object>;
        Method(T* object, M method, B bound) : object(object), method(method), bound(std::move(bound)) {}
        bool Alive() const override {
            if constexpr (Tracked)
                return static_cast<bool>(object);
            else
                return object != nullptr;
        }
        Task<> Call(A&... args) override {
            if (!Alive()) return {};
            auto call = [&] {
                if constexpr (std::same_as<B, Unbound>)
                    return (*object.*method)(args...);
                else
                    return (*object.*method)(bound, args...);
            };
            if constexpr (std::is_void_v<decltype(call())>) {
                call();
                return {};
            } else {
                Task<> task = call();
                task.Detach();
                return task;
            }
        }
        bool Same(const Target& other) const override {
            auto* o = dynamic_cast<const Method*>(&other);
            return o && o->object == object && o->method == method && o->bound == bound;
        }
        std::conditional_t<Tracked, Ref<T>, T*> object;
        M method;
        [[no_unique_address]] B bound;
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
            (void)listener.action.target->Call(args...);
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

// Callbacks with an identity, so that "the same listener" can be found, refused and removed.
//   Action<int>{this, &ShopView::OnCount}   equal to every other Action of that object and method
//   Action<int>{[](int count) { ... }}      equal to its own copies only
// An Action whose object has ended does nothing.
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
        if (auto held = target) held->Call(args...);  // the callee may replace this very Action
    }
    explicit operator bool() const { return target && target->Alive(); }
    bool operator==(const Action& other) const {
        return target == other.target || (target && other.target && target->Same(*other.target));
    }

  private:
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
            if constexpr (Tracked) return static_cast<bool>(object);
            else return object != nullptr;
        }
        void Call(A&... args) override { if (Alive()) (*object.*method)(args...); }
        bool Same(const Target& other) const override {
            auto* o = dynamic_cast<const Method*>(&other);
            return o && o->object == object && o->method == method;
        }
        std::conditional_t<Tracked, Ref<T>, T*> object;
        void (Base::*method)(A...);
    };

    std::shared_ptr<Target> target;
};

// Undoes something when it is dropped: a listener, a registration, a running tween.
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
    void End() { if (auto call = std::exchange(undo, nullptr)) call(); }
    explicit operator bool() const { return static_cast<bool>(undo); }

  private:
    std::function<void()> undo;
};

// A list of listeners. Raising it calls those that were there when it was raised, in the order in which they came.
template <class... A>
class Event {
  public:
    bool Add(Action<A...> listener) {  // false when it listens already
        std::erase_if(*listeners, [](const auto& l) { return !l; });
        if (!listener || Has(listener)) return false;
        listeners->push_back(std::move(listener));
        return true;
    }
    bool Remove(const Action<A...>& listener) { return std::erase(*listeners, listener) > 0; }
    void Clear() { listeners->clear(); }
    bool Has(const Action<A...>& listener) const {
        return std::ranges::find(*listeners, listener) != listeners->end();
    }
    bool Empty() const { return std::ranges::none_of(*listeners, [](const auto& l) { return static_cast<bool>(l); }); }

    Subscription Subscribe(Action<A...> listener) {
        Add(listener);
        return Subscription([list = std::weak_ptr(listeners), listener] {
            if (auto held = list.lock()) std::erase(*held, listener);
        });
    }

    void operator()(A... args) const {
        auto snapshot = *listeners;
        for (const auto& listener : snapshot) listener(args...);
    }

  private:
    std::shared_ptr<std::vector<Action<A...>>> listeners = std::make_shared<std::vector<Action<A...>>>();
};

// A cancellation scope, such as one showing of a screen, a match or a running request.
// When it ends, its tasks and waits are cancelled and its subscriptions dropped, in the order they were added.
//     showing.Start(PlayIntro());                      the task is cancelled with the scope
//     co_await showing.During(Delay(RealMs(300)));     throws Cancelled if the scope ends first
#pragma once

#include <memory>
#include <vector>

#include "Engine/Action.h"
#include "Engine/Task.h"

// A copyable cancellation token: it reports whether its scope has ended since it was taken. A default token never ends.
class Token {
  public:
    Token() = default;
    bool Ended() const { return state && state->ended; }
    void ThrowIfEnded() const {
        if (Ended()) throw Cancelled();
    }

    // Wraps a wait so that it throws Cancelled as soon as the scope ends. The awaited task keeps running.
    template <class W>
    auto During(W&& waitable) const;

    struct State {
        bool ended = false;
        task::Link waits;
    };
    std::shared_ptr<State> state;
};

class Scope {
  public:
    Scope() = default;
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    ~Scope() { End(); }

    void End();  // the scope can be reused at once
    ::Token Token();

    void Start(Task<> task);  // detaches the task and cancels it when the scope ends
    template <class F>
        requires std::invocable<F&>
    void Start(F coroutine) {
        Start(::Start(std::move(coroutine)));
    }
    void Add(Subscription subscription);
    template <class... A>
    void Listen(Event<A...>& event, std::type_identity_t<Action<A...>> listener) {
        Add(event.Subscribe(std::move(listener)));
    }

    template <class W>
    auto During(W&& waitable) {
        return Token().During(std::forward<W>(waitable));
    }

  private:
    std::shared_ptr<::Token::State> state;
    std::vector<Task<>> tasks;
    std::vector<Subscription> subscriptions;
};

namespace task {

template <class W>
decltype(auto) WaitOf(W&& waitable) {
    if constexpr (requires { std::forward<W>(waitable).operator co_await(); })
        return std::forward<W>(waitable).operator co_await();
    else
        return std::forward<W>(waitable);
}

struct ScopedLink : Link {
    Routine* routine = nullptr;
    bool interrupted = false;
};

template <class Inner>
class ScopedWait {
  public:
    template <class W>
    ScopedWait(std::shared_ptr<Token::State> state, W&& waitable)
        : state(std::move(state)), inner(WaitOf(std::forward<W>(waitable))) {}
    bool await_ready() {
        if (state && state->ended) throw Cancelled();
        return inner.await_ready();
    }
    template <class P>
    bool await_suspend(std::coroutine_handle<P> waiting) {
        if (!inner.await_suspend(waiting)) return false;
        if (state) {
            link.routine = &waiting.promise();
            state->waits.Append(link);
        }
        return true;
    }
    decltype(auto) await_resume() {
        link.Unlink();
        if (link.interrupted) throw Cancelled();
        return inner.await_resume();
    }

  private:
    std::shared_ptr<Token::State> state;
    ScopedLink link;
    Inner inner;
};

}  // namespace task

template <class W>
auto Token::During(W&& waitable) const {
    using Wait = decltype(task::WaitOf(std::forward<W>(waitable)));
    constexpr bool stays = std::is_reference_v<Wait> && !std::move_constructible<std::remove_cvref_t<Wait>>;  // a timer
    if constexpr (stays)
        return task::ScopedWait<std::remove_cvref_t<Wait>&>(state, waitable);
    else
        return task::ScopedWait<std::remove_cvref_t<Wait>>(state, std::forward<W>(waitable));
}

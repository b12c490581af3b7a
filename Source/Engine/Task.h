// Asynchronous steps on the main thread.
//
//     Task<bool> ShopView::Buy(int id) {
//         auto reply = co_await Send(Shop_BuyProduct{.configId = id});
//         co_await Delay(RealMs(300));
//         co_return reply.Ok();
//     }
//
// A Task runs at once, up to its first unfinished wait; waiting for something finished goes on in the same call, and
// everything else resumes on the main loop in the order in which it became ready.
// A coroutine that is a member of an Object belongs to it: it ends, quietly, when the object ends.
// Parameters are taken by value. For a lambda with captures use Start(), which keeps the lambda alive.
#pragma once

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <vector>

#include "Engine/Object.h"
#include "Engine/Time.h"

// Thrown at a wait that will never be fulfilled. Not a std::exception, so that error handlers let it pass.
struct Cancelled {};

struct TimedOut : std::runtime_error {
    TimedOut() : std::runtime_error("timed out") {}
};

namespace task {

struct Link {  // a place in a ring of waiting things
    Link* previous = this;
    Link* next = this;

    Link() = default;
    Link(const Link&) = delete;
    Link& operator=(const Link&) = delete;
    ~Link() { Unlink(); }
    bool Linked() const { return next != this; }
    void Unlink() {
        previous->next = next;
        next->previous = previous;
        previous = next = this;
    }
    void Append(Link& last) {  // this is the ring's head
        last.previous = previous;
        last.next = this;
        previous->next = &last;
        previous = &last;
    }
    void TakeAll(Link& other) {  // appends the other ring in its order
        if (!other.Linked()) return;
        Link *first = other.next, *last = other.previous;
        other.previous = other.next = &other;
        first->previous = previous;
        previous->next = first;
        last->next = this;
        previous = last;
    }
};

// What every coroutine has: its place among the waiting, and the object that it belongs to.
class Routine : public Link {
  public:
    std::coroutine_handle<> handle;
    Routine* inner = nullptr;  // the task that it alone waits for; cancelling passes on to it
    bool cancelled = false;    // every further wait throws
    bool suspended = false;
    bool finished = false;
    struct Membership : Link {
        Routine* routine;
    } all;  // of all that are not finished

    Routine();
    void Bind(Object& object);
    void Finish();
    void Cancel();     // wakes the innermost wait, which throws Cancelled
    void MakeReady();  // resumes on the main loop; nothing when it is going to already

  private:
    friend void life::End(Object*);
    friend void CancelAll();
    life::Record* owner = nullptr;
    Routine* previousSibling = nullptr;
    Routine* nextSibling = nullptr;
};

void RunReady();   // resumes everything that is ready, and what becomes ready meanwhile
void CancelAll();  // at the end of the program or of a test

struct Queues {  // rings of routines that wait for their turn, and of all that are not finished
    Link ready, nextFrame, endOfFrame, everyone;
    void TakeAll(Queues& other);
};
extern Queues queues;  // of the current main loop

// Something that can be waited for: a running coroutine's outcome, or a promise kept by hand.
class Outcome {
  public:
    enum class State : uint8_t { Pending, Done, Failed, Cancelled };

    State state = State::Pending;
    State ending = State::Done;  // of a coroutine that is on its way out
    bool seen = false;           // somebody has taken the failure
    bool unawaited = false;      // nobody will: it is logged at once, not when the last holder lets go
    int holders = 0;
    std::exception_ptr failure;
    Link waiters;
    Routine* routine = nullptr;  // none for a promise kept by hand

    void (*free)(Outcome&) = nullptr;  // no virtual function: its table would push what a resume touches apart
    void Settle(State state, std::exception_ptr failure = {});
    void Release();
    void RethrowFailure();

  private:
    void LogFailure();
};

template <class T>
struct Stored {
    std::optional<T> value;
};
template <>
struct Stored<void> {};

template <class T>
class ValueOutcome : public Outcome, public Stored<T> {};

// Base of everything after co_await.
class Wait {
  public:
    template <class P>
    bool Enter(std::coroutine_handle<P> waiting) {  // false: it was cancelled already
        routine = &waiting.promise();
        return routine->suspended = !routine->cancelled;
    }
    void Leave() const {
        if (routine && routine->cancelled) throw Cancelled();
    }

  protected:
    Routine* routine = nullptr;
};

template <class T>
class OutcomeWait : public Wait {
  public:
    explicit OutcomeWait(ValueOutcome<T>* outcome) : outcome(outcome) { ++outcome->holders; }
    OutcomeWait(ValueOutcome<T>* taken, std::nullptr_t)
        : outcome(taken), alone(taken->holders == (taken->routine ? 2 : 1)) {}
    OutcomeWait(const OutcomeWait&) = delete;
    ~OutcomeWait() {
        if (alone && routine) routine->inner = nullptr;  // also when a scope ended the wait and the task goes on
        outcome->Release();
    }

    bool await_ready() const { return outcome->state != Outcome::State::Pending; }
    template <class P>
    bool await_suspend(std::coroutine_handle<P> waiting) {
        if (!Enter(waiting)) return false;
        if (alone) routine->inner = outcome->routine;
        outcome->waiters.Append(*routine);
        return true;
    }
    T await_resume() {
        Leave();
        outcome->RethrowFailure();
        if constexpr (!std::is_void_v<T>) {
            if constexpr (!std::copy_constructible<T>)
                return std::move(*outcome->value);
            else
                return outcome->holders == 1 ? std::move(*outcome->value) : *outcome->value;
        }
    }

  private:
    ValueOutcome<T>* outcome;
    bool alone = false;  // nobody else holds the task
};

template <class T>
struct Promise;

}  // namespace task

template <class T = void>
class [[nodiscard("co_await it, or say .Detach()")]] Task {
  public:
    using promise_type = task::Promise<T>;

    Task() = default;  // none; waiting for it is an error
    explicit Task(task::ValueOutcome<T>* outcome) : outcome(outcome) { ++outcome->holders; }
    Task(const Task& other) : outcome(other.outcome) {
        if (outcome) ++outcome->holders;
    }
    Task(Task&& other) noexcept : outcome(std::exchange(other.outcome, nullptr)) {}
    ~Task() {
        if (outcome) outcome->Release();
    }
    Task& operator=(Task other) noexcept {
        std::swap(outcome, other.outcome);
        return *this;
    }

    explicit operator bool() const { return outcome != nullptr; }
    bool Finished() const { return outcome && outcome->state != task::Outcome::State::Pending; }
    bool Succeeded() const { return outcome && outcome->state == task::Outcome::State::Done; }
    void Detach() const {
        if (outcome) outcome->unawaited = true;
    }  // goes on by itself; a failure is logged
    void Cancel() const {
        if (outcome && outcome->routine) outcome->routine->Cancel();
    }

    auto operator co_await() const& {
        if (!outcome) throw std::logic_error("waiting for no task");
        return task::OutcomeWait<T>(outcome);
    }
    auto operator co_await() && {
        if (!outcome) throw std::logic_error("waiting for no task");
        return task::OutcomeWait<T>(std::exchange(outcome, nullptr), nullptr);
    }

  private:
    task::ValueOutcome<T>* outcome = nullptr;
};

// A promise kept by hand: any number may wait for it; only the first Set, Fail or Cancel counts.
template <class T = void>
class Completion {
  public:
    Completion() : outcome(new task::ValueOutcome<T>) {
        ++outcome->holders;
        outcome->free = [](task::Outcome& kept) { delete static_cast<task::ValueOutcome<T>*>(&kept); };
    }
    Completion(const Completion& other) : outcome(other.outcome) { ++outcome->holders; }
    ~Completion() { outcome->Release(); }
    Completion& operator=(Completion other) noexcept {
        std::swap(outcome, other.outcome);
        return *this;
    }

    template <class... V>
    bool Set(V&&... value) const {
        if (Settled()) return false;
        if constexpr (!std::is_void_v<T>) outcome->value.emplace(std::forward<V>(value)...);
        outcome->Settle(task::Outcome::State::Done);
        return true;
    }
    bool Fail(std::exception_ptr failure) const {
        return !Settled() && (outcome->Settle(task::Outcome::State::Failed, failure), true);
    }
    bool Fail(const std::string& message) const { return Fail(std::make_exception_ptr(std::runtime_error(message))); }
    bool Cancel() const { return !Settled() && (outcome->Settle(task::Outcome::State::Cancelled), true); }
    bool Settled() const { return outcome->state != task::Outcome::State::Pending; }

    Task<T> Wait() const { return Task<T>(outcome); }
    auto operator co_await() const { return task::OutcomeWait<T>(outcome); }

  private:
    task::ValueOutcome<T>* outcome;
};

namespace task {

template <class T>
struct PromiseBase : Routine, ValueOutcome<T> {  // in this order: what a resume touches lies together
    PromiseBase() {
        this->routine = this;
        this->holders = 1;  // the running coroutine itself
    }

    Task<T> get_return_object() {
        this->handle = std::coroutine_handle<Promise<T>>::from_promise(static_cast<Promise<T>&>(*this));
        this->free = [](Outcome& outcome) { static_cast<PromiseBase&>(outcome).handle.destroy(); };
        return Task<T>(this);
    }
    std::suspend_never initial_suspend() noexcept { return {}; }
    auto final_suspend() noexcept {
        struct Finish {
            bool await_ready() noexcept { return false; }
            void await_suspend(std::coroutine_handle<Promise<T>> done) noexcept { done.promise().Finished(); }
            void await_resume() noexcept {}
        };
        return Finish{};
    }
    void unhandled_exception() noexcept {
        try {
            throw;
        } catch (const Cancelled&) {
            this->ending = Outcome::State::Cancelled;
        } catch (...) {
            this->ending = Outcome::State::Failed;
            this->failure = std::current_exception();
        }
    }

  private:
    void Finished() noexcept {
        this->Finish();
        this->routine = nullptr;
        this->Settle(this->ending, std::move(this->failure));
        this->Release();
    }
};

// A member coroutine hands its object to the promise's constructor, and so belongs to it.
#define TASK_PROMISE_CONSTRUCTORS                                         \
    Promise() = default;                                                  \
    template <class First, class... Rest>                                 \
    explicit Promise(First& first, Rest&...) {                            \
        if constexpr (std::derived_from<std::remove_cv_t<First>, Object>) \
            this->Bind(const_cast<std::remove_cv_t<First>&>(first));      \
    }

template <class T>
struct Promise final : PromiseBase<T> {
    TASK_PROMISE_CONSTRUCTORS
    template <class V>
    void return_value(V&& value) {
        this->value.emplace(std::forward<V>(value));
    }
};

template <>
struct Promise<void> final : PromiseBase<void> {
    TASK_PROMISE_CONSTRUCTORS
    void return_void() {}
};
#undef TASK_PROMISE_CONSTRUCTORS

class FrameWait : public Wait {
  public:
    explicit FrameWait(Link& list) : list(list) {}
    bool await_ready() const { return false; }
    template <class P>
    bool await_suspend(std::coroutine_handle<P> waiting) {
        if (!Enter(waiting)) return false;
        list.Append(*routine);
        return true;
    }
    void await_resume() const { Leave(); }

  private:
    Link& list;
};

class Timers;

class TimerWait : public Wait {
  public:
    TimerWait(Timers& timers, double seconds);
    TimerWait(const TimerWait&) = delete;
    ~TimerWait();
    bool await_ready() const { return false; }
    template <class P>
    bool await_suspend(std::coroutine_handle<P> waiting) {
        return Enter(waiting) && Begin();
    }
    void await_resume() const { Leave(); }

  private:
    bool Begin();
    Timers& timers;
    int64_t milliseconds;
    std::pair<int64_t, uint64_t> key{};
    bool running = false;
};

}  // namespace task

// ---- waits ----------------------------------------------------------------------------------------------------------

// Counted in whole milliseconds and tested once a frame; even a delay of 0 ends in a later frame.
task::TimerWait Delay(GameSeconds time);
task::TimerWait Delay(RealSeconds time);
inline task::FrameWait NextFrame() { return task::FrameWait(task::queues.nextFrame); }
// after late hooks and layout, before drawing
inline task::FrameWait EndOfFrame() { return task::FrameWait(task::queues.endOfFrame); }

Task<> Until(std::function<bool()> test);                     // asked at once, then once a frame
Task<> Until(std::function<bool()> test, GameSeconds limit);  // throws TimedOut
Task<> WhenAll(std::vector<Task<>> tasks);                    // ends with the first failure; the others go on

// Waits, but no longer than the limit; then throws TimedOut, and the task goes on by itself.
Task<> Limit(Task<> task, RealSeconds limit);
Task<> Limit(Task<> task, GameSeconds limit);

// Runs plain work on another thread and comes back to the main loop. The work may touch nothing that others use.
Task<> OnWorker(std::function<void()> work);

// Runs a coroutine lambda and keeps its captures until it has ended.
template <class F>
auto Start(F lambda) -> std::invoke_result_t<F&> {
    if constexpr (std::same_as<std::invoke_result_t<F&>, Task<void>>)
        co_await lambda();
    else
        co_return co_await lambda();
}
template <class F>
auto Start(Object& owner, F lambda) -> std::invoke_result_t<F&> {  // ends with its owner
    (void)owner;
    if constexpr (std::same_as<std::invoke_result_t<F&>, Task<void>>)
        co_await lambda();
    else
        co_return co_await lambda();
}

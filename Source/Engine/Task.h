// Coroutines on the main thread.
//
//     Task<bool> ShopView::Buy(int id) {
//         auto reply = co_await Send(Shop_BuyProduct{.configId = id});
//         co_await Delay(RealMs(300));
//         co_return reply.Ok();
//     }
//
// A Task is eager: it runs at once, up to its first unfinished wait. Awaiting something finished continues in the same
// call; everything else resumes on the main loop in the order in which it became ready.
// A member coroutine of an Object is cancelled silently when the object ends.
// Take parameters by value, or by reference to what outlives the task, such as a table row. For a lambda with captures
// use Start(), which keeps the lambda alive.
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

// Thrown from a cancelled wait. It is not a std::exception, so that error handlers let it pass.
struct Cancelled {};

struct TimedOut : std::runtime_error {
    TimedOut() : std::runtime_error("timed out") {}
};

namespace task {

struct Link {  // a node of an intrusive circular list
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
    void Append(Link& last) {  // called on the list's head
        last.previous = previous;
        last.next = this;
        previous->next = &last;
        previous = &last;
    }
    void TakeAll(Link& other) {  // moves all nodes of the other list to the end of this one
        if (!other.Linked()) return;
        Link *first = other.next, *last = other.previous;
        other.previous = other.next = &other;
        first->previous = previous;
        previous->next = first;
        last->next = this;
        previous = last;
    }
};

// The part of a coroutine's promise that the scheduler uses: its place in a wait list, and its owning object.
class Routine : public Link {
  public:
    std::coroutine_handle<> handle;
    Routine* inner = nullptr;  // the task that only this one awaits; cancellation is passed on to it
    bool cancelled = false;    // every further wait throws
    bool suspended = false;
    bool finished = false;
    struct Membership : Link {
        Routine* routine;
    } all;  // its node in the list of unfinished coroutines

    Routine();
    void Bind(Object& object);
    void Finish();
    void Cancel();     // wakes the innermost wait, which throws Cancelled
    void MakeReady();  // queues it for the main loop, unless it is queued already

  private:
    friend void life::End(Object*);
    friend void CancelAll();
    life::Record* owner = nullptr;
    Routine* previousSibling = nullptr;
    Routine* nextSibling = nullptr;
};

void RunReady();   // resumes ready coroutines until none is left
void CancelAll();  // at the end of the program or of a test

struct Queues {  // the scheduler's lists; `everyone` holds all unfinished coroutines
    Link ready, nextFrame, endOfFrame, everyone;
    void TakeAll(Queues& other);
};
extern Queues queues;  // of the current main loop

// The shared state of a Task or a Completion.
class Outcome {
  public:
    enum class State : uint8_t { Pending, Done, Failed, Cancelled };

    State state = State::Pending;
    State ending = State::Done;  // the state that an unwinding coroutine will settle with
    bool seen = false;           // a waiter has received the failure
    bool unawaited = false;      // detached: a failure is logged at once, not on the last release
    int holders = 0;
    std::exception_ptr failure;
    Link waiters;
    Routine* routine = nullptr;  // null for a Completion

    void (*free)(Outcome&) = nullptr;  // not virtual: a vtable pointer would spread a resume over more cache lines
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

// Base class of all awaiters.
class Wait {
  public:
    template <class P>
    bool Enter(std::coroutine_handle<P> waiting) {  // false if the coroutine is already cancelled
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
        if (alone && routine) routine->inner = nullptr;  // also if a scope ended the wait and the task keeps running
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

    Task() = default;  // an empty task; awaiting it throws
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
    }  // the task keeps running; a failure is logged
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

// A task that is completed by hand. Any number of coroutines may await it; only the first Set, Fail or Cancel counts.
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
struct PromiseBase : Routine, ValueOutcome<T> {  // this order keeps the fields that a resume touches together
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

// The compiler passes a member coroutine's object to the promise's constructor, which binds the coroutine to it.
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

// Delays are counted in whole milliseconds and checked once a frame; even a delay of 0 ends in a later frame.
task::TimerWait Delay(GameSeconds time);
task::TimerWait Delay(RealSeconds time);
inline task::FrameWait NextFrame() { return task::FrameWait(task::queues.nextFrame); }
// Resumes after late hooks and layout, before drawing.
inline task::FrameWait EndOfFrame() { return task::FrameWait(task::queues.endOfFrame); }

Task<> Until(std::function<bool()> test);                     // tests at once, then once a frame
Task<> Until(std::function<bool()> test, GameSeconds limit);  // throws TimedOut
Task<> WhenAll(std::vector<Task<>> tasks);                    // fails on the first failure; the others keep running

// Awaits the task with a timeout. On timeout it throws TimedOut, and the task keeps running.
Task<> Limit(Task<> task, RealSeconds limit);
Task<> Limit(Task<> task, GameSeconds limit);

// Runs a function on another thread and resumes on the main loop. The function must not touch shared state.
Task<> OnWorker(std::function<void()> work);

// Runs a coroutine lambda and keeps its captures alive until it has finished.
template <class F>
auto Start(F lambda) -> std::invoke_result_t<F&> {
    if constexpr (std::same_as<std::invoke_result_t<F&>, Task<void>>)
        co_await lambda();
    else
        co_return co_await lambda();
}
template <class F>
auto Start(Object& owner, F lambda) -> std::invoke_result_t<F&> {  // cancelled when the owner ends
    (void)owner;
    if constexpr (std::same_as<std::invoke_result_t<F&>, Task<void>>)
        co_await lambda();
    else
        co_return co_await lambda();
}

/*
 * Schedules coroutines on the main thread by moving their intrusive links between lists. A wait
 * parks its Routine in a frame list, in an Outcome's waiters or, for a timer, in a map; once the
 * wait is over, the Routine moves to `queues.ready`, from which RunReady resumes it. Settling and
 * cancelling therefore queue coroutines and never resume them on the caller's stack. The lists
 * have no locks, so only the function given to OnWorker may run elsewhere.
 */
#include "Engine/Task.h"

#include <future>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Scope.h"

namespace task {

Queues queues;

void Queues::TakeAll(Queues& other) {
    ready.TakeAll(other.ready);
    nextFrame.TakeAll(other.nextFrame);
    endOfFrame.TakeAll(other.endOfFrame);
    everyone.TakeAll(other.everyone);
}

Routine::Routine() {
    all.routine = this;
    queues.everyone.Append(all);
}

void Routine::Bind(Object& object) {
    owner = object.Life();
    nextSibling = owner->routines;
    if (nextSibling) nextSibling->previousSibling = this;
    owner->routines = this;
}

void Routine::Finish() {
    finished = true;
    all.Unlink();
    if (!owner) return;
    (previousSibling ? previousSibling->nextSibling : owner->routines) = nextSibling;
    if (nextSibling) nextSibling->previousSibling = previousSibling;
    owner = nullptr;
}

void Routine::MakeReady() {
    // A Routine has a single link, so this takes it out of the list it waits in. One that is
    // already ready moves to the end of the queue.
    Unlink();
    queues.ready.Append(*this);
}

void Routine::Cancel() {
    cancelled = true;
    // The innermost task holds the real wait; the outer ones unwind when its cancellation reaches
    // them. A routine that is running right now gets just the flag, and its next unfinished wait
    // throws.
    if (inner && !inner->finished)
        inner->Cancel();
    else if (suspended)
        MakeReady();
}

void RunReady() {
    while (queues.ready.Linked()) {
        auto* routine = static_cast<Routine*>(queues.ready.next);
        routine->Unlink();
        // Cleared before the resume, because the coroutine may suspend again or be destroyed,
        // `routine` included, inside it.
        routine->suspended = false;
        routine->handle.resume();
    }
}

void CancelAll() {
    for (int round = 0; queues.everyone.Linked() && round < 1000; ++round) {  // unwinding may start others
        std::vector<Routine*> routines;
        for (Link* link = queues.everyone.next; link != &queues.everyone; link = link->next) {
            routines.push_back(static_cast<Routine::Membership*>(link)->routine);
        }
        for (Routine* routine : routines) routine->Cancel();
        RunReady();
    }
}

void Outcome::Settle(State newState, std::exception_ptr newFailure) {
    state = newState;
    failure = std::move(newFailure);
    seen = seen || waiters.Linked();  // They receive the failure, unless they are cancelled before they resume.
    if (unawaited) LogFailure();
    queues.ready.TakeAll(waiters);
}

void Outcome::LogFailure() {
    if (state != State::Failed || std::exchange(seen, true)) return;
    Log::Guard("unawaited task", [&] { std::rethrow_exception(failure); });
}

void Outcome::RethrowFailure() {
    if (state == State::Cancelled) throw Cancelled();
    if (state != State::Failed) return;
    seen = true;
    std::rethrow_exception(failure);
}

void Outcome::Release() {
    if (--holders > 0) return;
    LogFailure();
    free(*this);
}

// The 1e-4 keeps a rounding error from costing a millisecond: 289.99999999 becomes 290, not 289.
// Negative times count as 0.
TimerWait::TimerWait(Timers& timers, double seconds)
    : timers(timers), milliseconds(static_cast<int64_t>(std::max(0.0, seconds * 1000 + 1e-4))) {}

bool TimerWait::Begin() {
    // The counter keeps keys unique and wakes equal deadlines in the order in which they began.
    key = {timers.now + milliseconds * 1'000'000, ++timers.count};
    timers.sleeping.emplace(key, routine);
    return running = true;
}

TimerWait::~TimerWait() {
    if (running) timers.sleeping.erase(key);
}

// Entries stay in the map here; each TimerWait erases its own on destruction, after the coroutine
// has resumed. MakeReady leaves the map alone, so the iteration stays valid.
void Timers::Wake() {
    for (auto it = sleeping.begin(); it != sleeping.end() && it->first.first <= now; ++it) it->second->MakeReady();
}

}  // namespace task

// ---- waits ----------------------------------------------------------------------------------------------------------

task::TimerWait Delay(GameSeconds time) { return {Loop().game, time.value}; }
task::TimerWait Delay(RealSeconds time) { return {Loop().real, time.value}; }

Task<> Until(std::function<bool()> test) {
    while (!test()) co_await NextFrame();
}

Task<> Until(std::function<bool()> test, GameSeconds limit) {
    GameSeconds end = Loop().GameTime() + limit;
    // The test precedes the limit, so a condition that turns true in the very frame the time runs
    // out still succeeds.
    while (!test()) {
        if (Loop().GameTime() >= end) throw TimedOut();
        co_await NextFrame();
    }
}

Task<> WhenAll(std::vector<Task<>> tasks) {
    Completion<> all;
    // Shared, because the wrappers run on after a first failure has ended this coroutine.
    auto left = std::make_shared<size_t>(tasks.size());
    if (tasks.empty()) all.Set();
    for (Task<>& task : tasks) {
        Start([task, all, left]() -> Task<> {
            try {
                co_await task;
                if (--*left == 0) all.Set();
            } catch (const Cancelled&) {
                all.Cancel();
            } catch (...) {
                if (!all.Fail(std::current_exception())) throw;  // rethrowing logs every failure after the first
            }
        }).Detach();
    }
    co_await all;
}

namespace {

template <class Time>
Task<> LimitOn(Task<> task, Time limit) {
    Completion<> either;
    // Whichever settles `either` first decides. A failure after the timeout finds it settled and
    // is rethrown, so that the detached wrapper logs it.
    Start([task, either]() -> Task<> {
        try {
            co_await task;
            either.Set();
        } catch (const Cancelled&) {
            either.Cancel();
        } catch (...) {
            if (!either.Fail(std::current_exception())) throw;
        }
    }).Detach();
    Scope timer;
    timer.Start([limit, either]() -> Task<> {
        co_await Delay(limit);
        either.Fail(std::make_exception_ptr(TimedOut()));
    });
    co_await either;
}

}  // namespace

Task<> Limit(Task<> task, RealSeconds limit) { return LimitOn(std::move(task), limit); }
Task<> Limit(Task<> task, GameSeconds limit) { return LimitOn(std::move(task), limit); }

Task<> OnWorker(std::function<void()> work) {
    // A future from std::async joins its thread on destruction, so cancelling this wait blocks
    // until the work returns.
    auto result = std::async(std::launch::async, std::move(work));
    while (result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) co_await NextFrame();
    result.get();
}

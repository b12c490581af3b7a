/*
 * Steps frames and decides which loop's services and coroutine queues are live. One file-wide
 * pointer holds the current loop; Switch parks the old loop's tasks and service caches before it
 * brings in the new one's. Step advances both clocks and wakes sleepers first, then runs the
 * phases, resuming ready tasks after Motion and again after Layout. The destructor makes its own
 * loop current, so that End hooks and service destructors still find it.
 */
#include "Engine/MainLoop.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include "Engine/Log.h"

namespace {
MainLoop* current = nullptr;
constexpr RealSeconds LongestFrame{0.25};  // after a stall the game resumes instead of skipping ahead

int64_t DeviceClock() {
    using namespace std::chrono;
    return duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
}
}  // namespace

MainLoop& Loop() {
    if (!current) throw std::logic_error("there is no main loop");
    return *current;
}
bool HasLoop() { return current != nullptr; }

MainLoop::MainLoop() {
    if (current) throw std::logic_error("a main loop already exists");
    current = this;
    for (auto& list : hooks) list = std::make_shared<std::vector<Hook>>();
}

void MainLoop::Switch(MainLoop* to) {
    if (to == current) return;
    if (current) {
        life::FreeEnded();  // their destructors belong to this loop
        for (auto& service : current->services) service->Leave();
        current->away.TakeAll(task::queues);
    }
    current = to;
    if (!current) return;
    for (auto& service : current->services) service->Enter();
    task::queues.TakeAll(current->away);
}

UseLoop::UseLoop(MainLoop* loop) : before(current) { MainLoop::Switch(loop); }
UseLoop::~UseLoop() { MainLoop::Switch(before); }

MainLoop::~MainLoop() {
    // A loop can be destroyed while another is current; that other loop is put back at the end.
    MainLoop* before = current == this ? nullptr : current;
    Switch(this);
    quitting = true;
    task::CancelAll();
    Run(Phase::End);
    life::FreeEnded();
    while (!services.empty()) {
        // Services die newest first. Each leaves the list before its destructor runs, so one
        // created meanwhile is appended and destroyed by a later round.
        auto last = std::move(services.back());
        services.pop_back();
        last.reset();
        task::CancelAll();
        life::FreeEnded();
    }
    current = nullptr;
    Switch(before);
}

Subscription MainLoop::On(Phase phase, Action<> hook, int priority) {
    auto& list = hooks[static_cast<size_t>(phase)];
    uint64_t order = ++hookCount;
    auto place = std::ranges::find_if(*list, [&](const Hook& h) { return h.priority < priority; });
    list->insert(place, {priority, order, std::move(hook)});
    // The weak pointer lets a subscription outlive its loop.
    return Subscription([held = std::weak_ptr(list), order] {
        if (auto alive = held.lock()) std::erase_if(*alive, [&](const Hook& h) { return h.order == order; });
    });
}

void MainLoop::Run(Phase phase) {
    const auto& list = hooks[static_cast<size_t>(phase)];
    if (list->empty()) return;
    // Hooks may add or remove hooks while they run, so a copy is walked; one removed during the
    // phase still runs this time.
    auto snapshot = *list;
    for (const Hook& hook : snapshot) Log::Guard("a hook of the main loop", [&] { hook.action(); });
}

void MainLoop::Step(RealSeconds passed) {
    ++frame;
    realDelta = passed;
    gameDelta = GameSeconds(std::min(passed, LongestFrame).value * timeScale);
    real.now += static_cast<int64_t>(std::llround(realDelta.value * 1e9));
    game.now += static_cast<int64_t>(std::llround(gameDelta.value * 1e9));
    task::queues.ready.TakeAll(task::queues.nextFrame);
    real.Wake();
    game.Wake();

    Run(Phase::Early);
    // The remainder carries over. A stall of 1 s counts as 0.25 s, which at scale 1 gives 12 fixed
    // steps and leaves 0.01 s for the next frame.
    for (fixedDebt += gameDelta; fixedDebt.value >= FixedStep; fixedDebt -= GameSeconds(FixedStep)) {
        Run(Phase::FixedEarly);
        Run(Phase::Fixed);
        Run(Phase::FixedLate);
    }
    Run(Phase::Ticks);
    Run(Phase::Update);
    Run(Phase::Motion);
    task::RunReady();
    Run(Phase::Late);
    Run(Phase::Layout);
    task::queues.ready.TakeAll(task::queues.endOfFrame);
    task::RunReady();
    Run(Phase::Draw);
    life::FreeEnded();
}

void MainLoop::Settle() { task::RunReady(); }

int64_t MainLoop::UtcMicroseconds() const { return utcStepped ? utcOffset + real.now / 1000 : DeviceClock(); }

void MainLoop::SetUtcMicroseconds(int64_t now) {
    utcStepped = true;
    utcOffset = now - real.now / 1000;
}

/*
 * Keeps the current gate in a shared service, so waiter and opener need no reference to each
 * other.
 */
#include "Screens/Tutorial/TutorialBlocker.h"

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

namespace {
struct TutorialGate {
    std::optional<Completion<>> opened;
};
}  // namespace

void TutorialBlocker::StartBlocking() {
    Service<TutorialGate>().opened.emplace();
    Log::Info("Blocking started.");
}

// emplace() drops an earlier gate, so StopBlocking() opens just the newest.
Task<> TutorialBlocker::WrapByCompletionSource() { return Service<TutorialGate>().opened.emplace().Wait(); }

void TutorialBlocker::StopBlocking() {
    const auto& opened = Service<TutorialGate>().opened;
    if (opened && opened->Set()) Log::Info("Blocking stopped.");
}

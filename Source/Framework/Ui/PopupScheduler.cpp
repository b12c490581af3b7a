/*
 * Requests wait in `queue`, and a single RunQueue() coroutine opens them one after another.
 * `known` turns away repeated requests until a run has emptied the queue.
 */
#include "Framework/Ui/PopupScheduler.h"

#include "Framework/Ui/ViewCanvas.h"

bool PopupQueue::Known(const Request& request) const {
    return !request.identity.empty() && std::ranges::find(known, request.identity) != known.end();
}

void PopupQueue::AddQueue(Request request, PopupPriority priority, bool isShowNow) {
    if (!Known(request)) InsertQueue(std::move(request), priority, queue.size());
    // Runs for a rejected duplicate too, unlike in InsertQueue().
    if (isShowNow) RunQueue().Detach();
}

void PopupQueue::InsertQueue(Request request, PopupPriority priority, size_t index, bool isShowNow) {
    if (Known(request)) return;
    known.push_back(request.identity);
    queue.insert(queue.begin() + static_cast<ptrdiff_t>(std::min(index, queue.size())), {std::move(request), priority});
    if (isShowNow) RunQueue().Detach();
}

Subscription PopupQueue::Hold() {
    ++holds;
    return Subscription([self = Ref(this)] {
        if (self) --self->holds;
    });
}

Task<> PopupQueue::RunQueue() {
    if (running) co_return;
    running = true;
    // Resets the flag however the coroutine ends.
    Subscription over([this] { running = false; });
    while (!queue.empty()) {
        co_await Until([this] {
            return holds == 0 && CanvasRoot::Pages().GetCount() < 2 && CanvasRoot::Popups().GetCount() == 0;
        });
        if (queue.empty()) break;  // Initialize() was called during the wait.
        // Sorted anew for every popup, as requests may arrive while one is open. The stable sort
        // keeps equal priorities in queue order: LevelUp, Reward A, Reward B becomes Reward A,
        // Reward B, LevelUp.
        std::ranges::stable_sort(queue, std::greater(), &Entry::priority);
        Request next = std::move(queue.front().request);
        // Erased before the wait below, during which the queue may change.
        queue.erase(queue.begin());
        try {
            co_await next.show();
        } catch (const std::exception& error) {  // A failing popup must not stall the queue.
            Log::Error("a queued popup failed: {}", error.what());
        }
    }
    known.clear();
}

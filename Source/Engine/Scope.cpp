/*
 * Ends a scope by interrupting its waits, then cancelling its tasks, then ending its
 * subscriptions.
 */
#include "Engine/Scope.h"

Token Scope::Token() {
    // Made on first use; tokens taken until the next End() share it.
    if (!state) state = std::make_shared<::Token::State>();
    ::Token token;
    token.state = state;
    return token;
}

void Scope::End() {
    // All three are emptied first, so whatever is added from here on belongs to the reused scope.
    auto ended = std::exchange(state, nullptr);
    auto endedTasks = std::exchange(tasks, {});
    auto endedSubscriptions = std::exchange(subscriptions, {});
    if (ended) {
        ended->ended = true;
        while (ended->waits.Linked()) {
            auto* link = static_cast<task::ScopedLink*>(ended->waits.next);
            // Unlinking moves the loop on; the wait throws when its routine resumes.
            link->Unlink();
            link->interrupted = true;
            link->routine->MakeReady();
        }
    }
    for (const Task<>& task : endedTasks) task.Cancel();
    for (Subscription& subscription : endedSubscriptions) subscription.End();
}

void Scope::Start(Task<> task) {
    std::erase_if(tasks, [](const Task<>& t) { return t.Finished(); });
    if (task.Finished()) return;
    task.Detach();
    tasks.push_back(std::move(task));
}

void Scope::Add(Subscription subscription) {
    std::erase_if(subscriptions, [](const Subscription& s) { return !s; });
    subscriptions.push_back(std::move(subscription));
}

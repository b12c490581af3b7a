/*
 * Serves short messages from a fixed pool of views on the persistent canvas: Show() takes the
 * first idle view, whose own task hides it again after its duration.
 */
#include "Framework/Ui/Toast.h"

REGISTER_SCREEN(ToastView);

Task<> ToastView::Wait() {
    co_await Delay(RealSeconds(duration));
    Hide();
}

namespace {
struct Toasts {
    std::vector<Ref<ToastView>> pool;
    std::string lastText;
    RealSeconds lastTime;
    Action<> onAfter;
};
}  // namespace

void Toast::Initialize(Node& parent) {
    auto& pool = Service<Toasts>().pool;
    pool.clear();
    for (int i = 0; i < 10; ++i) pool.emplace_back(PersistantCanvas::Views().CreateInstance<ToastView>({}, &parent));
}

void Toast::Show(std::string_view text, bool markup) {
    auto& toasts = Service<Toasts>();
    // Recorded before the search, so that a dropped text is remembered too.
    toasts.lastText = text;
    toasts.lastTime = Loop().RealTime();
    for (const Ref<ToastView>& view : toasts.pool) {
        // An inactive node marks a free view, because ToastView deactivates its node while hidden.
        if (!view || view->node.ActiveSelf()) continue;
        view->Show({std::string(text), markup});
        view->node.ToFront();
        break;
    }
    toasts.onAfter();
}

const std::string& Toast::LastToastText() { return Service<Toasts>().lastText; }
RealSeconds Toast::LastToastTime() { return Service<Toasts>().lastTime; }
Action<>& Toast::OnAfter() { return Service<Toasts>().onAfter; }

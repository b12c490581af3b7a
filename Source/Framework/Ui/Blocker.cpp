/*
 * Keeps the number of overlapping blocks and the latest look in a service, so both exist even
 * without a canvas. Follow() turns that state into a shown or hidden BlockerView.
 */
#include "Framework/Ui/Blocker.h"

#include "Framework/Ui/WaitNetworkPopup.h"

REGISTER_SCREEN(BlockerView);

void BlockerView::OnUpdate() {
    background.Show(!Data.IsTransparent && !WaitNetworkPopup::IsWaiting());  // That popup has its own spinner.
}

namespace {
struct Blocks {
    int count = 0;
    BlockerParam look;
};
}  // namespace

void Blocker::Follow() {
    auto canvas = PersistantCanvas::Instance();
    if (!canvas) return;
    const auto& [count, look] = Service<Blocks>();
    if (count > 0)
        canvas->Get<BlockerView>().Show(look);
    else if (auto* view = canvas->views.Find<BlockerView>())
        view->Hide();
}

void Blocker::Block(bool isTransparent) {
    auto& blocks = Service<Blocks>();
    ++blocks.count;
    blocks.look.IsTransparent = isTransparent;
    Follow();
    Log::Info("已屏蔽点击事件");
}

void Blocker::UnBlock() {
    auto& blocks = Service<Blocks>();
    // An unmatched call leaves the count at 0. After two blocks, the first call gives 1 and the
    // view stays.
    if (blocks.count > 0 && --blocks.count == 0) Follow();
    Log::Info("已解除屏蔽点击事件");
}

void Blocker::ForceHide() {
    Service<Blocks>().count = 0;
    Follow();
}

bool Blocker::IsShow() { return Service<Blocks>().count > 0; }

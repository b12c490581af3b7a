// Blocks all input while an operation must not be interrupted. Blocks are counted, so they may overlap.
//     auto reply = co_await Blocker::Block(Send(Shop_BuyProduct{...}));      unblocks however the task ends
#pragma once

#include "Framework/Ui/View.h"

struct BlockerParam {
    bool IsTransparent = true;  // False dims the screen.
};

class BlockerView final : public View<BlockerParam> {
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Node, background);
    void OnRefresh(const Param&) override { OnUpdate(); }
    void OnUpdate() override;
};

class Blocker {
  public:
    static void Block(bool isTransparent = true);  // The latest call decides the look.
    static void UnBlock();
    static void ForceHide();  // Removes all blocks.
    static bool IsShow();

    template <class T>
    static Task<T> Block(Task<T> task, bool isTransparent = true) {
        struct During {
            explicit During(bool isTransparent) { Block(isTransparent); }
            ~During() { UnBlock(); }
        } during(isTransparent);
        co_return co_await std::move(task);
    }

    static void Follow();  // Syncs the view with the count. The canvas calls it on creation, as blocks may predate it.
};

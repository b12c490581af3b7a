// Keeps the player from tapping while something runs that must not be disturbed. Blocks are counted, so that they may
// overlap.
//     auto reply = co_await Blocker::Block(Send(Shop_BuyProduct{...}));      until that has ended, however it does
#pragma once

#include "Framework/Ui/View.h"

struct BlockerParam {
    bool IsTransparent = true;
};  // else the screen is dimmed

class BlockerView final : public View<BlockerParam> {
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Node, background);
    void OnRefresh(const Param& param) override { background.Show(!param.IsTransparent); }
};

class Blocker {
  public:
    static void Block(bool isTransparent = true);  // the last one decides how it looks
    static void UnBlock();
    static void ForceHide();  // all blocks at once
    static bool IsShow();

    template <class T>
    static Task<T> Block(Task<T> task, bool isTransparent = true) {
        struct During {
            explicit During(bool isTransparent) { Block(isTransparent); }
            ~During() { UnBlock(); }
        } during(isTransparent);
        co_return co_await std::move(task);
    }

    static void Follow();  // the canvas calls it when it appears: blocks may have come first
};

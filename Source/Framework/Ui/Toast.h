// Short messages that appear above everything and disappear by themselves. Up to ten show at once.
//     Toast::Show(LocalizationManager::GetText("shop_not_enough"));
#pragma once

#include "Framework/Ui/View.h"

struct ToastParam {
    std::string Text;
    bool markup = false;
    static ToastParam Example() { return {"金币不足，去挑战赢取更多吧！"}; }
};

class ToastView final : public AnimationView<ToastParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, messageText);
    VALUE(float, duration, 2);  // In seconds.
    void OnRefresh(const Param& param) override { messageText.SetText(param.Text, param.markup); }
    void OnShow() override {
        showing.Start([this] { return Wait(); });
    }
    Task<> Wait();
};

class Toast {
  public:
    static void Show(std::string_view text, bool markup = false);  // Dropped if all ten toasts are in use.
    static void Initialize(Node& parent);                          // Creates the toasts under this node.

    static const std::string& LastToastText();
    static RealSeconds LastToastTime();
    static Action<>& OnAfter();  // Called after every Show().
};

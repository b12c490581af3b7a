// Short notices that appear over everything and go by themselves; up to ten at once.
//     Toast::Show(LocalizationManager::GetText("shop_not_enough"));
#pragma once

#include "Framework/Ui/View.h"

class ToastView final : public AnimationView<> {
  public:
    void SetText(std::string_view text) { messageText.SetText(std::string(text)); }

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, messageText);
    VALUE(float, duration, 2);  // seconds
    void OnShow() override { showing.Start([this] { return Wait(); }); }
    Task<> Wait();
};

class Toast {
  public:
    static void Show(std::string_view text);  // none is shown while all are in use
    static void Initialize(Node& parent);     // where they stand

    static const std::string& LastToastText();
    static RealSeconds LastToastTime();
    static Action<>& OnAfter();  // called after every request
};

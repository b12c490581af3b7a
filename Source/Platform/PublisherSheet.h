// The dialog in which the desktop stand-in shows what the publisher's native services would: payment, video, sharing,
// policies and alerts. It is deliberately plain, and lives outside the game's UI framework, because it has to cover
// every screen, work while the game blocks input, and outlast scene changes.
//     bool paid = co_await PublisherSheet::Show({.title = "支付", .confirm = "支付", .cancel = "取消"});
// A test taps it: Service<Pointer>().Click(PublisherSheet::Current()->confirmButton.node);
#pragma once

#include "Engine/Task.h"
#include "Engine/Ui/Button.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

struct SheetContent {
    std::string title;
    std::string headline;  // Large text, such as a price. "{0}" stands for the remaining seconds.
    std::string text;      // Scrolls if it is long.
    // A button without a text is hidden. If there is nothing to cancel, the back key confirms, and so does a battle
    // that begins, as after a friend has joined.
    std::string confirm, cancel;
    RealSeconds countdown;  // If above 0, the sheet confirms itself after this time.
};

class PublisherSheet final : public Component, private Bindings {
  public:
    // Waits for earlier sheets to close. Returns whether this one was confirmed. Cancelling the task closes it.
    static Task<bool> Show(SheetContent content);
    static Ref<PublisherSheet> Current();

    using Bindings::LooksAround;
    WIDGET(Label, titleText);
    WIDGET(Label, headlineText);
    WIDGET(Label, bodyText);
    WIDGET(Button, confirmButton);
    WIDGET(Button, cancelButton);

    void OnUpdate() override;
    void OnDestroy() override;

  private:
    void Open(SheetContent shown);
    void ShowCountdown();
    void Close(bool confirmed);
    void OnConfirm() { Close(true); }
    void OnCancel() { Close(false); }

    WIDGET(Node, body);
    WIDGET(Node, progress);
    WIDGET(Image, progressFill);
    WIDGET(Label, confirmText);
    WIDGET(Label, cancelText);
    OPERATION(OnConfirm);
    OPERATION(OnCancel);

    SheetContent content;
    RealSeconds elapsed;
    Completion<bool> answer;
    Subscription battle;
};

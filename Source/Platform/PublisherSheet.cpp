/*
 * Turns a tap, the back key or a finished countdown into a bool that the caller awaits. Show
 * builds the layout, puts the sheet into the shared OpenSheet slot, fills it through Open and
 * suspends on its answer. Close sets that answer and destroys the node, and OnDestroy answers
 * false for a sheet that ends in another way.
 */
#include "Platform/PublisherSheet.h"

#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Keyboard.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Popup.h"

REGISTER_COMPONENT(PublisherSheet);

namespace {

constexpr float TallestBody = 900;

struct OpenSheet {
    Ref<PublisherSheet> sheet;
};

struct DestroyOnExit {
    Ref<Node> node;
    ~DestroyOnExit() {
        if (node) node->Destroy();
    }
};

}  // namespace

Ref<PublisherSheet> PublisherSheet::Current() { return Service<OpenSheet>().sheet; }

// No co_await may stand between the check of the slot and its assignment, or two waiting callers
// could both open a sheet.
Task<bool> PublisherSheet::Show(SheetContent content) {
    while (Current()) co_await NextFrame();
    Ref<Node> root = Build("UI/Publisher/Sheet", Service<Stage>().Persistent());
    if (!root) throw std::runtime_error("the publisher's sheet has no layout");
    Ref<PublisherSheet> sheet = root->Get<PublisherSheet>();
    Service<OpenSheet>().sheet = sheet;
    sheet->Open(std::move(content));
    DestroyOnExit closer{root};
    co_return co_await sheet->answer.Wait();
}

void PublisherSheet::Open(SheetContent shown) {
    content = std::move(shown);
    titleText.SetText(content.title);
    headlineText.Show(!content.headline.empty());
    progress.Show(content.countdown.value > 0);
    confirmText.SetText(content.confirm);
    confirmButton.Show(!content.confirm.empty());
    cancelText.SetText(content.cancel);
    cancelButton.Show(!content.cancel.empty());
    bodyText.SetText(content.text);
    body.SetSize({body.Size().x, std::min(bodyText.PreferredSize().y, TallestBody)});
    ShowCountdown();

    Service<Keyboard>().Focus(nullptr);
    // The lambda captures this, so OnDestroy has to remove it.
    BackManager::Override() = [this] { Close(content.cancel.empty()); };
    if (content.cancel.empty())
        battle = EventManager::Of(GlobalSignal::Event_LobbyToGame).Subscribe([this] { Close(true); });
}

void PublisherSheet::ShowCountdown() {
    double total = content.countdown.value;
    // Rounded up: with 15 s in total and 3.2 s gone, 11.8 shows as 12.
    headlineText.Set(content.headline, static_cast<int>(std::ceil(total - elapsed.value)));
    if (total > 0) progressFill.amount = static_cast<float>(elapsed.value / total);
}

void PublisherSheet::OnUpdate() {
    if (content.countdown.value <= 0) return;
    elapsed += Loop().RealDelta();
    if (elapsed >= content.countdown)
        Close(true);
    else
        ShowCountdown();
}

void PublisherSheet::Close(bool confirmed) {
    // Has to come before Destroy, because OnDestroy answers false.
    answer.Set(confirmed);
    node.Destroy();
}

void PublisherSheet::OnDestroy() {
    // If another sheet holds the slot by now, its back key handler must stay.
    if (Current() == this) BackManager::Override() = nullptr;
    answer.Set(false);
}

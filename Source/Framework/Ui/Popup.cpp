/*
 * Keeps track of open screens and routes the back key to them. Showing a screen enters it in the
 * list of its ViewFactory and, if it is backable, in the escapeList of BackKey; hiding takes it
 * out again. BackKey checks the key at every Update and picks one receiver per press. BackManager
 * is the static front to that shared state, and a Shade lets a tap close its screen in the same
 * way.
 */
#include "Framework/Ui/Popup.h"

#include "Engine/Ui/Keyboard.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Blocker.h"

// ---- joining the lists ----------------------------------------------------------------------------------------------

void OpenScreen::OnUnmanagedShow() {
    if (IsBackable()) BackManager::Regist(*this);
    List().Join(*this);
}

void OpenScreen::OnUnmanagedHide() {
    // Not tied to IsBackable(), because removing an absent view does nothing and the answer may
    // have changed since the screen was shown.
    BackManager::UnRegist(*this);
    if (Host()) List().Leave(*this);
}

bool OpenScreen::IsRunning() const {
    if (OwnCanvas()) return AnimationViewBase::IsRunning();
    // The search starts at the parent, so it can't find this screen itself. Nested screens pass
    // the question upwards until one has its own canvas; without a screen above, the answer is
    // false.
    const auto* around = node.Parent() ? node.Parent()->GetAbove<OpenScreen>() : nullptr;
    return IsShow() && around && around->IsRunning();
}

// ---- sounds ---------------------------------------------------------------------------------------------------------

namespace {
struct PopupSounds {
    std::string show, hide;
};
}  // namespace

std::string& PopupBase::OnGlobalShowSoundClipName() { return Service<PopupSounds>().show; }
std::string& PopupBase::OnGlobalHideSoundClipName() { return Service<PopupSounds>().hide; }

void PopupBase::ShowSound() {
    if (!playSoundClipName.empty())
        OpenScreen::ShowSound();
    else
        SoundController::Play(OnGlobalShowSoundClipName());
}

// Uses the shared clip even if the popup has its own sound for showing.
void PopupBase::HideSound() { SoundController::Play(OnGlobalHideSoundClipName()); }

// ---- the back key ---------------------------------------------------------------------------------------------------

namespace {
// Both lists run from oldest to newest. Their entries don't keep a view alive, so empty ones are
// erased before a list is used.
struct BackKey {
    std::vector<Ref<OpenScreen>> escapeList;
    std::vector<Ref<ViewBase>> tooltips;
    bool isDisable = false;
    Action<> onExitGame, override;
    Subscription watching = Loop().On(Phase::Update, [this] {
        if (!Service<Keyboard>().WentDown(Keyboard::Key::Back)) return;
        if (override) return Action<>(override)();  // A copy, because the handler may reset it.
        if (!BackManager::CanBack()) return;
        // BackManager has no call that removes a tooltip, so the hidden and destroyed ones are
        // dropped here.
        std::erase_if(tooltips, [](const Ref<ViewBase>& tooltip) { return !tooltip || !tooltip->IsShow(); });
        if (!tooltips.empty()) return tooltips.back()->Hide();
        std::erase(escapeList, nullptr);
        if (escapeList.empty()) return onExitGame();
        // Holds its own reference, because Back() may hide the screen and thereby erase its entry
        // from the list.
        Ref<OpenScreen> newest = escapeList.back();
        newest->CanBack() ? newest->Back() : newest->Block();
    });
};
}  // namespace

void BackManager::Regist(OpenScreen& view) {
    // Removing the view first prevents duplicates and moves it to the end: with A and B open,
    // registering A again gives B, A.
    UnRegist(view);
    Service<BackKey>().escapeList.emplace_back(view);
}
void BackManager::UnRegist(OpenScreen& view) { std::erase(Service<BackKey>().escapeList, &view); }
void BackManager::CloseFirst(ViewBase& tooltip) {
    auto& tooltips = Service<BackKey>().tooltips;
    std::erase(tooltips, &tooltip);
    tooltips.emplace_back(tooltip);
}
bool& BackManager::IsDisable() { return Service<BackKey>().isDisable; }
Action<>& BackManager::OnExitGame() { return Service<BackKey>().onExitGame; }
Action<>& BackManager::Override() { return Service<BackKey>().override; }
bool BackManager::CanBack() { return !IsDisable() && !Blocker::IsShow(); }

// ---- the shade ------------------------------------------------------------------------------------------------------

namespace {
// The backdrop of a popup. With "Shade": {"closes": true} a tap on it acts like the back key.
class Shade final : public Component {
  public:
    struct Authored {
        bool closes = false;
    };
    void Apply(const Authored& authored) { closes = authored.closes; }
    // Asks the nearest screen above the shade, not the newest one, and does so without
    // BackManager::CanBack().
    void OnPointerClick(const PointerEvent&) override {
        auto* screen = node.GetAbove<OpenScreen>();
        if (closes && screen) screen->CanBack() ? screen->Back() : screen->Block();
    }

  private:
    bool closes = false;
};
REGISTER_COMPONENT(Shade);
}  // namespace

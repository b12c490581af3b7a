// Base classes of popups and pages: the list of open ones, their sounds and the back key. A popup is a dialog over the
// screen; a page fills the screen and covers the previous page.
#pragma once

#include "Framework/Ui/AnimationView.h"

class OpenScreen : public AnimationViewBase {
  public:
    // The back key goes to the newest open screen that is backable.
    virtual bool IsBackable() const { return true; }
    virtual bool CanBack() const { return true; }  // Whether the screen may close now.
    virtual void Back() { Hide(); }                // Called if CanBack().
    virtual void Block() {}                        // Called otherwise.

    // One that is embedded in another has no show animation of its own and follows that one's.
    bool IsRunning() const override;

    void OnUnmanagedShow() override;
    void OnUnmanagedHide() override;

  protected:
    // Lets a layout close the screen: "click": "Hide".
    ::Operation hideOperation{*this, "Hide", static_cast<void (OpenScreen::*)()>(&ViewBase::Hide)};

    virtual ViewFactory& List() const = 0;
    bool OpensBySequence() const final { return OwnCanvas() != nullptr; }  // Keeps the open list correct.
};

class PopupBase : public OpenScreen {
  public:
    static std::string& OnGlobalShowSoundClipName();  // The default for popups without a sound of their own.
    static std::string& OnGlobalHideSoundClipName();

    void ShowSound() override;
    void HideSound() override;

  protected:
    ViewFactory& List() const override { return Popups(); }
};

class PageBase : public OpenScreen {
  public:
    void ShowSound() override {}

  protected:
    ViewFactory& List() const override { return Pages(); }
};

// Handles the back key. A press goes to an open tooltip, else to the newest backable popup or page, else to OnExitGame,
// which asks whether to quit. Presses are ignored while input is blocked.
class BackManager {
  public:
    static void Regist(OpenScreen& view);
    static void UnRegist(OpenScreen& view);
    static void CloseFirst(ViewBase& tooltip);  // For a view that closes at the next tap. Called when it opens.
    static bool& IsDisable();
    static Action<>& OnExitGame();
    static Action<>& Override();  // While set, it gets every press, even if input is blocked. For system dialogs.
    static bool CanBack();
};

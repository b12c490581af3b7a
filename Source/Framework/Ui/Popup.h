// What popups and pages have in common with all of their kind: the list of those that are open, their sounds, and the
// back key. A popup is a dialog over the screen, a page fills it and covers the page before.
#pragma once

#include "Framework/Ui/AnimationView.h"

class OpenScreen : public AnimationViewBase {
  public:
    // ---- the back key asks the newest open one that takes part
    virtual bool IsBackable() const { return true; }  // takes part
    virtual bool CanBack() const { return true; }     // may be closed now
    virtual void Back() { Hide(); }                   // what happens if so
    virtual void Block() {}                           // and if not

    void OnUnmanagedShow() override;
    void OnUnmanagedHide() override;

  protected:
    // for the button that closes it
    ::Operation hideOperation{*this, "Hide", static_cast<void (OpenScreen::*)()>(&ViewBase::Hide)};

    virtual ViewFactory& List() const = 0;
    bool OpensBySequence() const final { return OwnCanvas() != nullptr; }  // so that it always stands in its list
};

class PopupBase : public OpenScreen {
  public:
    static std::string& OnGlobalShowSoundClipName();  // of popups that have no sound of their own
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

// Watches the back key. A press asks the newest open popup or page; when none takes part, OnExitGame, which asks
// whether to quit. It is ignored while the input is blocked.
class BackManager {
  public:
    static void Regist(OpenScreen& view);
    static void UnRegist(OpenScreen& view);
    static bool& IsDisable();
    static Action<>& OnExitGame();
    static Action<>& Override();  // While set, it gets every press, even if input is blocked. For system dialogs.
    static bool CanBack();
};

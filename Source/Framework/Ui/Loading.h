// Loading indicators: full-screen pages for scene changes and reconnects, and a small spinner for lists that are being
// fetched. Both are reference-counted, so every Show() needs a Hide().
#pragma once

#include "Framework/Ui/View.h"

class LoadingPageBase : public Page<> {  // Shows one of several illustrations at random.
  public:
    bool CanBack() const override { return false; }

  protected:
    TRAIT(ActiveWhileVisible());
    WIDGETS(Node, loadings, 3);
    OPTIONAL_WIDGET(Label, loadingText);
    void OnOpen(const Param&) override;
};
class LoadingPage final : public LoadingPageBase {};
class LoadingPageReconnect final : public LoadingPageBase {};

// Shows one loading page at a time on the persistent canvas, so it survives scene changes. Hide() ignores
// "LoadingPageIntro", the curtain before the lobby; only ForceHide(), Reset() and HideIntro() remove that.
class Loading {
  public:
    // Returns null if the curtain is shown instead.
    template <class T>
    static T* Show() {
        return dynamic_cast<T*>(&Show(component::RegisteredType<T>()));
    }
    static void Hide();
    static void ForceHide();
    static bool IsShow();
    static bool IsFading();  // It still shows, but reveals the scene.
    static bool IsCurtainShow();
    static void Reset();  // Removes the curtain and the reconnect page.
    static void HideReconnectLoading() { HidePage("LoadingPageReconnect").Detach(); }
    static Task<> HideIntro() { return HidePage("LoadingPageIntro"); }  // Completes when the curtain is open.

  private:
    static ViewBase& Show(const ComponentType& type);
    static Task<> HidePage(std::string_view name);
};

// The spinner. No screen shows it.
class DLoadingView final : public AnimationView<> {
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, messageText);
    WIDGET(Node, Spinner);
    VALUE(int, FrameCount, 12);        // Steps per revolution.
    VALUE(float, SpinDuration, 0.8f);  // Seconds per revolution.
    float since = 0;
    void OnUpdate() override;
};

class DLoading {
  public:
    static void Show();
    static void Hide();
};

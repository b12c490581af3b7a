// One line of the battle's message feed. The page takes it from a pool; it opens, and fades as newer lines push it on.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"
#include "Engine/Scope.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

class InGameMessageView final : public Component, private Bindings {
  public:
    struct Authored {
        float startHeight = 0, endHeight = 0;            // It fades between these heights in its parent.
        float showDuration = 0.2f, hideDuration = 0.2f;  // In game seconds.
    };
    void Apply(const Authored& values) { authored = values; }

    void Show(const std::string& markup);
    void Expire(RealSeconds after, Action<> onExpired);  // Hide() cancels it.
    Task<> Hide();                                       // Returns it to its pool after hideDuration.
    void OnLateUpdate() override;

  private:
    WIDGET(Label, messageText);
    TransparencyGroup& group = node.GetOrAdd<TransparencyGroup>();
    const float fullHeight = node.Size().y;
    Authored authored;
    Scope expiring;
};

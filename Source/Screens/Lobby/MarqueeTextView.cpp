// Scrolls its child "textContent" through its own rectangle from right to left, like a news ticker. Anchor the child to
// the left edge, and give this node a Mask: "MarqueeTextView": {"speed": 120}
#include "Engine/MainLoop.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/Bindings.h"

class MarqueeTextView final : public Component, private Bindings {
  public:
    struct Authored {
        bool startFromBegin = false;  // The first pass starts with the text in view.
        bool loop = true;
        float delay = 0;    // Seconds before the first pass.
        float speed = 100;  // Units per second.
    };
    void Apply(const Authored& values) { authored = values; }

    void OnUpdate() override {
        if (!std::exchange(started, true)) MoveTo(authored.startFromBegin ? 0 : node.Size().x);
        if (!authored.loop && loopTimes > 0) return;
        auto seconds = static_cast<float>(Loop().GameDelta().value);
        elapsedTime += seconds;
        if (elapsedTime < authored.delay) return;
        MoveTo(textContent.AnchoredPosition().x - authored.speed * seconds);
        if (textContent.AnchoredPosition().x > -textContent.Size().x) return;
        MoveTo(node.Size().x);
        ++loopTimes;
    }

  private:
    void MoveTo(float x) { textContent.SetAnchoredPosition({x, 0}); }

    WIDGET(Node, textContent);
    Authored authored;
    bool started = false;
    int loopTimes = 0;
    float elapsedTime = 0;
};
REGISTER_COMPONENT(MarqueeTextView);

/*
 * Opens a pooled message line by growing it from zero height, fades it by its position in the
 * parent and gives it back on hiding.
 */
#include "Screens/Battle/InGameMessageView.h"

#include "Engine/Motion/Tween.h"
#include "Framework/ResourceAsset.h"
#include "Screens/Battle/Banners.h"

REGISTER_COMPONENT(InGameMessageView);

void InGameMessageView::Show(const std::string& markup) {
    // A timer left from an earlier message must not expire this one.
    expiring.End();
    messageText.SetText(markup, true);
    node.SetScale({1, 0});
    node.SetHeight(0);
    Tween::Scale(node, 1, GameSeconds(authored.showDuration));
    Tween::Size(node, {Tween::Same, fullHeight}, GameSeconds(authored.showDuration));
}

void InGameMessageView::Expire(RealSeconds after, Action<> onExpired) {
    Tween::Wait(after).During(expiring).OnDone(std::move(onExpired));
}

Task<> InGameMessageView::Hide() {
    expiring.End();
    co_await Delay(GameSeconds(authored.hideDuration));
    ResourceAsset::FreeInstance(node);
}

void InGameMessageView::OnLateUpdate() {
    // With heights 100 and 200, a line at 150 is half faded.
    float faded = Share(node.Position().y - authored.startHeight, authored.endHeight - authored.startHeight);
    group.opacity = 1 - std::clamp(faded, 0.0f, 1.0f);
}

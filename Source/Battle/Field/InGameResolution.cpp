/*
 * Sizes the camera by the screen's shape, at creation and after each change, from startSize so
 * that changes don't add up. 1080 x 2400 against 1080 x 1920 gives 1.25 times startSize.
 */
#include "Battle/Field/InGameResolution.h"

#include "Engine/Draw/Screen.h"

REGISTER_COMPONENT(InGameResolution);

void InGameResolution::OnCreate() {
    startSize = node.GetOrAdd<Camera>().size;
    changes = Service<Screen>().Changed.Subscribe({this, &InGameResolution::SizeChanged});
    SizeChanged();
}

void InGameResolution::SizeChanged() {
    const Screen& screen = Service<Screen>();
    float tall = static_cast<float>(screen.Height()) / static_cast<float>(screen.Width());
    float designed = authored.DefaultResolution.y / authored.DefaultResolution.x;
    node.Get<Camera>()->size = startSize * std::max(tall / designed, 1.0f);
}

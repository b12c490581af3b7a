/*
 * Plays a pooled effect where the pointer goes down. Creation loads the layout and fills the pool;
 * a press then starts a detached task that borrows an instance and gives it back after the delay.
 */
#include "Framework/Ui/ClickEffectManager.h"

#include "Engine/Log.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Ui/ViewCanvas.h"

REGISTER_COMPONENT(ClickEffectManager);

void ClickEffectManager::OnCreated() {
    constexpr int Ahead = 10;
    mark = ResourceAsset::LoadAsset<Layout>(PrefabPath, true);
    if (mark)
        ObjectPool::Fill(mark, Ahead);
    else
        Log::Error("Failed to load prefab");
}

void ClickEffectManager::OnUpdate() {
    const auto& pointer = Service<Pointer>();
    if (mark && pointer.WentDown() && CanvasRoot::IsValid()) CreateClickEffect(pointer.World()).Detach();
}

Task<> ClickEffectManager::CreateClickEffect(Vec2 place) {
    Ref<Node> effect = ObjectPool::GetInstance(mark);
    effect->SetParent(CanvasRoot::Instance()->node, Keep::Local);  // Above pages and popups.
    // Set after SetParent(), which keeps the local position and so could move the effect.
    effect->SetWorldPosition(place);
    co_await Delay(GameMs(4000));
    ObjectPool::FreeInstance(effect);
}

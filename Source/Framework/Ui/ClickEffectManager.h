// Shows the click effect on every press, for scenes with dragging. Add "ClickEffectManager": {} to a node of the scene.
// While one exists, EventCanvas shows no click effects.
#pragma once

#include "Engine/Scene/Layout.h"
#include "Framework/Ui/SingletonScene.h"

class ClickEffectManager final : public SingletonScene<ClickEffectManager> {
  public:
    static constexpr auto PrefabPath = "Effect/ClickEffect";

    void OnCreated() override;
    void OnUpdate() override;

  private:
    Task<> CreateClickEffect(Vec2 place);

    std::shared_ptr<Layout> mark;  // Null if loading failed.
};

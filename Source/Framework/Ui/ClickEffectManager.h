// Marks every press at once, in a scene where fingers do more than tap: "ClickEffectManager": {} on one of its nodes.
// While there is one, the EventCanvas leaves the marks to it.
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

    std::shared_ptr<Layout> mark;  // none when it couldn't be loaded
};

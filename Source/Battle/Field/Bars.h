// The small gauges above units: hit points, skill points, the time that is left.
#pragma once

#include <cstdint>

#include "Engine/Scene/Node.h"

class HpBar final : public Component {  // its child "fill" grows from the left
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void Amount(float part);  // 0 to 1
    void SetHp(int64_t now, int64_t most) { Amount(most > 0 ? static_cast<float>(now) / static_cast<float>(most) : 0); }
    void OnCreate() override;

  private:
    Node* fill = nullptr;
    float shown = -1;
};

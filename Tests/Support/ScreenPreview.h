// Shows one example of a screen with realistic data behind it, for `draw` and the test of all screens. The sample
// player is logged in to a real game server, or, for a BATTLE_EXAMPLE, a hard match with the AI is in progress. It has
// its own main loop, which is current for as long as it lives.
#pragma once

#include <memory>
#include <string_view>

#include "Engine/Object.h"

class ViewBase;
struct ScreenExample;

class ScreenPreview {
  public:
    // `record` is JSON, and replaces the example's record. The size is in pixels.
    explicit ScreenPreview(const ScreenExample& example, int width = 1080, int height = 1920,
                           std::string_view record = {});
    ~ScreenPreview();

    ViewBase* View() const;  // Null once it has been destroyed.
    void Run(double seconds);
    void Settle();  // Runs for a moment, and on until the show animation has ended.

  private:
    struct State;
    std::unique_ptr<State> state;
};

/*
 * Presses the pointer during a battle and checks that one ring appears, is not repeated on
 * release, and is gone later.
 */
#include <gtest/gtest.h>

#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/ViewCanvas.h"
#include "Match.h"
#include "ScreenLog.h"

namespace {

TEST(ClickEffect, BattlePressShowsOneEffectImmediately) {
    ScreenLog screens;
    Match match({.screens = &screens});
    auto marks = [] {
        auto on = [](Node& canvas) { return canvas.FindBelow("ring") ? 1 : 0; };
        // Adding both canvases exposes a ring drawn on each, which would give 2.
        return on(CanvasRoot::Instance()->node) + on(PersistantCanvas::Instance()->node);
    };
    Service<Pointer>().Press(Vec2(300, 700));
    match.Run(0.5f);
    EXPECT_EQ(marks(), 1);
    Service<Pointer>().Release();
    match.Run(0.5f);
    EXPECT_EQ(marks(), 1);
    match.Run(4);
    EXPECT_EQ(marks(), 0);
}

}  // namespace

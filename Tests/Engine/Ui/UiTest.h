// A screen with a camera and a canvas, 1080 x 1920, for tests that build widgets and use them as a player would.
#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Pointer.h"

struct UiTest : testing::Test {
    MainLoop loop;
    Stage& stage = Service<Stage>();
    Pointer& pointer = Service<Pointer>();
    Node& camera = stage.Root().AddChild("camera").Add<Camera>().node;
    Node& canvas = stage.Root().AddChild("canvas").Add<Canvas>().node;

    Node& Build(std::string_view json) { return Layout::Decode(json, "test")->Build(canvas); }
    void Frames(int count = 1) {
        while (count-- > 0) loop.Step(RealMs(25));
    }
    void Tap(const Node& node) {
        pointer.Click(node);
        Frames(2);
    }
    void DragBy(const Node& node, Vec2 way, int frames = 8) {  // in pixels; ends with the finger still down
        pointer.Press(node);
        Frames();
        Vec2 start = pointer.Position();
        for (int i = 1; i <= frames; ++i) {
            pointer.Move(start + way * (static_cast<float>(i) / static_cast<float>(frames)));
            Frames();
        }
    }
};

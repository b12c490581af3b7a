// A scene with a camera and a canvas for screens, on a stepped clock.
#pragma once

#include "Engine/Assets/Assets.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/View.h"
#include "../../Engine/Ui/UiTest.h"

struct ScreenTest : testing::Test {
    MainLoop loop;
    Node& root = Service<Stage>().Root();
    Node& camera = root.AddChild("camera").Add<Camera>().node;
    CanvasRoot& canvas = root.AddChild("Canvas").Add<CanvasRoot>();

    void SetUp() override { Service<Assets>().AddRoot("Content"); }
    void Frames(int count = 1) { while (count-- > 0) loop.Step(RealMs(25)); }
};

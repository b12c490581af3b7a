// A fixture with a camera and a canvas for screens, on a stepped clock.
#pragma once

#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Button.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Ui/Label.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"

// The order of the members matters: each reference is obtained from those above it, and listening
// comes after errors so that it is destroyed first. Errors logged while the scene is set up count
// too.
struct ScreenTest : testing::Test {
    MainLoop loop;
    Stage& stage = Service<Stage>();
    Node& root = stage.Root();
    Node& camera = root.AddChild("camera").Add<Camera>().node;
    CanvasRoot& canvas = root.AddChild("Canvas").Add<CanvasRoot>();
    std::vector<std::string> errors;
    Subscription listening = Log::Listen([this](LogLevel level, const std::string& line) {
        if (level == LogLevel::Error) errors.push_back(line);
    });

    void SetUp() override { Service<Assets>().AddRoot("Content"); }
    // One step is 25 ms, so 40 make a second.
    void Frames(int count = 1) {
        while (count-- > 0) loop.Step(RealMs(25));
    }
    // Adds the layout to the factory's layer, where a later Get by type can find it.
    Node& Build(ViewFactory& factory, std::string_view json) {
        return Layout::Decode(json, "test")->Build(factory.layer);
    }
};

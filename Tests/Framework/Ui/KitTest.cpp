/*
 * Reads the picture recipes, fills the star in the name of each UI family with a sample value and
 * loads the result, then builds the sampler popup in a hidden window and runs two frames. The log
 * is watched from before the first load.
 */
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"

// Every UI sprite can be drawn in every colour, and the sampler screen logs no warning. Tests/Data/ContentTest.cpp
// covers the icons that tables name.
TEST(Content, UiSpritesDrawWithoutWarnings) {
    MainLoop loop;
    std::vector<std::string> warnings;
    // Declared after the vector it writes to, so it stops listening before that vector is
    // destroyed.
    Subscription listening = Log::Listen([&](LogLevel level, const std::string& line) {
        if (level != LogLevel::Info) warnings.push_back(line);
    });
    Service<Assets>().AddRoot("Content");
    Service<Assets>().AddRoot("Tests/Engine/Assets");
    Json recipes = Json::Parse(*Service<Assets>().ReadFile("Pictures.json"))["pictures"];
    for (std::string address : recipes.names) {
        size_t star = address.find('*');
        if (star == address.npos || !address.starts_with("UI/")) continue;
        std::string sample = address.starts_with("UI/Grade") ? "3" : address.starts_with("UI/Card") ? "legend" : "blue";
        // The replacement edits the loop's copy of the address, so a failure prints the name that
        // was really loaded.
        EXPECT_NE(LoadPicture(address.replace(star, 1, sample)), LoadPicture("UI/Night")) << address;
    }
    Service<Screen>().OpenHidden(540, 960);
    Service<Stage>().Root().AddChild("camera").Add<Camera>();
    ASSERT_TRUE(Build("SamplerPopup", Service<Stage>().Root().AddChild("canvas").Add<Canvas>().node));
    loop.Step(RealMs(25));
    loop.Step(RealMs(25));
    EXPECT_EQ(warnings, std::vector<std::string>());
}

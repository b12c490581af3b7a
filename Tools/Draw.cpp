// draw LAYOUT PICTURE.png [WIDTH HEIGHT [SECONDS]]
// Builds a layout by address (from Content/ or any folder named in ASSETS), lets it run for a while, and saves what it
// looks like. No window is needed.
#include <cstdlib>
#include <iostream>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"

int main(int count, char** words) {
    if (count < 3) {
        std::cerr << "draw LAYOUT PICTURE.png [WIDTH HEIGHT [SECONDS]]\n";
        return 2;
    }
    auto number = [&](int i, double otherwise) { return count > i ? ParseNumber<double>(words[i]).value_or(otherwise) : otherwise; };
    MainLoop loop;
    if (const char* folder = std::getenv("ASSETS")) Service<Assets>().AddRoot(folder);
    Service<Assets>().AddRoot("Content");
    Service<Screen>().OpenHidden(ToWhole<int>(number(3, 1080)), ToWhole<int>(number(4, 1920)));

    Node& root = Service<Stage>().Root();
    auto layout = Service<Assets>().Load<Layout>(words[1]);
    if (!layout) return 1;
    Node& shown = layout->Build(root);
    if (!shown.GetBelow<Camera>()) {  // not a scene of its own
        root.AddChild("Camera").Add<Camera>();
        if (!shown.GetBelow<Canvas>()) shown.SetParent(root.AddChild("Canvas").Add<Canvas>().node, Keep::Local);
    }
    for (double rest = number(5, 1); rest > 0; rest -= 0.025) loop.Step(RealMs(25));
    Service<Screen>().Save(words[2]);
}

// Takes screenshots without a window.
//     draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]   a screen or a layout, after SECONDS
//     draw --battle PICTURE.png [hard] [alone] MOMENT...        moments of a battle; see DrawBattle.h
//     draw --layout SCREEN                                      prints a plain layout to start from
// NAME is either a registered screen class, which shows RECORD (JSON; by default its example), or the address of a
// layout under Content/ or under the folder in $ASSETS.
#include <cstdlib>
#include <iostream>

#include "DrawBattle.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/PlainLayout.h"
#include "Framework/Ui/Rehearsal.h"

static bool ShowLayout(std::string_view address) {
    Node& root = Service<Stage>().Root();
    auto layout = Service<Assets>().Load<Layout>(address);
    if (!layout) return false;
    Node& shown = layout->Build(root);
    if (shown.GetBelow<Camera>()) return true;  // The layout is a complete scene.
    root.AddChild("Camera").Add<Camera>();
    if (!shown.GetBelow<Canvas>()) shown.SetParent(root.AddChild("Canvas").Add<Canvas>().node, Keep::Local);
    return true;
}

int main(int count, char** words) {
    std::vector<std::string> arguments(words + 1, words + count);
    if (arguments.size() < 2) {
        std::cerr << "draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]\ndraw --layout SCREEN\n";
        return 2;
    }
    if (arguments[0] == "--battle") return DrawBattle(arguments[1], std::span(arguments).subspan(2)) ? 0 : 2;
    MainLoop loop;
    if (const char* folder = std::getenv("ASSETS")) Service<Assets>().AddRoot(folder);
    Service<Assets>().AddContent();
    if (arguments[0] == "--layout") {
        Rehearsal rehearsal;
        const ScreenClass* screen = ScreenClass::Find(arguments[1]);
        if (screen) std::cout << PlainLayout(*screen);
        return screen ? 0 : 1;
    }

    std::string record;
    if (arguments.size() > 2 && !ParseNumber<double>(arguments[2])) {
        record = arguments[2];
        arguments.erase(arguments.begin() + 2);
    }
    auto number = [&](size_t i, double otherwise) {
        return arguments.size() > i ? ParseNumber<double>(arguments[i]).value_or(otherwise) : otherwise;
    };
    Service<Screen>().OpenHidden(ToWhole<int>(number(2, 1080)), ToWhole<int>(number(3, 1920)));
    const ScreenClass* screen = ScreenClass::Find(arguments[0]);
    if (screen)
        Rehearsal().Show(*screen, record);
    else if (!ShowLayout(arguments[0]))
        return 1;
    for (double rest = number(4, 1); rest > 0; rest -= 0.025) loop.Step(RealMs(25));
    Service<Screen>().Save(arguments[1]);
}

// Takes screenshots without a window.
//     draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]   a screen or a layout, after SECONDS
//     draw --all FOLDER [PREFIX] [WIDTH HEIGHT]                 every example of every screen
//     draw --battle PICTURE.png [hard] [alone] MOMENT...        moments of a battle; see DrawBattle.h
//     draw --layout SCREEN                                      prints a plain layout to start from
// NAME is a registered screen class, which shows RECORD (JSON; by default its first example), or one of its examples
// such as MailPopup_Empty, or the address of a layout under Content/ or under the folder in $ASSETS.
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "DrawBattle.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/PlainLayout.h"
#include "Framework/Ui/Rehearsal.h"
#include "Support/LookCheck.h"
#include "Support/ScreenPreview.h"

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

static void DrawAll(const std::filesystem::path& folder, std::string_view prefix, int width, int height) {
    std::filesystem::create_directories(folder);
    for (const ScreenExample& example : ScreenExample::All()) {
        if (!example.FullName().starts_with(prefix)) continue;
        ScreenPreview preview(example, width, height);
        preview.Settle();
        SaveScreenshot(folder / (example.FullName() + ".png"));
    }
}

int main(int count, char** words) {
    std::vector<std::string> arguments(words + 1, words + count);
    if (arguments.size() < 2) {
        std::cerr
            << "draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]\ndraw --all FOLDER [PREFIX] [WIDTH HEIGHT]\n"
               "draw --battle PICTURE.png [hard] [alone] MOMENT...\ndraw --layout SCREEN\n";
        return 2;
    }
    Log::SetConsole(LogLevel::Warning);
    if (arguments[0] == "--battle") return DrawBattle(arguments[1], std::span(arguments).subspan(2)) ? 0 : 2;

    std::string text;  // a prefix or a record
    if (arguments.size() > 2 && !ParseNumber<double>(arguments[2])) {
        text = arguments[2];
        arguments.erase(arguments.begin() + 2);
    }
    auto number = [&](size_t i, double otherwise) {
        return arguments.size() > i ? ParseNumber<double>(arguments[i]).value_or(otherwise) : otherwise;
    };
    int width = ToWhole<int>(number(2, 1080)), height = ToWhole<int>(number(3, 1920));
    if (arguments[0] == "--all") {
        DrawAll(arguments[1], text, width, height);
        return 0;
    }
    for (const ScreenExample& example : ScreenExample::All()) {
        if (example.FullName() != arguments[0] && example.screen->name != arguments[0]) continue;
        ScreenPreview preview(example, width, height, text);
        arguments.size() > 4 ? preview.Run(number(4, 1)) : preview.Settle();
        SaveScreenshot(arguments[1]);
        return 0;
    }

    MainLoop loop;
    if (const char* folder = std::getenv("ASSETS")) Service<Assets>().AddRoot(folder);
    Service<Assets>().AddContent();
    if (arguments[0] == "--layout") {
        Rehearsal rehearsal;
        const ScreenClass* screen = ScreenClass::Find(arguments[1]);
        if (screen) std::cout << PlainLayout(*screen);
        return screen ? 0 : 1;
    }
    Service<Screen>().SetSize(width, height);
    if (!ShowLayout(arguments[0])) return 1;
    for (double rest = number(4, 1); rest > 0; rest -= 0.025) loop.Step(RealMs(25));
    SaveScreenshot(arguments[1]);
}

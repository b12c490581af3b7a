// draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]     what a screen or a layout looks like, after some seconds
// draw --battle PICTURE.png SECONDS...                        a battle after so many game seconds: PICTURE.png, PICTURE-2.png ...
// draw --layout SCREEN                                        a plain layout for it, as the start of a drawn one
// NAME is the class of a registered screen, which shows its RECORD (JSON; else an example), or the address of any layout below
// Content/ or a folder named in ASSETS. No window is needed.
#include <cstdlib>
#include <iostream>

#include "Battle/Field/Board.h"
#include "Battle/Match.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Numbers.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/PlainLayout.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/ClientScreens.h"

static bool ShowLayout(std::string_view address) {
    Node& root = Service<Stage>().Root();
    auto layout = Service<Assets>().Load<Layout>(address);
    if (!layout) return false;
    Node& shown = layout->Build(root);
    if (shown.GetBelow<Camera>()) return true;  // a scene of its own
    root.AddChild("Camera").Add<Camera>();
    if (!shown.GetBelow<Canvas>()) shown.SetParent(root.AddChild("Canvas").Add<Canvas>().node, Keep::Local);
    return true;
}

static void Play(Match& match) {  // as a player would, with some help
    if (!match.Started()) return;
    const NetPlayer& player = match.Player();
    if (Loop().Frame() % 20 == 0 && match.Wave() > 2) match.Fight();
    for (BoardCellObject* cell : player.Board()->GetAllBoardCell()) {
        if (cell->IsFull() && cell->GetUnit()->TableData().Grade <= EUnitGradeType::Epic) return BoardController::Instance()->OnUpgrade(*cell);
    }
    if (!player.IsFull() && player.Point >= static_cast<float>(player.GetSpawnCost())) Match::Controller().SpawnPlayerUnit();
}

static void DrawBattle(const std::string& picture, std::span<const std::string> moments) {
    ClientScreens screens;
    Match match({.screens = &screens});
    std::string name = picture.substr(0, picture.rfind('.'));
    double played = 0;
    for (size_t i = 0; i < moments.size(); ++i) {
        double moment = ParseNumber<double>(moments[i]).value_or(0);
        while (played < moment) {
            bool near = played > moment - 2;
            if (near && !Service<Screen>().Opened()) Service<Screen>().OpenHidden(1080, 1920);
            Play(match);
            RealSeconds passed(near ? 0.025 : 0.1);
            match.Step(passed);
            played += passed.value * DefaultSpeed;
        }
        Service<Screen>().Save(i ? fmt::format("{}-{}.png", name, i + 1) : picture);
        Service<Screen>().Close();  // the rest is played much faster
    }
}

int main(int count, char** words) {
    std::vector<std::string> arguments(words + 1, words + count);
    if (arguments.size() < 2) {
        std::cerr << "draw NAME PICTURE.png [RECORD] [WIDTH HEIGHT [SECONDS]]\ndraw --layout SCREEN\n";
        return 2;
    }
    if (arguments[0] == "--battle") return DrawBattle(arguments[1], std::span(arguments).subspan(2)), 0;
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
    if (screen) Rehearsal().Show(*screen, record);
    else if (!ShowLayout(arguments[0])) return 1;
    for (double rest = number(4, 1); rest > 0; rest -= 0.025) loop.Step(RealMs(25));
    Service<Screen>().Save(arguments[1]);
}

// Shows a screen by itself, for the test of all screens and for `draw`: with a camera, both canvases, the game's
// tables, and an example of its record: that of its JSON, else what `static Param Example()` of the record returns,
// else the default one.
#pragma once

#include "Framework/Ui/ViewCanvas.h"

class Rehearsal {
  public:
    // What the screens of a room expect to be there: a player, a battle. Said once in a .cpp of that room; lower orders
    // first.
    //     static const Rehearsal::Need player(10, LogIn);
    struct Need {
        Need(int order, void (*prepare)());
    };

    Rehearsal();
    ViewBase& Show(const ScreenClass& screen, std::string_view record = {});

    // What its layout wires to operations that nobody has.
    static std::vector<std::string> LooseWires(const Node& tree);

  private:
    CanvasRoot& canvas;
};

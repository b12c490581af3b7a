// Shows one screen in isolation, for `draw` and the test of all screens. It sets up a camera, both canvases and the
// tables. The record comes from the given JSON, else from the record's `static Param Example()`, else it is the
// default.
#pragma once

#include "Framework/Ui/ViewCanvas.h"

class Rehearsal {
  public:
    // Registers a set-up step that a library's screens need, such as a logged-in player. Lower orders run first.
    //     static const Rehearsal::Need player(10, LogIn);
    struct Need {
        Need(int order, void (*prepare)());
    };

    Rehearsal();
    ViewBase& Show(const ScreenClass& screen, std::string_view record = {});

    // Lists the wires of a layout whose operation no component has.
    static std::vector<std::string> LooseWires(const Node& tree);

  private:
    CanvasRoot& canvas;
};

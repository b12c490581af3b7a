// Shows a screen by itself, for the test of all screens and for `draw`: with a camera, both canvases, and an example of its
// record: that of its JSON, else what `static Param Example()` of the record returns, else the default one.
#pragma once

#include "Framework/Ui/ViewCanvas.h"

class Rehearsal {
  public:
    // What the screens of a room expect to be there: tables, a player. Said once in a .cpp of that room; lower orders first.
    //     static const Rehearsal::Need tables(10, TableSheetHelper::LoadTable);
    struct Need { Need(int order, void (*prepare)()); };

    Rehearsal();
    ViewBase& Show(const ScreenClass& screen, std::string_view record = {});

    // What its layout wires to operations that nobody has.
    static std::vector<std::string> LooseWires(const Node& tree);

  private:
    CanvasRoot& canvas;
};

// The base of all that sizes and places nodes by itself before a frame is drawn: canvases, layout groups, lists.
#pragma once

#include "Engine/Scene/Node.h"

class Arranger : public Component {
  public:
    // Looks whether something has changed and puts it in order. True when that may concern others.
    virtual bool Arrange() = 0;

    void OnEnable() override;
};

// Puts everything below a node in order at once, for code that must measure it in this frame.
void ArrangeNow(Node& tree);

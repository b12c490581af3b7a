// Base class of components that size and place nodes before a frame is drawn: canvases, layout groups and lists.
#pragma once

#include "Engine/Scene/Node.h"

class Arranger : public Component {
  public:
    // Updates the layout if something has changed. Returns true if other arrangers may need another pass.
    virtual bool Arrange() = 0;

    void OnEnable() override;

    bool isListed = false;  // Among those that every frame updates.
};

// Lays out a subtree immediately, for code that must measure it in this frame.
void ArrangeNow(Node& tree);

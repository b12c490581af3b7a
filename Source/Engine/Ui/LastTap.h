// Tells whether the player means what the last tap has hit. Quick taps at one spot go on for a moment after the screen
// has changed there, and hit what they weren't meant for. A handler that costs the player something asks first:
//     if (Service<LastTap>().IsStray()) return;
#pragma once

#include <optional>

#include "Engine/MainLoop.h"
#include "Engine/Scene/Node.h"

class LastTap {
  public:
    // Whether it belongs to quick ones at the same spot, and the screen has changed there meanwhile. Such a tap must
    // not buy anything until the player pauses for half a second. If the taps have only opened what they hit now, they
    // count after a second: the player means it.
    bool IsStray() const { return time < strayUntil; }
    // The same, but for a second in any case, and not for the button that the player tapped last: for what is no great
    // loss, such as an upgrade or the stamina of a battle.
    bool IsHasty() const { return time < hastyUntil; }
    // Whether it is the second half of a double tap: it came within 0.3 seconds of the first tap after a pause. A
    // player who goes on tapping means the later ones.
    bool IsSecondHalf() const;
    // The button that the player has been asked to tap, as in a tutorial. A tap on it is neither stray nor hasty.
    Ref<Node> awaited;

    // ---- called by Pointer
    // A press at this point, in pixels, begins a tap on this node. Returns false if the tap must not click it, because
    // the node has opened under the finger only just now.
    bool Press(Vec2 at, const Ref<Node>& target);
    void Click(const Ref<Node>& target) { clicked = target, clickTime = Loop().RealTime(); }

  private:
    Vec2 point{0, 0};
    std::optional<Ref<Node>> tapped;  // It may have taken no click. None if the tap hit nothing.
    Ref<Node> clicked;                // By the last tap that clicked something.
    RealSeconds time{-1}, clickTime{-1}, strayUntil{-1}, hastyUntil{-1};
    RealSeconds firstTime;  // Of the present run of quick taps on the same thing.
};

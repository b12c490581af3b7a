// Inspects what is on the screen: which widgets a tap can reach, and the faults that a player would notice at a glance.
// The test of all screens and TestPlayer use it. Screen points are pixels from the bottom left.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Engine/Geometry.h"

class Label;
class Node;

// Both return one line per fault in the subtree, beginning with the node's path.
// Raw text keys, unfilled placeholders, markup shown as text, overflowing labels, missing pictures and optional
// widgets that their class has not bound:
std::vector<std::string> FindDisplayFaults(const Node& tree);
// Visible, enabled widgets that are off screen or covered, and buttons whose text lies under another widget. Those that
// are scrolled out of view don't count.
std::vector<std::string> FindInputFaults(const Node& tree);

// The nodes that draw something or catch hits, in draw order, without those that are transparent or clipped away.
std::vector<Node*> NodesInView();
std::string PlainText(const Label& label);  // As the player reads it, without markup.
bool TakesTaps(const Node& node);           // It has an enabled button, toggle, text input or other click handler.
Rect ScreenRect(const Node& node);
Rect ScreenRect(const Node& node, Rect local);
std::optional<Vec2> TapPoint(const Node& node);  // A point at which a tap reaches the node, preferably its centre.
std::string CoverOf(const Node& node);           // The path of what a tap at its centre hits.
std::string PathOf(const Node& node);            // From its outermost screen: "SystemPopup/window/okButton".

void SaveScreenshot(const std::string& pngFile);  // Draws one frame, without stepping the game.

/*
 * Keeps the switch's state and its two children in step; Set() updates them before it tells the
 * listeners, and OnCreate() shows the authored state.
 */
#include "Engine/Ui/Toggle.h"

REGISTER_COMPONENT(Toggle);

void Toggle::OnCreate() {
    CatchHits(node);
    SetSilently(on);
}

void Toggle::Set(bool value) {
    if (on == value) return;
    SetSilently(value);
    Ref<Toggle> self = this;
    change.Call(node, value ? "true" : "false");
    if (self) changed(value);
}

void Toggle::SetSilently(bool value) {
    on = value;
    if (Node* shown = node.Find("on")) shown->SetActive(on);
    if (Node* shown = node.Find("off")) shown->SetActive(!on);
}

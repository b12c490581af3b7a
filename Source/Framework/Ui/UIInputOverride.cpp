/*
 * Limits a text input's length and can return the focus to it after submitting.
 */
#include "Framework/Ui/UIInputOverride.h"

REGISTER_COMPONENT(UIInputOverride);

void UIInputOverride::Apply(const Authored& authored) {
    input.limit = authored.maxInputLen;
    // Drops the subscription of an earlier Apply().
    continuing = {};
    if (authored.confirmType != "send" || authored.isInGameChat) return;
    continuing = input.submitted.Subscribe([this] {
        if (!node.Active() || !Interactable(node)) return;  // The message has closed the screen.
        input.Focus();
    });
}

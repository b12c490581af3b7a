// How a text field for messages behaves. It belongs on the node of the TextInput:
//     "TextInput": {"submit": "SendChatMsg"}, "UIInputOverride": {"maxInputLen": 200}
#pragma once

#include "Engine/Ui/TextInput.h"

class UIInputOverride final : public Component {
  public:
    struct Authored {
        bool isInGameChat = false;         // Enter ends typing, so that the player is back in the battle.
        int maxInputLen = 20;              // In UTF-16 units.
        std::string confirmType = "send";  // With "send", the player can type the next message after Enter.
    };
    void Apply(const Authored& authored);

  private:
    TextInput& input = node.GetOrAdd<TextInput>();
    Subscription continuing;
};

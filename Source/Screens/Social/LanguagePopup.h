// The language selection. Any choice reloads the lobby.
#pragma once

#include "Framework/Ui/View.h"

class LanguagePopup final : public Popup<> {
    OPERATION(OnClickLanguage);
    void OnClickLanguage(int languageIndex);
};

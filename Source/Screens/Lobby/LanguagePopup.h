// Where the player picks a language. The lobby is entered anew, whichever he takes.
#pragma once

#include "Framework/Ui/View.h"

class LanguagePopup final : public Popup<> {
    OPERATION(OnClickLanguage);
    void OnClickLanguage(int languageIndex);
};

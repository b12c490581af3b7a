// The lobby's queue of automatic popups: rewards, offers and notices.
#pragma once

#include "Framework/Ui/PopupScheduler.h"

class LobbyPopupScheduler final : public PopupScheduler<LobbyPopupScheduler> {};

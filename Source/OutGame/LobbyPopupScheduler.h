// The lobby's queue of popups that come by themselves: rewards, offers, notices.
#pragma once

#include "Framework/Ui/PopupScheduler.h"

class LobbyPopupScheduler final : public PopupScheduler<LobbyPopupScheduler> {};

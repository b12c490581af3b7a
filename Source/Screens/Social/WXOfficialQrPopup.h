// The QR code of the game's official account, opened by the support button of the settings.
#pragma once

struct WXOfficialQrParam {};

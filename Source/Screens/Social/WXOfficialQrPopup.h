// The QR codes of the game's official account and player group in the chat app. The support button of the settings
// opens the popup; the benefit popup shows both codes.
#pragma once

#include "Engine/Task.h"
#include "Engine/Ui/Image.h"

struct WXOfficialQrParam {};

// Shows the code whose URL is the text of `urlKey`. If the download fails, it hides the image and shows a toast.
Task<> ShowOfficialQrCode(Ref<Image> image, std::string urlKey);

// Asks the publisher for the group's code and downloads it. Null if the publisher names none; throws on a failure.
Task<std::shared_ptr<Picture>> LoadGroupQrCode();

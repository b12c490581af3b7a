/*
 * Turns events of a match into texts and banners for the player. A message is localized and
 * coloured here and goes straight to the screens, or through the match controller when it is meant
 * for all. A banner is handed over as a function and queued by priority, so it starts only when
 * its turn comes.
 */
#include "Battle/Rules/Notices.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/ShortTexts.h"
#include "Framework/Extensions.h"
#include "Framework/Ui/ViewCanvas.h"

std::string InGameMessage::Gain(int count) { return ToColorText(fmt::format("+{}", count), Good); }

void InGameMessage::Show(std::string_view textKey, Color color) {
    Screens().Message(ToColorText(LocalizationManager::GetText(textKey), color.Html()));
}

void InGameMessage::ShowPlayerMessage(const NetPlayer& player, const std::string& message, bool toAll) {
    std::string name = ToColorText(player.NickName.Get(), {1, 1, 1, 1});
    std::string text = LocalizationManager::GetText("ingame_message_player_format", name, message);
    // The text is already complete here, so a message for all is sent in this peer's language.
    // Without a match controller it is shown locally only.
    if (toAll && InGameController::IsValid())
        InGameController::Instance()->Rpc_InGameMessage(text);
    else
        Screens().Message(text);
}

void InGameMessage::ShowOther(std::string_view textKey) {
    if (const NetPlayer* other = PlayerContainer::OtherPlayer()) {
        ShowPlayerMessage(*other, LocalizationManager::GetText(textKey), false);
    }
}

void InGameAnimation::Show(std::function<Task<>()> banner, PopupPriority priority) {
    constexpr RealSeconds LongestWait(10);  // Such as behind an open popup.
    // The time is taken when the banner is queued, not when it starts: one queued at second 50 is
    // dropped if its turn comes after second 60.
    auto unlessOld = [=, since = Loop().RealTime()]() -> Task<> {
        if (Loop().RealTime() > since + LongestWait) co_return;
        const auto* match = InGameController::Instance();
        if (!match || !match->IsEnd) co_await banner();  // Otherwise, it would cover the reason of the end.
    };
    if (CanvasRoot::IsValid())
        Instance().AddQueue(unlessOld, priority, true);
    else
        Start(std::move(banner)).Detach();  // Headless: the banner completes immediately.
}

void InGameAnimation::ShowClear(std::string title, EPointType type, int count) {
    if (ClientSession::IsTutorialB()) return;
    Show([=] { return Screens().Cleared(title, type, count, false); }, PopupPriority::Clear);
}

void InGameAnimation::ShowQuickKill(std::string title, EPointType type, int count) {
    Show([=] { return Screens().Cleared(title, type, count, true); }, PopupPriority::QuickKill);
}

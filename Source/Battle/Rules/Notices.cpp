#include "Battle/Rules/Notices.h"

#include "Battle/Rules/NetPlayer.h"
#include "Battle/World.h"

void InGameMessage::Show(std::string_view textKey, Color) { Screens().Message(std::string(LocalizationManager::GetText(textKey))); }
void InGameMessage::ShowOther(std::string_view textKey) { Show(textKey); }
void InGameMessage::ShowPlayerMessage(NetPlayer&, std::string, float, const Table::PlayerUnit&) {}

void InGameAnimation::Show(std::function<Task<>()> banner, int) { banner().Detach(); }
void InGameAnimation::Release() {}

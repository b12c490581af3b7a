// The calls by which a player acts: summon, gamble, combine, buy, challenge; and what players tell each other.
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"

void InGameController::GamblingSpawn(const Caller&, std::string, EUnitGradeType, int) {}
void InGameController::GamblingReward(const Caller&, std::string, EUnitGradeType, int) {}
void InGameController::MythicalSpawn(const Caller&, Ref<NetPlayer>, int) {}
void InGameController::ShowMythicalSpawn(const Caller&, int, Ref<NetPlayer>) {}
void InGameController::BuyUnitShopSpawn(const Caller&, Ref<NetPlayer>, int) {}
void InGameController::SpawnChallengeMonster(const Caller&, Ref<NetPlayer>, int) {}
void InGameController::Message(const Caller&, std::string) {}
void InGameController::Animation(const Caller&, std::string, EPointType, int) {}
void InGameController::Chat(const Caller&, Ref<NetPlayer>, std::string) {}
void InGameController::NoticeLottoSpawn(const Caller&, Ref<NetPlayer>, EUnitGradeType, float) {}
void InGameController::NoticeMissionClear(const Caller&, Ref<NetPlayer>, int, int, int, int) {}
void InGameController::NoticeDungeonReward(const Caller&, Ref<NetPlayer>, int, int, int) {}

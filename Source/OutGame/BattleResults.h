// Delivers the results of finished battles to the game server. A result is kept on this device until the player has
// seen what it paid, so neither a lost connection nor a closed game can lose it.
//     auto reply = co_await BattleResults::Deliver(result, isTutorial);    as soon as the match has ended
//     BattleResults::Seen();                                               its rewards are on the screen
#pragma once

#include "Data/Reward.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

class BattleResults {
  public:
    // Sends the result until the server answers, however often the player must log in again meanwhile. In a tutorial,
    // the player will see the rewards for completing it with those of the battle.
    static Task<ReceiveMsg<InGame_FinishR>> Deliver(InGame_Finish result, bool isTutorial);
    static void Seen();

    // Delivers the kept results of these rooms, which the server names after a login. Another account or server names
    // others. The lobby shows the rewards as MissedRewards. Returns false if there are none.
    static Task<bool> DeliverKept(std::vector<std::string> rooms);

    // Closes a battle that never began on this device. It isn't kept, because a start closes such battles too.
    static Task<> GiveUp(std::string room);
};

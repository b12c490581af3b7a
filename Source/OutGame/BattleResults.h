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

    // These two are for battles whose end the player hasn't seen. The lobby shows what they pay, as MissedRewards.
    //
    // After a login, delivers the kept results that this server would still answer. Another account or server names
    // other rooms. Returns false if there are none.
    static Task<bool> DeliverKept(InGame_AlreadyGameR open);

    // Closes a battle that this device can't rejoin. Returns false if the server can't be reached.
    static Task<bool> Close(InGame_Finish result);
};

// Parameter records of the screens that the battle page, its bottom bar and the result popup open (see ScreenOf.h).
// Registering a screen for one of them makes its button appear.
#pragma once

#include "Battle/Field/Board.h"
#include "Engine/Action.h"
#include "Screens/Social/ChatRoomView.h"

// ---- during a battle

struct InGameUnitInformationParam {
    Ref<BoardCellObject> BoardCell;
};
struct InGameUnitUpgradeParam {};
struct InGameMythicalUnitParam {};  // The myth recipes.
struct InGameMenuParam {};
struct InGameWaitParam {
    float LeftTime = 0;  // Seconds left for the partner to reconnect.
};
struct ChallengeBossDetailParam {
    int TableDatId = 0;
};
struct ChatParam {};

struct InGameChatGroupParam {  // The speech bubbles at a profile; each record adds a line.
    std::string Message;
    bool IsLocalPlayer = false;
};

struct DungeonParam {
    float RemainingTime = 0;
    int64_t Hp = 0, MaxHp = 0;        // Of the hunt monster.
    int64_t Deal = 0, OtherDeal = 0;  // The damage that each player dealt to it.
};

// ---- after a battle

struct GameResultRecordParam {};

struct TutorialBoxParam {
    int lockIndex = 0;  // The completed tutorial stage.
    Action<> callback;  // Called when the rewards may be shown.
    Action<> complete;  // Called when the box may be hidden.
};

struct ReportParam {
    std::string UserId, NickName;
    int ProfileId = 0, ProfileFrameId = 0, Level = 0;
};

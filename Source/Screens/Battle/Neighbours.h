// The records of the screens that the battle's page, its bottom bar and its result lead to (see ScreenOf.h). The screen
// that is registered for one of them is found from then on, and its button appears.
#pragma once

#include "Battle/Field/Board.h"
#include "Data/Reward.h"
#include "Engine/Action.h"

// ---- during a battle

struct InGameUnitInformationParam {
    Ref<BoardCellObject> BoardCell;
};
struct InGameUnitUpgradeParam {};
struct InGameMythicalUnitParam {};  // the recipes
struct InGameMenuParam {};
struct InGameWaitParam {
    float LeftTime = 0;
};  // seconds that the other player has to come back
struct ChallengeBossDetailParam {
    int TableDatId = 0;
};
struct ChatParam {};

struct InGameChatGroupParam {  // the bubbles at a profile: every record is one more line
    std::string Message;
    bool IsLocalPlayer = false;
};

struct DungeonParam {
    float RemainingTime = 0;
    int64_t Hp = 0, MaxHp = 0;        // of the hunted one
    int64_t Deal = 0, OtherDeal = 0;  // what each player has taken of them
};

// ---- after it

struct GameResultRecordParam {};

struct TutorialBoxParam {
    int lockIndex = 0;  // the tutorial that is done
    Action<> callback;  // its rewards may come
    Action<> complete;  // the box may go
};

struct ReportParam {
    std::string UserId, NickName;
    int ProfileId = 0, ProfileFrameId = 0, Level = 0;
};

struct MatchingParam {
    enum class EType { None, Select, Join, JoinInput, Invite, Create, Silent };
    EType CurrentType{};
    bool FromBattleReuslt = false;
};

struct ChatRoomParam {
    int CountDown = 0;
    std::string Code;
    int64_t PrivateTalkId = 0;  // the player with whom it opens; 0: the world's chat
};

struct RewardResultParam {
    std::vector<FixedReward> Rewards;
    bool IsFromLobby = false;
};

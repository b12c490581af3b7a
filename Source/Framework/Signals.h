// The signals of the client: what happened in the lobby and the shops, in a battle, and in the chat.
#pragma once

#include "Framework/EventManager.h"

namespace GlobalSignal {
inline constexpr Signal<> Event_Data_Refresh{"Event_Data_Refresh"};  // the player's data was loaded anew
// the player has more or less of this item; counters follow
inline constexpr Signal<int> Event_Goods_Changed{"Event_Goods_Changed"};
inline constexpr Signal<> Event_RefreshStamina{"Event_RefreshStamina"};
inline constexpr Signal<> Event_RefreshAvatar{"Event_RefreshAvatar"};  // another avatar or frame was confirmed
// the reward result was closed by its button
inline constexpr Signal<> Event_DailyLuck_Reward{"Event_DailyLuck_Reward"};
inline constexpr Signal<> Event_Recover_Stamina{"Event_Recover_Stamina"};  // the stamina count-down is over
inline constexpr Signal<> Event_Refresh_Lobby{"Event_Refresh_Lobby"};      // the whole lobby must be drawn anew
inline constexpr Signal<> Event_Refresh_Lobby_Tab_Reddot{"Event_Refresh_Lobby_Tab_Reddot"};
inline constexpr Signal<> Event_Refresh_Main_Reddot{"Event_Refresh_Main_Reddot"};
inline constexpr Signal<> Event_Refresh_Recruit_Widget{"Event_Refresh_Recruit_widget"};  // the recruit page has closed
inline constexpr Signal<> Event_IntoTutorialInGame{"Event_IntoTutorialInGame"};
inline constexpr Signal<> Event_SkipTutorial_1{"Event_SkipTutorial_1"};  // the tutorial's touch listener was pressed
// a script of the first battle has finished a step
inline constexpr Signal<> Event_Tutorial_Step_Ok{"Event_Tutorial_Step_Ok"};
inline constexpr Signal<> Event_SkipTutorial_Completely{"Event_SkipTutorial_Completely"};
inline constexpr Signal<> Event_NetReconnectOk{"Event_NetReconnectOk"};  // a silent login succeeded
// the lobby's avatar has arrived on the wave road
inline constexpr Signal<> Event_RefreshAirport{"Event_RefreshAirport"};
inline constexpr Signal<> Event_SkinChange{"Event_SkinChange"};  // another skin was confirmed
// the reward result after an exclusive offer was hidden
inline constexpr Signal<> Event_SpecialShopBuyOk{"Event_SpecialShopBuyOk"};
inline constexpr Signal<> Event_NetworkObjectId{"Event_NetworkObjectId"};  // a player's replicated object has spawned
inline constexpr Signal<> Event_InGameAnyUI{"Event_InGameAnyUI"};          // any button of the battle was used
inline constexpr Signal<> Event_ToggleBenifitSlider{"Event_ToggleBenifitSlider"};  // the benefit slider must go
inline constexpr Signal<> Event_ShareToNewRewarded{"Event_ShareToNewRewarded"};
inline constexpr Signal<> Event_LobbyToGame{"Event_LobbyToGame"};  // the lobby is about to be left for a battle
inline constexpr Signal<> Event_GameSceneEnter{"Event_GameSceneEnter"};
inline constexpr Signal<> Event_GameSceneExit{"Event_GameSceneExit"};
// a limited offer ended or was bought
inline constexpr Signal<> Event_TimeLimitPresent_Refresh{"Event_TimeLimitPresent_Refresh"};
inline constexpr Signal<> Event_BuyLinkPackage{"Event_BuyLinkageReward"};  // a growing package changed
// an exclusive myth or skin offer ended or was bought
inline constexpr Signal<> Event_SpecialShopBuy{"Event_SpecialShopBuy"};
inline constexpr Signal<> Event_Active_SkinPresent{"Event_Active_SkinPresent"};  // the unit information was hidden
inline constexpr Signal<> Event_Close_RewardResultPopup{"Event_Close_RewardResultPopup"};  // rewards have been shown
inline constexpr Signal<int> Event_ReadyMyth{"Event_ReadyMyth"};  // which step the myth tutorial reached: 1, 2 or 3
inline constexpr Signal<> Event_Close_GambleSpawnPopup{"Event_Close_GambleSpawnPopup"};
// the board shows a unit's information
inline constexpr Signal<> Event_InteractionView_Show{"Event_InteractionView_Show"};
inline constexpr Signal<> Event_InGameUnitInformationView_Hide{"Event_InGameUnitInformationView_Hide"};
// the state of live streaming was fetched
inline constexpr Signal<> Event_GameLiveStatusChanged{"Event_GameLiveStatusChanged"};
inline constexpr Signal<> Event_WXOnShow{"Event_WXOnShow"};
inline constexpr Signal<> Event_TutorialOver{"Event_TutorialOver"};  // a tutorial ended or was skipped
}  // namespace GlobalSignal

namespace InGameSignal {
inline constexpr Signal<> Event_TutorialB_MissionViewShown{"Event_TutorialB_MissionViewShown"};
// 1: the boss timer has appeared, 0: it is gone
inline constexpr Signal<int> Event_InGameBossAlert{"Event_InGameBossAlert"};
inline constexpr Signal<> Event_TutorialBCancelDescription{"Event_TutorialBCancelDescription"};
inline constexpr Signal<> Event_TutorialBMoveRoleDone{"Event_TutorialBMoveRoleDone"};  // the guide has left
inline constexpr Signal<> Event_GameFinish{"Event_GameFinish"};
}  // namespace InGameSignal

namespace OutGameSignal {
inline constexpr Signal<> Event_ChatRoomWorldNewMsg{"Event_ChatRoomWorldNewMsg"};
inline constexpr Signal<> Event_ChatRoomPrivateNewMsg{"Event_ChatRoomPrivateNewMsg"};
inline constexpr Signal<> Event_ChatRoomPrivateNewBtn{"Event_ChatRoomPrivateNewBtn"};
// somebody was chosen for a private talk
inline constexpr Signal<> Event_ChatRoomPrivateTalk{"Event_ChatRoomPrivateTalk"};
inline constexpr Signal<> Event_ChatRoomClear{"Event_ChatRoomClear"};
}  // namespace OutGameSignal

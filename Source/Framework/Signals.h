// The signals of EventManager, for the lobby and shops, battles and the chat.
#pragma once

#include "Framework/EventManager.h"

namespace GlobalSignal {
inline constexpr Signal<> Event_Data_Refresh{"Event_Data_Refresh"};  // The player's data was reloaded.
// The player's amount of this item changed.
inline constexpr Signal<int> Event_Goods_Changed{"Event_Goods_Changed"};
inline constexpr Signal<> Event_RefreshAvatar{"Event_RefreshAvatar"};  // A new avatar or frame was confirmed.
// The reward popup was closed with its button.
inline constexpr Signal<> Event_DailyLuck_Reward{"Event_DailyLuck_Reward"};
inline constexpr Signal<> Event_Recover_Stamina{"Event_Recover_Stamina"};  // The stamina countdown ended.
inline constexpr Signal<> Event_Refresh_Lobby{"Event_Refresh_Lobby"};      // The whole lobby must be redrawn.
inline constexpr Signal<> Event_Refresh_Lobby_Tab_Reddot{"Event_Refresh_Lobby_Tab_Reddot"};
inline constexpr Signal<> Event_Refresh_Main_Reddot{"Event_Refresh_Main_Reddot"};
inline constexpr Signal<> Event_Refresh_Recruit_Widget{"Event_Refresh_Recruit_widget"};  // The recruit page closed.
inline constexpr Signal<> Event_SkipTutorial_1{"Event_SkipTutorial_1"};  // The tutorial overlay was pressed.
// A script of the first tutorial battle finished a step.
inline constexpr Signal<> Event_Tutorial_Step_Ok{"Event_Tutorial_Step_Ok"};
inline constexpr Signal<> Event_NetReconnectOk{"Event_NetReconnectOk"};  // A silent re-login succeeded.
// The lobby avatar reached its place on the wave road.
inline constexpr Signal<> Event_RefreshAirport{"Event_RefreshAirport"};
inline constexpr Signal<> Event_SkinChange{"Event_SkinChange"};  // A new skin was confirmed.
// The reward popup of an exclusive offer was hidden.
inline constexpr Signal<> Event_SpecialShopBuyOk{"Event_SpecialShopBuyOk"};
inline constexpr Signal<> Event_InGameAnyUI{"Event_InGameAnyUI"};                  // A battle button was used.
inline constexpr Signal<> Event_ToggleBenifitSlider{"Event_ToggleBenifitSlider"};  // Hides the benefit slider.
inline constexpr Signal<> Event_ShareToNewRewarded{"Event_ShareToNewRewarded"};
inline constexpr Signal<> Event_LobbyToGame{"Event_LobbyToGame"};  // The lobby is about to exit for a battle.
inline constexpr Signal<> Event_GameSceneEnter{"Event_GameSceneEnter"};
inline constexpr Signal<> Event_GameSceneExit{"Event_GameSceneExit"};
// A limited offer expired or was bought.
inline constexpr Signal<> Event_TimeLimitPresent_Refresh{"Event_TimeLimitPresent_Refresh"};
inline constexpr Signal<> Event_BuyLinkPackage{"Event_BuyLinkageReward"};  // A growth package changed.
// An exclusive myth or skin offer expired or was bought.
inline constexpr Signal<> Event_SpecialShopBuy{"Event_SpecialShopBuy"};
inline constexpr Signal<> Event_Active_SkinPresent{"Event_Active_SkinPresent"};  // The unit information was hidden.
inline constexpr Signal<> Event_Close_RewardResultPopup{"Event_Close_RewardResultPopup"};  // The reward popup closed.
inline constexpr Signal<int> Event_ReadyMyth{"Event_ReadyMyth"};  // The myth tutorial reached step 1, 2 or 3.
inline constexpr Signal<> Event_Close_GambleSpawnPopup{"Event_Close_GambleSpawnPopup"};
// A unit's information is shown on the board.
inline constexpr Signal<> Event_InteractionView_Show{"Event_InteractionView_Show"};
inline constexpr Signal<> Event_InGameUnitInformationView_Hide{"Event_InGameUnitInformationView_Hide"};
// The live-streaming status was fetched.
inline constexpr Signal<> Event_GameLiveStatusChanged{"Event_GameLiveStatusChanged"};
inline constexpr Signal<> Event_TutorialOver{"Event_TutorialOver"};  // A tutorial ended or was skipped.

// Nothing sends these, so a wait for one never ends.
inline constexpr Signal<> Event_RefreshStamina{"Event_RefreshStamina"};
inline constexpr Signal<> Event_IntoTutorialInGame{"Event_IntoTutorialInGame"};
inline constexpr Signal<> Event_SkipTutorial_Completely{"Event_SkipTutorial_Completely"};
inline constexpr Signal<> Event_NetworkObjectId{"Event_NetworkObjectId"};
inline constexpr Signal<> Event_WXOnShow{"Event_WXOnShow"};
}  // namespace GlobalSignal

namespace InGameSignal {
inline constexpr Signal<> Event_TutorialB_MissionViewShown{"Event_TutorialB_MissionViewShown"};
// 1 when the boss timer is shown, 0 when it is hidden. Nothing listens.
inline constexpr Signal<int> Event_InGameBossAlert{"Event_InGameBossAlert"};
inline constexpr Signal<> Event_TutorialBCancelDescription{"Event_TutorialBCancelDescription"};  // Nothing sends it.
inline constexpr Signal<> Event_TutorialBMoveRoleDone{"Event_TutorialBMoveRoleDone"};  // The guide character has left.
inline constexpr Signal<> Event_GameFinish{"Event_GameFinish"};
}  // namespace InGameSignal

namespace OutGameSignal {
inline constexpr Signal<> Event_ChatRoomWorldNewMsg{"Event_ChatRoomWorldNewMsg"};
inline constexpr Signal<> Event_ChatRoomPrivateNewMsg{"Event_ChatRoomPrivateNewMsg"};
inline constexpr Signal<> Event_ChatRoomPrivateNewBtn{"Event_ChatRoomPrivateNewBtn"};  // Nothing sends it.
// A player was selected for a private chat.
inline constexpr Signal<> Event_ChatRoomPrivateTalk{"Event_ChatRoomPrivateTalk"};
inline constexpr Signal<> Event_ChatRoomClear{"Event_ChatRoomClear"};  // The chat was loaded anew for the next day.
}  // namespace OutGameSignal

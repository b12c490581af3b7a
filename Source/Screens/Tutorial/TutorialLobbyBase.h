// The base of the lobby's tutorial scripts. While one runs, the player can't drag the lobby's world, and the page keeps
// the layout that the script has set. A run that fails or is skipped gives the player the whole lobby back.
#pragma once

#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Tutorial/TutorialBase.h"

class TutorialLobbyBase : public TutorialBase {
  protected:
    Task<> OnEnter() override;  // An override must await it.
    void OnEnd() override;

    enum class LobbyLayout {
        BattleOnly,      // The battle tab without its entries; no red dots.
        BattleAndUnits,  // The same with the unit tab.
        Everything,
    };
    static void ShowLayout(LobbyLayout layout);
    static LobbyPage& Page();            // Throws outside the lobby.
    static Subscription FreezeCamera();  // Unlike CamController::IsDisable, it outlasts the camera's glides.

    // Shows the tab's unlock banner and then its button. Except for the unit tab, it waits until the player opens it.
    Task<> UnlockTabMenu(MainTabIndex tab);
    Task<> TapInList(Node& button, Component& scrollArea);  // The list doesn't scroll meanwhile.
};

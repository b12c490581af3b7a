// The base of the lobby's tutorial scripts. While one runs, the player can't drag the lobby's world, and the page keeps
// the layout that the script has set. Queued popups wait for the end of the chain. A run that doesn't complete its
// tutorial gives the player the whole lobby back.
#pragma once

#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Tutorial/TutorialBase.h"

class UnitInformationPopup;
namespace Table {
struct PlayerUnit;
}

class TutorialLobbyBase : public TutorialBase {
  protected:
    Task<> OnEnter() override;  // An override must await it.
    void OnEnd() override;

    enum class LobbyLayout {
        BattleOnly,      // The battle tab without its entries; no red dots.
        BattleAndUnits,  // The same with the unit tab.
        Everything,
    };
    Task<> EnterWith(LobbyLayout layout);  // The usual body of OnEnter.
    static void ShowLayout(LobbyLayout layout);
    static LobbyPage& Page();            // Throws outside the lobby.
    static Subscription FreezeCamera();  // Unlike CamController::IsDisable, it outlasts the camera's glides.
    static Task<> UntilNoPopups();       // Call it without the lock, so that the player can close them.

    // Shows the tab's unlock banner and then its button. Except for the unit tab, it waits until the player opens it.
    Task<> UnlockTabMenu(MainTabIndex tab);
    Task<> TapInList(Node& button, Component& scrollArea);  // The list doesn't scroll meanwhile.
    Task<> TapTab(MainTabIndex tab);
    // In the open unit tab, scrolls to the first unit that qualifies and has the player open its popup.
    Task<Ref<UnitInformationPopup>> OpenUnit(bool (*qualifies)(const Table::PlayerUnit&));

    template <class Card, class Test>  // Null if no card's table row qualifies.
    static Ref<Card> FirstCard(const WidgetList<Card>& cards, Test qualifies) {
        for (Card& card : cards)
            if (card.IsShow() && qualifies(*card.Data.TableData)) return card;
        return nullptr;
    }
};

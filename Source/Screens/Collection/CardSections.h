// The "owned" and "not owned" sections of the unit and relic tabs: {"use": "UI/Kit/CardSections"}.
#pragma once

#include "Screens/Common/Grow.h"

class CardSections final : public Component, public Bindings {
  public:
    // Shows one card per row, in order within its section, and hides a section without cards.
    template <class Card, class Rows, class IsOwned, class MakeParam>
    void Fill(WidgetList<Card>& cards, const Rows& rows, IsOwned isOwned, MakeParam makeParam) {
        Grow(cards, rows.size(), ownedCards);
        cards.Fill(rows, makeParam);
        size_t owned = 0;
        for (size_t i = 0; i < rows.size(); ++i) {
            owned += isOwned(rows[i]);
            cards[i].node.SetParent(isOwned(rows[i]) ? ownedCards : notOwnCards, Keep::Local);
            cards[i].node.ToFront();
        }
        ownedRoot.Show(owned > 0);
        notOwnRoot.Show(owned < rows.size());
        ownedCountText.Set("{0}/{1}", owned, rows.size());
    }

    void OnCreate() override { FinishBinding(); }

  private:
    WIDGET(Node, ownedRoot);
    WIDGET(Node, ownedCards);
    WIDGET(Label, ownedCountText);
    WIDGET(Node, notOwnRoot);
    WIDGET(Node, notOwnCards);
};

// Helpers for the collection's lists of cards, whose length comes from a table and not from the layout.
#pragma once

#include "Engine/Scene/Layout.h"
#include "Framework/Ui/View.h"

// Adds views below `parent`, from the class's own layout, until the list has `count` of them.
template <class T>
void Grow(WidgetList<T>& list, size_t count, Node& parent) {
    while (list.size() < count)
        list.widgets.push_back(Build("UI/Views/" + std::string(NameOf<T>()), parent)->template Get<T>());
}

// The "owned" and "not owned" sections of the unit and relic tabs: {"use": "UI/Kit/CardSections"}.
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

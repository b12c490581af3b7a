// One ingredient of a myth unit's recipe or of a mission.
#pragma once

#include "Data/Tables/Units.h"
#include "Framework/Ui/View.h"

class NetPlayer;

struct InGameMythicalUnitChildrenParam {
    const Table::PlayerUnit* TableData = nullptr;
    bool IsLast = false;  // Shows a plus sign after it.
    bool IsOwned = false;
    bool IsOutGame = false;  // Outside a battle nothing is marked as owned or missing.

    // One record per entry, with equal units together. The k-th copy is owned if the player has k of them.
    static std::vector<InGameMythicalUnitChildrenParam> Of(std::vector<int> unitIds, const NetPlayer& player);
    static InGameMythicalUnitChildrenParam Example() { return {Table::PlayerUnit::Get(3002), false, true}; }
};

class InGameMythicalUnitChildrenView final : public View<InGameMythicalUnitChildrenParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, unitImage);
    WIDGET(Image, gradeImage);
    WIDGET(Label, HeroName);
    WIDGET(Node, owned);
    WIDGET(Node, notOwned);
    WIDGET(Node, plusRoot);
    void OnRefresh(const Param& param) override;
};

/*
 * Turns a list of unit ids into one record per required copy, and draws such a record as an
 * ingredient card. Of() groups equal ids and checks ownership copy by copy; OnRefresh then picks
 * the owned or the missing mark.
 */
#include "Screens/Common/InGameMythicalUnitChildrenView.h"

#include "Battle/Rules/PlayerContainer.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(InGameMythicalUnitChildrenView);

std::vector<InGameMythicalUnitChildrenParam> InGameMythicalUnitChildrenParam::Of(std::vector<int> unitIds,
                                                                                 const NetPlayer& player) {
    std::vector<InGameMythicalUnitChildrenParam> all;
    while (!unitIds.empty()) {
        // For {5, 7, 5} this takes both 5s at once, so their copies 1 and 2 are checked before 7.
        int id = unitIds.front(), copies = static_cast<int>(std::erase(unitIds, id));
        for (int copy = 1; copy <= copies; ++copy) {
            all.push_back({.TableData = Table::PlayerUnit::Get(id), .IsOwned = player.HasUnit(id, copy)});
        }
    }
    return all;
}

void InGameMythicalUnitChildrenView::OnRefresh(const Param& param) {
    owned.Show(!param.IsOutGame && param.IsOwned);
    notOwned.Show(!param.IsOutGame && !param.IsOwned);
    gradeImage.Load("UI/Card/" + GradeName(param.TableData->Grade));
    unitImage.Load(param.TableData->IconResoucePath());
    HeroName.Say(param.TableData->Name);
    plusRoot.Show(param.IsLast);
}

// The battle's missions as the player sees them: the list that the menu opens, and the banners for a mission's or a
// hunt monster's reward.
#pragma once

#include "Battle/Rules/Missions.h"
#include "Data/Tables/Battle.h"
#include "Screens/Battle/InGameMythicalUnitPopup.h"

struct InGameMissionItemParam {
    Mission::RoomMission RoomMission;
};
// A mission with an icon shows a gauge; one without shows the units that it asks for.
class InGameMissionItemView final : public View<InGameMissionItemParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, titleText);
    WIDGET(Label, descriptionText);
    WIDGET(Label, pointText);
    WIDGET(Label, specialPointText);
    WIDGET(Node, clearRoot);
    WIDGET(Node, collectionRoot);
    WIDGET(Image, collectionIconImage);
    WIDGET(GaugeView, missionGaugeView);
    WIDGET(Node, ownedRoot);
    WIDGETS(InGameMythicalUnitChildrenView, ownedUnits, 5);
    void OnRefresh(const Param& param) override;
};

class InGameMissionPopup final : public Popup<> {
    WIDGETS(InGameMissionItemView, missionItemViews, 16);
    WIDGETS(Node, tabCursors, 2);  // All missions, cleared missions.
    WIDGET(Node, emptyRoot);
    void OnRefresh(const Param&) override;
    OPERATION(OnClickTab);
    void OnClickTab(int index);

    int CurrentTabIndex = 0;
};

// ---- banners --------------------------------------------------------------------------------------------------------

struct RewardBallonParam {
    std::string TitleKey;  // Empty keeps the layout's title.
    EPointType Type{};
    int GivePoint = 0, PlusGiveSpecialPoint = 0;
    static RewardBallonParam Example() { return {"", EPointType::SpecialPoint, 2, 1}; }
};
class RewardBallonView : public ShowEffectView<RewardBallonParam> {
    WIDGET(Label, titleText);
    WIDGET(Image, rewardIconImage);
    WIDGET(Label, rewardCountText);
    WIDGET(Node, plusSpecialPointRoot);
    WIDGET(Label, plusSpecialPointText);
    void OnRefresh(const Param& param) override;
};
class MissionClearBallonView final : public RewardBallonView {};
class DungeonRewardBallonView final : public RewardBallonView {};

// A larger notice, whose reward icons fly to the counter of special points. No screen opens it.
struct MissionClearParam {
    const Table::Mission* TableData = nullptr;  // Null if all missions are cleared.
};
class MissionClearView final : public ShowEffectView<MissionClearParam> {
    WIDGET(Label, titleText);
    WIDGETS(Image, rewardIcons, 1);
    WIDGET(Label, rewardCountText);
    void OnRefresh(const Param& param) override;
    bool PaysSpecialPoints() const { return !Data.TableData || Data.TableData->GiveSpecialPoint > 0; }
    OPERATION(OnAction);
    void OnAction();
};

/*
 * Fills the mission list and the reward banners from table rows and the local player's progress.
 * The popup copies the mission list, orders or filters it by tab, and hands each entry to an item
 * view, which shows either the units that are asked for or a gauge. The banners draw the record
 * they are given, and MissionClearView also sends trails from its icons to the bottom bar when
 * OnAction is called.
 */
#include "Screens/Battle/MissionViews.h"

#include "Battle/Field/Effects.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Framework/TrailEffect.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/GamePage.h"

REGISTER_COMPONENT(InGameMissionItemView);
REGISTER_SCREEN(InGameMissionPopup);
REGISTER_SCREEN(MissionClearBallonView);
REGISTER_SCREEN(DungeonRewardBallonView);
REGISTER_SCREEN(MissionClearView);

BATTLE_EXAMPLE(MissionClearView, Cleared) { return {Table::Mission::Get(5)}; }
BATTLE_EXAMPLE(InGameMissionPopup, Playing) { return {}; }

// ---- the list -------------------------------------------------------------------------------------------------------

void InGameMissionItemView::OnRefresh(const Param& param) {
    const NetPlayer& player = *PlayerContainer::LocalPlayer();
    const Mission::RoomMission& mission = param.RoomMission;
    const Table::Mission& row = *mission.TableData;
    // The missing icon is what marks a mission that asks for units; it decides the row's height
    // and which of the two roots is shown.
    bool completed = player.IsClearMission(row.Id), asksForUnits = row.IconName.empty();
    titleText.Say(row.TitleName);
    descriptionText.SetText(Mission::GetDescription(mission), true);
    // Each label is paired with its amount. The label's parent is hidden at 0, so a mission that
    // pays only one currency shows only that one.
    for (auto [text, count] : {std::pair(&pointText, row.GivePoint), {&specialPointText, row.GiveSpecialPoint}}) {
        text->node.Parent()->Show(count > 0);
        text->Set("{0}", count);
    }
    clearRoot.Show(completed);
    ownedRoot.Show(asksForUnits);
    collectionRoot.Show(!asksForUnits);
    node.SetHeight(asksForUnits ? 305 : 215);

    if (asksForUnits) {
        std::vector<int> ids;
        // The mission's parameters are stored as floats, but for this kind they are unit ids.
        for (float id : mission.Parameters) ids.push_back(static_cast<int>(id));
        auto units = InGameMythicalUnitChildrenParam::Of(std::move(ids), player);
        // A cleared mission shows all its units as owned, even those that the player no longer
        // has.
        for (auto& unit : units) unit.IsOwned |= completed;
        ownedUnits.Fill(units);
    } else {
        collectionIconImage.Load(row.IconPath());
        int most = Mission::MaxCount(mission);
        // Once cleared, the gauge stays full even if the live count has dropped: 3 of 3, not 1 of
        // 3.
        missionGaugeView.Set(completed ? most : Mission::GetCount(player, mission), most);
    }
}

void InGameMissionPopup::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    auto isOpen = [&](const Mission::RoomMission& mission) { return !player->IsClearMission(mission.TableData->Id); };
    std::vector<Mission::RoomMission> missions = Mission::Missions();
    // The first tab moves open missions to the front and keeps the order within both halves; the
    // other tab drops the open ones. If 2 and 4 of missions 1 to 4 are cleared, the tabs list 1,
    // 3, 2, 4 and 2, 4.
    if (CurrentTabIndex == 0)
        std::ranges::stable_partition(missions, isOpen);
    else
        std::erase_if(missions, isOpen);
    missionItemViews.Fill(missions, [](const auto& mission) { return InGameMissionItemParam{mission}; });
    tabCursors.Only(CurrentTabIndex);
    emptyRoot.Show(missions.empty());
}

void InGameMissionPopup::OnClickTab(int index) {
    CurrentTabIndex = index;
    missionItemViews[0].node.Parent()->SetAnchoredPosition({0, 0});  // Scrolls to the top.
    Redraw();
}

// ---- banners --------------------------------------------------------------------------------------------------------

void RewardBallonView::OnRefresh(const Param& param) {
    // The key is translated first and then put into the title's format.
    if (!param.TitleKey.empty()) titleText.Say("mission_clear_format", LocalizationManager::GetText(param.TitleKey));
    rewardIconImage.Load(PointIcon(param.Type));
    rewardCountText.Set("{0}", param.GivePoint);
    plusSpecialPointRoot.Show(param.PlusGiveSpecialPoint > 0);
    plusSpecialPointText.Set("+{0}", param.PlusGiveSpecialPoint);
}

void MissionClearView::OnRefresh(const Param& param) {
    const Table::Mission* row = param.TableData;
    if (row)
        titleText.Say("mission_clear_format", LocalizationManager::GetText(row->TitleName));
    else
        titleText.Say("mission_clear_all");
    // Special points win if a mission pays both: a row with 2 special points and 100 points shows
    // 2. Without a row, the reward for clearing all missions comes from the config and counts as
    // special points. PaysSpecialPoints reads Data, so Data must already hold the same record as
    // param.
    int count = !row                  ? Table::MissionConfig::Get().GiveAllCearRewardCount
                : PaysSpecialPoints() ? row->GiveSpecialPoint
                                      : row->GivePoint;
    rewardCountText.Say("mission_reward_format", count);
    EPointType type = PaysSpecialPoints() ? EPointType::SpecialPoint : EPointType::Point;
    for (Image& icon : rewardIcons) icon.Load(PointIcon(type));
}

void MissionClearView::OnAction() {
    constexpr float Seconds = 0.75f;
    const GamePage* page = GamePage::Current();
    if (!page) return;
    Vec2 target = page->inGameBottomView.specialPointText.node.WorldCenter();
    const char* name = PaysSpecialPoints() ? "MissionTrailEffect_02" : "MissionTrailEffect_01";
    for (const Image& icon : rewardIcons) {
        // The effect lives exactly as long as its trail flies. The trails are detached, so with
        // several icons they would fly together and not in turn.
        auto effect = EffectManager::Spawn(name, icon.node.WorldCenter(), {.lifeTime = Seconds});
        auto* trail = effect ? effect->node.GetBelow<TrailEffect>() : nullptr;
        if (trail) trail->PlayTrail(GameSeconds(Seconds), target).Detach();
    }
}

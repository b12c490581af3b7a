/*
 * Draws the road of one wave group and plays its claims. WaveRoadHolder builds the road and calls
 * Initialize, which refreshes the markers and, at rest, places the avatar and the monsters. A tap
 * on an open marker awaits the claim, plays the marker's animation and calls
 * WaveRoad::OnClickReward, which awaits the avatar's next move; the avatar's OnStrike callback
 * plays a monster's death. In each late update, stops out of view are hidden and near ones load
 * their sprites.
 */
#include "Screens/Lobby/WaveRoad.h"

#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Waves.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Motion/Particles.h"
#include "Framework/ResourceAsset.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/WavePass.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/LobbyPlayer.h"
#include "Screens/Lobby/RoadPath.h"

// ---- a marker -------------------------------------------------------------------------------------------------------

REGISTER_SCREEN(WaveRoadRewardView);

bool WaveRoadRewardView::IsRewarded() const {
    return OutGameClient::Role().IsWaveRoadRewarded(Data.WaveGroup, Data.TableData->Id);
}

void WaveRoadRewardView::OnRefresh(const Param& param) {
    if (isClaiming) return;  // The record changes long before the claim has played out.
    // Reaching the wave is enough: with a best wave of 80, the reward of wave 80 is open and that
    // of wave 81 is locked.
    bool isLocked = param.CurrentWave < param.TableData->Wave;
    waveText.Set("{0}", param.TableData->Wave);
    itemView.Refresh(ItemResourceViewParam::FromFixedReward(param.TableData->FixedReward()));
    rewardButton.RefreshIf(!IsRewarded(), {.IsLock = isLocked,
                                           .OnClick = isLocked ? Action<>(this, &WaveRoadRewardView::OnClickLocked)
                                                               : Action<>(this, &WaveRoadRewardView::OnClickReward)});
    anim.Play(IsRewarded() ? "Hide" : isLocked ? "Idle" : "Reward");
}

void WaveRoadRewardView::OnClickLocked() {
    ShowItemDescription(itemView.Data.ItemParam, itemView.node.WorldPosition()).Detach();
}

Task<> WaveRoadRewardView::OnClickReward() {
    if (IsRewarded()) co_return;
    isClaiming = true;
    // The reset belongs to a scope object so that the early return after a failed claim clears the
    // flag too. The Ref covers a view that is gone by then.
    Subscription claim([self = Ref(this)] {
        if (self) self->isClaiming = false;
    });
    if (!co_await Controller::WavePass::GiveWaveRoadReward(Data.TableData->Id)) co_return;
    anim.Play("Rewarded");
    co_await Delay(GameMs(700));
    // The flag has to fall before Redraw, since OnRefresh returns at once while it is set and the
    // marker would keep its old state.
    claim.End();
    Redraw();
    Data.OnClickReward();
}

WaveRoadRewardParam WaveRoadRewardParam::Example() { return {1, 80, Table::WaveRoad::All(1).back(), {}}; }
SCREEN_EXAMPLE(WaveRoadRewardView, Locked) { return {1, 0, Table::WaveRoad::All(1).back(), {}}; }
SCREEN_EXAMPLE(WaveRoadRewardView, Claimed) { return {1, 80, Table::WaveRoad::All(1).front(), {}}; }

// ---- a stop ---------------------------------------------------------------------------------------------------------

// One island with its scenery, wave label, marker and monster. Its layout is drawn for a bend to the right.
class RoadStop final : public Component, private Bindings {
  public:
    WIDGET(WaveRoadRewardView, marker);

    // Must run only once per stop, as the WaveRoad constructor does: it multiplies each part's x
    // by Side, so on an even stop a second run would mirror the parts back.
    void SetUpPosition(int stop) {
        index = stop;
        constexpr float DepthPerStop = 0.01f;  // A lower island covers the underside of the next.
        node.SetPosition(Vec3(0, RoadPath::Height(stop), DepthPerStop * static_cast<float>(stop)));
        for (const Ref<Node>& part : node.Children()) {
            Vec3 place = part->Position();
            part->SetPosition(Vec3(place.x * RoadPath::Side(stop), place.y, place.z));
        }
        bridge.Show(stop < RoadPath::LastStop);
        marker.Show(false);
        view.hidden = true;
    }

    void ShowWave(int wave) {
        waveText.Say("wave_road_wave", wave);
        waveText.node.Parent()->Show();
    }

    void SetInView(bool inView) { view.hidden = !inView; }
    // A stop loads its sprites when it nears the view, so that they are painted by the time it is seen.
    void LoadSprites(std::string_view land) {
        // OnLateUpdate calls this again and again for a near stop, so a loaded island ends it
        // here. A different land passed later has no effect.
        if (island.picture) return;
        std::string_view side = RoadPath::Side(index) > 0 ? "right" : "left";
        island.Load(fmt::format("Road/Island/{}/{}", side, land));
        bridge.Load(fmt::format("Road/Bridge/{}", side));
        landmark.Load(fmt::format("Road/Landmark/{}{}", land, index % 2));
        tree.Load(fmt::format("Road/Tree/{}{}", land, index % 2));
        for (size_t i = 0; i < plants.size(); ++i) plants[i].Load(fmt::format("Road/Plant/{}{}", land, i % 2));
    }

    // Replaces the reference without freeing an earlier model, so a stop that still has a monster
    // must not get another. WaveRoad::Initialize ensures this through guardedStops.
    void SpawnMonster(const Table::Wave& wave) {
        const auto* row = Table::Monster::Get(wave.IsBossWave() ? wave.BossMonsterId : wave.MonsterId);
        monster = UnitModel::Create("Monster/" + row->SpecificName, monsterRoot);
        monster->LookHorizontal(RoadPath::Side(index) > 0);  // It faces the avatar.
    }
    void RemoveMonster() { ResourceAsset::FreeInstance(std::exchange(monster, nullptr)); }
    Task<> KillMonster() {
        if (!monster) co_return;
        monster->Play(EUnitAnimation::Dead);
        monster->SetShadow(false);
        defeatEffect.Play();
        SoundController::Play("outgame_road_death", {.Volume = 0.5f});
        co_await Delay(GameSeconds(monster->GetAnimationLength(EUnitAnimation::Dead)));
        RemoveMonster();
    }

  private:
    WIDGET(Image, island);
    WIDGET(Image, bridge);
    WIDGET(Image, landmark);
    WIDGET(Image, tree);
    WIDGETS(Image, plants);
    WIDGET(Label, waveText);
    WIDGET(Node, monsterRoot);
    WIDGET(Particles, defeatEffect);
    TransparencyGroup& view = node.GetOrAdd<TransparencyGroup>();
    Ref<UnitModel> monster;
    int index = 0;
};
REGISTER_COMPONENT(RoadStop);

// ---- the road -------------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(WaveRoad);

// A stop's index is its place in the widget list. It must match the Index of the table rows,
// because StopOf looks stops up by it.
WaveRoad::WaveRoad()
    : stops(BindWidgets<RoadStop>("stops", "RoadStop")),
      lobbyPlayer(BindWidget<LobbyPlayer>("lobbyPlayer", "LobbyPlayer")),
      airplaneObject(BindWidget<AirplaneObject>("airplaneObject", "AirplaneObject")) {
    for (size_t i = 0; i < stops.size(); ++i) stops[i].SetUpPosition(static_cast<int>(i));
    lobbyPlayer.OnStrike = [this](int rowId) { KillMonster(rowId).Detach(); };
}

RoadStop& WaveRoad::StopOf(const Table::WaveRoad& row) const { return stops[static_cast<size_t>(row.Index)]; }

// A claim is covered first by its marker's flag and then, once the marker has played out, by
// runningClaims until the walk is over.
bool WaveRoad::IsBusy() const {
    for (const RoadStop& stop : stops)
        if (stop.marker.IsClaiming()) return true;
    return runningClaims > 0;
}

// Texts and markers are refreshed on each call, but the avatar and the monsters only at rest,
// because resetting them would cut into a claim or a walk. With the avatar at stop 4, rows with an
// Index of 0 to 3 lose their monsters and those from 4 on have one.
void WaveRoad::Initialize(int waveGroup) {
    bool isAtRest = !IsBusy() && !lobbyPlayer.IsWalking();
    if (isAtRest) lobbyPlayer.Initialize(waveGroup);

    int bestWave = OutGameClient::Role().GetOrNewWaveGroup(waveGroup).bestWave;
    for (const Table::WaveRoad* row : Table::WaveRoad::All(waveGroup)) {
        RoadStop& stop = StopOf(*row);
        const auto* wave = Table::Wave::GetWave(waveGroup, row->Wave);
        stop.ShowWave(row->Wave);
        stop.marker.RefreshIf(wave != nullptr, {waveGroup, bestWave, row, {this, &WaveRoad::OnClickReward}});
        if (!isAtRest || !wave) continue;
        // A row enters guardedStops with its first monster and stays there after the monster is
        // gone. So a repeated call spawns no second one, and the marker can still be found by row
        // id.
        if (row->Index < lobbyPlayer.Stop())
            stop.RemoveMonster();
        else if (guardedStops.emplace(row->Id, &stop).second)
            stop.SpawnMonster(*wave);
    }
    if (isAtRest) ShowFirstMoveMode();
}

void WaveRoad::UpdatePosition() {
    Ref<CamController> camera = CamController::Instance();
    if (camera && runningClaims == 0) camera->MoveTo(RoadPath::Height(lobbyPlayer.Stop()), GameSeconds(1));
}

void WaveRoad::MoveLobbyPlayer() { lobbyPlayer.StartMove(); }

WaveRoadRewardView* WaveRoad::GetWaveRoadRewardView(int rowId) const {
    auto found = guardedStops.find(rowId);
    return found == guardedStops.end() ? nullptr : &found->second->marker;
}

// The count must drop before UpdatePosition, which does nothing while a claim runs. Of two
// overlapping claims, only the one that finishes last moves the camera.
Task<> WaveRoad::OnClickReward() {
    ++runningClaims;
    co_await lobbyPlayer.NextMove();
    --runningClaims;
    UpdatePosition();
    ShowFirstMoveMode();
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby_Tab_Reddot);
}

Task<> WaveRoad::KillMonster(int rowId) {
    if (auto found = guardedStops.find(rowId); found != guardedStops.end()) co_await found->second->KillMonster();
}

void WaveRoad::ShowFirstMoveMode() {
    if (airplaneObject.CanShowFirstMove()) airplaneObject.ShowMoveMoveBubble();
}

void WaveRoad::OnLateUpdate() {
    constexpr float ReachBelow = 3, ReachAbove = 4.5f;  // How far an island and its bridge extend from their stop.
    constexpr float LoadingReach = 12;
    const Ref<Camera>& camera = Service<Stage>().MainCamera;
    if (!camera) return;
    for (size_t i = 0; i < std::min(stops.size(), lands.size()); ++i) {
        float above = stops[i].node.WorldPosition().y - camera->node.WorldPosition().y;
        // With a camera size of 10, a stop shows from 14.5 below the camera's centre to 13 above
        // it, and loads its sprites within 22 either way.
        stops[i].SetInView(above < camera->size + ReachBelow && above > -camera->size - ReachAbove);
        if (std::abs(above) < camera->size + LoadingReach) stops[i].LoadSprites(lands[i]);
    }
}

// ---- its holder -----------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(WaveRoadHolder);

void WaveRoadHolder::Refresh() {
    int current = OutGameClient::Role().currentWaveGroup;
    if (road && current == waveGroup) return road->Initialize(current);

    if (road) road->node.Destroy();
    waveGroup = current;
    const auto* row = Table::WaveGroup::Get(current);
    if (!row || !Service<Assets>().Has<Layout>(row->WaveRoadResourcePath())) return;
    Ref<Node> built = Build(row->WaveRoadResourcePath(), Service<Stage>().Root());
    road = built ? built->Get<WaveRoad>() : nullptr;
    if (!road) return;
    // Initialize comes first, as it puts the avatar on the stop from which the camera's height is
    // taken below. At stop 2 the camera starts at 5.2, and UpdatePosition later glides it to 8.2.
    road->Initialize(current);
    ShowRoad();

    // The first glide is short, so that it doesn't draw every island below the avatar.
    constexpr float FirstGlide = 3;
    if (auto camera = CamController::Instance())
        camera->SetPositionY(RoadPath::Height(road->Avatar().Stop()) - FirstGlide);
}

// The road stays active while it is hidden, so that a walk goes on.
void WaveRoadHolder::ShowRoad() {
    if (road) road->node.GetOrAdd<TransparencyGroup>().hidden = !node.Active();
}

// The road is built under the stage's root, not under the holder's node, so it has to be destroyed
// by hand.
void WaveRoadHolder::OnDestroy() {
    if (road) road->node.Destroy();
}

/*
 * Walks the player's avatar up the wave road and runs the airplane at its end. Initialize() finds
 * the first unclaimed row and places the avatar below its stop; StartMove() then plays the entry
 * walk, and NextMove() passes the rows claimed since. Both keep their coroutine in `walk`, which
 * lets them see a walk in progress. All motion goes through Place(), which records the height that
 * the next walk starts from. When the last row has been struck, a signal makes the airplane redraw
 * itself.
 */
#include "Screens/Lobby/LobbyPlayer.h"

#include "Data/Tables/Progress.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/ChangeModePopup.h"
#include "Screens/Lobby/LobbyRules.h"
#include "Screens/Lobby/RoadPath.h"

REGISTER_COMPONENT(LobbyPlayer);
REGISTER_COMPONENT(AirplaneObject);

// ---- the avatar -----------------------------------------------------------------------------------------------------

namespace {

// How far below a stop the avatar starts its entry walk, stands, and strikes.
constexpr float StartDistance = 6, ArriveDistance = 3, StrikeDistance = 1.5f;
constexpr float MoveSpeed = 2;  // In height per second.

bool IsClaimed(const Table::WaveRoad& row) { return OutGameClient::Role().IsWaveRoadRewarded(row.WaveGroup, row.Id); }

int StopOf(const Table::WaveRoad* row) { return row ? row->Index : RoadPath::LastStop; }

}  // namespace

void LobbyPlayer::Initialize(int group) {
    waveGroup = group;
    const auto& rows = Table::WaveRoad::All(group);
    auto unclaimed = std::ranges::find_if(rows, [](const Table::WaveRoad* row) { return !IsClaimed(*row); });
    currentRow = unclaimed == rows.end() ? nullptr : *unclaimed;

    // An unchanged stop leaves the avatar where it is. Coming from the initial index 0, it is
    // placed 6 below the new stop, ready for the entry walk; on a later change it is placed 3
    // below, where that walk would have ended.
    int before = std::exchange(currentPositionIndex, StopOf(currentRow));
    if (before == currentPositionIndex) return;
    Place(RoadPath::Height(currentPositionIndex) - (before == 0 ? StartDistance : ArriveDistance));
}

void LobbyPlayer::StartMove() {
    // The comparison is strict because Initialize() leaves the avatar at exactly this height,
    // which must count as not entered. At 3 below the stop it has entered, so further calls don't
    // replay the walk.
    bool hasEntered = currentHeight > RoadPath::Height(currentPositionIndex) - StartDistance;
    if (!hasEntered && !IsWalking()) (walk = Enter()).Detach();
}

Task<> LobbyPlayer::Enter() {
    co_await Move(RoadPath::Height(currentPositionIndex) - ArriveDistance);
    ShowBubble();
}

Task<> LobbyPlayer::NextMove() {
    while (IsWalking()) co_await Task<>(walk);
    walk = WalkClaimedStops();
    co_await Task<>(walk);
}

Task<> LobbyPlayer::WalkClaimedStops() {
    Ref<CamController> camera = CamController::Instance();
    Subscription followed([camera] {
        if (camera) camera->followTarget = nullptr;
    });
    // With rows 3 and 4 claimed and row 5 not, the avatar strikes from 1.5 below stops 3 and 4,
    // and comes to rest 3 below stop 5.
    while (currentRow && IsClaimed(*currentRow)) {
        if (camera) camera->IsDisable = true, camera->followTarget = node;
        co_await Move(RoadPath::Height(currentRow->Index) - StrikeDistance);
        co_await PlayAttack();
        OnStrike(currentRow->Id);
        bestWaveAnim.Restart("Hide");

        currentRow = currentRow->Next;
        // Set before the walk, so Stop() already names the next stop while the avatar is on its
        // way.
        currentPositionIndex = StopOf(currentRow);
        co_await Move(RoadPath::Height(currentPositionIndex) - ArriveDistance);
        if (!currentRow) EventManager::emit(GlobalSignal::Event_RefreshAirport);
        ShowBubble();
    }
}

Task<> LobbyPlayer::Move(float targetHeight) {
    Play(EUnitAnimation::Walk);
    // Starts from the current height, wherever the last walk ended. The entry walk covers 3 in
    // height, so it takes 1.5 seconds at this speed.
    co_await Tween::Number(this, currentHeight, targetHeight, GameSpeed(MoveSpeed), [this](float height) {
        Place(height);
    }).Ease(Ease::Linear);
    Play(EUnitAnimation::Idle);
    co_await Delay(GameMs(300));
}

Task<> LobbyPlayer::PlayAttack() {
    Play(EUnitAnimation::Attack_1);
    SoundController::Play("outgame_road_attack{0}", 1, 2);
    co_await Delay(GameMs(500));
}

void LobbyPlayer::Place(float height) {
    constexpr float LookAhead = 1;
    currentHeight = height;
    Vec2 place = RoadPath::PositionAt(height);
    node.SetPosition(place);

    // Dropping the old sign keeps repeated calls from flipping the avatar back and forth; only the
    // road's direction one unit ahead decides it.
    Vec2 scale = glm::abs(playerAnim.node.Scale());  // The art faces left.
    bool toLeft = RoadPath::PositionAt(height + LookAhead).x < place.x;
    playerAnim.node.SetScale({toLeft ? scale.x : -scale.x, scale.y});
}

void LobbyPlayer::Play(EUnitAnimation kind) {
    playerAnim.Set("MoveSpeed", kind == EUnitAnimation::Walk ? 1 : 0);
    playerAnim.Restart(EnumName(kind));
}

void LobbyPlayer::ShowBubble() {
    bestWaveText.Set("{0}", OutGameClient::Role().GetOrNewWaveGroup(waveGroup).bestWave);
    modeText.Say(Format("wavegroup_name_{0}", waveGroup));
    bestWaveAnim.node.Show();
    bestWaveAnim.Restart("Show");
}

// ---- the airplane ---------------------------------------------------------------------------------------------------

void AirplaneObject::Refresh() {
    constexpr int Remarks = 5;
    const GDRole& role = OutGameClient::Role();
    if (role.IsWaveRoadAllRewarded(role.currentWaveGroup) && !LobbyRules::HasChangedDifficult(role))
        return ShowMoveMoveBubble();
    airplaneText.Say(Format("wave_road_comingsoon_title{0}", Service<Random>().Range(1, Remarks + 1)));
    airplaneAnim.Restart("On");
}

bool AirplaneObject::CanShowFirstMove() const {
    constexpr int Normal = static_cast<int>(EWaveGroup::Normal);
    const GDRole& role = OutGameClient::Role();
    return !role.isActiveDeror && role.IsWaveRoadAllRewarded(Normal) && role.GetOrNewWaveGroup(Normal).clearCount > 0;
}

void AirplaneObject::ShowMoveMoveBubble() {
    airplaneAnim.Play("On_First");
    moveModeButton.Refresh({.OnClick = {this, &AirplaneObject::OnClickHardMode}});
}

void AirplaneObject::PlayNextDifficultBubble() { airplaneAnim.Restart("Difficult"); }

Task<> AirplaneObject::OnClickHardMode() { co_await Open(ChangeModeParam{}); }

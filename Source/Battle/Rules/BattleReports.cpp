/*
 * Turns battle events into commands for the game server and into analytics events. The progress
 * methods build a command, pass it to a coroutine template that sends it and looks at the reply,
 * and detach the task so that the battle runs on. Enter and Finish return a task instead, because
 * they carry an answer for the caller. Wave numbers pass through one helper, since the B tutorial
 * reports them differently.
 */
#include "Battle/Rules/BattleReports.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Data/ResetCalculator.h"
#include "Data/Well512.h"
#include "Engine/Log.h"
#include "OutGame/BattleResults.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LoginController.h"

namespace {

int64_t Now() { return ResetCalculator::Now().UnixSeconds(); }
// In the B tutorial wave 7 goes out as 0; elsewhere it goes out as 7.
int Reported(int wave) { return ClientSession::IsTutorialB() ? 0 : wave; }

// Arguments come by value because the detached task can outlive the call that started it. The
// number is just for the error event: for wave 7 of the B tutorial the command carries 0 while the
// event still names 7.
template <class C>
Task<> Report(std::string name, C command, int number) {
    auto reply = co_await Send(command);
    if (reply.Ok()) co_return;
    Log::Error("{} Error: {}", name, reply.error);
    EventLogger::C_Error("msg", fmt::format("{}: {}, {}, {}", name, reply.code, reply.error, number));
    LoginController::HandleErrorCode(reply.code);
}

// The fault text is a view that a detached task reads later, so pass a literal or something else
// that outlives the task.
template <class C>
Task<> ReportRoom(C command, std::string_view fault) {
    auto reply = co_await Send(command);
    if (!reply.Ok()) Log::Error("{}: {} {}", fault, command.roomId, reply.error);
}

}  // namespace

Task<std::optional<Room>> BattleReports::Enter(std::string roomName, GDSessionConfig config,
                                               std::vector<std::string> playerIds) {
    auto reply = co_await Send(InGame_Enter{std::move(roomName), std::move(config), std::move(playerIds)});
    if (!reply.Ok()) co_return std::nullopt;
    // The seed is made on this side and is not part of the server's reply.
    co_return Room{Well512::MakeSeed(), std::move(reply.data.roomPlayers)};
}

Task<> BattleReports::InitializeRoom() {
    auto reply = co_await Send(InGame_InitializeWave{});
    // The battle doesn't need the game server, and later reports make up for a lost one.
    if (reply.Ok() || reply.code == RpcCode::Canceled) co_return;
    Log::Error("Init Wave Error: {}", reply.error);
    GameErrorHandler::ShowInGameNetworkErrorAndIntro();
}

void BattleReports::ClearWave(int wave) {
    Report("ClearWave", InGame_ClearWave{Reported(wave), Now(), BattleSession::Current()->roomName}, wave).Detach();
}
void BattleReports::KillWave(int wave) { Report("KillWave", InGame_KillWave{Reported(wave), Now()}, wave).Detach(); }
void BattleReports::KillBoss(int monsterId) { Report("KillBoss", InGame_KillBoss{monsterId}, monsterId).Detach(); }

void BattleReports::SetLiveQuest(int configId) {
    Start([configId]() -> Task<> {
        auto reply = co_await Send(InGame_SetLiveQuest{configId});
        if (!reply.Ok()) Log::Error("{}", reply.error);
    }).Detach();
}

Task<ReceiveMsg<InGame_FinishR>> BattleReports::Finish(InGame_Finish result) {
    bool isBeginner = GDRoleHelper::getLvl() <= 2 && GDRoleHelper::GetCurrentWaveGroup() == 1;
    // Runs before the wave is replaced below, so it compares the real number. With a best wave of
    // 8, a beginner's result of 10 is logged; in the B tutorial the result then leaves with 0.
    if (isBeginner && GDRoleHelper::GetBestWave(1) < result.wave) EventLogger::MaxWave(result.wave, 1);
    result.wave = Reported(result.wave);
    // This method is not a coroutine, so the lines above run during the call itself, even if the
    // caller awaits the task later.
    return BattleResults::Deliver(std::move(result), ClientSession::IsTutorial());
}

void BattleReports::MatchReconnect() {
    const NetPlayer *own = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    const WaveController* waves = WaveController::Instance();
    if (!own || !other || !waves) return;
    auto unitsOf = [](const NetPlayer& player) {
        std::vector<int> ids;
        for (const PlayerUnit* unit : player.Units()) ids.push_back(unit->TableData().Id);
        return ids;
    };
    EventLogger::MatchReconnect({
        .waveGroup = ClientSession::WaveGroup(),
        .level = own->Level,
        .otherPlayerId = other->UserId,
        .wave = waves->GetWaveCnt(),
        .monsterCount = Controllers::GetOrNew<MonsterContainer>().GetWaveCount(),
        .myUnitIds = unitsOf(*own),
        .otherUnitIds = unitsOf(*other),
    });
}

void BattleReports::SetRoomName(const std::string& name) {
    ReportRoom(InGame_SetRoomId{name}, "设置房间名失败").Detach();
}
void BattleReports::UnSetRoomName(const std::string& name) {
    ReportRoom(InGame_DelRoomId{name}, "解散房间失败").Detach();
}

#include "Protocol/Contracts.h"

#include "Rpc/Sender.h"

// ---- implemented by a command ---------------------------------------------------------------------------------------

Task<GameResponse<IRecruitRpc::BuyRecruitRes>> IRecruitRpc::BuyRecruit(BuyRecruitReq request) {
    auto reply = co_await Send(Unit_BuyRecruit{.count = request.Count});
    co_return GameResponse<BuyRecruitRes>{reply.code, {.BoxId = reply.data.boxId, .Seed = reply.data.seed}};
}

Task<GameResponse<IRecruitRpc::BuyRecruitNewRes>> IRecruitRpc::BuyRecruitNew(BuyRecruitNewReq request) {
    auto reply = co_await Send(Unit_BuyRecruitNew{.count = request.Count});
    co_return GameResponse<BuyRecruitNewRes>{reply.code, {.Days = reply.data.days, .Seed = reply.data.seed}};
}

Task<GameResponse<>> IUnitRpc::ResetMythUnit(ResetMythUnitReq request) {
    auto reply = co_await Send(Unit_ResetMyth{.configId = request.TableDataId});
    co_return GameResponse<>{reply.code};
}

// ---- without a server -----------------------------------------------------------------------------------------------

namespace InGameRpcImpl {

using namespace IInGameRpc;

template <class T = Nothing>
static Task<GameResponse<T>> AfterASecond() {
    co_await Delay(GameSeconds(1));
    co_return GameResponse<T>();
}

Task<GameResponse<InGameEnterRes>> InGameEnter(InGameEnterReq) { return AfterASecond<InGameEnterRes>(); }
Task<GameResponse<>> IntializeWave(InitializeWaveReq) { return AfterASecond(); }
Task<GameResponse<>> ClearWave(ClearWaveReq) { return AfterASecond(); }
Task<GameResponse<>> KillBoss(KillBossReq) { return AfterASecond(); }
Task<GameResponse<>> KillWave(KillWaveReq) { return AfterASecond(); }
Task<GameResponse<AlreadyGameRes>> AlreadyGame(AlreadyGameReq) { return AfterASecond<AlreadyGameRes>(); }

Task<GameResponse<InGameFinishRes>> InGameFinish(InGameFinishReq) {
    co_await NextFrame();
    co_return GameResponse<InGameFinishRes>();
}

}  // namespace InGameRpcImpl

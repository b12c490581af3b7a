// Plays a match to its end with the computer in both seats, for the benchmarks of the balance. Unlike the computer team
// mate, it also uses the buttons of myth units, as a person would.
#pragma once

#include "Battle/Field/Board.h"
#include "Battle/Match.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/PlayerUnit_5010.h"
#include "Battle/Units/PlayerUnit_5012.h"

struct ComputerPlay {
    int wave = 0;
    float minutes = 0;  // Game time.
    bool isWon = false;
    std::string end = "still runs";  // "won", or what ended the match.

    explicit ComputerPlay(match::Client& match) {
        constexpr int StartSteps = 100, MostSteps = 100'000, StepsBetweenSpecials = 10;
        for (int step = 0; step < StartSteps && !match.Started(); ++step) match.Step();
        if (!match.Started()) throw std::runtime_error("the match hasn't started");
        for (NetPlayer* player : Players()) player->SetAIPlayer(true);
        for (int step = 0; step < MostSteps && !HasEnded(match); ++step) {
            match.Step();
            if (step % StepsBetweenSpecials == 0) UseSpecials();
        }
    }

    static void UseSpecials();  // One myth unit's button, if any is worth it now.

  private:
    static std::vector<NetPlayer*> Players() { return Controllers::GetOrNew<PlayerContainer>().GetNetPlayers(); }

    static bool IsRisky(const PlayerUnit& unit) {
        auto* smith = dynamic_cast<const PlayerUnit_5010*>(&unit);
        return smith && smith->LevelTableData().DestroyPercentage > 0;
    }

    static void MoveToMarkedCell(PlayerUnit_5012& digger) {
        if (digger.IsHunting || digger.IsMoving() || !digger.CanMove()) return;
        BoardCellObject *from = digger.GetBoardCell(),
                        *to = digger.GetBoard()->GetBoardCell(digger.ExcavationCellIndex);
        if (from && to && from != to) BoardController::MoveAndSwap(*to, *from);
    }

    bool HasEnded(match::Client& match) {
        if (!InGameController::IsValid()) return true;
        InGameController& rules = *InGameController::Instance();
        minutes = rules.GameTimer / 60;
        wave = match.Wave();
        if (!rules.IsEnd) return false;
        const NetGameFinishContext& finish = rules.GameFinishContext;
        isWon = finish.IsClear;
        end = isWon ? "won" : std::string(EnumName(finish.Reason));
        return true;
    }
};

inline void ComputerPlay::UseSpecials() {
    for (NetPlayer* player : Players()) {
        for (PlayerUnit* unit : std::vector(player->Units())) {
            if (auto* digger = dynamic_cast<PlayerUnit_5012*>(unit)) MoveToMarkedCell(*digger);
            auto* special = dynamic_cast<ISpecialSkill*>(unit);
            if (special && !IsRisky(*unit) && special->Condition()) return special->SpecialSkill();
        }
    }
}

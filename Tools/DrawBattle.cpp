/*
 * Plays one battle by script and takes a picture after each moment. DrawBattle builds the match
 * and goes through the moments in order: for a game time it lets Play act until then, and other
 * words go to Trigger, which brings about the event. A short wait follows before the picture, so
 * that the event can be seen under way. The moments share one match, so each starts from the state
 * that the one before left behind.
 */
#include "DrawBattle.h"

#include <iostream>
#include <ranges>

#include "Battle/Field/Board.h"
#include "Battle/Match.h"
#include "Battle/Myths.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/UnitModules.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Screens/Battle/ClientScreens.h"
#include "Screens/Battle/GamePage.h"
#include "Support/LookCheck.h"

namespace {

// The step in which the time between an event and its picture passes, in real seconds: the default
// wait of 0.5 takes about 20 of them.
constexpr RealSeconds DrawnFrame{0.025};

// Finds the first full cell whose unit is of grade Epic or lower, or null if there is none. The
// cell must be full before its unit is looked at.
BoardCellObject* Mergeable(const NetPlayer& player) {
    for (BoardCellObject* cell : player.Board()->GetAllBoardCell()) {
        if (cell->IsFull() && cell->GetUnit()->TableData().Grade <= EUnitGradeType::Epic) return cell;
    }
    return nullptr;
}

// Called before each step, it makes at most one merge or summon. Merging comes first and returns,
// so a unit is bought only when nothing can be merged. From wave 3 on, Fight helps on every 20th
// frame.
void Play(Match& match) {  // Summons and merges like a player, with some help.
    if (!match.Started()) return;
    const NetPlayer& player = match.Player();
    if (Loop().Frame() % 20 == 0 && match.Wave() > 2) match.Fight();
    if (BoardCellObject* cell = Mergeable(player)) return BoardController::Instance()->OnUpgrade(*cell);
    bool canPay = player.Point >= static_cast<float>(player.GetSpawnCost());
    if (canPay && !player.IsFull()) Match::Controller().SpawnPlayerUnit();
}

// Removes units from the front of the list until 14 or fewer are left. The front is read anew
// after each step instead of keeping an iterator, which the removal could invalidate.
void MakeRoom(Match& match) {
    while (match.Player().GetCount() > 14) {
        UnitSpawnHelper::DespawnPlayer(*match.Player().Units().front());
        match.Step();
    }
}

// Summons the same unit until some cell can be merged. The cell is looked up again after the run
// of 1.5, since the board may have changed meanwhile.
BoardCellObject& FullCell(Match& match) {
    MakeRoom(match);
    while (!Mergeable(match.Player())) match.Summon(3002);
    match.Run(1.5f);
    return *Mergeable(match.Player());
}

// Tops the monsters up to 30 and spreads the new ones along the path, each 1/30 further than the
// last. With 12 there already, 18 are added, at 0 to 17/30. They get a moment to run before the
// myth unit appears among them.
void SummonMyth(Match& match, int unitId) {
    MakeRoom(match);
    for (float amount = 0; match.Monsters() < 30; amount += 1.0f / 30) match.Send(1001, 1e5f).PathAmount = amount;
    match.Run(1);
    match.Summon(unitId);
    Match::Controller().Rpc_ShowMythicalSpawn(unitId, Ref(match.Player()));
}

// Searches from the back of the unit list, where the newest are expected. Null if the player has
// no myth unit.
PlayerUnit* LatestMyth(Match& match) {
    for (PlayerUnit* unit : match.Player().Units() | std::views::reverse) {
        if (unit->TableData().IsMythical()) return unit;
    }
    return nullptr;
}

// Makes the latest myth unit cast the row directly, without checking that the skill belongs to it.
// The conditions are tested in this order so that the match runs on in search of a target only if
// both skill and unit exist.
bool CastSkill(Match& match, int skillId) {
    SkillSequence* skill = SkillController::Find(skillId);
    PlayerUnit* unit = LatestMyth(match);
    if (!skill || !unit || !match.RunUntil([&] { return unit->Target().FindTarget(); }, 30)) return false;
    Cast cast(skill->Row, *unit, unit->Target().FindTarget(), unit->Seed());
    // Both stages work on the same Cast, and the ready stage has to come first.
    skill->OnReadyAction(cast);
    skill->Action(cast);
    return true;
}

void PayRewards() {  // Answers the end of the battle as the game server would.
    // The capture copies the former answer before the assignment replaces it. Looking it up inside
    // the lambda instead would find the lambda itself and recurse without end.
    Sender::Default().answer = [plain = Sender::Default().answer](const std::string& command, std::string_view body) {
        if (command != WireName<InGame_Finish>()) return plain(command, body);
        InGame_FinishR reply{.isBestWave = true};
        reply.rewardList = {{ItemType::Gold, 0, 1600}, {ItemType::Scroll, 0, 24}, {ItemType::Exp, 0, 800}};
        return ServerMsg{.cmd = command, .body = BinaryOf(KivUtils::O2D(reply))};
    };
}

// Splits words such as "myth5010" into prefix and number, here 5010. Empty if the prefix differs
// or no number follows.
std::optional<int> NumberAfter(std::string_view word, std::string_view event) {
    return event.starts_with(word) ? ParseNumber<int>(event.substr(word.size())) : std::nullopt;
}

// Returns false for an unknown word or an event that can't happen now, which ends the whole run.
// "wait" is answered before the check for a started match, so it is accepted at any time.
bool Trigger(Match& match, std::string_view event) {
    if (event == "wait") return true;
    if (!match.Started()) return false;
    auto& monsters = Controllers::GetOrNew<MonsterContainer>();
    if (event == "summon") {
        MakeRoom(match);
        // Gives exactly the current price, so the summon doesn't depend on what earlier moments
        // have spent.
        match.Player().AddPoint(static_cast<float>(match.Player().GetSpawnCost()));
        Match::Controller().SpawnPlayerUnit();
    } else if (event == "select") {
        Screens().Select(&FullCell(match));
    } else if (event == "merge") {
        BoardController::Instance()->OnUpgrade(FullCell(match));
    } else if (event == "gamble") {
        MakeRoom(match);
        match.Player().AddSpecialPoint(1);
        // Clicks the button on the page as a player would, which requires an open GamePage. The
        // spawn itself is then requested from the controller directly.
        Service<Pointer>().Click(CanvasRoot::Pages().Find<GamePage>()->inGameBottomView.gamblingButton.node);
        match.Run(1);
        Match::Controller().GamblingSpawn(EUnitGradeType::Rare);
    } else if (event == "crowd") {
        // Fills up to three quarters of the limit, in whole numbers: a limit of 100 gives 75. The
        // step after each monster keeps them from all entering at once.
        while (match.Monsters() < Match::Controller().DeadCount() * 3 / 4) {
            match.Send(1001, 200);
            match.Step();
        }
    } else if (event == "boss") {
        // The condition also plays, so the battle goes on normally while it waits. It asks for the
        // boss itself, since the boss wave alone doesn't show that one is on the field.
        match.RunUntil([&] {
            Play(match);
            return WaveController::Instance()->IsBossWave() && WaveController::Instance()->HasBoss();
        });
    } else if (event == "kill") {
        // Goes through a copy, because taking a boss away may change the list.
        for (Monster* boss : std::vector(monsters.AllBoss())) boss->TakeAway();
    } else if (auto unitId = NumberAfter("myth", event); unitId && Table::PlayerUnit::Get(*unitId)) {
        // An id that isn't in the table doesn't get here but falls through to the refusal at the
        // end, as "special" does without a myth unit.
        SummonMyth(match, *unitId);
    } else if (auto skillId = NumberAfter("skill", event)) {
        return CastSkill(match, *skillId);
    } else if (event == "special" && LatestMyth(match)) {
        UseSpecial(match, *LatestMyth(match));
    } else if (event == "win") {
        Match::Controller().GameFinish({.IsClear = true, .Wave = 80});
    } else if (event == "lose") {
        Match::Controller().GameFinish({.Wave = match.Wave(), .Reason = EGameOverReason::Wave});
    } else {
        return false;
    }
    return true;
}

}  // namespace

bool DrawBattle(const std::string& picture, std::span<const std::string> moments) {
    Log::SetConsole(LogLevel::Warning);
    auto take = [&](std::string_view word) {
        bool found = !moments.empty() && moments.front() == word;
        if (found) moments = moments.subspan(1);
        return found;
    };
    // The words are taken in this order. In "alone hard" the second would remain as a moment and
    // be refused.
    bool hard = take("hard"), alone = take("alone");
    ClientScreens screens;
    match::Plan plan{.players = {match::Participant("1"), match::Participant("2", 1, true)}, .screens = &screens};
    plan.config.waveGroup = hard ? 2 : 1;
    plan.players[0].nickName = "小守卫";
    plan.players[0].profileId = 150010;
    plan.players[1].nickName = "滚滚";
    plan.players[1].profileId = 120010;
    // The mate is the last player, and has to go before the plan is moved into the match.
    if (alone) plan.players.pop_back();
    Match match(std::move(plan));
    PayRewards();

    std::string name = picture.substr(0, picture.rfind('.'));
    for (size_t i = 0; i < moments.size(); ++i) {
        std::string_view event = moments[i];
        double wait = 0.5;
        // Times are absolute game times, so they should ascend: for one already past, nothing is
        // played. The usual wait still follows, so the picture shows a moment slightly later.
        if (auto until = ParseNumber<float>(event)) {
            while (match.Started() && Match::Controller().GameTimer < *until) {
                Play(match);
                match.Step();
            }
            event = "wait";
        } else if (size_t plus = event.find('+'); plus != event.npos) {
            // "merge+0.4" becomes the event "merge" and a wait of 0.4. If no number follows the
            // plus, the default stays.
            wait = ParseNumber<double>(event.substr(plus + 1)).value_or(wait);
            event = event.substr(0, plus);
        }
        if (!Trigger(match, event)) {
            std::cerr << event << " is not possible at this point\n";
            return false;
        }
        // The last step stands outside the loop, so that even a wait of 0 lets one frame pass
        // between event and picture.
        for (; wait > DrawnFrame.value; wait -= DrawnFrame.value) match.Step(DrawnFrame);
        match.Step(DrawnFrame);
        // For "fight.png" the second picture is "fight-2.png". Pictures saved before a refused
        // moment remain.
        SaveScreenshot(i ? fmt::format("{}-{}.png", name, i + 1) : picture);
    }
    return true;
}

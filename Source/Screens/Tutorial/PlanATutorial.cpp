// The first battle of plan A: one long battle that teaches everything from the first summon to a myth unit.
#include <numeric>

#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Scene/Stage.h"
#include "Framework/SoundController.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/InGameMythicalUnitPopup.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"
#include "Screens/Tutorial/TutorialInGameBase.h"

namespace {

using enum EPivotType;
using enum EUnitGradeType;

constexpr int MergedCommon = 1001, Hero = 3006;
// The ordinary rolls in order, read through spawnCount. The third 1001 is the sixth entry, and
// TeachSummoning stops after six rolls because TeachMerging needs three of them; moving a 1001
// means changing SummonsToAFullCell as well.
constexpr std::array Summons{1001, 1002, 1003, 1001, 1005, 1001, 1002, 1003, 1002, 1005, 1005, 1002, 1003, 1001, 1001};
// Read through lottoCount and dealt only while isLotto is set. GiveTheHero takes the first entry
// and GiveTheRecipe the other three, so the hero has to stay in front.
constexpr std::array LuckySummons{Hero, 2005, 2003, 4003};  // The recipe of the first myth unit.

class TutorialSample_1 final : public TutorialInGameBase {
    Task<> OnEnter() override {
        co_await TutorialInGameBase::OnEnter();
        ShowBasicPage(false);
    }

    Task<bool> OnTutorial() override {
        co_await TeachSummoning();
        co_await TeachMerging();
        co_await GiveTheHero();
        co_await FightTheFirstBoss();
        co_await TeachGambling();
        co_await TeachDamageUpgrade();
        co_await TeachSummonUpgrade();
        co_await GiveTheRecipe();
        co_await AnnounceTheLastBoss();
        co_await TeachTheMyth();
        {
            auto overlay = Start(Overlay::Paused);
            co_await RunFor(1);
            co_await Tutorial().ShowTutorialLocalDescription("tutorial_1_description22", Center);
            Tutorial().HideTutorialDescription();
        }
        OnSave().Detach();  // It may wait for the network, and without its end the battle wouldn't be paid.
        FinishBattle(Waves().Wave);
        co_return true;
    }

    // ---- the story

    Task<> TeachSummoning() {
        {
            auto overlay = Start(Overlay::Locked);
            EventLogger::TutorialLog("tutorial_start");
            Waves().IsPauseWave = true;
            for (int i = 0; i < 4; ++i) co_await Tap(Bottom().spawnButton);
        }
        Waves().IsPauseWave = false;
        SetMonsterHpFactor(0.25f);

        constexpr size_t SummonsToAFullCell = 6;
        // Reads the roll counter instead of counting prompts, so a summon the player makes unasked
        // counts too. After the four taps above two rolls remain, 1005 and 1001.
        for (; spawnCount < SummonsToAFullCell; co_await NextFrame()) {
            if (CanSpareASummon()) co_await AskForASummon();
        }
    }

    Task<> TeachMerging() {
        // A player who has already merged commons skips the lesson, but the changes of monster
        // strength below happen either way.
        if (upgradeCount == 0) {
            auto overlay = Start(Overlay::Paused);
            ClosePopups();
            Ref<PlayerUnit> unit = FirstUnit(MergedCommon);
            co_await SayDuring("tutorial_1_description3", EPivotType::Bottom, TapAt(unit->BoardCenterPosition()));
            co_await TapMerge(unit);
            co_await RunFor(0.5);
        }
        SetMonsterHpFactor(1);
        co_await Wait(10);
        // GiveTheHero now waits for more than 24 monsters; tougher ones live longer, so the crowd
        // can build up.
        SetMonsterHpFactor(5);
    }

    Task<> GiveTheHero() {
        co_await UntilMoreMonstersThan(24);
        {
            auto overlay = Start(Overlay::Paused);
            // Has to be set before the tap: TutorialSpawn reads and clears it in the same roll, so
            // one setting buys one lucky unit.
            isLotto = true;
            Player().AddPoint(30);
            co_await SayDuring("tutorial_1_description4", Center, TapDictatedSummon());
        }
        co_await Until([] { return FirstUnit(Hero) != nullptr; });
        auto overlay = Start(Overlay::Paused);
        co_await RunFor(1);
        co_await Say("tutorial_1_description5");
    }

    Task<> FightTheFirstBoss() {
        SetMonsterHpFactor(1);
        Waves().IsPauseWave = true;
        co_await HoldUnit(Hero, [] { return Monsters().GetWaveCount() > 0; });
        {
            auto overlay = Start(Overlay::Paused);
            co_await RunFor(1);
            co_await Say("tutorial_1_description7");
            Waves().IsPauseWave = false;
            SetMonsterHpFactor(0.6f);
            JumpToWave(10);
            co_await RunFor(3);
            co_await Say("tutorial_1_description8");
        }
        co_await KillBossUnit(Hero);
        SetMonsterHpFactor(1);
    }

    Task<> TeachGambling() {
        {
            auto overlay = Start(Overlay::Paused);
            Waves().IsPauseWave = true;
            co_await RunFor(3);
            // Pays for two gambles at RareSpawnCost. The loop below runs once for each entry of
            // FirstBattleGambles, so a longer list needs a larger grant here.
            Player().AddSpecialPoint(static_cast<float>(2 * Table::GameConfig::Get().RareSpawnCost));
            auto cursor = PointAt(Bottom().specialPointText.node);
            co_await Say("tutorial_1_description9", Center);
            cursor.End();
            co_await UnlockGambling();
            Ref<GamblingSpawnPopup> popup = Bottom().GamblingPopup();
            co_await TapToOpen(Bottom().gamblingButton, *popup);
            for (size_t i = 0; i < FirstBattleGambles.size(); ++i) {
                Ref<GamblingSpawnSlotView> slot = popup->GetSlot(Rare);
                co_await Until([&] { return !slot->IsRunningGambling(); });
                co_await Tap(*slot);
                co_await RunFor(1.5);
            }
            co_await Say("tutorial_1_description10", Center);
            popup->Hide();
            co_await RunFor(1);
            JumpToWave(11);
            Waves().IsPauseWave = false;
        }
        SetMonsterHpFactor(ToughMonsters);
    }

    Task<> TeachDamageUpgrade() {
        constexpr int EpicGroup = 1;
        co_await UntilMoreMonstersThan(29);
        {
            auto overlay = Start(Overlay::Paused);
            ClosePopups();
            co_await Say("tutorial_1_description11", Center);
            // Five taps follow, and 7.5 times the present price is granted, so the prices may
            // average up to 1.5 times the first one: with a price of 10, 75 points pay for five
            // upgrades at 15.
            Player().AddPoint(7.5f * Table::GameConfig::GetAttackDamageUpgradeNeedCost(EpicGroup, Player().Level));
            co_await UnlockUpgrade();
            Ref<InGameUnitUpgradePopup> popup = Bottom().UnitUpgradePopup();
            co_await TapToOpen(Bottom().upgradeButton, *popup);
            for (int i = 0; i < 5; ++i) co_await Tap(popup->EpicAttackDamageButton());
            popup->Hide();
        }
        co_await LetThePlayerClearTheField();
        Waves().IsPauseWave = false;
        SetMonsterHpFactor(ToughMonsters);
    }

    Task<> TeachSummonUpgrade() {
        constexpr int Levels = 5;
        co_await UntilMoreMonstersThan(29);
        auto overlay = Start(Overlay::Paused);
        ClosePopups();
        co_await Say("tutorial_1_description12", Center);
        const auto& costs = Table::GameConfig::Get().SpawnLevelNeedCosts;
        // Adds up the first five level prices, or all of them if the table is shorter: 10, 20 and
        // 30 alone would give 60. The 0.0f makes the sum a float, and min needs the explicit
        // ptrdiff_t because the int Levels and the result of ssize can differ in type.
        Player().AddPoint(
            std::accumulate(costs.begin(), costs.begin() + std::min<ptrdiff_t>(Levels, ssize(costs)), 0.0f));
        Ref<InGameUnitUpgradePopup> popup = Bottom().UnitUpgradePopup();
        co_await TapToOpen(Bottom().upgradeButton, *popup);
        for (int i = 0; i < Levels; ++i) co_await Tap(popup->spawnButton);
        co_await Say("tutorial_1_description13", Center);
        popup->Hide();
        co_await RunFor(1);
        // Three summons at the present price: the number of lucky units GiveTheRecipe has left to
        // deal, four less the hero.
        Player().AddPoint(static_cast<float>(3 * Player().GetSpawnCost()));
    }

    Task<> GiveTheRecipe() {
        Waves().IsPauseWave = true;  // The battle runs on while the player is asked to summon, however long that takes.
        {
            auto overlay = Start(Overlay::Locked);
            // lottoCount is 1 after the hero, so this runs for 2005, 2003 and 4003. Only a roll
            // moves the count, so a tap without a roll is asked for again.
            while (lottoCount < LuckySummons.size()) {
                isLotto = true;
                co_await TapDictatedSummon();
            }
        }
        co_await LetThePlayerClearTheField();
    }

    Task<> AnnounceTheLastBoss() {
        {
            auto overlay = Start(Overlay::Paused);
            co_await RunFor(1);
            co_await Quake(1);
            co_await Tutorial().ShowTutorialDescription("...", Center);
            co_await Quake(2);
            co_await Say("tutorial_1_description14", Center);
            co_await Quake(3);
            co_await Say("tutorial_1_description15", LastBossName(), Center);
            co_await Say("tutorial_1_description16", LastBossName(), Center);
            Waves().IsPauseWave = false;
            SetMonsterHpFactor(ToughMonsters);
            JumpToWave(20);
        }
        co_await Until([] { return Waves().GetRemainTime() <= 50; });
    }

    Task<> TeachTheMyth() {
        {
            auto overlay = Start(Overlay::Paused);
            ClosePopups();
            co_await Say("tutorial_1_description17");
            co_await Say("tutorial_1_description18");
            co_await UnlockMyth();
            Ref<InGameMythicalUnitPopup> popup = Bottom().MythicalUnitPopup();
            co_await TapToOpen(Bottom().mythicalButton, *popup);
            co_await Say("tutorial_1_description19");
            auto cursor = PointAt(popup->detailView.spawnButton.node);
            co_await Say("tutorial_1_description20");
            cursor.End();
            co_await Tap(popup->detailView.spawnButton);
            co_await RunFor(2);
            Strengthen(FirstMythReward.ItemId, 150, 0);
            co_await Say("tutorial_1_description21", LastBossName(), Center);
        }
        co_await Until([] { return !Waves().HasBoss(); });
    }

    // ---- its parts

    static void JumpToWave(int wave) {
        // Under plan B the call does nothing, and the script goes on with whatever wave is
        // running.
        if (!GDRoleHelper::IsTutorialPlanB()) Waves().StartWave(wave);
    }

    Task<> Quake(int number) {
        SoundController::Play(fmt::format("tutorial_earthquake{}", number), {.Volume = 0.5f});
        // The shake isn't awaited; the 0.3 below covers its 300 ms, so the next line of the story
        // comes after it.
        Tween::Shake(Service<Stage>().MainCamera->node, 2, RealMs(300), 30);
        co_await Wait(0.3);
    }

    // ---- the dictated rolls: none gives a second hero, because three of them could be merged away

    UnitRow TutorialSpawn() override {
        // Lucky and ordinary rolls keep separate counts: a lucky roll takes the next of
        // LuckySummons and leaves spawnCount alone, so it doesn't shift the order of Summons.
        // After the fifteenth ordinary roll the units are random commons.
        if (!std::exchange(isLotto, false)) {
            size_t index = spawnCount++;
            return index < Summons.size() ? Row(Summons[index]) : RandomUnit(Common);
        }
        // at throws past the fourth lucky unit. GiveTheHero sets the flag once and GiveTheRecipe
        // only while lottoCount is below the size, which keeps the index in range.
        UnitRow unit = Row(LuckySummons.at(lottoCount++));
        UnitSpawnHelper::SpawnLottoNotice(Player(), *unit);
        return unit;
    }

    UnitRow TutorialUpgrade(EUnitGradeType merged) override {
        // merged is the grade given up, and the result is one grade higher. Merged rares give an
        // epic other than the hero; for higher grades the script names no unit.
        if (merged == Common) return FirstBattleMerge(upgradeCount++);
        return merged == Rare ? RandomUnit(Epic, {Hero}) : nullptr;
    }

    std::pair<UnitRow, bool> TutorialGamble(EUnitGradeType grade) override {
        // The bool tells whether the gamble wins. Rare gambles are answered by their running
        // number; the other grades win a random unit that isn't the hero.
        return grade == Rare ? FirstBattleGamble(gambleCount++) : std::pair(RandomUnit(grade, {Hero}), true);
    }

    // These count rolls, not prompts; the lessons above also read some of them to see what the
    // player has done.
    size_t spawnCount = 0, upgradeCount = 0, gambleCount = 0, lottoCount = 0;
    bool isLotto = false;  // The next summon is a lucky one.
};
REGISTER_TUTORIAL(TutorialSample_1, TutorialStep_1);

}  // namespace

/*
 * Holds two battle scripts and five lobby scripts, which callers obtain one at a time through the
 * factory function at the end. The battle scripts set the state of the waves and answer the rolls
 * for summons, merges and gambles, largely from fixed lists. Four of the lobby scripts first set
 * which entries of the battle tab are visible and only then run the lobby's own entering step;
 * after that they introduce a new entry or teach the upgrade of a unit. The fifth ends at once.
 */
#include "Screens/Tutorial/SpareTutorials.h"

#include "Battle/Rules/InGameController.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Units.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Collection/UnitInformationPopup.h"
#include "Screens/Common/UpgradeProgress.h"
#include "Screens/Shop/RecruitGivePage.h"
#include "Screens/Tutorial/TutorialInGameBase.h"
#include "Screens/Tutorial/TutorialLobbyBase.h"

namespace {

using enum EUnitGradeType;

// ---- battle scripts -------------------------------------------------------------------------------------------------

class EffectTestSample final : public TutorialInGameBase {
    static constexpr std::array Summons{5002, 1004, 1004, 1004, 1004, 1004, 1002, 1003,
                                        1002, 1005, 1005, 1002, 1003, 1001, 1001};

    Task<> OnEnter() override {
        co_await TutorialInGameBase::OnEnter();
        ShowBasicPage(false);
    }

    Task<bool> OnTutorial() override {
        constexpr int Hero = 3006;
        co_await OnSave();
        SetMonsterHpFactor(0.25f);
        if (CanSpareASummon()) co_await AskForASummon();
        SetMonsterHpFactor(1);
        co_await Wait(10);
        SetMonsterHpFactor(5);
        // No wait stands between the factor of 5 above and the 1 below, so the 5 holds for this
        // spawn alone.
        Ref(InGameController::Instance())->ChallengeMonsterSpawn();
        SetMonsterHpFactor(1);
        {
            auto overlay = Start(Overlay::Paused);
            co_await RunFor(1);
            SetMonsterHpFactor(0.6f);
            Waves().StartWave(10);
            co_await RunFor(3);
        }
        co_await KillBossUnit(Hero);
        SetMonsterHpFactor(ToughMonsters);
        for (int i = 0; i < 2; ++i) co_await LetThePlayerClearTheField();

        auto overlay = Start(Overlay::Paused);
        co_await RunFor(1);
        co_await Say("tutorial_1_description15", LastBossName(), EPivotType::Center);
        co_await Say("tutorial_1_description16", LastBossName(), EPivotType::Center);
        Waves().IsPauseWave = false;
        // The script ends as soon as wave 20 is started and doesn't wait for its boss.
        Waves().StartWave(20);
        co_return true;
    }

    UnitRow TutorialSpawn() override {
        size_t index = spawnCount++;
        return index < Summons.size() ? Row(Summons[index]) : RandomUnit(Common);
    }
    UnitRow TutorialUpgrade(EUnitGradeType merged) override {
        return merged == Common ? FirstBattleMerge(upgradeCount++) : nullptr;
    }
    std::pair<UnitRow, bool> TutorialGamble(EUnitGradeType grade) override {
        return grade == Rare ? FirstBattleGamble(gambleCount++) : std::pair(RandomUnit(grade), true);
    }

    size_t spawnCount = 0, upgradeCount = 0, gambleCount = 0;
};

class TutorialSample_3 final : public TutorialInGameBase {
    Task<> OnEnter() override {
        co_await TutorialInGameBase::OnEnter();
        ShowBasicPage(true);
    }

    Task<bool> OnTutorial() override {
        // The script is over at once with the waves held; the battle then depends on the fixed
        // rolls below, which don't need a running script step.
        Waves().IsPauseWave = true;
        co_return true;
    }

    static UnitRow Next(size_t& count, std::initializer_list<int> units) {  // Null after the last.
        // count goes up on each call, past the end too. With three units, calls one to three
        // return them and the fourth returns null. data is used because an initializer_list has no
        // subscript operator.
        size_t index = count++;
        return index < units.size() ? Row(std::data(units)[index]) : nullptr;
    }

    UnitRow TutorialSpawn() override { return Next(spawnCount, {1001, 1001, 1001}); }
    UnitRow TutorialUpgrade(EUnitGradeType merged) override {
        // Rare and common merges have counts of their own, so the order in which the player mixes
        // them doesn't shift either list.
        if (merged == Rare) return Next(rareUpgradeCount, {3002, 3002, 3003, 3001});
        if (merged == Common) return Next(upgradeCount, {2003, 2001, 2005, 2003, 2004, 2002, 2002, 2001, 2003});
        return nullptr;
    }
    std::pair<UnitRow, bool> TutorialGamble(EUnitGradeType grade) override {
        // After the third rare gamble, and for other grades from the start, the unit is null and
        // the gamble is lost.
        UnitRow unit = grade == Rare ? Next(gambleCount, {2005, 2001, 2005}) : nullptr;
        return {unit, unit != nullptr};
    }

    size_t spawnCount = 0, upgradeCount = 0, rareUpgradeCount = 0, gambleCount = 0;
};

// ---- lobby scripts --------------------------------------------------------------------------------------------------

class TutorialSample_5 final : public TutorialLobbyBase {
    Task<bool> OnTutorial() override { co_return true; }
};

// The base of a series of scripts that introduce the battle tab's entries one by one.
class EntryTutorial : public TutorialLobbyBase {
  protected:
    // Kept in the order of introduction, because EnterKnowing compares the values with >= and <.
    enum class Known { Nothing, Recruit, Quests };  // The last entry that earlier scripts have introduced.

    Task<> EnterKnowing(Known known) {
        Tab().ShowDailyLuck = Tab().ShowGameCircle = Tab().ShowPass = false;
        Tab().ShowRecruit = known >= Known::Recruit;
        Tab().ShowQuest = known >= Known::Quests;
        // ShowLive is only switched off here; with Quests it keeps the value it had. Recruit, for
        // example, shows the recruit entry and hides quests and live.
        if (known < Known::Quests) Tab().ShowLive = false;
        Tab().Redraw();
        return TutorialLobbyBase::OnEnter();
    }

    static MainTabView& Tab() { return Page().mainTabView; }
    // Takes a pointer to member, so one function serves any bool flag of the tab and the redraw
    // comes with it.
    static void ShowEntry(bool MainTabView::* entry) {
        Tab().*entry = true;
        Tab().Redraw();
    }
    static void ShowAllTabs() {
        Page().tabMenuView.ShowTabs({});
        Page().tabMenuView.Redraw();
    }
};

class TutorialSample_5_1 final : public EntryTutorial {
    Task<> OnEnter() override {
        ShowAllTabs();
        return EnterKnowing(Known::Nothing);
    }

    Task<bool> OnTutorial() override {
        // With fewer scrolls than one recruiting costs, the tap taught below couldn't be paid for,
        // so the script returns true like a finished lesson.
        if (OutGameClient::ScrollCount() < Table::CostConfig::Get().RecruitCost) co_return true;
        Ref<RecruitGivePage> page = CanvasRoot::Pages().Get<RecruitGivePage>();
        {
            auto overlay = Start(Overlay::Locked);
            co_await Say("tutorial_5_1_description1");
            co_await Unlock("main_tab_widget_recruit", Tab().recruitWidgetView.node, "Tutorial/icon_zhaomu");
            ShowEntry(&MainTabView::ShowRecruit);
            co_await TapToOpen(Tab().recruitWidgetView, *page);
            co_await Say("tutorial_5_1_description2");
            co_await Say("tutorial_5_1_description3");
            co_await Tap(page->recruitButton);
            // Without this pause IsRunning could be read before the recruiting has begun, and the
            // wait below would end too early.
            co_await Wait(0.5);
            co_await Until([&] { return !page->Data.IsRunning; });
        }
        // The player starts the free days, or skips them, which closes the page.
        co_await Until([&] { return page->Data.GetPhase() == RecruitShow::Phase::End || !page->IsShow(); });
        // Still open means the show has reached its end, so the player is led to the close button.
        // If the page has been closed already, this part is skipped.
        if (page->IsShow()) {
            auto overlay = Start(Overlay::Locked);
            co_await Until([&] { return page->hideButton.Active(); });
            co_await TapToClose(page->hideButton, *page);
            co_await Wait(0.3);
        }
        co_await UntilNoPopups();
        co_return true;
    }
};

class TutorialSample_5_2 final : public EntryTutorial {
    Task<> OnEnter() override {
        ShowAllTabs();
        return EnterKnowing(Known::Recruit);
    }

    Task<bool> OnTutorial() override {
        auto overlay = Start(Overlay::Locked);
        co_await Wait(0.5);
        co_await Say("tutorial_5_2_description1");
        co_await TapTab(MainTabIndex::Unit);
        // Accepts an owned unit below its maximum that has what the next level needs, such as 10
        // of 10, so that the upgrade tapped next can be carried out.
        Ref<UnitInformationPopup> popup = co_await OpenUnit([](const Table::PlayerUnit& unit) {
            auto progress = UpgradeProgress::OfUnit(unit);
            return progress.owned && !progress.max && progress.have >= progress.need;
        });
        co_await Tap(popup->upgradeButton);
        co_await Say("tutorial_5_2_description2");
        co_await Say("tutorial_5_2_description3");
        co_return true;
    }
};

class TutorialSample_6 final : public EntryTutorial {
    Task<> OnEnter() override { return EnterKnowing(Known::Recruit); }

    Task<bool> OnTutorial() override {
        auto overlay = Start(Overlay::Locked);
        co_await Wait(0.5);
        co_await Unlock("title_quest", Tab().menuButton.node, "");
        ShowEntry(&MainTabView::ShowQuest);
        co_return true;
    }
};

class TutorialSample_7 final : public EntryTutorial {
    Task<> OnEnter() override { return EnterKnowing(Known::Quests); }

    Task<bool> OnTutorial() override {
        auto overlay = Start(Overlay::Locked);
        co_await Wait(0.5);
        co_await Unlock("title_wavepass", Tab().passButton.node, "Tutorial/icon_tongixngzheng");
        ShowEntry(&MainTabView::ShowDailyLuck);
        ShowEntry(&MainTabView::ShowPass);
        co_return true;
    }
};

}  // namespace

// The script classes are local to this file, so code elsewhere gets them from here. There is no
// default case: a value without a case reaches std::unreachable, which is undefined behaviour, so
// a new enumerator needs its own case.
Own<TutorialBase> MakeSpareTutorial(SpareTutorial script) {
    switch (script) {
        case SpareTutorial::EffectTest: return Make<EffectTestSample>();
        case SpareTutorial::ForcedRolls: return Make<TutorialSample_3>();
        case SpareTutorial::Empty: return Make<TutorialSample_5>();
        case SpareTutorial::Recruit: return Make<TutorialSample_5_1>();
        case SpareTutorial::UnitUpgrade: return Make<TutorialSample_5_2>();
        case SpareTutorial::Quests: return Make<TutorialSample_6>();
        case SpareTutorial::WavePass: return Make<TutorialSample_7>();
    }
    std::unreachable();
}

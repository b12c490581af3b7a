// The recruit show in a whole client, against the real server.
#include <gtest/gtest.h>

#include "Data/RewardRoll.h"
#include "Data/Tables/Units.h"
#include "Engine/Sound/Sound.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/GaugeView.h"
#include "OutGame/RewardParams.h"
#include "Screens/Lobby/GotoHelper.h"
#include "Screens/Shop/RecruitGivePage.h"
#include "Screens/Shop/RecruitPopups.h"
#include "Screens/Shop/RecruitUnit.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

using Phase = RecruitShow::Phase;
using Lines = std::vector<std::string>;

// Drives the recruit page by its buttons and reads its state from inside the client. Page() uses
// the client's own canvas, so it is called within player.Do or WaitUntil.
struct RecruitTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};

    static RecruitGivePage& Page() { return CanvasRoot::Instance()->Get<RecruitGivePage>(); }
    int Scrolls() { return player.Role().GetItemCount(ItemType::Scroll); }
    size_t Runners() {
        return player.Do([] { return Page().node.GetAllBelow<RecruitUnit>().size(); });
    }
    // One muted source is enough, so false means that every source has its sound back.
    bool IsMusicMuted() {
        return player.Do([] { return std::ranges::any_of(Service<Sound>().Sources(), &AudioSource::Muted); });
    }
    void WaitFor(Phase phase) {
        player.WaitUntil([&] { return Page().Data.GetPhase() == phase; });
    }
    void OpenPage() {
        player.Tap("RecruitWidgetView");
        player.WaitFor("RecruitGivePage");
        player.WaitUntilGone("CurtainPopup");
    }
    // Running is reached once the server has granted the purchase. The show is returned as a copy,
    // because the page goes back to Begin and may be closed before a test compares the rewards.
    RecruitShow Buy(const std::string& button) {
        player.Tap("RecruitGivePage/" + button);
        WaitFor(Phase::Running);
        return player.Do([] { return Page().Data; });
    }
    // Returns the units that the popup after the page presents.
    std::vector<FixedReward> PresentedUnits() {
        // The popup is found by the record it draws, which is also what makes the cast below
        // valid. Reveals of mythical units may come first and are tapped away, one a second, for
        // at most 30 rounds.
        const ScreenClass& screen = ScreenClass::Drawing(TypeOf<GiveUnitParam>());
        for (int i = 0; i < 30 && player.OpenScreens().back() != screen.type->name; ++i) {
            if (player.OpenScreens().back().starts_with("GiveMyth")) player.Tap("点击屏幕继续");
            world.Run(1);
        }
        return player.Do([&] {
            return static_cast<GiveUnitParam*>(CanvasRoot::Instance()->Get(screen).RecordData())->FixedRewards;
        });
    }
    // Brings the rewards of a show into the form that the popup presents: units alone, grouped
    // over all days. It works on its own copy, so the caller's list stays whole.
    static std::vector<FixedReward> Units(std::vector<FixedReward> rewards) {
        std::erase_if(rewards, [](const FixedReward& reward) { return reward.ItemType != ItemType::Unit; });
        return Rewards::GroupBy(rewards);
    }
};

// Buys a single and a tenfold recruit without leaving the page, so the popup at the end has to
// hold the units of both.
TEST_F(RecruitTest, OneAndManyPlayEveryDayAndArePresentedTogetherOnLeaving) {
    OpenPage();
    EXPECT_EQ(player.LookFaults(), Lines{});
    std::vector<FixedReward> won;
    for (auto [button, count] : {std::pair{"recruitButton", 1}, {"recruitManyButton", 10}}) {
        int scrolls = Scrolls();
        RecruitShow show = Buy(button);
        // A recruit costs 10 scrolls, so the buttons take 10 and 100.
        EXPECT_EQ(Scrolls(), scrolls - 10 * count);
        for (int day = 1; day <= show.GetMaxDays(); ++day) {
            // The purchase itself starts the first day; the later ones wait in Free for this
            // button.
            if (day > 1) player.Tap("RecruitGivePage/freeButton");
            world.Run(2);
            // Neither the back key nor a data refresh may disturb a day that is running: the five
            // runners stay and the music remains muted.
            player.Back();
            player.Do([] { EventManager::emit(GlobalSignal::Event_Data_Refresh); });
            EXPECT_EQ(Runners(), 5u);
            EXPECT_TRUE(IsMusicMuted());
            // Each day but the last ends in Free. The last one leads to End, and from there the
            // page returns to Begin by itself.
            WaitFor(day < show.GetMaxDays() ? Phase::Free : Phase::End);
            EXPECT_EQ(Runners(), 0u);
            EXPECT_FALSE(IsMusicMuted());
        }
        std::vector<FixedReward> given = show.Given();
        player.Do(
            [&] { EXPECT_EQ(Page().node.GetBelow<RecruitItemResourceLoopContainer>()->Data.size(), given.size()); });
        // The tenfold purchase plays the same kind of show with every reward counted ten times,
        // not ten shows.
        for (const FixedReward& reward : given) EXPECT_EQ(reward.Count, count);
        std::ranges::copy(given, std::back_inserter(won));
        WaitFor(Phase::Begin);
    }

    player.Tap("RecruitGivePage/hideButton");
    player.WaitUntilGone("RecruitGivePage");
    EXPECT_TRUE(Equal(PresentedUnits(), Units(won)));
    player.Do([&] {
        auto& gauge = *CanvasRoot::Instance()->node.FindBelow("scrollCountGauge")->Get<GaugeView>();
        EXPECT_EQ(gauge.Text(), Format("{0} / 10", Scrolls()));
    });
}

TEST_F(RecruitTest, SkippingInMidDayCleansUpAndPresentsAllDays) {
    player.Do([] { GotoHelper::Goto(GotoTypes::RecruitPage); });
    RecruitShow show = Buy("recruitManyButton");
    // Stops in the middle of the first day, while runners and muted music still have to be cleaned
    // up.
    world.Run(1.5);
    player.Tap("RecruitGivePage/skipButton");
    player.WaitUntilGone("RecruitGivePage");
    EXPECT_EQ(Runners(), 0u);
    EXPECT_FALSE(IsMusicMuted());
    // The popup must present the days that were skipped as well, as the purchase has already
    // granted them.
    EXPECT_TRUE(Equal(PresentedUnits(), Units(show.Given())));
    player.Do([] { EXPECT_EQ(Page().Data.GetPhase(), Phase::Begin); });
}

TEST_F(RecruitTest, AFirstMythIsRevealedAsNewAndItsOfferComesLast) {
    auto isMyth = [](int unit) { return Table::MythicalUnit::Has(unit); };
    // At level 0 no mythical unit counts as owned, so whichever one is won is a first.
    player.EditRole([&](GDRole& role) {
        role.shopTriggers.clear();
        for (auto& [id, unit] : role.units)
            if (isMyth(id)) unit.level = 0;
    });
    player.OnServer([&](Player& server) {
        // Rolls a show from the seed as a single recruit, to learn its outcome before the
        // purchase. Other rewards are ruled out by comparing the sizes with and without them.
        auto winsMyth = [&](int32_t seed) {  // And nothing but units.
            Rewards::List given = RecruitShow{RollRecruit(seed, 1)}.Given();
            return std::ranges::any_of(given, isMyth, &FixedReward::ItemId) && Units(given).size() == given.size();
        };
        int32_t seed = 1;
        while (!winsMyth(seed)) ++seed;
        // The seed is copied into the function, because the server calls it after this lambda has
        // ended.
        server.server.newSeed = [=] { return seed; };
    });
    OpenPage();
    Buy("recruitButton");
    player.Tap("RecruitGivePage/skipButton");
    // The mythical unit is revealed first and the summary follows. The offer that the new unit
    // triggers must wait behind both, so each is given three seconds in which nothing else may
    // appear.
    for (const char* reveal : {"GiveMythicalUnitPopup", "GiveUnitPopup"}) {
        player.WaitFor(reveal);
        world.Run(3);
        EXPECT_FALSE(player.Sees("ShopNewPresentPopup") || player.Sees("mythWaterRoot")) << reveal;
        player.Tap("点击屏幕继续");
    }
    player.WaitFor("ShopNewPresentPopup");
}

TEST_F(RecruitTest, TheResultSumsUpAllDaysAndBeginsAgain) {
    OpenPage();
    RecruitShow show = Buy("recruitButton");
    player.Do([] { Page().Invoke("OnResult"); });
    EXPECT_TRUE(Equal(PresentedUnits(), Units(show.Given())));
    // Each check closes whatever popup is on top, so a chain of them is cleared one by one until
    // the page is back at Begin.
    player.WaitUntil([] {
        if (ViewBase* popup = CanvasRoot::Popups().GetCurrent()) popup->Hide();
        return Page().Data.GetPhase() == Phase::Begin;
    });
    EXPECT_EQ(Runners(), 0u);
}

TEST_F(RecruitTest, ARefusedRecruitLeavesThePageAtItsBeginning) {
    OpenPage();
    // One scroll less than a recruit costs.
    player.SetItemCount(ItemType::Scroll, 9);
    player.Tap("RecruitGivePage/recruitButton");
    world.Run(2);
    // After the refusal the page must still respond: its other button opens a popup, and the back
    // key closes first that popup and then the page.
    player.Tap("RecruitGivePage/probabilityButton");
    EXPECT_EQ(player.Text("RecruitPercentagePopup/showPercentageTexts#3"), "2.3%");
    player.Back();
    player.WaitUntilGone("RecruitPercentagePopup");
    player.Back();
    player.WaitUntilGone("RecruitGivePage");
    player.WaitUntilGone("CurtainPopup");
    player.Do([] { EXPECT_TRUE(Service<DataHelper>().OwnMythRole.empty()); });
}

TEST_F(RecruitTest, TheCountPopupIsBoundedByTheScrolls) {
    player.SetItemCount(ItemType::Scroll, 25);
    player.Do([] { Open(RecruitParam{}).Detach(); });
    player.Tap("RecruitPopup/最多");
    // With 25 scrolls the most is two recruits for 20. Once they are paid 5 remain, and the count
    // falls back to one recruit, shown as 5 / 10 although it can't be afforded.
    EXPECT_EQ(player.Text("RecruitPopup/scrollCountText"), "25 / 20");
    player.Tap("RecruitPopup/recruitButton");
    player.WaitUntil([&] { return player.Text("RecruitPopup/scrollCountText") == "5 / 10"; });
}

}  // namespace

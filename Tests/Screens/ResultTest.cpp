// The result popup in isolation. Game time is paused, as it is after every match.
#include <gtest/gtest.h>

#include <set>

#include "Data/Tables/Battle.h"
#include "Data/Tables/Shops.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "Looking.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "OutGame/SettingController.h"
#include "Platform/DesktopSdk.h"
#include "Platform/Platform.h"
#include "Rpc/Sender.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Social/ProfilePopups.h"

namespace {

// The tests edit result, display it with Show, press buttons with Tap, and then read cards and
// labels by node name. Claims reach the answer function below, which takes its replies from codes
// in order and succeeds after the last one, so a test scripts timeouts and refusals by filling
// that list.
struct ResultTest : testing::Test {
    MainLoop loop;
    GameResultParam result;
    Ref<GameResultPopup> popup;
    std::vector<int> codes;  // Error codes for the next claims; later claims succeed.
    int claims = 0;
    // Fails the test on any line logged as an error, so a test that provokes one has to end this
    // subscription first.
    Subscription listening = Log::Listen([](LogLevel level, const std::string& line) {
        if (level == LogLevel::Error) ADD_FAILURE() << line;
    });

    ResultTest() {
        Service<Assets>().AddContent();
        Rehearsal();
        loop.SetTimeScale(0);
        result = GameResultParam::Example();
        // The gold is odd on purpose of the checks: half of 301 is shown as 150, which makes
        // rounding visible.
        result.FixedRewards = {{ItemType::Gold, 0, 301}, {ItemType::Scroll, 0, 4}, {ItemType::Exp, 0, 50}};
        // With this product the double reward is claimed without a video, so the tests need no
        // platform SDK. The test of the failing video removes it again.
        int noVideos = Table::ShopConfig::Get().VVIPProductId;
        OutGameClient::Role().AddOrSetShopProduct({.configId = noVideos, .buyCount = 1});
        Sender::Default().answer = [this](const std::string& command, std::string_view) {
            auto claim = static_cast<size_t>(claims++);
            if (claim < codes.size()) return ServerMsg{.cmd = command, .code = codes[claim], .error = "not today"};
            return ServerMsg{.cmd = command, .body = BinaryOf(std::string(EmptyRecord))};
        };
    }
    void Run(double seconds) {
        for (; seconds > 0; seconds -= 0.025) loop.Step(RealMs(25));
    }
    // Hides the popup of the previous battle and gives it half a second to close, since one test
    // may show several results. The default 3 s let the opening animations finish, so that buttons
    // can be pressed.
    void Show(double seconds = 3) {
        if (popup) popup->Hide();
        Run(0.5);
        popup = GameResultPopup::For(result);
        popup->Show(result);
        Run(seconds);
    }
    void Tap(std::string_view name, double seconds = 0.3) {
        Service<Pointer>().Click(Part(*popup, name));
        Run(seconds);
    }
    // Joins the counts of the visible cards in node order, each followed by a space, as in "301 4
    // 50 ".
    std::string Counts() {
        std::string all;
        for (ItemView* card : popup->node.GetAllBelow<ItemView>()) {
            if (card->IsShow()) all += Text(*card, "countText") + " ";
        }
        return all;
    }
};

TEST_F(ResultTest, ShowsContributionPercentages) {
    // A share of 0.734 is shown as 73%, and the partner gets the remaining 27%. A negative amount
    // falls back to an even split.
    for (auto [amount, own, other] : {std::tuple(0.734f, "73%", "27%"), {-1, "50%", "50%"}}) {
        result.ContributionAmount = amount;
        Show();
        EXPECT_EQ(Text(*popup, "player1_ContributionPercentageText"), own);
        EXPECT_EQ(Text(*popup, "player2_ContributionPercentageText"), other);
    }
}

TEST_F(ResultTest, ShowsTheContributionExceptInTheFirstTutorial) {
    result.Player_2.reset();
    for (bool tutorial : {false, true}) {
        result.IsTutorialA = tutorial;
        Show();
        EXPECT_EQ(Seen(*popup, "contributionRoot"), !tutorial);
    }
}

TEST_F(ResultTest, NoVideoDialogOpensAboveTheResult) {
    listening.End();  // The failure is logged as an error.
    OutGameClient::Role().shopProducts.clear();
    SDK::Connect(Make<DesktopSdk>(PublisherBackend{}));
    Settings<DesktopSdkSettings>().answers["preload_ad"] = {DesktopAnswer::Fail};
    // The second round proves that the dialog opens again for the next battle after it has been
    // dismissed once.
    for (int battle = 0; battle < 2; ++battle) {
        Show();
        Tap("doubleRewardButton", 2);
        auto dialogs = Service<Stage>().FindAll<SystemPopup>();
        auto dialog = std::ranges::find_if(dialogs, &SystemPopup::IsShow);
        ASSERT_NE(dialog, dialogs.end());
        Service<Pointer>().Click(Part(**dialog, "okButton"));
        Run(1);
        EXPECT_FALSE((*dialog)->IsShow());
        EXPECT_TRUE(popup->IsShow());
    }
}

TEST_F(ResultTest, NewPartnerDoublesRewards) {
    result.gameMode = 1;
    result.Player_2->isFirstEnter = true;
    Show(1);
    // The rewards already include the doubling, so the cards first show half, 150 and 2, and then
    // count up to 301 and 4. Experience is not doubled and stays at 50 throughout.
    EXPECT_EQ(Counts(), "150 2 50 ");
    Run(2);
    EXPECT_EQ(Counts(), "301 4 50 ");
    EXPECT_TRUE(Seen(*popup, "doubled"));
    EXPECT_FALSE(Seen(*popup, "DoubleRewardRoot"));
    // A data refresh redraws the cards and must neither restart the count nor double it again.
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    EXPECT_EQ(Counts(), "301 4 50 ");

    // The marks of the doubled battle must be gone when the next result is shown.
    result.Player_2->isFirstEnter = false;  // The next battle.
    Show();
    EXPECT_FALSE(Seen(*popup, "doubled") || Seen(*popup, "multiText"));
}

TEST_F(ResultTest, MultipliesTheGoldOnceForAVideo) {
    result.doubleIndex = 2;  // Triples the gold.
    codes = {-2};            // The first claim times out.
    Show();
    Tap("doubleRewardButton");
    // This tap comes while the first claim is still being handled and must not start another. The
    // two claims counted below are the timeout and its retry.
    Tap("doubleRewardButton");
    Run(6);
    // Full turns are removed, because only the angle at which the wheel rests matters.
    EXPECT_NEAR(std::fmod(Part(*popup, "rouletteTrans").Rotation(), 360), 120, 0.1);
    Run(1);
    Tap("doubleRewardButton", 4);  // The wheel is hidden, but the offer is still visible.
    EXPECT_EQ(claims, 2);
    EXPECT_EQ(Counts(), "903 4 50 ");
    // The list kept for the lobby needs the tripled gold as well, 3 * 301 = 903, or the reward
    // popup there would show the old amount.
    EXPECT_EQ(Service<DataHelper>().FixedRewards.at(0).Count, 903);
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
    EXPECT_EQ(Counts(), "903 4 50 ");
}

TEST_F(ResultTest, LeavingDuringTheClaimKeepsTheBonus) {
    // Two timeouts make the claim go on after the popup is hidden; the third attempt succeeds and
    // must still raise the kept reward.
    codes = {-2, -2};
    Service<DataHelper>().FixedRewards = result.FixedRewards;
    Show();
    Tap("doubleRewardButton");
    popup->Hide();
    Run(3);
    EXPECT_EQ(claims, 3);
    float ratio = Table::GameConfig::Get().BonusRatioValues.at(static_cast<size_t>(result.doubleIndex));
    // The ratio is a bonus on top of the base amount: a ratio of 2 would give 3 * 301 = 903.
    // Fractions are rounded up.
    EXPECT_EQ(Service<DataHelper>().FixedRewards.at(0).Count, static_cast<int>(std::ceil((ratio + 1) * 301)));
    EXPECT_FALSE(popup->IsShow());
}

TEST_F(ResultTest, VideoOfferStaysUntilTheDailyLimit) {
    int most = Table::GameConfig::Get().GameResultBonusTime;
    // Leaves exactly one video for today, which the button shows as the number remaining.
    OutGameClient::Role().IncStatisticsToday("bonus_reward", most - 1);
    codes = {4100};
    Show();
    EXPECT_FALSE(Seen(*popup, "newerTipAnim"));
    EXPECT_EQ(Text(*popup, "doubleRewardText"), fmt::format("1/{}", most));
    // Unlike a timeout, this refusal shows the text of the answer and leaves the gold alone. The
    // offer stays, so the next tap brings up the wheel again.
    Tap("doubleRewardButton", 4);
    EXPECT_EQ(Toast::LastToastText(), "not today");
    EXPECT_EQ(Counts(), "301 4 50 ");
    Tap("doubleRewardButton");
    EXPECT_TRUE(Seen(*popup, "gameResultRouletteView"));

    OutGameClient::Role().IncStatisticsToday("bonus_reward");
    Show();
    EXPECT_FALSE(Seen(*popup, "DoubleRewardRoot") || Seen(*popup, "gameResultRouletteView"));
}

TEST_F(ResultTest, TheOffersWheelPlaysAllItsAnimations) {
    Show();
    auto* wheel = Part(*popup, "ZhuanPan").Get<Skeleton>();
    std::set<std::string> played;
    // Samples the animation state every 0.2 s for 80 s. The comparison of sets fails for a missing
    // state as well as for an unexpected one.
    for (int i = 0; i < 400; ++i) {
        Run(0.2);
        played.insert(wheel->Model()->State());
    }
    EXPECT_EQ(played, (std::set<std::string>{"idle", "show1", "show2", "show3", "show4"}));
}

TEST_F(ResultTest, ButtonsDependOnTheResult) {
    // Shows the result afresh and lists the visible parts in a fixed order. The flags set between
    // the calls add up, so the partner remains an AI player from the second call on.
    auto offered = [&] {
        Show();
        std::string all;
        for (auto name : {"againButton", "closeButton", "continueButton", "reportButton", "contributionRoot"}) {
            if (Seen(*popup, name)) all += fmt::format("{} ", name);
        }
        return all;
    };
    EXPECT_EQ(offered(), "againButton closeButton reportButton contributionRoot ");
    result.IsAIPlayer = true;
    EXPECT_EQ(offered(), "againButton closeButton contributionRoot ");
    result.IsTutorialB = true;
    EXPECT_EQ(offered(), "continueButton contributionRoot ");
    // Moves the flag from one tutorial to the other, so exactly one is set; this one hides the
    // contribution too.
    result.IsTutorialA = std::exchange(result.IsTutorialB, false);
    EXPECT_EQ(offered(), "continueButton ");
    result.IsTutorialA = false;
    result.IsClear = true;
    OutGameClient::Role().items[ItemType::Stamina].quantity = 0;
    EXPECT_EQ(offered(), "continueButton contributionRoot ");
}

TEST_F(ResultTest, TutorialBoxOpensAtTheLastStage) {
    Show();
    auto& box = *Part(*popup, "tutorialBox").Get<TutorialBox>();
    box.node.Show();
    std::string calls;
    // Stage 2 goes from 1/3 to 2/3, and stage 3 from 2/3 to 3/3, while stage 0 stays at 0/3. The
    // old number is still there after 0.7 s and the new one after 1.5 s. Only the last stage may
    // run the callbacks, in the order rewards, end.
    for (auto [stage, before, after] : {std::tuple(0, "0/3", "0/3"), {2, "1/3", "2/3"}, {3, "2/3", "3/3"}}) {
        EXPECT_EQ(calls, "");
        box.PlayUnlock(stage, [&] { calls += "rewards "; }, [&] { calls += "end"; });
        Run(0.7);
        EXPECT_EQ(Text(box, "numText"), before);
        Run(0.8);
        EXPECT_EQ(Text(box, "numText"), after) << "before the box bursts";
        EXPECT_EQ(calls, "");
        Run(2.2);
    }
    EXPECT_EQ(calls, "rewards end");
}

TEST_F(ResultTest, ReportsAPlayerOnce) {
    ScreenOf<ReportParam> report(OnCanvas::Persistent);
    Show();
    Tap("reportButton");
    ASSERT_TRUE(report.IsShow());
    EXPECT_EQ(Given(report).Player.Nickname, "滚滚");
    // Nothing is sent by the report screen used here, so the list of players already reported is
    // written directly.
    Service<Preferences>().SetText(OutGameClient::AccountKey("ReportUserCache"), R"(["2"])");
    report.Hide();
    Run(1);
    Tap("reportButton");
    EXPECT_FALSE(report.IsShow());
    EXPECT_EQ(Toast::LastToastText(), "你已经举报过这位玩家");
}

// Each button leaves once however often it is tapped. The sound is muted on the audio source alone
// and the saved setting stays untouched, so a game that is killed at this point does not start
// silent.
TEST_F(ResultTest, LeavesOnceAndRestoresSound) {
    int left = 0;
    result.OnClick = result.OnClick2 = [&] { ++left; };
    auto& sound = Service<Stage>().Root().GetOrAdd<AudioSource>();
    Show();
    Tap("closeButton");
    Tap("closeButton");
    EXPECT_EQ(left, 1);
    Tap("againButton");
    Tap("againButton");
    EXPECT_EQ(left, 2);
    EXPECT_TRUE(sound.Muted());
    EXPECT_FALSE(SettingController::Kept().IsMuteSound.Get()) << "the game may be killed now";

    EventManager::emit(GlobalSignal::Event_LobbyToGame);
    Run(1);
    EXPECT_FALSE(popup->IsShow());
    EXPECT_FALSE(sound.Muted());
}

TEST_F(ResultTest, TheBattlesLastTapsPressNoButton) {
    int left = 0;
    result.OnClick = result.OnClick2 = [&] { ++left; };
    Show();
    const std::pair<const char*, int> buttons[] = {
        {"chatRoot", 5}, {"closeButton", 8}, {"againButton", 8}, {"doubleRewardButton", 8}};
    for (auto [button, taps] : buttons) {  // They go on for almost a second after the button has appeared.
        // Pressing and cancelling moves the pointer onto the button without clicking it, which
        // gives the position for the taps below.
        Service<Pointer>().Press(Part(*popup, button));
        Service<Pointer>().Cancel();
        Run(0.1);
        const Vec2 finger = Service<Pointer>().Position();  // Where the button will appear.
        // No time passes after showing, so the first tap arrives before the opening animation has
        // run.
        Show(0);
        for (; taps > 0; --taps) {
            Service<Pointer>().Press(finger);
            Service<Pointer>().Release();
            Run(0.2);
        }
        EXPECT_EQ(left + claims, 0) << button;
    }
}

TEST_F(ResultTest, QueuesRewardsForTheLobby) {
    ScreenOf<RewardResultParam> rewards;
    Service<DataHelper>().FixedRewards = result.FixedRewards;
    Show();
    // Showing the same result twice must not queue its rewards twice.
    popup->Show(result);
    EXPECT_EQ(LobbyPopupScheduler::Instance().QueueLength(), 1u);
    LobbyPopupScheduler::Instance().RunQueue().Detach();
    Run(1);
    EXPECT_FALSE(rewards.IsShow());  // It waits for the result popup.
    popup->Hide();
    Run(1);
    ASSERT_TRUE(rewards.IsShow());
    EXPECT_EQ(Given(rewards).FixedRewards, result.FixedRewards);
    // The queued popup takes the rewards out of the shared list, so they are not shown a second
    // time.
    EXPECT_TRUE(Service<DataHelper>().FixedRewards.empty());
}

}  // namespace

/*
 * Shows today's luck, or the offer to draw it by watching an advert. OnClickAd() leads through the
 * whole draw: the video, the request to the server, the box animation, the reward popup on a first
 * draw, and finally changeState(), which redraws the popup with the result. Meanwhile
 * `isRevealing` holds back OnRefresh(), since the player's record changes before the animation has
 * shown anything.
 */
#include "Screens/Activities/DailyLuckPopup.h"

#include "Data/Tables/Collection.h"
#include "Engine/Random.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/AdsController.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Lobby/Lobby.h"

namespace {

constexpr const char* BuffColors[] = {"fen", "hong", "huang", "hui", "lan", "lv"};  // The skins of the box.
constexpr int RevealMs = 2367;  // The length of the box's "show" states.

bool IsLuckDrawn() { return OutGameClient::Role().IsDailyLuckyRewarded(); }
int LuckId() { return OutGameClient::Role().GetDailyLuckyId(); }  // -1 before the draw.

void RefreshShopTab() { Lobby::RefreshTab(MainTabIndex::Shop); }

}  // namespace

// The server draws the luck and applies it to battles; this popup only asks for the draw and shows the result.
class DailyLuckPopup final : public Popup<DailyLuckParam> {
    WIDGET(Node, positiveRoot);  // The face before the draw.
    WIDGET(Node, activeRoot);    // The face after it.
    WIDGET(Animator, box);
    WIDGET(Animator, LuckAnimator);
    WIDGET(Label, dailyLuckText);
    WIDGET(Node, buffRoot);
    WIDGET(Label, buffText);
    WIDGET(Image, buffIcon);
    WIDGET(ItemResourceView, itemResourceView);
    WIDGET(Node, rewardComplete);
    WIDGET(CountDown, remainTimeText);
    VALUE(std::vector<Color>, colors);  // One for each skin.
    OPERATION(OnClickAd);
    bool isRevealing = false;  // The record already has the luck, but a redraw must not give it away.

    void OnShow() override {
        // A reveal that was cut short by hiding may have left the flag set, and OnRefresh() would
        // then draw nothing.
        isRevealing = false;
        showing.Listen(EventManager::Of(GlobalSignal::Event_DailyLuck_Reward), {this, &DailyLuckPopup::changeState});
    }
    void OnHide() override { Lobby::Refresh(); }

    void OnRefresh(const Param&) override {
        remainTimeText.Start(ResetCalculator::NextDay(), &RefreshShopTab);
        // Only the countdown is updated during a reveal; changeState() makes up for the rest.
        if (isRevealing) return;
        const bool isDrawn = IsLuckDrawn();
        LuckAnimator.Rebind();
        rewardComplete.Show(isDrawn);
        positiveRoot.Show(!isDrawn);
        activeRoot.Show(isDrawn);
        box.Play(isDrawn ? "idle2" : "idle1");
        DrawColor();
        if (isDrawn) DrawLuck(Table::DailyLuck::Get(LuckId()));
    }

    // Shows either the buff or the first reward, never both. An id without a table row gives a
    // null `luck`, which leaves the text empty and hides both.
    void DrawLuck(const Table::DailyLuck* luck) {
        const bool isBuff = luck && luck->BuffType != ELuckBuffType::None;
        dailyLuckText.SetText(luck ? LocalizationManager::GetText(luck->Text) : "");
        buffRoot.Show(isBuff);
        if (isBuff) buffText.SetText(LocalizationManager::ToBuffLocalize(*luck));
        if (luck && !isBuff && !luck->Rewards.empty())
            itemResourceView.Refresh(ItemResourceViewParam::FromFixedReward(luck->Rewards.front().GetFixedReward()));
        else
            itemResourceView.Show(false);
    }

    void DrawColor() {
        // Must come before the cast below, which would turn -1 into a huge index.
        if (LuckId() < 0) return box.Wear("default");
        // Ids beyond the six skins wrap around: 7 % 6 = 1 selects "hong". `colors` needs an entry
        // for each skin, or at() throws.
        size_t index = static_cast<size_t>(LuckId()) % std::size(BuffColors);
        box.Wear(BuffColors[index]);
        buffIcon.color = colors.at(index);
    }

    Task<> OnClickAd() {
        if (!co_await Controller::WatchVideo(SAdvertPlacement::DailyLuck)) co_return Hide();
        // Read before the request, because afterwards the record counts as drawn in either case.
        const bool firstReward = !IsLuckDrawn();
        // Set before the request, so that a refresh caused by its reply can't show the luck early.
        isRevealing = true;
        // On failure changeState() still has to run, since it clears the flag and lets refreshes
        // through again.
        if (!co_await Controller::User::OpenDailyLuck() || !IsShow()) co_return changeState();
        const auto* luck = Table::DailyLuck::Get(LuckId());  // The day may end while it is revealed.
        co_await showing.During(Blocker::Block(ShowDailyLuck()));
        if (firstReward) co_await showing.During(ShowReward(luck));
        changeState();
    }

    Task<> ShowDailyLuck() {
        isRevealing = true;
        SoundController::Play("outgame_ui_fortune_result", {.Volume = 0.5f});
        LuckAnimator.Restart("Hide1");
        DrawColor();
        box.Restart(Service<Random>().Range(0, 2) == 0 ? "show1" : "show2");
        // The wait is a fixed time and doesn't follow the animator, so RevealMs has to change
        // along with the length of "show1" or "show2".
        co_await Delay(GameMs(RevealMs));
        box.Play("idle2");
    }

    Task<> ShowReward(const Table::DailyLuck* luck) {
        if (!luck || luck->Rewards.empty()) co_return;
        RewardResultParam result{.isDailyLuck = true};
        // Lists all rewards, whereas DrawLuck() has room only for the first.
        for (const Reward& reward : luck->Rewards) result.FixedRewards.push_back(reward.GetFixedReward());
        co_await Open(std::move(result));
    }

    void changeState() {
        // Both the reward event and OnClickAd() call this, and only the first call after a reveal
        // began has an effect. The flag must be cleared before Redraw(), or OnRefresh() would
        // return early.
        if (!std::exchange(isRevealing, false)) return;
        Redraw();
        if (IsLuckDrawn()) LuckAnimator.Restart("Active");
    }
};
REGISTER_SCREEN(DailyLuckPopup);

SCREEN_EXAMPLE(DailyLuckPopup, Undrawn) { return {}; }
SCREEN_EXAMPLE(DailyLuckPopup, Drawn) {
    OutGameClient::Role().SetStatisticsToday("daily_lucky", 1);
    OutGameClient::Role().dailyLuckId = 7;
    return {};
}

/*
 * Draws a season's levels, each with a free and a paid reward, claims those rewards and sells the
 * paid track. The pass record behind Pass() is the shared state: OnRefresh reads it into the
 * header, buttons, rows and countdown, and the rows read it again while they draw. Claiming and
 * buying go through controllers, and after a success the page redraws itself from the changed
 * record. The countdown starts with each refresh and stops after the page is hidden. If it runs
 * out first, the page closes behind the curtain.
 */
#include "Screens/Activities/WavePassPage.h"

#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/TimeHelper.h"
#include "Framework/TimerInstance.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Controller/WavePass.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Common/WavePassBoosterButtonView.h"
#include "Screens/Shop/PremiumPassPopup.h"

namespace {

constexpr auto RewardSound = "outgame_hero_upgrade";

// The role's live record, not a copy, so the examples at the end can overwrite it.
GDWavePass& Pass() { return OutGameClient::Role().wavePass; }

}  // namespace

// ---- a level --------------------------------------------------------------------------------------------------------

struct WavePassItemParam {
    int CurrentLevel = 0;
    const Table::WavePass* TableData = nullptr;  // Null for the spacer at the end of the list.
    Action<> OnReward;
};

class WavePassItemView final : public View<WavePassItemParam> {
    // One of the level's two rewards.
    struct Track {
        ButtonView& button;
        ItemResourceView& itemView;
        Node &completed, &dimed, &redDot;
    };
    // The name is the prefix of the widgets to find: "free" binds freeButton, freeItemView,
    // freeCompleted, freeDimed and freeRedDot, so the layout has to keep to this pattern.
    Track BindTrack(const std::string& name) {
        auto part = [&](const char* ending) -> Node& { return BindWidget<Node>(name + ending, "Node"); };
        return {BindWidget<ButtonView>(name + "Button", "ButtonView"),
                BindWidget<ItemResourceView>(name + "ItemView", "ItemResourceView"), part("Completed"), part("Dimed"),
                part("RedDot")};
    }

    Animator& anim = node.GetOrAdd<Animator>();
    const Track free = BindTrack("free"), paid = BindTrack("paid");
    WIDGET(Node, contents);
    WIDGET(Node, completedLine);
    WIDGET(Node, centerLine);
    WIDGET(Node, numberBg);
    WIDGET(Node, numberActiveBg);
    WIDGET(WavePassBoosterButtonView, boosterBtn);
    WIDGET(Label, levelText);

    void OnRefresh(const Param& param) override {
        // The spacer hides its contents and stops here, because everything below dereferences the
        // table row.
        contents.Show(param.TableData);
        if (!param.TableData) return;
        const GDWavePass& pass = Pass();
        const Table::WavePass& row = *param.TableData;
        // At level 3, rows 1 to 3 are reached, but just row 3 is current and gets the completed
        // line and the booster.
        bool reached = param.CurrentLevel >= row.Level, current = param.CurrentLevel == row.Level;

        DrawTrack(free, row.FreeReward, reached, true, !pass.CanRewardWavePassFreeItem(row.Level));
        DrawTrack(paid, row.PaidReward, reached, pass.isPaidWavePass, !pass.CanRewardWavePassPaidItem(row.Level));
        completedLine.Show(current);
        boosterBtn.Refresh({.IsCurrentItem = current});
        centerLine.Show(reached);
        numberActiveBg.Show(reached);
        numberBg.Show(!reached);
        levelText.Set("{0}", row.Level);
        // Claimable is tested first, so a level that counts as both claimable and rewarded still
        // plays Reward.
        anim.Play(pass.CanRewardWavePassItem(row.Level) ? "Reward"
                  : pass.IsWavePassRewarded(row.Level)  ? "Completed"
                                                        : "Idle");
    }

    void DrawTrack(const Track& track, const Reward& reward, bool reached, bool owned, bool claimed) {
        // A track is locked by its level or by not being bought. The free track passes owned as
        // true, so only the level can lock it.
        bool locked = !reached || !owned;
        Action<> click = claimed ? Action<>() : Data.OnReward;
        // Comes after the choice above to override it: a tap on a locked reward describes the
        // item, whatever claimed says. An unlocked reward is claimed by a tap, or ignores it once
        // claimed.
        if (locked) click = {this, &WavePassItemView::Describe, &track.itemView};
        track.itemView.Refresh(ItemResourceViewParam::FromFixedReward(reward.GetFixedReward()));
        track.button.Refresh({.IsLock = locked, .OnClick = click});
        track.completed.Show(claimed);
        // Depends on the level alone, so an unbought paid reward at a reached level is locked but
        // not dimmed.
        track.dimed.Show(!reached);
        // Lit in exactly the case in which a tap runs OnReward.
        track.redDot.Show(!locked && !claimed);
    }

    void Describe(ItemResourceView* card) {
        ShowItemDescription(card->Data.ItemParam, card->node.WorldPosition()).Detach();
    }
};
REGISTER_SCREEN(WavePassItemView);

class WavePassItemLoopContainer final : public LoopScrollView<WavePassItemView> {};
REGISTER_SCREEN(WavePassItemLoopContainer);

// ---- the page -------------------------------------------------------------------------------------------------------

class WavePassPage final : public Page<WavePassParam> {
    WIDGET(Label, levelText);
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, expiryText);
    WIDGET(GaugeView, pointGauge);
    WIDGET(WavePassItemLoopContainer, loopContainer);
    WIDGET(ButtonView, claimFreeButton);
    WIDGET(ButtonView, claimAllButton);
    WIDGET(ButtonView, paidButton);
    OPERATION(ClosePageWithCurtain);
    TimerInstance timer;

    static const Table::ShopProduct* PremiumPassTable() {
        return Table::ShopProduct::Get(Table::WavePassConfig::Get().WavePassProductId);
    }

    void OnRefresh(const Param&) override {
        const GDWavePass& pass = Pass();
        levelText.Set("{0}", pass.wavePassLevel);
        expiryText.Say(pass.isPaidWavePass ? "pass_expiry_paid" : "pass_expiry_free");
        // At the top level the gauge is drawn full, and the points needed for a further level
        // aren't looked up.
        if (pass.wavePassLevel >= Table::WavePass::GetMaxLevel())
            pointGauge.Set(1, 1, "MAX");
        else
            pointGauge.Set(pass.wavePassPoint, Table::WavePass::GetNeedPassPoint(pass.wavePassLevel), "{0} / {1}");
        RefreshButtons();
        RefreshLevels();
        RefreshTimer();
    }

    void RefreshButtons() {
        bool isPaid = Pass().isPaidWavePass, canClaim = Controller::Reddot::CanWavePass();
        // Both claim buttons take these parameters, and isPaid decides between them. With nothing
        // to claim, the button is locked and its OnClick stays empty.
        ButtonParam claim{.IsLock = !canClaim, .IsOn = canClaim, .UseColockLock = true};
        if (canClaim) claim.OnClick = {this, &WavePassPage::Claim};
        claimAllButton.RefreshIf(isPaid, claim);
        claimFreeButton.RefreshIf(!isPaid, claim);
        // The price is worked out before RefreshIf is entered, even for a paid pass, so the
        // configured product has to be in the table either way.
        paidButton.RefreshIf(!isPaid, {.TitleText = Controller::Shop::GetPriceText(*PremiumPassTable()),
                                       .OnClick = {this, &WavePassPage::OnClickPaid}});
    }

    void RefreshLevels() {
        std::vector<WavePassItemParam> rows;
        for (const Table::WavePass& row : Table::WavePass::Items())
            rows.push_back({Pass().wavePassLevel, &row, {this, &WavePassPage::Claim}});
        rows.emplace_back();

        // Keeps the index within the levels: with 30 of them, 30 becomes 29 and -1 becomes 0. The
        // outer max comes last so that an empty table gives 0 and not -1.
        int focus = std::max(0, std::min(Pass().LastWavePassForcusIndex(), Table::WavePass::GetMaxLevel() - 1));
        // Starts one row early to leave the scroll below a short way to go: focus 5 starts at 4.
        // Focus 0 and 1 start in place.
        loopContainer.StartIndex = focus > 1 ? focus - 1 : focus;
        loopContainer.Refresh(rows);
        showing.Start(loopContainer.ScrollToCell(focus, RealMs(300)));
    }

    void RefreshTimer() {
        timer.Start([] { return &Pass(); },
                    [this] { remainingTimeText.Say("reset_time", TimeHelper::ToLocalTextFull(timer.RemainTime())); },
                    {this, &WavePassPage::OnSeasonEnd});
    }

    // Claims made here can change what the main screen's red dots should show.
    void OnHide() override { EventManager::emit(GlobalSignal::Event_Refresh_Main_Reddot); }
    void OnAfterHide() override { timer.Stop(); }
    void Back() override { ClosePageWithCurtain().Detach(); }

    void OnSeasonEnd() {
        Log::Info("通行证页面倒计时结束，关闭页面");
        // The offer may still be open over the page, and a pass of the ended season shouldn't stay
        // on sale.
        HideOffer();
        ClosePageWithCurtain().Detach();
    }

    Task<> ClosePageWithCurtain() {
        // The curtain runs this during its own animation, when the page may already be gone, hence
        // the Ref and the test.
        return Popups().Get<CurtainPopup>().DoPlay([self = Ref(this)]() -> Task<> {
            if (self) self->Hide();
            co_await Delay(GameMs(100));
        });
    }

    Task<> Claim() {
        // The request names no level, so a tap on a claimable row does the same as the claim
        // button. If it fails, the page stays as it was, without a sound.
        if (!co_await showing.During(Controller::WavePass::GiveWavePassReward())) co_return;
        SoundController::Play(RewardSound);
        Redraw();
    }

    // The popup only receives a callback. The purchase itself runs in OnClickBuy.
    void OnClickPaid() { Open(PremiumPassParam{{this, &WavePassPage::OnClickBuy}}).Detach(); }

    void HideOffer() { ScreenOf<PremiumPassParam>().Hide(); }

    Task<> OnClickBuy() {
        // After a failed purchase the offer stays open.
        if (!co_await Controller::Shop::BuyProduct(PremiumPassTable()->Id)) co_return;
        HideOffer();
        SoundController::Play(RewardSound, {.Volume = 0.5f});
        Redraw();
    }
};
REGISTER_SCREEN(WavePassPage);

// ---- examples -------------------------------------------------------------------------------------------------------

static void PlaySeason(int level, int claimed, bool isPaid) {
    // Replaces the whole record, so no claims of an earlier example remain.
    Pass() = {.wavePassLevel = level,
              .wavePassPoint = 90,
              .isPaidWavePass = isPaid,
              .lastResetTime = ResetCalculator::Now().AddDays(-9).UnixMs()};
    // Levels 1 to claimed are recorded as taken, with the paid half following isPaid.
    for (int i = 1; i <= claimed; ++i) Pass().wavePassRewarded.push_back({i, true, isPaid});
}

// Levels 5 and 6 are reached but not recorded as taken. The comma makes PlaySeason run before the
// parameter is returned.
SCREEN_EXAMPLE(WavePassPage, Free) { return PlaySeason(6, 4, false), WavePassParam{}; }
// The top level brings up the full gauge marked MAX.
SCREEN_EXAMPLE(WavePassPage, Premium) { return PlaySeason(Table::WavePass::GetMaxLevel(), 27, true), WavePassParam{}; }
SCREEN_EXAMPLE(WavePassItemView, PassLuckyListItem) {
    PlaySeason(3, 2, false);
    return {3, Table::WavePass::Get(3), {}};
}
SCREEN_EXAMPLE(WavePassItemLoopContainer, Levels) {
    // Level 1 is reached and level 2 isn't, so the list shows an open row above a locked one.
    PlaySeason(1, 0, true);
    return {{1, Table::WavePass::Get(1), {}}, {1, Table::WavePass::Get(2), {}}};
}

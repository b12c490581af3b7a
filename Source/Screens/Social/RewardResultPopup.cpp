/*
 * Shows granted rewards as cards that appear one by one in the centre, move to their slots, and
 * leave for the lobby's currency bar on closing. The timed steps are coroutines and tweens bound
 * to `sequence`, and ending it stops whatever is in motion. RewardPhases decides whether a tap,
 * Back or the automatic close still counts, so these may arrive in any order and overlap. Opening
 * resets the state of the previous record, and hiding sends out the signals and refreshes that
 * waited for the popup to go.
 */
#include "Screens/Social/RewardResultPopup.h"

#include "Engine/Scene/Arranger.h"
#include "Framework/DataHelper.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Shop.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Common/Goods.h"
#include "Screens/Tutorial/TutorialBlocker.h"

REGISTER_SCREEN(RewardResultPopup);

SCREEN_EXAMPLE(RewardResultPopup, Single) { return {{{ItemType::Diamond, 0, 240}}}; }
SCREEN_EXAMPLE(RewardResultPopup, Many) {
    using namespace ItemType;
    RewardResultParam param;
    for (int item : {Gold, Diamond, Stamina, Exp, PassPoint, QuestPoint, Scroll, MythPoint, MythReset, RelicKey})
        param.FixedRewards.push_back({item, 0, item == Gold ? 125'000 : 30});
    return param;
}

static void PlayRewardSound() { SoundController::Play("outgame_get_reward", {.Volume = 0.5f}); }

// ---- drawing --------------------------------------------------------------------------------------------------------

void RewardResultPopup::OnRefresh(const Param& param) {
    itemViews.Fill(param.FixedRewards,
                   [](const FixedReward& reward) { return GainItemParam::FromItemParam(ItemParam::ToItem(reward)); });
    // A redraw in the middle of the fly-in must not show cards whose turn has not come.
    for (size_t i = revealed; i < CardCount(); ++i) itemViews[i].SetVisible(false);

    tempPos.First(static_cast<int>(CardCount()));
    for (Node& slot : tempPos) {
        // Slots are filled from the front, so the first slot of a row tells whether the whole row
        // is in use.
        if (slot.SiblingIndex() == 0) slot.Parent()->Show(slot.ActiveSelf());  // An empty row takes no space.
    }
    // The fly-in reads the positions of the slots, so they have to be final before it asks for
    // them.
    ArrangeNow(node);
}

// Reads the phase, so it has to be called again after each change of phase. An automatic showing
// gets neither button.
void RewardResultPopup::ShowControls() {
    skipButton.Show(phases.Is(Phase::Flying) && !Data.isAuto);
    Btn.Show(phases.Is(Phase::LaidOut) && !Data.isAuto);
}

void RewardResultPopup::CatchInput(bool on) {
    node.GetOrAdd<TransparencyGroup>().catchesHits = on;
    on ? BackManager::Regist(*this) : BackManager::UnRegist(*this);
}

// Gives the marker's centre in the space of the cards' parent, where Reveal and the tweens place
// them. All cards are expected to share that parent.
Vec2 RewardResultPopup::PlaceOf(const Node& marker) const {
    return itemViews[0].node.Parent()->ToLocal(marker.WorldCenter());
}

void RewardResultPopup::Reveal(size_t card, Vec2 place, float scale) {
    GainItemView& view = itemViews[card];
    view.node.SetPosition(place);
    view.node.SetScale(scale);
    view.SetVisible(true);
    view.AnimShow();
    // Cards are revealed in order, so a single count is enough for OnRefresh to tell which to
    // hide.
    revealed = card + 1;
}

void RewardResultPopup::SendToSlot(size_t card) {
    Node& view = itemViews[card].node;
    GameSeconds duration(ToIndividualDuration);
    Tween::Move(view, PlaceOf(tempPos[card]), duration).Ease(ToIndividualEase).During(sequence);
    Tween::Scale(view, 1, duration).During(sequence);
}

// ---- the fly-in -----------------------------------------------------------------------------------------------------

void RewardResultPopup::OnOpen(const Param& param) {
    sequence.End();  // The previous record's close must not hide this one.
    // The phase is set before ShowControls reads it, and the old cards are hidden before the first
    // new one is revealed.
    phases.Open(param.isAuto);
    revealed = 0;
    for (GainItemView& view : itemViews) view.SetVisible(false);
    if (animator) animator->Rebind();
    ShowControls();
    CatchInput(true);
    PlayRewardSound();
    sequence.Start(PlayItemAnimation());
}

// Each card waits in the centre until the next one has been out for 80 ms, and then goes to its
// slot. The last has no successor and leaves after the box starts to hide. With no rewards only
// the hiding is played, and the popup is laid out after 400 ms.
Task<> RewardResultPopup::PlayItemAnimation() {
    size_t count = CardCount();
    for (size_t i = 0; i < count; ++i) {
        box.Play(i == 0 ? "show" : "out");
        box.Advance(0);  // Applies the first frame now, so that the old pose is never drawn.
        co_await Delay(GameMs(i == 0 ? 450 : 100));
        Reveal(i, PlaceOf(BottomRoot), centerScale);
        Tween::Move(itemViews[i].node, PlaceOf(CenterRoot), GameSeconds(ToCenterDuration))
            .Ease(ToCenterEase)
            .During(sequence);
        co_await Delay(GameMs(80));
        if (i > 0) SendToSlot(i - 1);
        co_await Delay(GameSeconds(showItemDelay));
    }
    box.Play("hide");
    co_await Delay(GameMs(180));
    if (count > 0) SendToSlot(count - 1);
    co_await Delay(GameMs(220));

    phases.LayOut();
    Celebrate();
    // Detached, so that the fly-in ends here and does not wait for the close.
    if (Data.isAuto) OnClickHide().Detach();
}

void RewardResultPopup::Celebrate() {
    laidOut = Loop().RealTime();
    ShowControls();
    if (animator && !Data.isAuto) animator->Restart("start");
}

void RewardResultPopup::CutFlyIn() {
    // Stops the tweens first, as they would move the cards away from the slots again. Every card
    // is then placed, including those still on their way.
    sequence.End();
    for (size_t i = 0; i < CardCount(); ++i) Reveal(i, PlaceOf(tempPos[i]), 1);
    if (box.Model() && box.Model()->State() != "hide") box.Play("hide");
}

void RewardResultPopup::OnClickJump() {
    // False for an automatic showing and once the cards are laid out, so a late tap does not
    // repeat the sound.
    if (!phases.Skip()) return;
    CutFlyIn();
    Celebrate();
    PlayRewardSound();
}

// ---- closing --------------------------------------------------------------------------------------------------------

void RewardResultPopup::OnClickDoubleCheck() {
    // While the popup is closing, the tap falls through to OnClickJump, which then does nothing.
    if (phases.Is(Phase::LaidOut))
        sequence.Start(CloseWhenSeen());
    else
        OnClickJump();
}

Task<> RewardResultPopup::CloseWhenSeen() {  // A tap that comes right after the skip.
    // With the layout at 10.0 s, a tap at 10.1 s closes at 10.3 s, and a tap at 12 s closes at
    // once.
    co_await Until([this] { return Loop().RealTime() >= laidOut + RealSeconds(0.3); });
    OnClickHide().Detach();
}

void RewardResultPopup::Back() {
    if (phases.Is(Phase::Flying))
        OnClickJump();
    else
        OnClickHide().Detach();
}

Task<> RewardResultPopup::OnClickHide() {
    // Uses LayOut and not Skip, so that an automatic showing can be cut short as well.
    if (phases.LayOut()) CutFlyIn();
    if (phases.Close()) sequence.Start(PlayClose());
    // Only the first caller starts the close, but all of them wait for it. The wait also ends if a
    // new record opens meanwhile, as that leaves the Closing phase.
    co_await Until([this] { return !IsShow() || !phases.Is(Phase::Closing); });
}

Task<> RewardResultPopup::PlayClose() {
    ShowControls();
    if (animator && !Data.isAuto) animator->PlayOver("ending");
    const bool flies = GoodsController::LobbyBar();
    // Runs beside the delays below. Each flight is detached in turn, so it outlives the popup.
    if (flies) sequence.Start(SendCardsHome());
    co_await Delay(GameMs(200));
    if (flies && !Data.isAuto) CatchInput(false);  // The backdrop has faded, and only flying icons are left to see.
    co_await Delay(GameMs(200));
    if (std::exchange(Data.isDailyLuck, false)) EventManager::emit(GlobalSignal::Event_DailyLuck_Reward);
    if (phases.Is(Phase::Closing)) Hide();  // A listener may have given it new rewards.
}

Task<> RewardResultPopup::SendCardsHome() {
    for (size_t i = 0; i < CardCount(); ++i) {
        itemViews[i].AnimHide();
        CurrencyEffect::Fly(Data.FixedRewards.at(i), nullptr, itemViews[i].node.WorldCenter()).Detach();
        // Staggers the icons: the tenth card starts 225 ms after the first.
        co_await Delay(GameMs(25));
    }
}

void RewardResultPopup::OnHide() {
    sequence.End();
    // Everything below runs once per showing. The phase is already Hidden when the signals go out,
    // so a listener can open a new record without this method undoing its phase.
    if (!phases.Hide()) return;
    Log::Info("恭喜获得关闭");

    auto& shared = Service<DataHelper>();
    if (shared.IsTutorial) {
        Log::Info("结束阻塞");
        TutorialBlocker::StopBlocking();
    }
    EventManager::emit(GlobalSignal::Event_Close_RewardResultPopup);
    CurrencyEffect::RunCurrencySchedule().Detach();
    if (TopGoodsView* bar = GoodsController::LobbyBar()) bar->Redraw();
    // Currencies that are shown outside the bar, such as scrolls. A grant in a reply schedules no refresh for them.
    for (const FixedReward& reward : Data.FixedRewards) {
        if (auto goods = GoodsParam::MakeGoodsParam(reward.ItemType)) goods->OnRefresh();
    }
    // The flag is cleared before the signal, so it applies to one purchase and listeners do not
    // find it still set.
    if (std::exchange(shared.BuyMythOnly, false)) EventManager::emit(GlobalSignal::Event_SpecialShopBuyOk);
    Controller::Shop::CompansateOrder();  // Delivers one order, whose popup then asks for the next.
}

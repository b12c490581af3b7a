/*
 * Plays a recruit from the click on a buy button, through its days, to the popups with the
 * rewards. Data holds the state of the show: OnRefresh draws whatever its GetPhase says, while
 * EnterPhase plays what happens once and starts the timers. A day's coroutine and those timers
 * live in the `phase` scope, which is ended before another phase begins. OnBuyRecruit notes all
 * rewards in giveRewards before the first runner starts, so skipping or closing cuts short only
 * the animation, and OnAfterHide still presents them.
 */
#include "Screens/Shop/RecruitGivePage.h"

#include "Data/RewardRoll.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Random.h"
#include "Framework/DataHelper.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Recruit.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Shop/RecruitPopups.h"
#include "Screens/Shop/RecruitUnit.h"

REGISTER_COMPONENT(RecruitItemResourceLoopContainer);
REGISTER_SCREEN(RecruitGivePage);

static void PlayEffect(std::string_view clip) { SoundController::Play(clip, {.Volume = 0.5f}); }

// ---- showing and hiding ---------------------------------------------------------------------------------------------

Task<> OpenRecruitPage() {
    Ref<RecruitGivePage> page = CanvasRoot::Pages().Get<RecruitGivePage>();
    std::vector<Task<>> loads;
    // One instance of each is made ahead. The loads run together, and the page shows only when all
    // of them are done.
    for (const char* address : {RecruitUnit::Address, "Effect/Fx_Recruit_Myth", "Effect/Fx_Recruit_Legend"})
        loads.push_back(ResourceAsset::PreInstantiateAssetAsync(address, 1));
    co_await WhenAll(std::move(loads));
    page->Show();
}

void RecruitGivePage::OnBeforeShow() {
    // Several recruits can be bought in one showing and their rewards add up, so the list is
    // emptied here and not at a purchase.
    giveRewards.clear();
    grandma.Play("idle", true);
}

void RecruitGivePage::OnBeforeHide() {
    showing.Add(LobbyPopupScheduler::Instance().Hold());  // The rewards follow the hide animation, before any offer.
    // Stops the day's coroutine first; otherwise it could go on to call EndDay and EnterPhase
    // itself on a page that is closing.
    phase.End();
    Data.EndDay();
    // A finished show is dropped, while one with a day still to play keeps its state.
    if (Data.GetPhase() == Phase::End) Data = {};
}

void RecruitGivePage::OnAfterHide() {
    if (Host()) life.Start(PresentRewards());  // Without a canvas, the scene is being destroyed.
}

Task<> RecruitGivePage::PresentRewards() {
    // The reveal of a myth unit takes an empty list for "no recruit", so a player without any gets a placeholder id.
    Service<DataHelper>().OwnMythRole = mythsBefore.empty() ? std::vector{0} : mythsBefore;
    // Runs when the coroutine ends, by an exception too, so neither the old list nor the
    // placeholder outlives the presentation.
    Subscription forget([] { Service<DataHelper>().OwnMythRole.clear(); });
    if (!giveRewards.empty()) co_await RewardController::ShowUnitReward(Rewards::GroupBy(giveRewards));
}

// While runners are on their way or a free day is on offer, the way out is the skip button, which
// OnRefresh shows in just these two phases.
bool RecruitGivePage::CanBack() const { return Data.GetPhase() == Phase::Begin || Data.GetPhase() == Phase::End; }

static void RefreshLobby() {
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    EventManager::emit(GlobalSignal::Event_Refresh_Recruit_Widget);
}

void RecruitGivePage::OnClickSkip() {
    RefreshLobby();
    Hide();
    Data = {};  // Closing presents the rewards of the remaining days too, so they aren't played later.
}

Task<> RecruitGivePage::ClosePageWithCurtain() {
    RefreshLobby();
    // The page hides inside the curtain's callback. It may be destroyed before that runs, hence
    // the Ref and the test.
    co_await Popups().Get<CurtainPopup>().DoPlay([page = Ref(this)]() -> Task<> {
        if (page) page->Hide();
        co_await Delay(GameMs(100));
    });
}

Task<> RecruitGivePage::OnClickProbility() { co_await Open(RecruitPercentageParam{}); }

Task<> RecruitGivePage::OnResult() {
    // Stops BeginAgain, which could otherwise clear Data and restart the page while the popups
    // below are open.
    phase.End();
    std::vector<FixedReward> units, items;
    for (const FixedReward& reward : Rewards::GroupBy(Data.Given())) {
        if (reward.ItemType == ItemType::Unit) units.push_back(reward);
        if (reward.ItemType < ItemType::Relic) items.push_back(reward);
    }
    if (!units.empty()) co_await showing.During(Open(GiveUnitParam{std::move(units)}));
    if (!items.empty()) co_await showing.During(Open(RewardResultParam{std::move(items)}));
    // Only the show is reset. giveRewards stays, so closing the page still presents these rewards.
    Data = {};
    EnterPhase();
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void RecruitGivePage::OnRefresh(const Param& show) {
    Phase now = show.GetPhase();
    descriptionRoot.Show(now == Phase::Begin);
    descriptionText.Say("popup_recruit_description", show.FreeCount());
    // At least one day is always passed on: day 3 of 4 gives 3, and a show without days gives 1.
    // The inner max keeps the upper bound from dropping below the lower one, which std::clamp
    // doesn't allow.
    recruitAnims.First(std::clamp(show.CurrentDays, 1, std::max(show.GetMaxDays(), 1)));
    itemContainer.Refresh();

    if (now != Phase::End) {  // The last day's count stays.
        freeDescriptionText.Say(show.IsLastDay() ? "popup_recruit_last_day" : "popup_recruit_free_description",
                                show.FreeCount());
        show.IsLastDay() ? freeCountText.Say("popup_recruit_last_round")
                         : freeCountText.Set("{0}/{1}", show.CurrentArriveCount, show.FreeCount());
        // The last day can't win another, so it never shows success. On other days a FreeCount of
        // 5 keeps this hidden at 4/5 and shows it from the fifth arrival on.
        freeSuccessText.Show(!show.IsLastDay() && show.CurrentArriveCount >= show.FreeCount());
    }

    RefreshRecruitButton();
    // The phase alone isn't enough: OfferFreeDay sets isFreeOffered after freeDelay and redraws,
    // which brings the button in late.
    freeButton.RefreshIf(now == Phase::Free && isFreeOffered, {.OnClick = {this, &RecruitGivePage::OnClickFree}});
    hideButton.Show(now == Phase::Begin);
    skipButton.Show(now == Phase::Running || now == Phase::Free);
    probabilityButton.Show(now != Phase::Running);
}

void RecruitGivePage::RefreshRecruitButton() {
    bool canBuy = Data.GetPhase() == Phase::Begin;
    int scrolls = OutGameClient::ScrollCount(), many = Table::UserConfig::Get().RecruitManyCount;
    auto offer = [&](int count, std::string title) -> ButtonParam {
        // With a RecruitCost of 2 and a count of 10, 15 scrolls read 15/20 and lock the button,
        // and 20 unlock it.
        int cost = Table::CostConfig::Get().RecruitCost * count;
        return {.IsLock = scrolls < cost,
                .TitleText = std::move(title),
                .CountText = Format("{0}/{1}", scrolls, cost),
                .OnClick = {this, &RecruitGivePage::OnBuyRecruit, count},
                .Spends = true};
    };
    itemCountText.Set("{0}", scrolls);
    recruitButton.RefreshIf(canBuy, offer(1, {}));
    recruitManyButton.RefreshIf(canBuy, offer(many, LocalizationManager::GetText("popup_recruit_button_2", many)));
    recruitReddot.Show(canBuy && Controller::Reddot::CanRecruit());
    recruitManyReddot.Show(canBuy && Controller::Reddot::CanRecruitMany());
}

// ---- phases ---------------------------------------------------------------------------------------------------------

void RecruitGivePage::EnterPhase() {
    constexpr int Taunts = 6;
    phase.End();
    // The flag and the count are reset before Redraw because OnRefresh reads both. At the end the
    // count is left as it is, in keeping with the texts that OnRefresh doesn't touch then.
    isFreeOffered = false;
    if (Data.GetPhase() != Phase::End) Data.CurrentArriveCount = 0;
    Redraw();

    switch (Data.GetPhase()) {
        case Phase::Begin:
            Say("popup_recruit_dialog_start", Data.FreeCount());
            // Cards pile up over all days of a recruit and are cleared only here, when a new one
            // can begin.
            itemContainer.Refresh({});
            DayAnimator(1).Restart("Idle2");
            break;
        case Phase::Running:
            dialogAnim.Play("Hide");
            DayAnimator(Data.CurrentDays).Restart("Show");
            doorAnim.Play("Start");
            break;
        case Phase::Free:
            Say(Format("popup_recruit_dialog{0}", Service<Random>().Range(1, Taunts + 1)));
            // CurrentDays is the day on offer, not the one just run: OnClickFree starts this very
            // number.
            DayAnimator(Data.CurrentDays).Restart("Next");
            // currentFakeIndex changes only when a day starts running, so this still takes away
            // the trap of the day before.
            grandma.Play({{TrapAnimation("out")}, {"idle2", true}});
            phase.Start(OfferFreeDay());
            break;
        case Phase::End:
            Say("popup_recruit_dialog_end");
            doorAnim.Play("End");
            freeTitleAnim.Restart("End");
            grandma.Play({{"hide"}, {"idle", true}});
            phase.Start(BeginAgain());
            break;
    }
}

void RecruitGivePage::Say(std::string_view key, int value) {
    dialogText.Say(key, value);
    dialogAnim.Restart("Show");
}

Animator& RecruitGivePage::DayAnimator(int day) const {
    // Days count from 1, and days beyond the last animator reuse it: with five of them, day 7
    // gives index 4. The day must be at least 1, since 0 would wrap around to a huge index.
    return recruitAnims[std::min(static_cast<size_t>(day), recruitAnims.size()) - 1];
}

// Trap 2 with the step "in" gives action2_in.
std::string RecruitGivePage::TrapAnimation(std::string_view step) const {
    return fmt::format("action{}_{}", currentFakeIndex, step);
}

Task<> RecruitGivePage::OfferFreeDay() {
    co_await Delay(GameSeconds(freeDelay));
    isFreeOffered = true;
    Redraw();
}

Task<> RecruitGivePage::BeginAgain() {
    co_await Delay(GameSeconds(endDelay));
    Data = {};
    EnterPhase();
}

Task<> RecruitGivePage::OnBuyRecruit(int count) {
    auto days = co_await showing.During(Controller::Recruit::RecruitNew(count));
    // Without any days nothing has been touched yet, so the page simply stays where it was.
    if (!days || days->empty()) co_return;
    // giveRewards is empty only at the first recruit of a showing, so later ones leave the
    // snapshot alone. The test has to come before the copy below fills the list.
    if (giveRewards.empty()) mythsBefore = Service<DataHelper>().OwnMythRole;
    Data = {.DayFixedRewards = std::move(*days)};
    std::ranges::copy(Data.Given(), std::back_inserter(giveRewards));
    StartDays(1);
}

// ---- a day ----------------------------------------------------------------------------------------------------------

void RecruitGivePage::StartDays(int day) {
    const auto* rewards = Data.StartDay(day);
    if (!rewards) return;
    Log::Info("招募界面招募开始:{}", day);
    // Must precede phase.Start, because EnterPhase ends the scope and would stop the day just
    // started.
    EnterPhase();
    // The coroutine owns a shuffled copy, so the order of the rewards in Data stays as it was.
    phase.Start([this, runners = RandomExtensions::Shuffle(*rewards, Well512::MakeSeed())]() -> Task<> {
        try {
            co_await RunDays(runners);
        } catch (const std::exception& error) {  // The show goes on: the rewards are granted all the same.
            Log::Error("招募界面招募报错{}", error.what());
        }
        // EndDay moves the state on first; EnterPhase then reads from it whether a free day or the
        // end follows.
        Data.EndDay();
        EnterPhase();
    });
}

Task<> RecruitGivePage::RunDays(std::vector<RecruitReward> rewards) {
    PlayMusic();
    // The trap number counts from 1, as in the animation names, while the trap nodes and the clips
    // are indexed from 0. There are three of each, so fakeTrapRatio must not have more entries
    // than that.
    currentFakeIndex = RandomExtensions::RandomRatio(fakeTrapRatio, Well512::MakeSeed()) + 1;
    grandma.Play({{"show"}, {TrapAnimation("in")}, {TrapAnimation("idle"), true}});
    const RecruitUnit::Trap trap{currentFakeIndex,
                                 traps[static_cast<size_t>(currentFakeIndex - 1)].Position().x,
                                 {this, &RecruitGivePage::SpringTrap}};
    // Runners and rewards share one order, so event.runner indexes both.
    auto runners = SpawnUnits(rewards);

    const double start = Loop().GameTime().value;
    // Event times count from `start`, and the list must be in ascending order, since each event
    // waits for the one before it. Events that are already due don't wait for another frame: if
    // one frame jumps to 1.2, those planned for 1.0 and 1.1 both happen in it.
    for (const RecruitEvent& event : PlanRecruitDay(rewards, timing)) {
        while (Loop().GameTime().value - start < event.time) co_await NextFrame();
        switch (event.kind) {
            case RecruitEvent::Kind::Start:
                runners[event.runner]->Run(destination.Position().x, GameSeconds(timing.RunTime()), trap);
                break;
            case RecruitEvent::Kind::Arrive: AddReward(rewards[event.runner]); break;
            case RecruitEvent::Kind::Close:
                DayAnimator(Data.CurrentDays).Play("End");
                PlayEffect("outgame_recruit_door");
                break;
            case RecruitEvent::Kind::Stop:
                for (const auto& runner : runners) runner->Stop();
                break;
            // Does nothing itself, but the loop has waited for its time, so it determines how long
            // the day lasts.
            case RecruitEvent::Kind::End: break;
        }
    }
}

void RecruitGivePage::PlayMusic() {
    constexpr auto Id = "RecruitBGM";
    SoundController::MuteBGM();
    auto source = SoundController::Play("outgame_recruit_bgm", {.IsForce = true, .Id = Id});
    RoutineHelper::Stop(Id);  // The source is ours until the day ends, even if its clip ends earlier.
    // Tied to the scope and not placed after the loop in RunDays, so a skip, a close or an
    // exception also releases the source and unmutes the music.
    phase.Add(Subscription([source] {
        SoundController::ReleaseAudioSource(source);
        SoundController::UnMuteBGM();
    }));
}

std::vector<Ref<RecruitUnit>> RecruitGivePage::SpawnUnits(const std::vector<RecruitReward>& rewards) {
    constexpr float GoldenRatio = 0.618f;  // Puts successive runners into lanes that are far apart.
    std::vector<Ref<RecruitUnit>> runners;
    for (const RecruitReward& reward : rewards) {
        // Lanes lie from -0.5 up to but not including 0.5, as a fraction of the spawn area's
        // height. The first four runners get 0, -0.382, 0.236 and -0.146. The size is read before
        // the runner is added, so the first counts as 0.
        float lane = glm::fract(0.5f + GoldenRatio * static_cast<float>(runners.size())) - 0.5f;
        auto runner = runners.emplace_back(ResourceAsset::InstantiateAsset<RecruitUnit>(RecruitUnit::Address));
        // Registered right after the instance is made, so it is returned even if a later step
        // throws.
        phase.Add(Subscription([runner] { ResourceAsset::FreeInstance(runner); }));
        runner->node.SetParent(unitRoot, Keep::Local);
        // The lane also serves as the depth, so runners in different lanes differ in z as well.
        runner->node.SetPosition(Vec3(Vec2(spawnArea.Position()) + Vec2(0, lane * spawnArea.Size().y), lane));
        runner->Initialize(reward);
    }
    return runners;
}

void RecruitGivePage::SpringTrap() {
    constexpr std::string_view Clips[] = {"outgame_recruit_spring", "outgame_recruit_baseball",
                                          "outgame_recruit_spacecraft"};
    // The hit plays once and falls back to the looping idle, ready for the next runner.
    grandma.Play({{TrapAnimation("hit")}, {TrapAnimation("idle"), true}});
    PlayEffect(Clips[currentFakeIndex - 1]);
}

void RecruitGivePage::AddReward(const RecruitReward& reward) {
    // Counted before Redraw, which draws the number.
    ++Data.CurrentArriveCount;
    Redraw();
    freeCountAnim.Restart("Show");
    arriveEffect.Play();
    // Equality, unlike the >= in OnRefresh, plays the animation once, at the arrival that reaches
    // the target, and not again for later ones.
    if (Data.CurrentArriveCount == Data.FreeCount() && !Data.IsLastDay()) freeTitleAnim.Restart("Success");

    itemContainer.Add(ItemResourceViewParam::FromFixedReward(reward.Fixed()));
    const Node& cards = itemContainer.scrollRect.content;  // It is scrolled to its end, so the new card is the last.
    if (auto* card = cards.Child(cards.ChildCount() - 1).Get<ItemResourceView>())
        card->PlayEffect(), card->PlayShowAnim();

    // Rewards that aren't units, and units without a row in the table, leave this null and get the
    // hero sound.
    const auto* unit = reward.ItemType == ItemType::Unit ? Table::PlayerUnit::Get(reward.ItemId) : nullptr;
    PlayEffect(unit && unit->IsMythical() ? "outgame_recruit_bottom_myth" : "outgame_recruit_bottom_hero");
}

// ---- examples -------------------------------------------------------------------------------------------------------

SCREEN_EXAMPLE(RecruitGivePage, Begin) { return {}; }
SCREEN_EXAMPLE(RecruitGivePage, Free) { return {.DayFixedRewards = RecruitDays(3), .CurrentDays = 3}; }

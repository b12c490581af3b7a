/*
 * Plays the banners of a battle and fills in their texts, icons and sounds. The Play methods store
 * the parameters and enter Run, which draws the banner through OnRefresh, waits for its animation
 * and hides it. An exception from drawing or animating ends in Run's log, so an OnRefresh may
 * throw on bad data without stopping the caller. UnlockAnimView works differently: opening it
 * starts its Fly coroutine, and the dungeon banner waits for that flight as the second half of its
 * own animation.
 */
#include "Screens/Battle/Banners.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Effects.h"
#include "Battle/Rules/InGameController.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Extensions.h"
#include "Framework/SoundController.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamePage.h"

REGISTER_SCREEN(InGameStartView);
REGISTER_SCREEN(UnlockAnimView);
REGISTER_SCREEN(InGameDungeonStartView);
REGISTER_SCREEN(WaveStartView);
REGISTER_SCREEN(WaveBossStartView);
REGISTER_SCREEN(ClearAnimationView);
REGISTER_SCREEN(InGameSpawnLottoView);
REGISTER_SCREEN(GameOverReasonView);
REGISTER_SCREEN(ClearPopup);
REGISTER_SCREEN(GameOverPopup);

BATTLE_EXAMPLE(UnlockAnimView, ToTheHunt) {
    return {.Target = GamePage::Current()->huntWidgetView.node, .TargetScale = Vec2(0.5f, 0.5f)};
}
SCREEN_EXAMPLE(InGameSpawnLottoView, Tutorial) { return {.tutorialStep = 1}; }
// The three examples cover both branches of OnRefresh: this one reads "100 / 100", the next has
// neither boss nor count, and the last has a boss and shows a clock at zero.
SCREEN_EXAMPLE(GameOverReasonView, WaveGameOverView) { return GameOverReasonParam::Example(); }
SCREEN_EXAMPLE(GameOverReasonView, DungeonGameOverView) { return {}; }
SCREEN_EXAMPLE(GameOverReasonView, BossGameOverView) {
    return {.TableData = Table::Monster::Get(Table::Wave::GetWave(1, 10)->BossMonsterId)};
}

Task<> BannerBase::Run(bool special) {
    // Counted up before SetActive, because ending the previous showing may resume the older Run,
    // which must already see that it is outdated.
    int play = ++plays;
    SetActive(false);  // Ends the previous showing, even during its hide animation.
    try {
        Refresh();
        // OnRefresh may have withdrawn the banner, as ClearAnimationView does after the end of a
        // match. Then there is nothing to animate.
        if (IsShow() && IsDrawn()) co_await (special ? ShowSpecialAnimation() : ShowAnimation());
    } catch (const Cancelled&) {  // The banner was hidden from outside.
    } catch (const std::exception& error) {
        Log::Error("{}: {}", Type().name, error.what());
    }
    // Only the latest run may hide the banner. If a second run starts during the first, plays is
    // 2, and the first, holding 1, leaves the new showing alone.
    if (play == plays) Hide();
}

Task<> BannerBase::UntilGone() {
    // The Ref lets the wait end as well when the banner is destroyed.
    co_await Until([self = Ref(this)] { return !self || !self->IsShow(); });
}

ProfileParam InGameProfile(const NetPlayer* player) {
    // A missing player gets a placeholder, so callers can pass null.
    if (!player) return {.Nickname = "None", .Level = 1, .ProfileFrameId = 0};
    return {.Nickname = player->NickName,
            .Level = player->Level,
            .ProfileId = player->ProfileId,
            .ProfileFrameId = player->FrameId,
            .IsVIP = player->HasVIP,
            .IsVVIP = player->HasVVIP,
            .AvatarUrl = player->AvatarUrl};
}

std::string UnitIcon(const NetPlayer& owner, const Table::PlayerUnit& unit) {
    int skin = owner.GetCurUnitSkin(unit.Id);
    // A skin of 0 or less means that none is worn, and the unit's own id then selects the icon.
    return Table::PlayerUnit::GetCurSkinIconPath(skin > 0 ? skin : unit.Id);
}

std::string PointIcon(EPointType type) {
    switch (type) {
        case EPointType::Point: return "Icon/Battle/Point";
        case EPointType::SpecialPoint: return "Icon/Battle/SpecialPoint";
        case EPointType::SelectPoint: return "Icon/Battle/SelectPoint";
    }
    // Reached by any type without an icon. In a banner, Run logs this and hides the banner.
    throw std::invalid_argument(fmt::format("there are no points of type {}", static_cast<int>(type)));
}

std::string ClockText(float seconds) { return TimeHelper::GetRemainTimeText(seconds, "mm\\:ss"); }

// ---- the start ------------------------------------------------------------------------------------------------------

InGameStartParam InGameStartParam::Example() {
    return {ProfileParam::Mine(), ProfileParam{.Nickname = "滚滚", .Level = 7, .ProfileId = 120010}};
}

void InGameStartView::OnRefresh(const Param& param) {
    const auto* match = InGameController::Instance();
    // A running match knows its own limit. Without one, as in an example, the general setting is
    // used.
    int limit = match ? match->DeadCount() : Table::GameConfig::Get().DeadCount;
    sloganText.Say("matching_tips_02", limit);
    player1_ProfileView.Refresh(param.Player_1);
    if (param.Player_2)
        player2_ProfileView.Refresh(*param.Player_2);
    else
        player2_ProfileView.Refresh(std::nullopt);
    alone.Show(!param.Player_2);
    tutorialBObject.Show(param.TutorialBstep > 0);
    tutorialBtext.Say("tutorialb_success_popup_title", param.TutorialBstep);
}

Task<> InGameStartView::ShowAnimation() {
    if (animator) animator->Rebind();
    bool hard = ClientSession::WaveGroup() == static_cast<int>(EWaveGroup::Hard);
    // A newcomer's partner sees ShowNew even in a hard battle, since HasNewer is tested first.
    const char* state = Data.HasNewer ? "ShowNew" : hard ? "ShowHard" : "Show";
    // The banner hides before its animation has ended.
    return PlayAnimationAsync(state, true, ClientSession::IsTutorialB() ? 1 : 1 / 1.3f);
}

Node& UnlockAnimView::CopyOf(const Node& target) {
    anim.Rebind();
    Node& copy = Layout::Copy(target, targetRoot);
    // The target may still be faded out or inactive while it waits to be unlocked. The opacity
    // here and SetActive below make the copy visible regardless.
    if (auto* group = copy.GetBelow<TransparencyGroup>()) group->opacity = 1;
    copy.SetPosition(Vec2(0, 0));
    copy.SetScale(target.Scale() * 2.0f);
    copy.SetActive(true);
    return copy;
}

// Takes the parameters by value, because the coroutine goes on after OnOpen has returned and its
// reference may be gone.
Task<> UnlockAnimView::Fly(Param param) {
    // Without a target the view hides at once and calls none of the events.
    if (!param.Target) co_return Hide();
    // The goal is measured before OnStartEvent, so whatever that callback does to the target
    // doesn't change where the flight ends.
    Vec2 end = param.Target->WorldCenter(), endScale = param.TargetScale.value_or(param.Target->Scale());
    param.OnStartEvent();
    Ref<Node> flying = param.IsClone ? CopyOf(*param.Target) : targetRoot;
    Vec2 home = flying->Position(), startScale = flying->Scale();
    // Held until the coroutine ends, so it also runs when the flight is cancelled. A copy is
    // destroyed, while the view's own icon goes back to where it was.
    Subscription tidy([=] {  // Restores the icon for the next flight.
        if (!flying) return;
        if (param.IsClone) return flying->Destroy();
        flying->SetPosition(home);
        flying->SetScale(startScale);
    });
    // A copy rests for one second, the view's own icon for its configured delay, which may be 0.
    if (float wait = param.IsClone ? 1 : delay; wait > 0) co_await Delay(RealSeconds(wait));

    // Measured after the wait, so the arc begins where the icon is by then, even if an animation
    // has moved it.
    Vec2 start = flying->WorldPosition();
    float height = Service<Random>().Range(startHeight, endHeight);
    param.OnStartAfterEvent();
    // The tween is linear so that durationCurve alone shapes the movement along the arc. The scale
    // ignores the curve: from 1 to 0.5, it is 0.75 at half time.
    co_await Tween::Number(flying.Get(), 0.0f, 1.0f, RealSeconds(duration), [=, this](float time) {
        flying->SetWorldPosition(Parabola2D(start, end, height, durationCurve.At(time)));
        flying->SetScale(glm::mix(startScale, endScale, time));
    }).Ease(Ease::Linear);
    // Not reached when the flight is cancelled, so nothing essential should depend on this event.
    param.OnEndEvent(end, param.Target);
    Hide();
}

void InGameDungeonStartView::OnRefresh(const Param& param) {
    timeText.SetText(ClockText(param.RemainingTime));
    // Keeps the icon out of sight until ShowAnimation sends it off.
    unlockAnimView.Show(false);
}

Task<> InGameDungeonStartView::ShowAnimation() {
    co_await AnimationViewBase::ShowAnimation();
    // Looked up after the first animation, since the page may have closed meanwhile. Returning
    // early is fine, as Run hides the banner.
    auto* page = GamePage::Current();
    if (!page) co_return;
    if (animator) animator->Play("Fly");
    co_await unlockAnimView.ShowAndWait({
        .Target = page->huntWidgetView.node,
        .TargetScale = Vec2(0.5f, 0.5f),
        .OnEndEvent = [](Vec2 at, Ref<Node>) { EffectManager::Spawn("Fx_UI_TutoBG", at, {.scale = 0.5f}); },
    });
}

// ---- waves ----------------------------------------------------------------------------------------------------------

void WaveStartView::OnRefresh(const Param& param) {
    int best = OutGameClient::Role().bestWave;
    // With a best of 12, wave 13 is a record and wave 12 isn't. A best of 0 means there is nothing
    // to beat yet, so no wave counts.
    newRecord.Show(best > 0 && best < param.Wave);
    waveText.Say("wave_number", param.Wave);
}

void WaveBossStartView::OnRefresh(const Param& param) {
    waveText.Say("wave_number", param.Wave);
    // Outside a battle, as in an example, the wave is looked up in group 1.
    const auto* row = Table::Wave::GetWave(ClientSession::IsRunning() ? ClientSession::WaveGroup() : 1, param.Wave);
    const auto* boss = row ? Table::Monster::Get(row->BossMonsterId) : nullptr;
    // Covers a missing wave too, because boss is null without a row. The use of row below relies
    // on this.
    if (!boss) throw std::out_of_range(fmt::format("wave {} has no boss", param.Wave));
    nameText.Say("ingame_boss_spawn", LocalizationManager::GetText(boss->Name));
    iconImage.Load(boss->IconPath());
    remainingTimeText.SetText(ClockText(row->NextDelay));
}

void ClearAnimationView::OnRefresh(const Param& param) {
    // A reward notice is pointless once the match is over, so the banner is refreshed with nothing
    // instead.
    if (const auto* match = InGameController::Instance(); match && match->IsEnd) return Refresh(std::nullopt);
    titleText.SetText(param.TitleText);
    rewardCountText.Say("mission_reward_format", param.GiveCount);
    for (Image& icon : rewardIcons) icon.Load(PointIcon(param.PointType));
}

void ClearAnimationView::OnOpen(const Param&) {
    // OnRefresh may have withdrawn the banner, which then has to stay silent.
    if (IsShow()) SoundController::Play("ingame_ui_pop_messege", {.Volume = 0.5f});
}

void InGameSpawnLottoView::OnRefresh(const Param& param) {
    // Turns the grade into an index counted from Epic: Epic is 0 and Legend 1. A lower grade would
    // give a negative index.
    grades.Only(static_cast<int>(param.GradeType) - static_cast<int>(EUnitGradeType::Epic));
    frameImage.Show(param.tutorialStep > 0 || !param.NickName.empty());
    // Blue for the local player's summon, red for the partner's.
    frameImage.color = Color::Rgb(param.IsLocalPlayer ? 0x3780FA : 0xFA3771);
    if (param.tutorialStep > 0) {
        nameText.Say("tutorialb_success_popup_title", param.tutorialStep);
        // Returns here so that the name and chance below don't overwrite the tutorial texts.
        return percentageText.Say("tutorialb_success_popup_footer");
    }
    nameText.SetText(param.NickName);
    std::string chance = FormatNumber(param.Percentage, "0.##");
    percentageText.Say("ingame_lotto_spawn_percentage", chance);
}

void InGameSpawnLottoView::OnOpen(const Param& param) {
    if (param.tutorialStep > 0) return;
    // Every grade but Legend uses the hero sounds. Each summon plays two clips at once, for
    // instance ingame_summon_popup_legend and ingame_summon_popup_legend_vox.
    const char* name = param.GradeType == EUnitGradeType::Legend ? "legend" : "hero";
    SoundController::Play(fmt::format("ingame_summon_popup_{}", name), {.Volume = 0.5f});
    SoundController::Play(fmt::format("ingame_summon_popup_{}_vox", name), {.Volume = 0.5f});
}

// ---- the end --------------------------------------------------------------------------------------------------------

void GameOverReasonView::OnRefresh(const Param& param) {
    // No boss means that too many monsters were alive. The limit was reached, so one number fills
    // both places: 100 gives "100 / 100".
    if (!param.TableData) return deadCountText.Set("{0} / {0}", param.DeadCount);
    monsterImage.Load(param.TableData->IconPath());
    monsterSmallImage.Load(param.TableData->IconProfilePath());
    // With a boss the time ran out, so the same label shows an expired clock.
    deadCountText.SetText("00:00");
}

void GameOverReasonView::ShowSound() { SoundController::Play("ingame_result_end", {.Volume = 0.5f}); }

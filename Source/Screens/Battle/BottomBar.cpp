/*
 * Keeps the battle's bottom bar in step with the local player, the wave and the match, and turns
 * taps into summons, popups and setting changes. The Refresh methods read the current state afresh
 * and hand it to the child views, so they can be called repeatedly; those that outside code calls
 * return early until the view is loaded. Taps on most buttons first emit Event_InGameAnyUI, which
 * closes the buff tooltips. Popups are fetched on first use and then remembered. In the myth
 * tutorial the quick buttons follow the Event_ReadyMyth signal instead of the player's units.
 */
#include "Screens/Battle/BottomBar.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Units.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"
#include "Framework/Constants.h"
#include "Framework/Extensions.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Battle/BattleChat.h"
#include "Screens/Battle/FloatingNumbers.h"
#include "Screens/Battle/GamblingSpawnPopup.h"
#include "Screens/Battle/InGameMenuView.h"
#include "Screens/Battle/InGameMythicalUnitPopup.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"

REGISTER_SCREEN(InGameSpawnButtonView);
REGISTER_SCREEN(InGameBottomView);

BATTLE_EXAMPLE(InGameSpawnButtonView, Playing) { return {}; }
BATTLE_EXAMPLE(InGameBottomView, Playing) { return {}; }

constexpr int TutorialMyth = 5004;  // The unit that the myth tutorial summons.

// OnLoad connects this signal to HideDescription, so a handler that calls this also closes open
// buff tooltips.
static void AnyButton() { EventManager::emit(GlobalSignal::Event_InGameAnyUI); }
static bool IsMythTutorial() { return ClientSession::Config().gameMode == TutorialB3; }
static bool IsFast() { return Loop().TimeScale() >= 2; }

// ---- the summon -----------------------------------------------------------------------------------------------------

void InGameSpawnButtonView::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    int cost = player ? player->GetSpawnCost() : 0, level = player ? player->SpawnUpgradeLevel.Get() : 0;
    // The share of the cost already saved up, kept within 0 and 1: 15 points towards a cost of 20
    // give 0.75. A cost of 0, also used when there is no player, counts as fully paid and avoids a
    // division by zero.
    float share = cost > 0 ? std::clamp(player->Point / static_cast<float>(cost), 0.0f, 1.0f) : 1;
    // Levels count from 0 but are shown from 1, so level 0 reads "Lv.1". Once the level reaches
    // the maximum, the number gives way to "Lv.Max".
    PercentText.SetText(level < Table::GameConfig::GetSpawnLevelMax() ? Format("Lv.{0}", level + 1) : "Lv.Max");
    // The mask covers the part still missing: at a share of 0.75 it keeps a quarter of its
    // original width. That width is stored at construction because SetWidth overwrites it.
    summonMask.SetWidth(originalWidth * (1 - share));
    ready.Show(share >= 1);
    spawnButton.Refresh({.IsNotEnough = share < 1,
                         .IconSpritePath = PointIcon(EPointType::Point),
                         .CountText = Format("{0}", cost),
                         .OnClick = {this, &InGameSpawnButtonView::OnClickSpawn}});
}

void InGameSpawnButtonView::OnClickSpawn() {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    // Checked before the click is passed on, since the summon may spend the points or fill the
    // board and so change the answer. The click itself is forwarded in either case.
    if (player && ready.ActiveSelf() && !player->IsFull()) sparks.Play();
    Data.OnClick();
    Redraw();
}

// ---- the bar --------------------------------------------------------------------------------------------------------

void InGameBottomView::OnLoad() {
    if (IsMythTutorial()) {
        life.Listen(EventManager::Of(GlobalSignal::Event_ReadyMyth), {this, &InGameBottomView::OnReadyMyth});
    }
    life.Listen(EventManager::Of(GlobalSignal::Event_InGameAnyUI), {this, &InGameBottomView::HideDescription});
    RefreshQuickButtons({});
    reddotView.Show(false);

    std::string saved = OutGameClient::Role().GetCustomData(std::string(CustomDataKey::switch_high_performance));
    auto* waves = WaveController::Instance();
    if (saved.empty() || !waves) return;
    // The saved value is lower-cased before the comparison, so "True" and "true" are treated
    // alike. An empty value has already returned above and leaves the wave controller's setting
    // alone.
    for (char& letter : saved) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    waves->SetLowPerform(saved != Constants::Key_true, false);
}

void InGameBottomView::OnRefresh(const Param& param) {
    RefreshPoint();
    RefreshButtons();
    RefreshGlobalBuff("all");
    menuButton.Show(param.ShowMenuButton && !ClientSession::IsTutorial());
    if (menuView) menuView->Redraw();
}

// This getter and the next two fetch their popup on the first call and keep the reference. Code
// that just wants to know whether a popup is open, or to redraw one already in use, tests the
// reference instead and so doesn't fetch it.
GamblingSpawnPopup& InGameBottomView::GamblingPopup() {
    if (!gamblingPopup) gamblingPopup = Popups().Get<GamblingSpawnPopup>();
    return *gamblingPopup;
}

InGameUnitUpgradePopup& InGameBottomView::UnitUpgradePopup() {
    if (!upgradePopup) upgradePopup = Popups().Get<InGameUnitUpgradePopup>();
    return *upgradePopup;
}

InGameMythicalUnitPopup& InGameBottomView::MythicalUnitPopup() {
    if (!mythicalPopup) mythicalPopup = Popups().Get<InGameMythicalUnitPopup>();
    return *mythicalPopup;
}

bool InGameBottomView::IsUpgradePopupShow() const { return upgradePopup && upgradePopup->IsShow(); }

void InGameBottomView::RefreshPoint() {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!IsLoaded() || !player) return;
    objPopulationMax.Show(player->IsFull());
    // The doubled braces survive this first formatting: a maximum of 20 gives "{0}/20", and Set
    // then fills in the current count.
    populationText.format = Format("{{0}}/{0}", player->GetMaxPopluation());
    populationText.Set(player->GetCount());
    pointText.SetValueEffect(player->Point);
    specialPointText.SetValueEffect(player->SpecialPoint);
    gamblingReddotView.Show(player->SpecialPoint > 0);
    GamblingPopup().Redraw();
    if (upgradePopup) upgradePopup->Redraw();
    RefreshSpawnButton();
}

void InGameBottomView::RefreshSpawnButton() {
    spawnButton.Refresh({.OnClick = {this, &InGameBottomView::OnClickSpawn}});
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    // The animation plays just when the level passes the highest one shown so far, not on each
    // refresh. As oldLevel starts at 0, a first refresh at level 2 plays it too.
    if (!player || player->SpawnUpgradeLevel <= oldLevel) return;
    oldLevel = player->SpawnUpgradeLevel;
    spawnButtonAnim.Restart("Show");
}

void InGameBottomView::RefreshButtons() {
    if (!IsLoaded()) return;
    using Bar = InGameBottomView;
    RefreshSpawnButton();
    RefreshMythical();
    gamblingButton.RefreshIf(Data.ShowGamblingButton, {.OnClick = {this, &Bar::OnClickGambling}});
    upgradeButton.RefreshIf(Data.ShowUpgradeButton, {.OnClick = {this, &Bar::OnClickUpgrade}});
    chatButton.RefreshIf(Data.ShowChatButton, {.OnClick = {this, &Bar::OnClickChat}});
    // The parameter alone doesn't bring up the shop button: HideShop, true by default, must be off
    // as well.
    shopButton.RefreshIf(Data.ShowShopButton && !HideShop, {.OnClick = {this, &Bar::OnClickShop}});
    fastModeButton.RefreshIf(PlayerContainer::ShowFastButton(), {.OnClick = {this, &Bar::OnClickFast}});
    highPeformButton.RefreshIf(!ClientSession::IsTutorial(), {.OnClick = {this, &Bar::OnClickPerformance}});
    fastIcon.Show(IsFast());
    slowIcon.Show(!IsFast());
    // Despite its name, lowImage is visible while low performance is off. SwitchPerformance sets
    // it by the same rule.
    if (const auto* waves = WaveController::Instance()) lowImage.Show(!waves->IsLowPerform());
}

// ---- myth units -----------------------------------------------------------------------------------------------------

// Returns the recipes that the player can summon now: the marked one first, then favourites.
static Table::MythicalUnit::List CompleteRecipes(const NetPlayer& player) {
    Table::MythicalUnit::List recipes;
    std::vector<int> onBoard = player.UnitIds();
    for (int id : player.GetMythicalUnitIds()) {
        const auto* recipe = Table::MythicalUnit::Get(id);
        if (recipe && recipe->IsCompleted(onBoard)) recipes.push_back(recipe);
    }
    // Pairs compare the mark first and the favourite flag second, and greater puts true before
    // false. A marked recipe therefore beats a favourite, and a favourite beats the rest. The
    // stable sort keeps recipes of equal rank in the order of the player's list.
    std::ranges::stable_sort(recipes, std::greater(), [](const Table::MythicalUnit* recipe) {
        return std::pair(recipe->Id == SignedMyth::Id(), OutGameClient::Role().IsFavorite(recipe->Id));
    });
    return recipes;
}

static bool HasMyths(const NetPlayer* player) { return player && !player->GetMythicalUnitIds().empty(); }

void InGameBottomView::RefreshMythical() {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    bool has = HasMyths(player);
    if (mythicalPopup) mythicalPopup->Redraw();
    mythicalButton.RefreshIf(Data.ShowMythicalButton,
                             {.IsLock = !has, .OnClick = {this, &InGameBottomView::OnClickMythical}});
    // The second condition keeps the tray open when the button is hidden but a quick button is in
    // use, as can happen when OnReadyMyth has filled one.
    tray.Show(Data.ShowMythicalButton || mythicalQuickButtonViews[0].IsShow());
    // In the myth tutorial OnReadyMyth decides on the quick buttons, and going on would overwrite
    // its choice with the recipes that are really complete.
    if (IsMythTutorial() || !has || !Data.ShowMythicalButton) return;
    auto recipes = CompleteRecipes(*player);
    if (recipes.empty())
        reddotView.Show(false);
    else
        reddotView.Refresh({static_cast<int>(recipes.size())});
    RefreshQuickButtons(recipes);
}

void InGameBottomView::RefreshQuickButtons(std::span<const Table::MythicalUnit* const> recipes,
                                           ETutorialBStatus status) {
    // Each item also gets RefreshButtons as its callback, through which it can have the bar
    // rebuild the list.
    mythicalQuickButtonViews.Fill(recipes, [&](const Table::MythicalUnit* recipe) {
        return InGameMythicalQuickItemParam{recipe, status, {this, &InGameBottomView::RefreshButtons}};
    });
    noQuickButtons.Show(recipes.empty());
    // Recipes open the tray, but an empty list doesn't close it; RefreshMythical decides that.
    if (!recipes.empty()) tray.Show();
}

void InGameBottomView::OnReadyMyth(int status) {
    auto step = static_cast<ETutorialBStatus>(status);
    // The signal carries a plain int, so a value outside the known steps falls back to None before
    // it is used.
    if (step < ETutorialBStatus::None || step > ETutorialBStatus::AfterSummon) step = ETutorialBStatus::None;
    if (step == ETutorialBStatus::AfterSummon)
        RefreshQuickButtons({});
    else
        RefreshQuickButtons(std::array{Table::MythicalUnit::Get(TutorialMyth)}, step);
}

// ---- global buffs ---------------------------------------------------------------------------------------------------

// These two show the effect on an ordinary monster of the current wave, as Monster calculates it.
static std::string SlowText() {
    const auto& match = *InGameController::Instance();
    // The wave group's resistance scales the slow before the efficiency curve is applied. The
    // result is the share of speed that remains, so 0.75 is shown as 25%.
    float slow = match.GlobalSlow() * match.WaveGroupTable().MoveSpeedResistancePercentage();
    float left = Monster::CalculateEfficiencyPercentage(slow, Table::GameConfig::Get().MoveSpeedEfficiency);
    return LocalizationManager::GetText("ingame_globalbuff_slow_percentage", Format("{0:0}%", (1 - left) * 100));
}

static std::string DefenseText() {
    const auto& match = *InGameController::Instance();
    const auto& group = match.WaveGroupTable();
    int number = WaveController::Instance()->GetWaveCnt();
    // Before the first wave the number is 0 and no row is looked up; the wave then adds no
    // defence.
    const auto* wave = number > 0 ? Table::Wave::GetWave(group.Id, number) : nullptr;
    // Group and wave add up, and the match's reduction is taken off, so the sum may turn negative.
    float defense = group.DefenseIncrease + (wave ? static_cast<float>(wave->Defense) : 0) - match.GlobalDefense();
    float taken = Monster::CalculateEfficiencyPercentage(defense, Table::GameConfig::Get().DefenseEfficiency);
    // The change against normal damage: a factor of 1.2 gives 20 and the green text, 0.9 gives -10
    // and the red one. Exactly 0 takes the red branch.
    float more = (taken - 1) * 100;
    if (more <= 0) {
        auto text = LocalizationManager::GetText("ingame_globalbuff_physicaldown", Format("{0:0.#}", more));
        return ToColorText(text, Color{1, 0, 0, 1});
    }
    auto text = LocalizationManager::GetText("ingame_globalbuff_physicalup", Format("{0:0.#}%", more));
    return ToColorText(text, Color{0, 1, 0, 1});
}

static float BonusPercent(float bonus) {  // Below 1% there is no badge.
    // The threshold is tested before rounding: 0.126 becomes 13, whereas 0.006 gives 0 rather than
    // being rounded up to 1.
    return bonus * 100 >= 1 ? static_cast<float>(RoundToInt(bonus * 100)) : 0;
}

void InGameBottomView::RefreshGlobalBuff(std::string_view name) {
    if (!IsLoaded()) return;
    // Both controllers are needed, because the table below and the two describe functions
    // dereference them without a check.
    if (!WaveController::IsValid() || !InGameController::IsValid()) {
        for (auto* badge : node.GetAllBelow<InGameGlobalBuffView>()) badge->Refresh(std::nullopt);
        return;
    }
    const auto& match = *InGameController::Instance();
    const Table::WaveGroup& group = match.WaveGroupTable();
    struct Badge {
        std::string_view key;
        InGameGlobalBuffView& view;
        float value;
        std::string_view title;
        std::string (*describe)() = nullptr;  // Null if the value is a percentage that needs no explanation.
    } const badges[]{
        {"StunResistance", globalBuff_StunResistanceRoot, group.StunResistance, "stun_resistance"},
        {"SlowResistance", globalBuff_SlowResistanceRoot, group.MoveSpeedResistance, "slow_resistance"},
        {"DmgResistance", globalBuff_DmgResistanceRoot, group.PercentDamageResistance, "perdamage_resistance"},
        {"GlobalSlow", globalBuff_SlowRoot, match.GlobalSlow(), "slow_title", SlowText},
        {"GlobalDefense", globalBuff_DefenseRoot, match.GlobalDefense(), "defense_title", DefenseText},
        {"GlobalAttackDamage", globalBuff_AttackDamage, BonusPercent(match.GlobalAttackDamage()), "attackdamage_title"},
        {"GlobalAttackSpeed", globalBuff_AttackSpeed, BonusPercent(match.GlobalAttackSpeed()), "attackspeed_title"},
        {"GlobalRegenSp", globalBuff_RegenSp, BonusPercent(match.GlobalRegenSp()), "spregen_title"},
    };
    for (const Badge& badge : badges) {
        // A name that matches no key changes nothing. The keys differ from the widget names and
        // from the title suffixes, so a new badge needs all three.
        if (name != "all" && name != badge.key) continue;
        if (badge.value <= 0) {
            badge.view.Refresh(std::nullopt);
            continue;
        }
        // Described badges show their value bare, the others with a percent sign: an attack bonus
        // of 0.13 becomes 13 and reads "13%". The description is built here, so it is as current
        // as the last refresh.
        badge.view.Refresh({
            .Format = badge.describe ? "{0}" : "{0}%",
            .Value = badge.value,
            .TitleText = LocalizationManager::GetText(fmt::format("ingame_globalbuff_{}", badge.title)),
            .DescriptionText = badge.describe ? badge.describe() : "",
            .OnClick = {this, &InGameBottomView::OnClickGlobalBuff},
        });
    }
}

void InGameBottomView::HideDescription() {
    for (auto* badge : node.GetAllBelow<InGameGlobalBuffView>()) badge->HideDescription();
}

// ---- gains ----------------------------------------------------------------------------------------------------------

bool InGameBottomView::ShowGain(ValueTextView& counter, EPointType type, float count) {
    if (!IsLoaded() || !ClientSession::IsInitialized()) return false;
    // The number starts half a unit above the centre of its counter and is placed under the bar's
    // own node.
    FloatingPointObject::Rise(counter.node.WorldCenter() + Vec2(0, 0.5f), {type, count}, node);
    return true;
}

void InGameBottomView::PlayNotEnouphPoint(EPointType type) {
    if (type == EPointType::Point) return pointText.NotEnouphEffect();
    specialPointText.NotEnouphEffect();
    GamblingPopup().PlayNotEnouphPoint();  // It may cover the bar.
}

Task<> InGameBottomView::PlayPlusResAndNotice(InGameResourceType type, float amount, bool isTutorial) {
    std::string key;
    // The type is tested first, so just the matching effect plays. The key stays empty if that
    // effect couldn't be shown, and then there is no toast either.
    if (type == InGameResourceType::Point && PlayPlusPointEffect(amount)) key = "system_notice_add_point";
    if (type == InGameResourceType::SpecialPoint && PlayPlusCoinEffect(amount)) key = "system_notice_add_sppoint";
    if (key.empty()) co_return;
    co_await showing.During(Delay(GameMs(1000)));
    Toast::Show(LocalizationManager::GetText(isTutorial ? key + "_for_new" : key, amount));
}

// ---- taps -----------------------------------------------------------------------------------------------------------

void InGameBottomView::OnClickSpawn() {
    AnyButton();
    auto* match = InGameController::Instance();
    // An open upgrade popup blocks summoning, as does a match that hasn't started.
    if (match && match->IsStarted && !IsUpgradePopupShow()) match->SpawnPlayerUnit();
}

void InGameBottomView::OnClickGambling() {
    AnyButton();
    ToggleShown(GamblingPopup());
}

void InGameBottomView::OnClickUpgrade() {
    AnyButton();
    // A second tap closes the popup. Otherwise the gambling popup is hidden first, so that the two
    // aren't open together.
    if (IsUpgradePopupShow()) return UnitUpgradePopup().Hide();
    GamblingPopup().Hide();
    life.Start([this]() -> Task<> {
        // The coroutine resumes when the popup is done, and the buttons are then redrawn with what
        // was changed in it.
        co_await UnitUpgradePopup().ShowAndWait();
        RefreshButtons();
    });
}

void InGameBottomView::OnClickMythical() {
    AnyButton();
    // Without myth units the button is drawn locked but still takes taps, which explain the lock
    // in a toast.
    if (HasMyths(PlayerContainer::LocalPlayer()))
        ToggleShown(MythicalUnitPopup());
    else
        Toast::Show(LocalizationManager::GetText("toast_unlock_need_myth"));
}

void InGameBottomView::OnClickChat() {
    AnyButton();
    Popups().Get<ChatPopup>().Show();
}

void InGameBottomView::OnClickGlobalBuff() { AnyButton(); }

void InGameBottomView::OnClickMenu() {
    AnyButton();
    // A cheat for store reviewers.
    if (PlatformController::isAudit() && PlatformController::CheckSwitch("quck_drop")) {
        Toast::Show("Quick cheat ~~~");
        PlayerContainer::AddPoint(10000);
        PlayerContainer::AddSpecialPoint(100);
    }
    // The reference is kept so that OnRefresh can redraw the menu along with the bar.
    menuView = Popups().Get<InGameMenuView>();
    menuView->Show();
}

void InGameBottomView::OnClickFast() {
    if (auto* match = InGameController::Instance()) match->ChangeGameSpeed();
}

// ---- effect quality -------------------------------------------------------------------------------------------------

Task<> InGameBottomView::SwitchPerformance() {
    AnyButton();
    auto* waves = WaveController::Instance();
    // The controller is tested first, so a missing one doesn't set the flag. Further taps return
    // here until the delay below has ended, which allows one switch per second of game time.
    if (!waves || std::exchange(isSwitching, true)) co_return;
    Subscription over([this] { isSwitching = false; });  // Also runs on cancellation.
    // The new state is the opposite of the current one: if low performance is on, high is true, so
    // low is turned off, the icon appears and true is saved.
    bool high = waves->IsLowPerform();
    waves->SetLowPerform(!high);
    lowImage.Show(high);
    GDRoleHelper::SetCustomData(CustomDataKey::switch_high_performance, high);
    co_await Delay(GameMs(1000));
}

void InGameBottomView::ShowPerformanceTip(bool show) {
    // Full effects are switched off through the button's own handler, so the choice is saved and
    // the one-second lock applies as for a tap.
    if (!WaveController::Instance()->IsLowPerform()) OnClickPerformance();
    performanceTip.Show(show);
    // The animation restarts after the tip has been made visible, and not at all when it is being
    // hidden.
    if (auto* animator = performanceTip.GetBelow<Animator>(); show && animator) animator->Restart("Show");
}

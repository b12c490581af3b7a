#include "Screens/Battle/BottomBar.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/ClientSession.h"
#include "Framework/Constants.h"
#include "Framework/Signals.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Battle/Banners.h"

REGISTER_SCREEN(InGameSpawnButtonView);
REGISTER_SCREEN(InGameBottomView);

// ---- the summon ------------------------------------------------------------------------------------------------------------

void InGameSpawnButtonView::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    int cost = player ? player->GetSpawnCost() : 0, level = player ? player->SpawnUpgradeLevel.Get() : 0;
    auto points = player ? player->Point.Get() : 0.0f;
    spawnButton.Refresh({.IsNotEnough = points < static_cast<float>(cost), .IconSpritePath = PointIcon(EPointType::Point), .CountText = Format("{0}", cost), .OnClick = {this, &InGameSpawnButtonView::OnClickSpawn}});
    PercentText.SetText(level < Table::GameConfig::GetSpawnLevelMax() ? Format("Lv.{0}", level + 1) : "Lv.Max");
    float missing = cost > 0 ? 1 - std::clamp(points / static_cast<float>(cost), 0.0f, 1.0f) : 0;
    summonMask.SetWidth(originalWidth * missing);
    if (level > std::exchange(oldLevel, std::max(level, oldLevel)) && animator) animator->Restart("Show");
}

void InGameSpawnButtonView::OnClickSpawn() {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    if (auto* match = InGameController::Instance(); match && match->IsStarted) match->SpawnPlayerUnit();
}

// ---- the bar ---------------------------------------------------------------------------------------------------------------

void InGameBottomView::OnLoad() {
    const GDRole& role = OutGameClient::Role();
    std::string key(CustomDataKey::switch_high_performance);
    auto* waves = WaveController::Instance();
    if (waves && role.HasCustomData(key)) waves->SetLowPerform(role.GetCustomData(key) != "True", false);
}

void InGameBottomView::OnRefresh(const Param&) {
    RefreshPoint();
    RefreshButtons();
}

void InGameBottomView::RefreshPoint() {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    objPopulationMax.Show(player->IsFull());
    populationText.format = fmt::format("{{0}}/{}", player->GetMaxPopluation());
    populationText.Set(player->GetCount());
    pointText.SetValueEffect(player->Point);
    specialPointText.SetValueEffect(player->SpecialPoint);
    if (!TutorialController::Instance().curSessionSkip) gamblingReddotView.Show(player->SpecialPoint > 0);
    spawnButton.Refresh();
}

void InGameBottomView::RefreshButtons() {
    auto show = [](ButtonView& button, bool wanted, ButtonParam param) {
        if (wanted) button.Refresh(param);
        else button.Refresh(std::nullopt);
    };
    auto opens = [&](ButtonView& button, bool wanted, std::string_view popup, void (InGameBottomView::*click)()) {
        show(button, wanted && ScreenClass::Find(popup), {.OnClick = {this, click}});
    };
    opens(gamblingButton, Data.ShowGamblingButton, "GamblingSpawnPopup", &InGameBottomView::OnClickGambling);
    opens(upgradeButton, Data.ShowUpgradeButton, "InGameUnitUpgradePopup", &InGameBottomView::OnClickUpgrade);
    opens(mythicalButton, Data.ShowMythicalButton, "InGameMythicalUnitPopup", &InGameBottomView::OnClickMythical);
    opens(chatButton, Data.ShowChatButton, "ChatPopup", &InGameBottomView::OnClickChat);
    opens(menuButton, Data.ShowMenuButton && !ClientSession::IsTutorial(), "InGameMenuView", &InGameBottomView::OnClickMenu);

    bool fast = Loop().TimeScale() >= 2;
    fastIcon.Show(fast);
    slowIcon.Show(!fast);
    show(fastModeButton, PlayerContainer::ShowFastButton(), {.OnClick = {this, &InGameBottomView::OnClickFast}});
    show(highPeformButton, !ClientSession::IsTutorial(), {.OnClick = {this, &InGameBottomView::OnClickPerformance}});
    if (const auto* waves = WaveController::Instance()) lowImage.Show(!waves->IsLowPerform());
    spawnButton.Refresh();
}

void InGameBottomView::Toggle(std::string_view popup) {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    ViewBase& wanted = CanvasRoot::Instance()->Get(*ScreenClass::Find(popup));
    bool open = wanted.IsShow();
    CanvasRoot::Popups().CloseAll();
    if (!open) wanted.Show();
}

void InGameBottomView::OnClickFast() { InGameController::Instance()->ChangeGameSpeed(); }

// ---- how much is shown -----------------------------------------------------------------------------------------------------

void InGameBottomView::OnClickPerformance() {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    if (switched >= RealSeconds(0) && Loop().RealTime() < switched + RealSeconds(1)) return;
    switched = Loop().RealTime();
    SwitchPerformance();
}

void InGameBottomView::SwitchPerformance() {
    auto& waves = *WaveController::Instance();
    waves.SetLowPerform(!waves.IsLowPerform());
    lowImage.Show(!waves.IsLowPerform());
    Send(Role_SetCustomData{std::string(CustomDataKey::switch_high_performance), waves.IsLowPerform() ? "False" : "True"}).Detach();
}

void InGameBottomView::ShowPerformanceTip(bool show) {
    if (!WaveController::Instance()->IsLowPerform()) SwitchPerformance();
    performanceTip.Show(show);
    if (auto* animator = performanceTip.GetBelow<Animator>(); show && animator) animator->Restart("Show");
}

/*
 * Prepares the lobby for a tutorial script and restores it when a run ends short of completion.
 * Entering stops the camera drag and takes a turn in the popup queue; the layout calls decide
 * which tabs and entries show. The other helpers scroll, unlock and tap on the script's behalf and
 * suspend it until the player has followed.
 */
#include "Screens/Tutorial/TutorialLobbyBase.h"

#include "Framework/DataHelper.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "Screens/Collection/UnitInformationPopup.h"
#include "Screens/Collection/UnitTabView.h"
#include "Screens/Lobby/CamController.h"

Task<> TutorialLobbyBase::OnEnter() {
    Ref<CamController> camera = CamController::Instance();
    camera->IsDisable = true;
    // The undo belongs to run, not to a local: this coroutine returns at once, and a local would
    // switch the camera back on right here. The Ref is tested because the camera may be gone by
    // then.
    run.Add(Subscription([camera] {
        if (camera) camera->IsDisable = false;
    }));

    // The script takes the next turn of the popup queue, so that no offer opens under its lock. Input is blocked
    // between two scripts of a chain.
    auto turn = [] { return Until([] { return !TutorialRunner::IsRunningTutorial() && !Blocker::IsShow(); }); };
    // The turn must not be awaited here. It lasts until no tutorial runs, so the script would wait
    // for its own end.
    LobbyPopupScheduler::Instance().InsertQueue(turn, PopupPriority::Error, 0, true);
    co_return;
}

Task<> TutorialLobbyBase::EnterWith(LobbyLayout layout) {
    ShowLayout(layout);
    // The qualified name bypasses the override. An OnEnter that calls EnterWith would otherwise
    // call itself without end.
    return TutorialLobbyBase::OnEnter();
}

void TutorialLobbyBase::OnEnd() {
    TutorialBase::OnEnd();
    // Lobby::Page() is tested before ShowLayout because Page() throws outside the lobby.
    if (IsCompleted() || !Lobby::Page() || Loop().Quitting()) return;
    ShowLayout(LobbyLayout::Everything);
    Lobby::Refresh();  // It hides again what a beginner can't use yet.
}

LobbyPage& TutorialLobbyBase::Page() { return *LobbyPage::Current(); }

void TutorialLobbyBase::ShowLayout(LobbyLayout layout) {
    // BattleAndUnits, for example, makes all false: shop and relic are hidden, unit is shown, and
    // the red dots are muted.
    bool all = layout == LobbyLayout::Everything;
    Page().mainTabView.ShowEntries(all);
    Page().mainTabView.Redraw();
    LobbyTabMenuView& tabs = Page().tabMenuView;
    tabs.ShowTabs({.shop = all, .unit = layout != LobbyLayout::BattleOnly, .relic = all});
    tabs.Redraw();
    all ? tabs.RefreshReddot() : tabs.MuteAllReddot();
}

Subscription TutorialLobbyBase::FreezeCamera() {
    // The flag isn't counted, so two freezes must not overlap: the first to end would lift both.
    Service<DataHelper>().isMuteTouch = true;
    return Subscription([] { Service<DataHelper>().isMuteTouch = false; });
}

Task<> TutorialLobbyBase::UntilNoPopups() {
    return Until([] { return CanvasRoot::Popups().GetCount() == 0; });
}

Task<> TutorialLobbyBase::UnlockTabMenu(MainTabIndex tab) {
    // The tab's enum value indexes both the icon table and ShowTabButtons, so their order must
    // match MainTabIndex.
    auto index = static_cast<size_t>(tab);
    Ref<LobbyTabMenuView> tabs = Page().tabMenuView;
    Ref<ButtonView> button = tabs->GetButtonView(tab);
    std::string title = Ref<Node>(button->node.FindBelow("label"))->Get<Label>()->Text();
    co_await Tutorial().WaitTutorialUnlock(title, *tabs->GetButtonRoot(tab),
                                           std::string(DataHelper::TutorialLobbyIcon[index]));
    tabs->ShowTabButtons[index] = true;
    tabs->Redraw();
    if (tab != MainTabIndex::Unit) co_await Tap(*button);
}

Task<> TutorialLobbyBase::TapInList(Node& button, Component& scrollArea) {
    scrollArea.SetEnabled(false);
    // A local in the coroutine's frame, so the list scrolls again after the tap and also if the
    // script is cancelled during it.
    Subscription scrollsAgain([area = Ref(&scrollArea)] {
        if (area) area->SetEnabled(true);
    });
    co_await Tap(button);
}

Task<> TutorialLobbyBase::TapTab(MainTabIndex tab) { return Tap(*Page().tabMenuView.GetButtonView(tab)); }

Task<Ref<UnitInformationPopup>> TutorialLobbyBase::OpenUnit(bool (*qualifies)(const Table::PlayerUnit&)) {
    Ref<UnitTabView> tab = Page().unitTabView.As<UnitTabView>();
    Ref<UnitItemView> card = FirstCard(tab->unitItemViews, qualifies);
    co_await tab->MoveScroll(tab->GetLocalPosition(card->node).y - card->node.Size().y);  // It shows the whole card.
    co_await TapInList(card->node, tab->unitScroll);
    Ref<UnitInformationPopup> popup = tab->informationPopup;
    // The tap can complete before the popup is up, and the caller goes on to work inside the
    // popup.
    co_await Until([&] { return popup->IsRunning(); });
    co_return popup;
}

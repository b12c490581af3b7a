// The lobby's two chains of tutorials. After plan A's battle: the wave road's rewards and the first upgrade. At account
// level 2, in both plans: the shop's relic box and the relic tab.
#include "Data/Tables/Progress.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardController.h"
#include "Screens/Collection/RelicInformationPopup.h"
#include "Screens/Collection/RelicTabView.h"
#include "Screens/Collection/UnitInformationPopup.h"
#include "Screens/Collection/UnitTabView.h"
#include "Screens/Common/UpgradeProgress.h"
#include "Screens/Lobby/LevelUpPopup.h"
#include "Screens/Lobby/RevealPopups.h"
#include "Screens/Lobby/WaveRoad.h"
#include "Screens/Shop/ShopTabView.h"
#include "Screens/Social/RewardResultPopup.h"
#include "Screens/Tutorial/TutorialLobbyBase.h"

namespace {

using enum MainTabIndex;

constexpr int RelicLevel = 2;  // The account level that opens the whole lobby.

const GDRole& Role() { return OutGameClient::Role(); }

// ---- the wave road --------------------------------------------------------------------------------------------------

// Has the player claim the reward of one stop of the first road.
class RoadTutorial : public TutorialLobbyBase {
  protected:
    // `stop` counts the rows of the Normal group from 0.
    explicit RoadTutorial(size_t stop) : stop(stop) {}
    // Runs with the overlay locked and the camera frozen, just before the player is led to the
    // stop's reward button.
    virtual Task<> Introduce() = 0;

  private:
    Task<> OnEnter() override { return EnterWith(LobbyLayout::BattleOnly); }

    // Returns true if the reward is claimed or there is nothing to teach, and false if the claim
    // failed.
    Task<bool> OnTutorial() override {
        constexpr int Group = static_cast<int>(EWaveGroup::Normal);
        const Table::WaveRoad& row = *Table::WaveRoad::All(Group).at(stop);
        // Reads the role at each call, so the wait below notices the claim as soon as the role has
        // it.
        auto isClaimed = [&] { return Role().IsWaveRoadRewarded(Group, row.Id); };
        // The stop is out of reach if the result of the first battle was lost.
        if (isClaimed() || Role().GetOrNewWaveGroup(Group).bestWave < row.Wave) co_return true;
        // Comes before the locked overlay, so that the player can still close a popup that is
        // open.
        co_await UntilNoPopups();

        Ref<RewardResultPopup> rewards = CanvasRoot::Popups().Get<RewardResultPopup>();
        {
            // Lives only in this block: it must be gone before the wait for the reward popup,
            // which the player closes.
            auto overlay = Start(Overlay::Locked);
            auto freeze = FreezeCamera();
            co_await Introduce();
            Ref<WaveRoadRewardView> marker = Ref(Page().mainTabView.Road())->GetWaveRoadRewardView(row.Id);
            co_await Tap(marker->rewardButton);
            // Released by hand, as the overlay has to stay until the claim is through but the
            // camera doesn't.
            freeze.End();
            // The second condition ends the wait if the claim fails; isClaimed() alone would then
            // keep it waiting forever. The next line tells the two outcomes apart.
            co_await Until([&] { return isClaimed() || !marker->IsClaiming(); });
            if (!isClaimed()) co_return false;
            co_await OnSave();
            // Gives the reward popup time to appear. A popup that isn't shown yet looks the same
            // as a closed one to the wait below.
            co_await Wait(0.3);
        }
        co_await Until([&] { return !rewards->IsShow(); });
        auto overlay = Start(Overlay::Locked);
        co_await Wait(3);  // The avatar beats the stop's monster and walks on.
        // The result is the runner's own record of this step, not a plain true.
        co_return TutorialRunner::IsCompletedTutorial(TableData->Id);
    }

    const size_t stop;
};

class TutorialSample_2 final : public RoadTutorial {
  public:
    TutorialSample_2() : RoadTutorial(0) {}

  private:
    Task<> Introduce() override {
        co_await Say("tutorial_2_1_description1", LastBossName());
        co_await Say("tutorial_2_1_description2");
        co_await Say("tutorial_2_1_description3");
    }
};
REGISTER_TUTORIAL(TutorialSample_2, TutorialStep_2);

class TutorialSample_2_1 final : public RoadTutorial {
  public:
    TutorialSample_2_1() : RoadTutorial(1) {}

  private:
    // Unlocks the unit tab before the talk. The next step, TutorialSample_2_2, enters with the
    // layout that has this tab.
    Task<> Introduce() override {
        co_await UnlockTabMenu(Unit);
        co_await Wait(1);
        co_await Say("tutorial_2_2_description1");
    }
};
REGISTER_TUTORIAL(TutorialSample_2_1, TutorialStep_2_1);

// ---- the first upgrade ----------------------------------------------------------------------------------------------

class TutorialSample_2_2 final : public TutorialLobbyBase {
    Task<> OnEnter() override { return EnterWith(LobbyLayout::BattleAndUnits); }

    Task<bool> OnTutorial() override {
        constexpr int MythPoints = 5, Gold = 1000;  // What the two stops have paid.
        // The upgrade is ahead if the first myth unit is still at level 1 or lower and its points
        // are there: level 1 with 5 points counts, level 2 or 4 points doesn't.
        bool isUpgradeAhead =
            Role().GetUnitLevel(FirstMythReward.ItemId) <= 1 && Role().GetItemCount(ItemType::MythPoint) >= MythPoints;
        // Too little gold skips the step as well, but leaves the layout alone. The whole lobby
        // opens here only if no upgrade is ahead and the account has reached level 2.
        if (!isUpgradeAhead || Role().GetItemCount(ItemType::Gold) < Gold) {
            if (!isUpgradeAhead && Role().lv >= RelicLevel) ShowLayout(LobbyLayout::Everything);
            co_return true;
        }
        co_await UntilNoPopups();

        // Both last until the method returns, so the camera and the overlay hold through the whole
        // walk to the unit tab and back.
        auto freeze = FreezeCamera();
        auto overlay = Start(Overlay::Locked);
        co_await Say("tutorial_2_3_description1");
        co_await TapTab(Unit);
        co_await Say("tutorial_2_3_description2");
        co_await Say("tutorial_2_3_description3");
        if (!co_await UpgradeTheMyth()) co_return false;
        co_await Say("tutorial_2_3_description5");
        co_await TapTab(Battle);
        co_await Tap(Page().mainTabView.quickButton);
        // Sent only after the full course; the early returns above don't send it.
        EventManager::emit(GlobalSignal::Event_TutorialOver);
        co_return true;
    }

    Task<bool> UpgradeTheMyth() {  // Returns false if the upgrade failed.
        Ref<UnitInformationPopup> popup =
            co_await OpenUnit([](const Table::PlayerUnit& unit) { return unit.Id == FirstMythReward.ItemId; });
        co_await Say("tutorial_2_3_description4");
        co_await Tap(popup->upgradeButton);
        // Without this wait, the popup would be closed and the level read below while the upgrade
        // is still running.
        co_await Until([] { return !Blocker::IsShow(); });  // The upgrade blocks input.
        co_await TapToClose(popup->CloseButtonRoot, *popup);
        // The opposite of the level test in OnTutorial(), so after a failed upgrade the step still
        // finds the unit at its old level.
        co_return Role().GetUnitLevel(FirstMythReward.ItemId) > 1;
    }
};
REGISTER_TUTORIAL(TutorialSample_2_2, TutorialStep_2_2);

// ---- relics ---------------------------------------------------------------------------------------------------------

class TutorialSample_4 final : public TutorialLobbyBase {
    Task<> OnEnter() override { return EnterWith(LobbyLayout::BattleAndUnits); }

    Task<bool> OnTutorial() override {
        // Below level 2 the step isn't done yet, so it returns false. A player who already owns a
        // relic has nothing to learn here, which counts as done.
        if (Role().lv < RelicLevel) co_return false;
        if (!Role().relics.empty()) co_return true;

        auto overlay = Start(Overlay::Locked);
        co_await Wait(2);
        // The two seconds above give the level-up popup time to appear. If it hasn't by then, the
        // step ends as done, without the talk.
        Ref<LevelUpPopup> popup = CanvasRoot::Popups().Find<LevelUpPopup>();
        if (!popup || !popup->IsShow()) co_return true;
        co_await Until([&] { return popup->btn.Active(); });  // It appears with the rewards.
        co_await Wait(0.5);
        co_await TapToClose(popup->btn, *popup);
        co_await Wait(0.5);
        co_await Say("tutorial_4_1_description1");
        co_return true;
    }
};
REGISTER_TUTORIAL(TutorialSample_4, TutorialStep_4);

class TutorialSample_4_1 final : public TutorialLobbyBase {
    Task<> OnEnter() override { return EnterWith(LobbyLayout::BattleAndUnits); }

    // The box is opened only if the player has a key and no relic yet. What follows runs in every
    // case, even after a failed purchase, so the player isn't left with the reduced lobby.
    Task<bool> OnTutorial() override {
        bool isCompleted = true;
        if (Role().GetItemCount(ItemType::RelicKey) > 0 && Role().relics.empty()) {
            co_await UntilNoPopups();
            isCompleted = co_await OpenTheBox();
            if (isCompleted) co_await ShowTheRelic();
        }
        Lobby::Refresh();  // The top bar doesn't show this tutorial's reward yet.
        ShowLayout(LobbyLayout::Everything);
        // Takes the rewards out of the shared store and leaves it empty, so they aren't shown a
        // second time.
        auto rewards = std::exchange(Service<DataHelper>().TutorialRewards, {});
        if (!rewards.empty()) co_await RewardController::ShowRewardSingle(std::move(rewards));
        co_return isCompleted;
    }

    Task<bool> OpenTheBox() {  // Returns false if the purchase failed.
        Ref<GiveRelicPopup> reveal = CanvasRoot::Popups().Get<GiveRelicPopup>();
        {
            auto overlay = Start(Overlay::Locked);
            co_await UnlockTabMenu(Shop);
            co_await Wait(0.3);
            Ref<ShopTabView> shop = Page().shopTabView.As<ShopTabView>();
            // Brings the box into view first, by the cursor's height in the shop's own
            // coordinates.
            co_await shop->MoveScroll(shop->GetLocalPosition(shop->boxShopView.fishPoolCursorRoot).y);
            co_await TapInList(shop->boxShopView.specialBoxView.keyButton.node, shop->scrollRect);
            co_await Until([] { return !Blocker::IsShow(); });  // The purchase blocks input.
            // Owning a relic is the proof of the purchase. Without this exit, the wait for the
            // reveal popup could go on forever.
            if (Role().relics.empty()) co_return false;
            co_await OnSave();
            co_await Wait(2.5);
        }
        // Two waits are needed: the second alone would pass at once if the popup hadn't opened
        // yet. The overlay has ended by now, so the player can go through the reveal.
        co_await Until([&] { return reveal->IsShow(); });
        co_await Until([&] { return !reveal->IsShow(); });
        co_return true;
    }

    // Called only after OpenTheBox() has succeeded, so the player owns a relic and there is a card
    // to find.
    Task<> ShowTheRelic() {
        auto overlay = Start(Overlay::Locked);
        co_await Wait(0.3);
        co_await UnlockTabMenu(Relic);
        co_await Say("tutorial_4_2_description1");
        co_await Say("tutorial_4_2_description2");

        Ref<RelicTabView> tab = Page().relicTabView.As<RelicTabView>();
        Ref<RelicItemView> card = FirstCard(
            tab->relicItemViews, [](const Table::Relic& relic) { return UpgradeProgress::OfRelic(relic.Id).owned; });
        co_await TapInList(card->node, tab->scrollRect);
        Ref<RelicInformationPopup> popup = tab->informationPopup;
        // The card's tap opens the popup; the talk about it must not start earlier.
        co_await Until([&] { return popup->IsRunning(); });
        co_await Wait(0.3);
        co_await Say("tutorial_4_2_description3");
        co_await TapToClose(popup->CloseButtonRoot, *popup);

        co_await Wait(0.3);
        // The menu button that is unlocked next belongs to the battle tab, so the player has to be
        // back there first.
        co_await TapTab(Battle);
        co_await Wait(0.3);
        co_await Unlock("tips_more_function", Page().mainTabView.menuButton.node, "Tutorial/icon_gengduo");
    }
};
REGISTER_TUTORIAL(TutorialSample_4_1, TutorialStep_4_1);

}  // namespace

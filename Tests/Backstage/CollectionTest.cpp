// The unit and relic collections in a whole client, played by taps against the real server.
#include <gtest/gtest.h>

#include "Data/Tables/All.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Web/Faults.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Collection/RelicOpenPopup.h"
#include "Screens/Collection/SkinChangePopup.h"
#include "Screens/Collection/UnitInformationPopup.h"
#include "Screens/Collection/UnitInformationPopupOld.h"
#include "Screens/Collection/UnitTabView.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Shop/RelicProbilityPopup.h"
#include "Server/GameServer.h"
#include "Support/TestPlayer.h"

namespace {

using Ids = std::vector<int>;
using Lines = std::vector<std::string>;
using Table::UnitConfig;

// The ids are keys of the game's own tables, so the units and the skin have to exist there. The
// sorting test also relies on the order of the ids: Squirrel (1001) comes before Alarm (1003) when
// their levels are equal.
constexpr int Squirrel = 1001, Chef = 1002, Alarm = 1003, Kangaroo = 2001, Ninja = 3003;
constexpr int Lion = 5001, Queen = 5002, Caterpillar = 5004, Monkey = 5009, Dog = 5012;
// ChampionSkin belongs to Kangaroo and sits in slot #1 of its wardrobe. Ladle is a relic, and the
// box test also uses the id that follows it.
constexpr int ChampionSkin = 12001, Ladle = 10001;

// Googletest builds a new fixture for each test, so every test starts with its own world and
// player. A test usually edits the role first, then taps through the screens, and then compares
// two copies of the truth: the client's role through Count() and player.Role(), and the server's
// through OnServer(). Checking both finds a client that shows a change which the server never
// made, or the reverse.
struct CollectionTest : testing::Test {
    TestWorld world;
    TestPlayer player{world};
    // Must stay the last member: it needs the player for its initial value, and since members are
    // destroyed in reverse order, the client's loop is let go before the player and the world are
    // gone.
    UseLoop onClient{player.Do([] { return &Loop(); })};  // The tests read the client's tables and screens.

    // Replaces the whole unit list, so units that a new player starts with don't disturb the
    // counts. Relics, goods and waves stay as they were. Should an id occur twice, the later entry
    // wins.
    void OwnOnly(std::vector<GDUnit> units) {
        player.EditRole([&](GDRole& role) {
            role.units.clear();
            for (const GDUnit& unit : units) role.units[unit.id] = unit;
        });
    }
    // Runs the world for half a second first, so that requests under way can arrive. The result is
    // a copy which doesn't follow later changes, so call this again after the next action.
    GDRole OnServer() {
        world.Run(0.5);
        GDRole copy;
        player.OnServer([&](Player& server) { copy = server.role; });
        return copy;
    }
    // Reads the client's view of the role. Use OnServer() for what has really been saved.
    int Count(int item) { return player.Role().GetItemCount(item); }
    std::string Localized(std::string_view key) { return LocalizationManager::GetText(key); }
    std::string NameOf(int unit) { return Localized(Table::PlayerUnit::Get(unit)->Name); }
    std::string Info(std::string_view part) { return player.Text("UnitInformationPopup/" + std::string(part)); }

    // Finds the card by its localized name, as a player would, so the unit needs a card that can
    // be tapped in the tab.
    void OpenUnit(int unit) {
        player.Tap("LobbyTabMenuView/伙伴");
        player.Tap("UnitTabView/" + NameOf(unit));
        player.WaitFor("UnitInformationPopup");
    }
    // The back key goes to whatever is on top, not to the named popup, so nested popups have to be
    // closed from the top down. The name serves to wait for the right one to vanish. The pauses
    // keep the key and the next tap apart from what happens just before and after.
    void Close(const std::string& popup) {
        world.Run(0.5);
        player.Back();
        player.WaitUntilGone(popup);
        world.Run(0.5);
    }
    // Taps once and compares the level that is shown afterwards. For an upgrade that should be
    // refused, pass the current level.
    void Upgrade(const std::string& popup, std::string_view levelText) {
        player.Tap(popup + "/upgradeButton");
        world.Run(0.5);
        EXPECT_EQ(player.Text(popup + "/levelText"), levelText);
    }
    // Lets a reply arrive when the popup that asked for it is already hidden. The delay has to be
    // set before the tap. It is lifted right after, so that later requests aren't slowed, and the
    // 4 seconds at the end outlast its 1.5.
    void TapAndLeaveBeforeTheReply(const std::string& popup, const std::string& button) {
        world.Run(0.5);
        player.SetFault({.delay = RealSeconds(1.5)});
        player.Tap(popup + "/" + button);
        player.Do([] { CanvasRoot::Popups().GetCurrent()->Hide(); });  // Taps are blocked until the reply.
        player.SetFault({});
        world.Run(4);
    }
    // Waits until a popup opened with a Record is on top, hides it and returns a copy of its data.
    // The test fails to get past this if another popup stays on top.
    template <class Record>
    Record CloseReveal() {  // The reveals have tests of their own.
        Record shown;
        player.WaitUntil([&] {
            ViewBase* top = CanvasRoot::Popups().GetCurrent();
            // The type has to be compared before the cast below, since RecordData() is cast
            // without a check of its own. A popup that isn't running yet is left for the next try.
            if (!top || &top->RecordType() != &TypeOf<Record>() || !top->IsRunning()) return false;
            // Copied before Hide(), so that the caller doesn't depend on the data of a closed
            // popup.
            shown = *static_cast<Record*>(top->RecordData());
            top->Hide();
            return true;
        });
        world.Run(1);
        return shown;
    }
    // The result of Find() is used without a check, so the unit tab's view has to exist by now.
    static UnitTabView& UnitTab() { return *CanvasRoot::Views().Find<UnitTabView>(); }
    Ids Section(std::string_view name) {  // The units of one section of the tab, in display order.
        Ids ids;
        // Cards that exist but are switched off are skipped, as the player doesn't see them. A
        // section without visible cards gives an empty list.
        for (auto* card : UnitTab().node.FindBelow(name)->GetAllBelow<UnitItemView>()) {
            if (card->node.Active()) ids.push_back(card->Data.TableData->Id);
        }
        return ids;
    }
    // Compares the text in the bar with the server's numbers rather than the client's, so a client
    // that miscounts a price is noticed. The callers close their popups before this.
    void ExpectBarShowsTheServersGoods() {
        world.Run(2);
        GDRole server = OnServer();
        EXPECT_EQ(player.Text("LobbyPage/GoodsView#1"), std::to_string(server.GetItemCount(ItemType::Gold)));
        EXPECT_EQ(player.Text("LobbyPage/GoodsView#2"), std::to_string(server.GetItemCount(ItemType::Diamond)));
    }
};

// Grade is the first sort key and level the second, and each button reverses its own key. At first
// both ascend: Chef (level 1), Squirrel and Alarm (3), then Ninja, whose higher grade puts it last
// despite level 2. The level button turns the order within a grade, and the grade button then
// moves Ninja to the front. Equal levels keep the order of their ids both ways.
TEST_F(CollectionTest, UnitTabSortsAndTheArrowsFollowItsSections) {
    OwnOnly({{.id = Squirrel, .level = 3},
             {.id = Chef, .level = 1},
             {.id = Alarm, .level = 3},
             {.id = Kangaroo, .level = 0},
             {.id = Ninja, .level = 2}});
    player.Tap("LobbyTabMenuView/伙伴");
    world.Run(0.5);
    EXPECT_EQ(Section("ownedRoot"), (Ids{Chef, Squirrel, Alarm, Ninja}));
    // Five units were set but four are owned: Kangaroo's level 0 counts as not owned.
    EXPECT_EQ(Section("notOwnRoot").size(), Table::PlayerUnit::GetOwnable().size() - 4);
    player.Tap("levelOrderButton");
    EXPECT_EQ(Section("ownedRoot"), (Ids{Squirrel, Alarm, Chef, Ninja}));
    player.Tap("gradeOrderButton");
    EXPECT_EQ(Section("ownedRoot"), (Ids{Ninja, Squirrel, Alarm, Chef}));

    // The arrows follow the order last chosen and wrap around within the section: before Ninja,
    // the first, comes Chef, the last. Two steps forward lead over Ninja to Squirrel, never into
    // the units not owned.
    OpenUnit(Ninja);
    player.Tap("UnitInformationPopup/previous");
    EXPECT_EQ(Info("nameText"), NameOf(Chef));
    player.Tap("UnitInformationPopup/next");
    player.Tap("UnitInformationPopup/next");
    EXPECT_EQ(Info("nameText"), NameOf(Squirrel));
    Close("UnitInformationPopup");

    player.Tap("UnitTabView/mythTab");
    EXPECT_FALSE(player.Sees("UnitTabView/ownedRoot"));
    EXPECT_EQ(Section("notOwnRoot").size(), Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical).size());
    player.Tap("UnitTabView/mythPointButton");
    player.WaitFor("ItemDescriptionPopup/~神话点数");
}

// The quantity is exactly what the step from level 2 to 3 needs. One upgrade uses it up, which is
// why the dot goes out and the second tap is refused.
TEST_F(CollectionTest, UpgradeOfAUnitUpdatesStatsCountersAndDots) {
    int need = UnitConfig::GetNeedCount(EUnitGradeType::Common, 2), gold = Count(ItemType::Gold);
    OwnOnly({{.id = Squirrel, .level = 2, .quantity = need}});
    OpenUnit(Squirrel);
    EXPECT_TRUE(player.Sees("LobbyTabMenuView/unitLevelUp"));
    EXPECT_EQ(Info("status_AttackDamage/valueText"), "33");
    // The preview includes the ability that the next level unlocks: 33 + 10.2 = 43.2. Without the
    // 20% it would be 43.2 / 1.2 = 36, so the level itself adds 3 and the ability 7.2.
    EXPECT_EQ(Info("status_AttackDamage/plusValueText"), "+10.2");
    EXPECT_TRUE(player.Sees("UnitOptionView#0/upgradeRoot"));

    Upgrade("UnitInformationPopup", "Lv.3");
    EXPECT_EQ(Info("status_AttackDamage/valueText"), "43.2");  // Level 3 unlocks 20% more damage.
    EXPECT_FALSE(player.Sees("UnitOptionView#0/lockRoot") || player.Sees("LobbyTabMenuView/unitLevelUp"));

    Upgrade("UnitInformationPopup", "Lv.3");  // The button is locked now, and the server refuses.
    EXPECT_EQ(OnServer().GetUnitLevel(Squirrel), 3);
    // The cost of a single step. The refused tap must not have taken any gold.
    EXPECT_EQ(Count(ItemType::Gold), gold - UnitConfig::GetNeedGoldCost(EUnitGradeType::Common, 2));
    Close("UnitInformationPopup");
    EXPECT_EQ(player.Text("UnitTabView/ownedRoot/levelText"), "Lv.3");
    ExpectBarShowsTheServersGoods();

    // At the highest level there is no next value to preview, so the text is empty.
    OwnOnly({{.id = Squirrel, .level = UnitConfig::GetMaxLevel(EUnitGradeType::Common)}});
    OpenUnit(Squirrel);
    EXPECT_EQ(Info("status_AttackDamage/plusValueText"), "");
}

TEST_F(CollectionTest, UpgradeWithoutAnAnswerRunsOnceHoweverOftenItIsTapped) {
    // Far more units than the exact need used elsewhere, so that a shortage isn't what stops a
    // second upgrade.
    OwnOnly({{.id = Squirrel, .level = 2, .quantity = 1000}});
    OpenUnit(Squirrel);
    // The fault is set inside the server's loop, because services belong to the loop in use. The
    // flag is captured by value, so the code doesn't depend on this call's parameter.
    auto fillServersDisk = [&](bool isFull) {  // The server answers nothing that it couldn't save.
        world.OnServer([=](GameServer&) { Service<Faults>().diskIsFull = isFull; });
    };
    fillServersDisk(true);
    for (int tap = 0; tap < 3; ++tap) {
        player.Tap("UnitInformationPopup/upgradeButton");
        world.Run(65);
    }
    fillServersDisk(false);
    // Exactly one level more. Had each of the three taps counted, the unit would be at level 5.
    EXPECT_EQ(OnServer().GetUnitLevel(Squirrel), 3);
    player.WaitFor("UnitInformationPopup/Lv.3");
}

// The goods are noted before the purchase. The myth itself costs diamonds, so the gold and myth
// points missing later are what the two upgrades took, and the reset has to offer precisely these.
TEST_F(CollectionTest, MythIsBoughtUpgradedAndReset) {
    int gold = Count(ItemType::Gold), diamonds = Count(ItemType::Diamond), points = Count(ItemType::MythPoint);
    OpenUnit(Queen);
    EXPECT_FALSE(player.Sees("UnitInformationPopup/upgradeButton"));
    player.Tap("UnitInformationPopup/buyButton");
    EXPECT_EQ(CloseReveal<GiveMythicalUnitParam>().TableData->Id, Queen);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds - Table::MythicalUnit::Get(Queen)->Price);
    EXPECT_TRUE(OnServer().config.IsSeenUnit(Queen));
    // At level 1 there is nothing to give back, so the reset isn't offered.
    EXPECT_FALSE(player.Sees("UnitInformationPopup/resetButton"));

    player.Tap("UnitInformationPopup/favoriteButton");
    player.WaitFor("favoriteButton/onObject");
    Upgrade("UnitInformationPopup", "Lv.2");
    Upgrade("UnitInformationPopup", "Lv.3");
    player.Tap("UnitInformationPopup/resetButton");
    EXPECT_EQ(player.Text("UnitResetPopup/ItemView#0"), std::to_string(gold - Count(ItemType::Gold)));
    EXPECT_EQ(player.Text("UnitResetPopup/ItemView#1"), std::to_string(points - Count(ItemType::MythPoint)));
    // The first round is cancelled: the level stays at 3 and the reset popup stays open beneath
    // the question, ready for the second round.
    player.Tap("UnitResetPopup/resetButton");
    player.Tap("UnitResetSystemPopup/cancelButton");
    EXPECT_EQ(OnServer().GetUnitLevel(Queen), 3);

    player.Tap("UnitResetPopup/resetButton");
    player.Tap("UnitResetSystemPopup/confirmButton");
    player.Tap("RewardResultPopup/Btn");
    player.WaitUntilGone("RewardResultPopup");
    world.Run(2);
    // After the reward the reset popup has closed too, and the unit's popup is on top again.
    EXPECT_EQ(player.OpenScreens().back(), "UnitInformationPopup");
    EXPECT_EQ(Info("levelText"), "Lv.1");
    EXPECT_FALSE(player.Sees("UnitOptionView/upgradeRoot"));  // The next level unlocks nothing.
    EXPECT_EQ(Count(ItemType::Gold), gold);
    Close("UnitInformationPopup");
    // A reset takes back the levels, but neither the unit nor its mark as a favorite.
    EXPECT_TRUE(Has(Section("ownedRoot"), Queen) && OnServer().IsFavorite(Queen));
    EXPECT_EQ(player.Text("mythPointText"), std::to_string(points));
    EXPECT_EQ(player.Text("mythResetText"), "0");
    EXPECT_FALSE(player.Sees("mythResetButton"));
    ExpectBarShowsTheServersGoods();
}

TEST_F(CollectionTest, HurriedTapsOnAMythsCardBuyItOnlyAfterASecond) {
    OwnOnly({});
    player.Tap("LobbyTabMenuView/伙伴");
    player.Tap("mythTab");
    OpenUnit(Queen);
    world.Run(0.5);
    // Opened once just to learn where the button is. The point is copied as a value, so it can be
    // used after the popup has closed.
    const Node& button = *CanvasRoot::Popups().GetCurrent()->node.FindBelow("buyButton");
    const Vec2 finger = button.FindBelow("iconImage")->WorldCenter();  // Above another myth's card.
    Close("UnitInformationPopup");
    // A tap takes three frames, about 0.075 seconds, so with the pause the taps start some 0.375
    // seconds apart. The first opens the card. The fourth starts about 1.1 seconds after it and
    // still must not buy. The fifth and sixth, from about 1.5 seconds on, may.
    auto tapTwice = [&] {
        for (float slip : {0.0f, 0.7f}) {  // In world units. A finger never hits the same point twice.
            player.TapAt(finger + Vec2(slip, 0));
            world.Run(0.3);
        }
    };
    tapTwice();
    tapTwice();
    EXPECT_TRUE(player.Sees("UnitInformationPopup/buyButton"));
    EXPECT_TRUE(player.Role().units.empty());
    tapTwice();
    EXPECT_FALSE(OnServer().units.empty()) << "the player goes on, and means the button";
}

// Every unit and relic could be upgraded and gold is plentiful, so whichever card lies under the
// finger, unchanged gold means that the tap was ignored and not that something was lacking.
TEST_F(CollectionTest, TwoTapsOnACardBuyNoUpgradeUnseen) {
    player.EditRole([](GDRole& role) {
        for (const auto* unit : Table::PlayerUnit::GetOwnable())
            role.units[unit->Id] = {.id = unit->Id, .level = 1, .quantity = 1000};
        for (const auto& relic : Table::Relic::Items())
            role.relics[relic.Id] = {.id = relic.Id, .level = 1, .quantity = 1000};
    });
    player.SetItemCount(ItemType::Gold, 1'000'000);
    for (const auto& [tab, card] : {std::pair("LobbyTabMenuView/伙伴", "UnitTabView/UnitItemView"),
                                    {"LobbyTabMenuView/遗物", "RelicTabView/RelicItemView"}}) {
        player.Tap(tab);
        player.Tap(card);
        player.WaitFor("upgradeButton");
        world.Run(0.5);
        // This reference is used again after each Close(), so the test relies on the popup object
        // being kept and opened again for the other cards.
        ViewBase& popup = *CanvasRoot::Popups().GetCurrent();
        const Vec2 finger = popup.node.FindBelow("upgradeButton")->FindBelow("iconImage")->WorldCenter();
        const int gold = Count(ItemType::Gold);
        // The gap runs from the start of one tap to the start of the next. For 0.3 the first tap
        // takes 0.075 seconds and the world runs for the other 0.225.
        for (double gap : {0.3, 0.35, 0.45}) {
            Close(popup.Name());
            player.TapAt(finger);  // On another card. This takes three frames.
            world.Run(gap - 0.075);
            player.TapAt(finger);
            world.Run(0.5);
            EXPECT_EQ(Count(ItemType::Gold), gold) << card << " after " << gap;
        }
        // The popup from the last round has been open for about a second by now, so this tap has
        // to spend gold.
        player.TapAt(finger);
        world.Run(0.5);
        EXPECT_LT(Count(ItemType::Gold), gold) << "after a look at it, the button counts";
        Close(popup.Name());
    }
}

TEST_F(CollectionTest, OpenPopupCountsStaminaThatIsBoughtAboveIt) {
    // The unit's popup stays open beneath the stamina popup and isn't opened anew, so its counter
    // has to follow the change by itself.
    OpenUnit(Squirrel);
    player.Tap("UnitInformationPopup/GoodsView#0");
    player.Tap("StaminaPopup/adsButton");
    player.Tap("RewardResultPopup/Btn");
    player.WaitUntilGone("RewardResultPopup");
    Close("StaminaPopup");
    EXPECT_EQ(Info("GoodsView#0"), fmt::format("{}/30", OnServer().GetItemCount(ItemType::Stamina)));
}

TEST_F(CollectionTest, TabsShowRepliesThatArriveAfterTheirPopupHasClosed) {
    // The unit and the relic both have exactly enough for one upgrade, so their dots have to go
    // out once the late replies are in.
    OwnOnly({{.id = Squirrel, .level = 2, .quantity = UnitConfig::GetNeedCount(EUnitGradeType::Common, 2)}});
    player.EditRole([](GDRole& role) {
        role.relics.clear();
        role.relics[Ladle] = {.id = Ladle, .level = 1, .quantity = Table::RelicConfig::GetNeedCount(1)};
    });
    OpenUnit(Squirrel);
    TapAndLeaveBeforeTheReply("UnitInformationPopup", "upgradeButton");
    EXPECT_EQ(player.Text("UnitTabView/ownedRoot/levelText"), "Lv.3");
    EXPECT_FALSE(player.Sees("unitLevelUp"));

    OpenUnit(Queen);
    world.Run(0.5);
    // Done by hand instead of with TapAndLeaveBeforeTheReply(), because this reply opens a reveal,
    // which CloseReveal() waits for and closes.
    player.SetFault({.delay = RealSeconds(1.5)});
    player.Tap("UnitInformationPopup/buyButton");
    player.Do([] { CanvasRoot::Popups().GetCurrent()->Hide(); });  // A purchase blocks taps until the reply.
    player.SetFault({});
    CloseReveal<GiveMythicalUnitParam>();
    EXPECT_EQ(Section("ownedRoot"), (Ids{Squirrel, Queen}));

    player.Tap("LobbyTabMenuView/遗物");
    player.Tap("RelicTabView/ownedRoot/RelicItemView");
    TapAndLeaveBeforeTheReply("RelicInformationPopup", "upgradeButton");
    EXPECT_EQ(player.Text("RelicTabView/ownedRoot/levelText"), "Lv.2");
    EXPECT_FALSE(player.Sees("relicLevelUp"));
}

TEST_F(CollectionTest, DefaultSkillsLeaveOutThoseThatALevelUnlocks) {
    auto units = Table::PlayerUnit::GetOwnable();
    // Counts the skills of a unit that are locked behind a level. The unit with the most of them
    // is picked, and the assertion below stops the test if no unit has such a skill, as it would
    // then prove nothing.
    auto locked = [](auto* unit) { return std::ranges::count(unit->AllSkills(), true, &Table::Skill::IsAbilityLock); };
    const Table::PlayerUnit* unit = std::ranges::max(units, {}, locked);
    ASSERT_GT(locked(unit), 0);
    OpenUnit(unit->Id);
    UnitTab().informationPopup->RefreshDefaultSkills();
    // The list has to hold the remaining skills: with five skills of which two are locked, three
    // rows.
    auto rows = std::ssize(unit->AllSkills()) - locked(unit);
    EXPECT_EQ(UnitTab().informationPopup->node.FindBelow("passiveSkillList")->Get<ScrollArea>()->content.ChildCount(),
              static_cast<size_t>(rows));
}

TEST_F(CollectionTest, MythBehindAWaveIsRefusedWithoutARequest) {
    // Without any wave progress the purchase has to end in a toast that names wave 40.
    player.EditRole([](GDRole& role) { role.waveGroupList.clear(); });
    OpenUnit(Dog);
    player.Tap("UnitInformationPopup/buyButton");
    EXPECT_FALSE(OnServer().IsUnitOwned(Dog));
    EXPECT_EQ(Toast::LastToastText(), "在普通之路守到第 40 波，就能购买这位伙伴");
}

TEST_F(CollectionTest, UnlockWaveIsNamedOnlyUntilTheMythIsOwned) {
    constexpr int Android = 5013;  // Dog is won before its wave.
    OwnOnly({{.id = Dog, .level = 1}});
    player.EditRole([](GDRole& role) { role.waveGroupList.clear(); });
    player.Tap("LobbyTabMenuView/伙伴");
    Ids locked;
    // Goes through the cards of the whole tab, owned or not. Dog hasn't reached its wave either,
    // but since it is owned its card must no longer name one.
    for (const UnitItemView& card : UnitTab().unitItemViews)
        if (card.node.Active() && card.node.FindBelow("waveLockRoot")->Active())
            locked.push_back(card.Data.TableData->Id);
    EXPECT_EQ(locked, Ids{Android});
}

// New cards count as seen when the tab is left, not when it opens: the dot is still on while the
// unit tab is shown and goes out with the change to the relics. The relic tab is left another way,
// through the button to the shop, and has to do the same. The server must know both in the end.
TEST_F(CollectionTest, LeavingATabMarksItsNewCardsSeen) {
    OwnOnly({{.id = Lion, .level = 1}});
    player.EditRole([](GDRole& role) { role.relics[Ladle] = {.id = Ladle, .level = 1}; });
    player.Tap("LobbyTabMenuView/伙伴");
    player.WaitFor("UnitTabView/newRoot");
    EXPECT_TRUE(player.Sees("unitReddotNew"));
    player.Tap("LobbyTabMenuView/遗物");
    player.WaitFor("RelicTabView/newRoot");
    EXPECT_TRUE(player.Sees("relicReddotNew") && !player.Sees("unitReddotNew"));
    player.Tap("RelicTabView/boxButton");
    player.WaitFor("ShopTabView");
    EXPECT_FALSE(player.Sees("relicReddotNew"));
    GDRole server = OnServer();
    EXPECT_TRUE(server.config.IsSeenUnit(Lion) && server.config.IsSeenRelic(Ladle));
}

TEST_F(CollectionTest, TabStaysHiddenAfterAJumpFromItsPopup) {
    OpenUnit(Squirrel);
    player.Tap("UnitInformationPopup/GoodsView#1");
    // Long enough for the popup to finish closing, which must not bring back the unit tab behind
    // the shop.
    world.Run(1);
    EXPECT_TRUE(player.Sees("ShopTabView"));
    EXPECT_FALSE(player.Sees("UnitTabView") || player.Sees("UnitInformationPopup"));
}

TEST_F(CollectionTest, SkillTooltipOpensFromButtonsAndSwitchesTheFormIfNeeded) {
    const Table::PlayerUnit& monkey = *Table::PlayerUnit::Get(Monkey);
    // Monkey has a second form, reached through Trans, with skills of its own. One skill is taken
    // from each form.
    const Table::Skill *first = monkey.AllSkills().front(), *ofOtherForm = monkey.Trans->AllSkills().back();
    auto showSkill = [&](const Table::Skill* skill) {
        // Detach() starts the call without waiting for it, so the world has to run before the
        // result can be checked.
        UnitTab().informationPopup->ShowSkillDetail(skill).Detach();
        world.Run(0.5);
    };
    OpenUnit(Monkey);
    player.Tap("UnitInformationPopup/SkillButtonView#0");
    EXPECT_EQ(player.Text("UnitSkillDetailView"), Localized(first->Name));
    player.Tap("UnitInformationPopup/推荐站位");
    EXPECT_FALSE(player.Sees("UnitSkillDetailView"));
    // Numbers after # count from zero, so the map has exactly six blocks.
    EXPECT_TRUE(player.Sees("mapBlocks#5") && !player.Sees("mapBlocks#6"));

    // A skill that belongs to neither form is ignored, and the popup stays with the unit it shows.
    showSkill(Table::PlayerUnit::Get(Squirrel)->AllSkills().front());
    EXPECT_FALSE(player.Sees("UnitSkillDetailView"));
    EXPECT_EQ(Info("nameText"), NameOf(Monkey));
    showSkill(ofOtherForm);
    EXPECT_EQ(player.Text("UnitSkillDetailView"), Localized(ofOtherForm->Name));
    EXPECT_EQ(Info("nameText"), NameOf(monkey.Trans->Id));
}

TEST_F(CollectionTest, LinkInAnAbilityOpensItsSkill) {
    OpenUnit(Squirrel);
    world.Run(0.5);
    auto options = UnitTab().informationPopup->node.GetAllBelow<UnitOptionView>();
    Node& text = *options[1]->node.FindBelow("descriptionText");  // It begins with the link.
    // Aims 60 units right of the text's left edge at half its height, which is inside the link.
    // The point is local to the text and has to be turned into world coordinates for the finger.
    player.TapAt(text.World().Apply({text.LocalRect().min.x + 60, text.LocalRect().Center().y}));
    EXPECT_EQ(player.Text("UnitSkillDetailView"), Localized(Table::PlayerUnit::Get(Squirrel)->AllSkills()[0]->Name));
}

TEST_F(CollectionTest, SkinIsBoughtWornAndTakenOff) {
    int diamonds = Count(ItemType::Diamond);
    // Takes the id of a skin, or that of the unit itself for its plain look.
    auto portraitIs = [&](int look) {
        return UnitTab().informationPopup->node.FindBelow("iconImage")->Get<Image>()->picture ==
               Service<Assets>().Load<Picture>(Table::PlayerUnit::GetCurSkinIconPath(look));
    };
    OpenUnit(Kangaroo);
    player.Tap("skinButton");
    player.Tap("SkinChangePopup/SkinItemView#1");
    // Selecting a skin that isn't owned offers no button to wear it and doesn't mark it as seen.
    // The purchase does that.
    EXPECT_FALSE(player.Sees("ChangeButton") || player.Role().config.IsSeenSkins(ChampionSkin));
    player.Tap("SkinChangePopup/buyButton");
    EXPECT_FALSE(player.Sees("SkinBuyCheckPopup")) << "a double tap on a skin buys nothing";
    // After this short pause the same button works, so the tap before was refused only for coming
    // too soon.
    world.Run(0.3);
    player.Tap("SkinChangePopup/buyButton");
    world.Run(0.3);
    player.Tap("SkinBuyCheckPopup/buyButton");
    auto reveal = CloseReveal<GiveSkinParam>();
    EXPECT_TRUE(reveal.TableData->Id == ChampionSkin && reveal.isNew);
    EXPECT_EQ(Count(ItemType::Diamond), diamonds - reveal.TableData->Price);
    EXPECT_TRUE(OnServer().config.IsSeenSkins(ChampionSkin));
    EXPECT_FALSE(player.Sees("SkinChangePopup/redDot") || player.Sees("UnitInformationPopup/skinRedDot"));

    player.Tap("ChangeButton");
    player.WaitFor("SkinItemView#1/UsingTips");
    EXPECT_EQ(OnServer().GetUnitCurrentSkin(Kangaroo), ChampionSkin);
    EXPECT_TRUE(portraitIs(ChampionSkin));

    player.Tap("SkinChangePopup/SkinItemView#0");
    player.Tap("ChangeButton");
    player.WaitFor("SkinItemView#0/UsingTips");
    // The plain look in slot #0 is stored as skin 0, not as the unit's id.
    EXPECT_EQ(OnServer().GetUnit(Kangaroo)->curSkin, 0);
    EXPECT_TRUE(portraitIs(Kangaroo));
    Close("SkinChangePopup");
    Close("UnitInformationPopup");
    ExpectBarShowsTheServersGoods();
}

TEST_F(CollectionTest, WardrobeSelectsTheWornSkinAndClearsItsDotOnlyWhenSeen) {
    OwnOnly(
        {{.id = Kangaroo, .level = 1}, {.id = Squirrel, .level = 1}, {.id = Caterpillar, .level = 1, .quantity = 1}});
    // Kangaroo wears its skin, while Squirrel owns one without wearing it. So the wardrobe has to
    // open at slot #1 for the first and at #0 for the second.
    player.EditRole([](GDRole& role) {
        role.units[Kangaroo].skins = {ChampionSkin};
        role.units[Kangaroo].curSkin = ChampionSkin;
        role.units[Squirrel].skins = {11001};
    });
    auto openWardrobe = [&](int unit) {
        OpenUnit(unit);
        player.Tap("skinButton");
        player.WaitFor("SkinChangePopup");
    };
    // In this order, because the back key closes the popup on top.
    auto closeBoth = [&] { Close("SkinChangePopup"), Close("UnitInformationPopup"); };
    openWardrobe(Kangaroo);
    EXPECT_TRUE(player.Sees("SkinItemView#1/SelectBgOwn"));
    closeBoth();

    openWardrobe(Squirrel);
    // Opening the wardrobe isn't enough to clear the dot: the new skin lies in slot #1, and the
    // dot goes out when that is tapped.
    EXPECT_TRUE(player.Sees("SkinItemView#0/SelectBgOwn") && player.Sees("unitReddotNew"));
    player.Tap("SkinItemView#1");
    EXPECT_FALSE(player.Sees("skinRedDot") || player.Sees("unitReddotNew"));
    closeBoth();

    openWardrobe(Caterpillar);  // Its skin comes with an offer only.
    player.Tap("SkinItemView#1");
    EXPECT_TRUE(player.Sees("SkinItemView#1/offerRoot") && !player.Sees("SkinChangePopup/buyButton"));
    player.Tap("videoButton");
    player.WaitFor("SkinPreviewPopup/VideoSkill_15004");
}

TEST_F(CollectionTest, EverySkinThatCanBePreviewedHasAShowcase) {
    for (const Table::UnitSkin& skin : Table::UnitSkin::Items()) {
        // Skips skins up to Epic unless they are sold by IAP. An Epic skin sold by IAP is checked,
        // and so is anything above Epic, however it is paid for.
        if (skin.Grade <= ESkinGradeType::Epic && skin.PayType != ESkinPayType::IAP) continue;
        Open(SkinPreviewParam{skin.Id}).Detach();
        player.WaitFor(fmt::format("SkinPreviewPopup/VideoSkill_{}", skin.Id));
        world.Run(0.5);
        EXPECT_EQ(player.LookFaults(), Lines{});
        Close("SkinPreviewPopup");
    }
}

TEST_F(CollectionTest, RelicIsUpgradedFromItsTab) {
    // One relic with just enough for a single step, so that after the upgrade both dots have to be
    // gone.
    player.EditRole([](GDRole& role) {
        role.relics.clear();
        role.relics[Ladle] = {.id = Ladle, .level = 1, .quantity = Table::RelicConfig::GetNeedCount(1)};
    });
    player.Tap("LobbyTabMenuView/遗物");
    EXPECT_TRUE(player.Sees("relicLevelUp") && player.Sees("RelicTabView/upgradeReddot"));
    player.Tap("RelicTabView/ownedRoot/RelicItemView");
    // The popup shows the bare number, whereas the card in the tab writes "Lv.2".
    Upgrade("RelicInformationPopup", "2");
    EXPECT_EQ(OnServer().GetRelicLevel(Ladle), 2);
    Close("RelicInformationPopup");
    EXPECT_EQ(player.Text("RelicTabView/ownedRoot/levelText"), "Lv.2");
    EXPECT_FALSE(player.Sees("RelicTabView/upgradeReddot") || player.Sees("relicLevelUp"));
    ExpectBarShowsTheServersGoods();
}

TEST_F(CollectionTest, RelicBoxPlaysItsShowAndAddsANewCard) {
    // With no relics left, whatever the box gives is new, and the owned section has to appear
    // along with it.
    player.EditRole([](GDRole& role) { role.relics.clear(); });
    int keys = Count(ItemType::RelicKey);
    player.Tap("LobbyTabMenuView/遗物");
    EXPECT_FALSE(player.Sees("RelicTabView/ownedRoot"));
    player.Tap("RelicTabView/boxButton");
    player.Tap("BoxShopView/keyButton");
    player.WaitFor("RelicOpenPopup");
    // The back key must not cut the show short.
    player.Back();
    world.Run(1);
    EXPECT_EQ(player.OpenScreens().back(), "RelicOpenPopup");
    // The content of the box isn't known beforehand, so it is read from the reveal. at() throws if
    // there is no reward, which fails the test.
    int relic = CloseReveal<GiveRelicParam>().FixedRewards.at(0).ItemId;
    EXPECT_TRUE(OnServer().RelicIsOwned(relic) && !player.Sees("RelicOpenPopup"));

    player.Tap("LobbyTabMenuView/遗物");
    EXPECT_EQ(player.Text("RelicTabView/ownedRoot/nameText"), Localized(Table::Relic::Get(relic)->TitleName));
    EXPECT_TRUE(player.Sees("RelicTabView/ownedRoot/newRoot") && player.Sees("relicReddotNew"));
    EXPECT_EQ(player.Text("relicKeyText"), std::to_string(keys - 1));
}

TEST_F(CollectionTest, BoxResultRevealsOneByOneAndThenListsAll) {
    // Opens the result with made-up rewards and without the server, so the player's relics don't
    // change.
    auto open = [&](Ids relics) {
        RelicBoxResultParam box;
        for (int id : relics) box.FixedRewards.push_back({ItemType::Relic, id, 1});
        Open(box).Detach();
        world.Run(0.5);
    };
    auto tap = [&] { player.TapAt(player.Do([] { return CanvasRoot::Instance()->node.WorldCenter(); })); };
    // Two relics: the first tap leads to the second relic, the next one to the list. The list
    // can't be tapped away until it is complete, so the test waits for its last entry, #1.
    open({Ladle, Ladle + 1});
    tap();
    EXPECT_EQ(player.Text("relicItemView/nameText"), Localized(Table::Relic::Get(Ladle + 1)->TitleName));
    tap();
    EXPECT_FALSE(player.Sees("resultTouchPanel"));
    player.WaitFor("resultRoot/RelicItemView#1");
    player.Tap("resultTouchPanel");
    player.WaitUntilGone("RelicBoxResultPopup");

    // The same relic three times still makes three entries. Skipping goes straight to the list.
    open({Ladle, Ladle, Ladle});
    player.Tap("skipRoot");
    player.WaitFor("resultRoot/RelicItemView#2");
    tap();
    player.WaitUntilGone("RelicBoxResultPopup");

    // With a single relic there is nothing to skip or to list, and one tap closes the popup.
    open({Ladle});
    EXPECT_FALSE(player.Sees("skipRoot"));
    tap();
    player.WaitUntilGone("RelicBoxResultPopup");
}

TEST_F(CollectionTest, OddsListEveryRelicWithAnEqualShare) {
    size_t count = Table::Relic::Availiable().size();
    Open(RelicProbilityParam{}).Detach();
    EXPECT_EQ(CanvasRoot::Popups().GetCurrent()->node.GetAllBelow<RelicProbilityItemView>().size(), count);
    // The tolerance allows for a text rounded to three decimals: for 30 relics, 3.333 instead of
    // 3.33333. stod() reads the leading number and ignores what follows it.
    EXPECT_NEAR(std::stod(player.Text("RelicProbilityPopup/chanceText")), 100.0 / static_cast<double>(count), 0.0005);
}

TEST_F(CollectionTest, PlainUnitPopupSwitchesTabsAndUpgrades) {
    const Table::PlayerUnit& ninja = *Table::PlayerUnit::Get(Ninja);
    OwnOnly({{.id = Ninja, .level = 1, .quantity = 5}});
    Open(UnitInformationOldParam{&ninja}).Detach();
    // The second skill is chosen before the upgrade, to show that the refresh afterwards keeps the
    // choice instead of going back to the first.
    player.Tap("UnitInformationPopupOld/SkillButtonView#1");
    Upgrade("UnitInformationPopupOld", "2");
    EXPECT_EQ(player.Text("descriptionTitleText"), Localized(ninja.AllSkills()[1]->Name));
    player.Tap("infoButton");
    EXPECT_EQ(player.Text("descriptionTitleText"), "[介绍]");
}

}  // namespace

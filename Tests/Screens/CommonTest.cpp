// The widgets that show items, currencies, units and players.
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Players.h"
#include "Engine/Motion/Tween.h"
#include "Engine/Web/WebServer.h"
#include "Framework/Settings.h"
#include "Framework/Ui/ScreenTest.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ProfileView.h"
#include "Screens/Common/RelicItemView.h"
#include "Screens/Common/SkillButtonView.h"
#include "Screens/Common/SkinItemView.h"
#include "Screens/Common/UnitItemView.h"
#include "Sheets/Sheets.h"

namespace {

// Fixture shared by the tests below. It fills small sheets and a signed-in role, then offers
// helpers that read a view by node name. Tests change the role directly, so a view shows the
// change after a refresh, a redraw or a signal. Googletest builds a new fixture for each test, so
// edits to the role do not carry over.
struct CommonTest : ScreenTest {
    // Simulated time, which moves when Seconds() adds to it. Starting from a fixed moment keeps
    // the countdown texts the same on each run.
    DateTime now = DateTime::FromUnixSeconds(1'700'000'000).ToChina();
    // Bound while members are initialized, so the login is done before the constructor body fills
    // role.items. LogIn() installs a new DataRoot, so calling it again later would leave this
    // reference on the earlier role.
    GDRole& role = LogIn();

    CommonTest() {
        // The calculator gets a function rather than a value, so it sees each later change to now.
        ResetCalculator::Initialize([this] { return now; });
        // Columns are split by tabs and rows by newlines. Row 301 has sub ids and a {0} in its
        // icon path, which the sub id fills. Row 303 holds the text that the tooltip test expects
        // for item 301 with sub id 2.
        UseSheet(
            "Item",
            "Id\tHasSubId\tName\tDescription\tIconImageName\tHighQualityIcon\n"
            "1\t\tstamina\tto "
            "play\tItem/stamina\tstamina\n101\t\tgold\t\tItem/gold\tgold\n102\t\tgem\tshiny\tItem/diamond\tdiamond\n"
            "301\ttrue\tticket\tone of many\tItem/box_{0}\tbox_1\n303\t\tthe third\ta box\tItem/box_3\tbox_3\n"
            "1000\t\trelic\t\tItem/relic\trelic\n2000\t\tunit\t\tItem/unit\tunit\n");
        UseSheet("ChargeItem", "Id\tCooltime\tChargeCount\tMaxCount\n1\t600\t1\t30\n");
        UseSheet("PlayerUnit",
                 "Id\tName\tGrade\tUnlockType\tUnlockParams\n1001\tarcher\tCommon\n5001\tlion\tMythical\n4002\tlate\tLe"
                 "gend\tWaveClear\t1|20\n");
        UseSheet("MythicalUnit", "Id\tPrice\n5001\t800\n");
        // Lists are indexed by level: 2|4 means two copies at level 1 and four at level 2. Two
        // entries therefore make level 3 the maximum, which the card tests rely on.
        UseSheet("UnitConfig",
                 "CommonUpgradeNeedCount\t2|4\nCommonUpgradeNeedGoldCost\t100|200\nMythicalUpgradeNeedCount\t10|"
                 "20\nMythicalUpgradeNeedGoldCost\t500|900\n");
        UseSheet("Relic", "Id\tTitleName\n7\tcrown\n");
        UseSheet("RelicConfig", "UpgradeNeedCount\t2|4\nUpgradeNeedGoldCost\t100|200\n");
        UseSheet("UnitSkin", "Id\tUnitId\tPrice\tGrade\tName\n10011\t1001\t300\tLegend\tred hat\n");
        UseSheet("Skill", "Id\tSkillType\n1\tActive\n2\tPassive\n");
        // Linking comes after the sheets are in place, because it looks at their rows. A mistake
        // in the sheet text above shows up here as a message instead of as a puzzling failure in a
        // test.
        for (auto* table : {&Table::ChargeItem::Describe(), &Table::Item::Describe(), &Table::MythicalUnit::Describe(),
                            &Table::PlayerUnit::Describe()}) {
            std::string problems;
            table->link(problems);
            EXPECT_EQ(problems, "");
        }
        // The amounts are chosen for the tests. Stamina was last reset 580 seconds ago with a
        // cooltime of 600, so 20 seconds remain. Gold at 150 covers a cost of 100 but not 200.
        // Item 104 supplies the 7 in the mythical card's gauge.
        role.items = {{1, {.id = 1, .quantity = 25, .lastResetTime = now.UnixSeconds() - 580}},
                      {101, {.id = 101, .quantity = 150}},
                      {104, {.id = 104, .quantity = 7}}};
    }
    static GDRole& LogIn() {
        OutGameClient::Instance().root = std::make_shared<DataRoot>();
        return OutGameClient::Role();
    }
    // Advances in steps of 25 ms and moves the clock before the frames run, so views that compare
    // times see the new moment in the same step. Calling Frames() alone leaves now where it is.
    void Seconds(double time) {
        for (; time > 0; time -= 0.025) now = now + TimeSpan::Seconds(0.025), Frames();
    }
    // Returns "?" when the node or its label does not exist and an empty string when the label is
    // inactive. A misspelled name therefore cannot pass for a hidden text.
    static std::string Text(const Component& view, std::string_view name) {
        Node* node = view.node.FindBelow(name);
        Label* label = node ? node->GetBelow<Label>() : nullptr;
        return !label ? "?" : label->node.Active() ? label->Text() : "";
    }
    // The node must exist, since the result of the search is used without a check. It reports the
    // state of that one node, not whether a label below it is visible.
    static bool Shown(const Component& view, std::string_view name) { return view.node.FindBelow(name)->Active(); }
    // An image that is switched off does not count, even if it still holds the expected picture.
    static bool Shows(const Component& view, std::string_view name, std::string_view picture) {
        Image* image = view.node.FindBelow(name)->Get<Image>();
        return image->Enabled() && image->picture == LoadPicture(picture);
    }
};

using GoodsTest = CommonTest;
using ItemsTest = CommonTest;
using CardsTest = CommonTest;

// ---- currencies -----------------------------------------------------------------------------------------------------

TEST_F(GoodsTest, StaminaRecharges) {
    int recovered = 0;
    // The refill happens in this handler, so the later 26/30 depends on the signal being raised
    // when the countdown runs out.
    EventManager::Of(GlobalSignal::Event_Recover_Stamina).Add([&] { ++recovered, role.items[1].Refill(); });
    auto& counter = canvas.Get<GoodsView>();
    counter.Show({1});
    EXPECT_EQ(Text(counter, "valueText"), "25/30");
    // 20 seconds were left, so 10 remain.
    Seconds(10);
    EXPECT_EQ(Text(counter, "remainingTimeText"), "00:10");
    // This passes the end by about one second. The next countdown starts from 600, so it already
    // reads just under ten minutes, hence the check for "09:".
    Seconds(11);
    EXPECT_EQ(recovered, 1);
    EXPECT_EQ(Text(counter, "valueText"), "26/30");
    EXPECT_EQ(Text(counter, "remainingTimeText").substr(0, 3), "09:");
    // At the maximum of 30 there is nothing left to recharge, so the countdown disappears. Writing
    // to the role raises no signal, so the counter is redrawn by hand.
    role.items[1].quantity = 30;
    counter.Redraw();
    EXPECT_FALSE(Shown(counter, "remainingTimeText"));
}

TEST_F(GoodsTest, CountersFollowCurrencyChanges) {
    auto& bar = canvas.Get<TopGoodsView>();
    bar.Show({{101, 1}});
    // This is the first of the bar's three counters. The bar was given one currency, and the third
    // counter is checked to be inactive.
    const GoodsView& gold = *bar.node.GetBelow<GoodsView>();
    EXPECT_EQ(bar.node.GetAllBelow<GoodsView>().size(), 3u);
    EXPECT_FALSE(bar.node.GetAllBelow<GoodsView>()[2]->node.Active());
    EXPECT_EQ(&bar.GetGoodsTransform(101), gold.node.FindBelow("iconImage"));
    // Item 102 is not on the bar, yet the lookup still returns a usable node, a placeholder with
    // its own name.
    EXPECT_EQ(bar.GetGoodsTransform(102).name, "emptyDiamond");

    role.items[101].quantity = 950;
    // The signal names item 1, so the gold counter must keep its old 150 although the role already
    // holds 950.
    EventManager::emit(GlobalSignal::Event_Goods_Changed, 1);
    Seconds(0.2);
    EXPECT_EQ(Text(gold, "valueText"), "150");
    // The matching id starts an animated count. After 0.2 seconds it has not arrived, and after
    // 0.7 seconds in total it shows 950.
    EventManager::emit(GlobalSignal::Event_Goods_Changed, 101);
    Seconds(0.2);
    EXPECT_NE(Text(gold, "valueText"), "950");  // Still counting.
    Seconds(0.5);
    EXPECT_EQ(Text(gold, "valueText"), "950");

    int taps = 0;
    // The callback is registered by item id, not on the view, and the counter's button finds it
    // through the id it shows.
    GoodsParam::OnClick(101) = [&] { ++taps; };
    gold.node.Get<Button>()->Click();
    EXPECT_EQ(taps, 1);
}

// ---- items ----------------------------------------------------------------------------------------------------------

TEST_F(ItemsTest, NamesAndIconsComeFromTheTables) {
    // The item's second number is the sub id. With 301 and 2 the small icon becomes box_2, while
    // the large one stays box_1 from the row. Relic 8 has no row, so its name and icon are empty,
    // but the large icon still comes from item 1000. Item 555 has no row at all, so all three
    // texts are empty.
    struct Case {
        ItemParam item;
        const char *name, *icon, *large;
    } cases[] = {
        {{101, 0, 5}, "gold", "Icon/Item/gold", "Icon/HighQualityItem/gold"},
        {{301, 2, 1}, "ticket", "Icon/Item/box_2", "Icon/HighQualityItem/box_1"},
        {{1000, 7, 1}, "crown", "Icon/Relic/icon_relic_7", "Icon/HighQualityItem/relic"},
        {{1000, 8, 1}, "", "", "Icon/HighQualityItem/relic"},
        {{2000, 1001, 1}, "archer", "Icon/PlayerUnit/icon_player_unit_1001", "Icon/HighQualityItem/unit"},
        {{555, 0, 1}, "", "", ""},
    };
    for (const auto& [item, name, icon, large] : cases) {
        EXPECT_EQ(item.NameText(), name);
        EXPECT_EQ(item.IconPath(), icon);
        EXPECT_EQ(item.HighQualityIconPath(), large);
    }
    // A count may be a number or a finished text such as "3/10", which is passed through
    // unchanged.
    EXPECT_EQ(ItemParam::MakeParam(101, 20).CountText(), "20");
    EXPECT_EQ(ItemParam::MakeParam(101, "3/10").CountText(), "3/10");
}

TEST_F(ItemsTest, RewardShowsTheCardForItsType) {
    auto& reward = canvas.Get<ItemResourceView>();
    // Joins the names of the active cards, so an expected value of one name also proves that no
    // other card was left on.
    auto shown = [&] {
        std::string names;
        for (const auto& card : reward.node.FindBelow("cards")->Children())
            if (card->Active()) names += card->name + " ";
        return names;
    };
    // One view is reused for all rows, so each refresh must also hide the previous card. The last
    // row depends on this: type 3000 has no card, and the ItemView from the row before must go
    // away.
    for (auto [type, id, card] : {std::tuple(101, 0, "ItemView "),
                                  {1000, 7, "RelicItemView "},
                                  {2000, 1001, "UnitItemView "},
                                  {2001, 10011, "SkinItemView "},
                                  {3001, 1, "HeadFrameItemView "},
                                  {102, 0, "ItemView "},
                                  {3000, 1, ""}}) {
        reward.Refresh(ItemResourceViewParam::FromFixedReward({type, id, 3}));
        EXPECT_EQ(shown(), card);
    }
    reward.Refresh(ItemResourceViewParam::FromFixedReward({102, 0, 40}));
    EXPECT_TRUE(Shows(reward, "iconImage", "Icon/HighQualityItem/diamond"));
    EXPECT_EQ(Text(reward, "countText"), "40");
}

TEST_F(ItemsTest, TapShowsTooltipUntilTheNextPress) {
    int taps = 0;
    auto& reward = canvas.Get<ItemResourceView>();
    reward.Refresh({.ItemParam = {301, 2, 1}, .OnClick = [&] { ++taps; }});
    // Moves the card off centre, because the tooltip's place depends on it: its root is expected
    // at a quarter of the camera's width.
    reward.node.SetPosition(Vec2(500, 0));
    Frames(2);
    auto& fade = reward.node.GetOrAdd<TransparencyGroup>();
    // At half opacity the tap still reaches OnClick but opens no tooltip.
    fade.opacity = 0.5f;
    Service<Pointer>().Click(reward.node);
    Frames(3);
    EXPECT_EQ(taps, 1);
    EXPECT_FALSE(canvas.views.Find<ItemDescriptionPopup>());  // The card is still fading in.
    fade.opacity = 1;
    Service<Pointer>().Click(reward.node);
    Frames(3);
    auto* tip = canvas.views.Find<ItemDescriptionPopup>();
    ASSERT_TRUE(tip && tip->IsShow());
    // The item is 301 with sub id 2, but the name and description are those of row 303.
    EXPECT_EQ(Text(*tip, "descriptionText"), "<color=#AB6000>[the third]</color> a box");
    EXPECT_FLOAT_EQ(tip->node.Find("root")->WorldPosition().x, camera.Get<Camera>()->WorldSize().x / 4);

    bool closed = false;
    // The returned task ends when the tooltip closes, not when it opens. Thirty frames without a
    // press must therefore leave it waiting, and a press at an unrelated point finishes it.
    auto waiting = Start([&]() -> Task<> { co_await ShowItemDescription({102, 0, 1}, {0, 0}), closed = true; });
    Frames(30);
    EXPECT_FALSE(closed);
    Service<Pointer>().Press(Vec2(5, 5));
    Frames(2);
    EXPECT_TRUE(closed);
    EXPECT_FALSE(tip->IsShow());
    ShowItemDescription({101, 0, 1}, {0, 0}).Detach();  // Gold has no description.
    EXPECT_FALSE(tip->IsShow());
}

TEST_F(ItemsTest, ARewardIsMultiplied) {
    auto& item = canvas.Get<ItemView>();
    item.Refresh({.CountText = "100"});
    // The new amount equals the current one, a ratio of 1, so the roulette stays hidden.
    item.Play(100, 1, 0.5f);
    EXPECT_FALSE(Shown(item, "rouletteRewardRoot"));
    // 150 against the shown 100 gives x1.5. The count still reads 100 after 0.2 seconds and has
    // reached 150 after one second, which is the sum of the two times passed.
    item.Play(150, 0.5f, 0.5f);
    EXPECT_EQ(Text(item, "rouletteRatioText"), "x1.5");
    Seconds(0.2);
    EXPECT_EQ(Text(item, "countText"), "100");
    Seconds(0.8);
    EXPECT_EQ(Text(item, "countText"), "150");
    // Initializing again removes what the roulette left on screen, so the view can be reused.
    item.initialize();
    EXPECT_FALSE(Shown(item, "rouletteRewardRoot"));
}

// ---- cards ----------------------------------------------------------------------------------------------------------

TEST_F(CardsTest, UnitCardShowsLevelAndCopies) {
    auto& card = canvas.Get<UnitItemView>();
    // Packs the card into one line: level, copies, then "^" before the copies if the ready gauge
    // is the active one. Text() gives an empty string for the inactive gauge, so "Lv.2 ^5/4" means
    // ready and "Lv.2 5/4" means not ready.
    auto show = [&](UnitItemParam param) {
        card.Refresh(param);
        std::string gauge = Text(card, "PosGaugeView"), ready = Text(card, "ActiveGaugeView");
        return Text(card, "levelText") + " " + gauge + (ready.empty() ? "" : "^" + ready) +
               (Shown(card, "lockView") ? " locked" : "");
    };
    UnitItemParam archer{.TableData = Table::PlayerUnit::Get(1001)}, lion{.TableData = Table::PlayerUnit::Get(5001)};
    EXPECT_EQ(show(archer), "Lv.1 0/2 locked");
    // An entry at level 0 counts as not owned, and the card looks the same as with no entry.
    role.units[1001] = {.id = 1001, .level = 0};
    EXPECT_EQ(show(archer), "Lv.1 0/2 locked");
    role.units[1001] = {.id = 1001, .level = 2, .quantity = 3};
    EXPECT_EQ(show(archer), "Lv.2 3/4");
    role.units[1001].quantity = 5;
    EXPECT_EQ(show(archer), "Lv.2 5/4");  // Not enough gold.
    // Level 2 needs 4 copies and 200 gold. The copies were already enough, so raising gold from
    // 150 to 200 is what switches the gauge.
    role.items[101].quantity = 200;
    EXPECT_EQ(show(archer), "Lv.2 ^5/4");
    role.units[1001].level = 3;
    EXPECT_EQ(show(archer), "Lv.3 Max");
    EXPECT_TRUE(Shows(card, "iconImage", "Icon/PlayerUnit/icon_1001_uiprofile"));

    // The 99 copies must be ignored: the gauge shows the 7 of item 104 against the 10 from the
    // mythical list.
    role.units[5001] = {.id = 5001, .level = 1, .quantity = 99};
    EXPECT_EQ(show(lion), "Lv.1 7/10");  // Counts myth points.
    // Showing the price blanks both level and gauge, which leaves just the space that joins them.
    lion.isShowPrice = true;
    EXPECT_EQ(show(lion), " ");
    EXPECT_EQ(Text(card, "mythPriceText"), "800");

    show({.TableData = Table::PlayerUnit::Get(4002), .IsNew = true, .GiveCount = 3});
    EXPECT_EQ(Text(card, "giveCountText"), "3");
    EXPECT_TRUE(Shown(card, "newRoot") && Shown(card, "waveLockText"));
    // Group 1 with best wave 20 meets the unit's unlock parameters 1|20.
    role.waveGroupList = {{.waveGroup = 1, .bestWave = 20}};
    // The skin id replaces the unit id in the icon path, giving 40021 instead of 4002.
    show({.TableData = Table::PlayerUnit::Get(4002), .IsThumbnail = true, .IsSkin = true, .skinId = 40021});
    EXPECT_FALSE(Shown(card, "newRoot") || Shown(card, "waveLockText"));
    EXPECT_TRUE(Shows(card, "iconImage", "Icon/PlayerUnit/icon_player_unit_40021"));
}

TEST_F(CardsTest, RelicCardShowsLevelAndCopies) {
    auto& card = canvas.Get<RelicItemView>();
    // Here "^" at the end stands for the red dot, which needs both copies and gold. With 2 of 2
    // copies it shows at 150 gold and goes away at 50, since level 1 costs 100.
    auto show = [&] {
        card.Refresh({.TableData = Table::Relic::Get(7)});
        return Text(card, "levelText") + " " + Text(card, "gaugeView") + (Shown(card, "lockRoot") ? " locked" : "") +
               (Shown(card, "upgradeReddot") ? "^" : "");
    };
    EXPECT_EQ(show(), "Lv.1 0/2 locked");
    role.relics[7] = {.id = 7, .level = 1, .quantity = 2};
    EXPECT_EQ(show(), "Lv.1 2/2^");
    role.items[101].quantity = 50;
    EXPECT_EQ(show(), "Lv.1 2/2");
    role.relics[7].level = 3;
    EXPECT_EQ(show(), "Lv.3 Max");
}

TEST_F(CardsTest, SkinCardShowsPurchaseAndEquipState) {
    auto& card = canvas.Get<SkinItemView>();
    // Lists the visible parts in the order of the array, so the expected strings must keep that
    // order. The unit id is set here for each call.
    auto show = [&](SkinItemParam param) {
        param.unitId = 1001;
        card.Refresh(param);
        std::string parts;
        for (const char* part : {"priceRoot", "Lock", "UsingTips", "SelectBg", "SelectBgOwn", "redDot", "videoButton",
                                 "buyButton", "nameText"}) {
            if (Shown(card, part)) parts += std::string(part) + " ";
        }
        return parts;
    };
    SkinItemParam skin{.TableData = Table::UnitSkin::Get(10011)}, chosen{.TableData = skin.TableData, .isSelect = true};
    EXPECT_EQ(show(skin), "priceRoot Lock nameText ");
    EXPECT_EQ(show(chosen), "priceRoot Lock SelectBgOwn videoButton nameText ");  // The player must own the unit first.
    role.units[1001] = {.id = 1001, .level = 1};
    EXPECT_EQ(show(chosen), "priceRoot Lock SelectBg videoButton buyButton ");
    // With no skin set on the unit, the original one counts as worn.
    EXPECT_EQ(show({.isOriginSkin = true}), "UsingTips nameText ");
    // Owning the skin removes the price and the lock. The red dot appears because the skin is not
    // yet in seenSkinList.
    role.units[1001].skins = {10011};
    EXPECT_EQ(show(chosen), "SelectBgOwn redDot videoButton nameText ");
    role.units[1001].curSkin = 10011;
    role.config.seenSkinList = {10011};
    EXPECT_EQ(show(skin), "UsingTips nameText ");
}

TEST_F(CardsTest, ASkillIsLockedUntilItsLevel) {
    // The button receives the address of this table, so the table is kept alive for the whole
    // test.
    Table::PlayerUnitAbility abilities;
    abilities.Abilities[0] = {.Type = EAbilityType::AttackSpeed, .Level = 3};
    abilities.Abilities[1] = {.Type = EAbilityType::SkillUnlock, .Level = 6, .Values = {1}};
    auto& button = canvas.Get<SkillButtonView>();
    // Level 5 is below the required 6, so the button is locked and names that level. The ability
    // unlocks skill 1, an active one, which turns on specialRoot. Index 0 needs level 3 and is
    // therefore open.
    button.Refresh({.Level = 5, .AbilityTable = &abilities, .AbilityIndex = 1});
    EXPECT_EQ(Text(button, "unlockLevel"), "Lv.6");
    EXPECT_TRUE(Shown(button, "lockRoot") && Shown(button, "specialRoot"));
    button.Refresh({.Level = 5, .AbilityTable = &abilities, .AbilityIndex = 0});
    EXPECT_FALSE(Shown(button, "lockRoot") || Shown(button, "specialRoot"));
    // A button made straight from a skill takes its lock from the argument and has no level to
    // show. Skill 2 is passive, so specialRoot stays off.
    button.Refresh(SkillButtonParam::MakeSkill(Table::Skill::Get(2), true, {}));
    EXPECT_TRUE(Shown(button, "lockRoot"));
    EXPECT_FALSE(Shown(button, "unlockLevel") || Shown(button, "specialRoot"));
}

TEST_F(CardsTest, ProfileShowsNameAvatarAndFrame) {
    UseSheet("Profile", "Id\tName\n110010\tprofile_name0\n200001\tprofile_name0\n");
    // The limit is in seconds: 90000 is 86400 plus 3600, shown as one day and one hour.
    UseSheet("ProfileFrame", "Id\tGradeType\tName\tLimitTime\n2\tLimit\tprofile_frame_2\t90000\n");
    auto& profile = canvas.Get<ProfileView>();
    profile.Refresh({.Nickname = "<b>x",
                     .Level = 7,
                     .ProfileId = 110010,
                     .ProfileFrameId = 2,
                     .IsVIP = true,
                     .isOpenFromRankPage = true});
    // The name is shown as typed, with its tag left in as plain characters.
    EXPECT_EQ(Text(profile, "nameText"), "<b>x");
    EXPECT_EQ(Text(profile, "limitTime"), "1天1时");
    EXPECT_TRUE(Shows(profile, "iconImage", "Icon/PlayerUnit/icon_profile_110010"));
    EXPECT_TRUE(Shows(profile, "frameImage", "Icon/ProfileFrame/profile_frame_2"));
    EXPECT_TRUE(Shown(profile, "vipRoot") && !Shown(profile, "vvipRoot"));
    EXPECT_FALSE(profile.node.Get<TransparencyGroup>()->interactable);
    // Leaving out the frame id means no change, unlike the -1 below, which takes the frame off.
    profile.Refresh({.ProfileId = 110010});
    EXPECT_TRUE(Shown(profile, "frameImage"));  // The frame is kept.
    EXPECT_TRUE(profile.node.Get<TransparencyGroup>()->interactable);
    profile.Refresh(LookOf(GDSimpleRole{.frameId = -1}));  // A player who wears none.
    EXPECT_FALSE(Shown(profile, "frameImage"));
    // Puts a frame back first, so that the next refresh has something to hide. An unknown avatar
    // id falls back to 200001, and an unknown frame id shows no frame.
    profile.Refresh({.ProfileId = 110010, .ProfileFrameId = 2});
    profile.Refresh({.ProfileId = 77, .ProfileFrameId = 77});  // Ids from a newer client.
    EXPECT_TRUE(Shows(profile, "iconImage", "Icon/PlayerUnit/icon_profile_200001"));
    EXPECT_FALSE(Shown(profile, "frameImage"));
}

TEST_F(CardsTest, CustomAvatarsComeFromTrustedHostsAndTheLastRequestWins) {
    Own<WebServer> web = Make<WebServer>();
    int requests = 0, answers = 0;
    // The picture's side tells the answers apart: 2 for the slow path, 3 for the other. The slow
    // request waits until another has been answered, which fixes the order without relying on
    // timing.
    web->On("/", [&](HttpRequest request) -> Task<HttpReply> {
        ++requests;
        int side = request.path == "/slow" ? 2 : 3;
        if (side == 2) co_await Until([&] { return answers > 0; });
        ++answers;
        co_return HttpReply{.body = EncodePng(side, side, std::vector<uint32_t>(size_t(side * side), 0xFF0000FF))};
    });
    std::string site = fmt::format("http://127.0.0.1:{}", web->Port());
    // The local host is not in the list yet. In the second URL the text before "@" is user
    // information, so the host is the part after it. The third host merely ends with the same
    // letters. All three loads must finish at once.
    for (std::string url : {site + "/a", std::string("https://avatars.tumblewarden.example:1@other.example/a"),
                            std::string("https://notavatars.tumblewarden.example/a")})
        EXPECT_TRUE(LoadAvatar(url).Finished()) << url;

    Settings<AvatarSettings>().hosts = {"127.0.0.1"};
    auto& profile = canvas.Get<ProfileView>();
    profile.Refresh({.AvatarUrl = site + "/slow"});
    profile.Refresh({.AvatarUrl = site + "/fast"});
    // These ask for the same two URLs again to learn when they are done. The count of 2 requests
    // shows that they add no traffic of their own.
    auto slow = LoadAvatar(site + "/slow"), fast = LoadAvatar(site + "/fast");
    while (!slow.Finished() || !fast.Finished()) loop.Step(RealMs(1)), usleep(200);  // The sockets are real.
    // One more step lets the view react to the finished loads.
    loop.Step(RealMs(1));
    EXPECT_EQ(requests, 2);
    EXPECT_TRUE(Shown(profile, "wxAvatar"));
    // A side of 3 means the later request won, although the slow answer arrived last.
    EXPECT_EQ(profile.node.Find("wxAvatar")->Get<Image>()->PreferredSize(), Vec2(3, 3));
    profile.Refresh(ProfileParam{});
    EXPECT_FALSE(Shown(profile, "wxAvatar"));
}

}  // namespace

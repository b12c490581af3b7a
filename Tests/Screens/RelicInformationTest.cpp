// The relic popup with the game's tables. The test plays the server: it applies an upgrade or refuses it.
#include <gtest/gtest.h>

#include "Data/RowInJson.h"
#include "Data/Tables/Collection.h"
#include "Engine/Assets/Assets.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "Looking.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Collection/RelicInformationPopup.h"

namespace {

// Each test opens the popup through Show, works it with Tap, and reads the result from the node
// tree. Commands go to the answer function below, which changes the same role that the popup draws
// from, and their names are kept in sent.
struct RelicInformationTest : testing::Test {
    static constexpr int Ladle = 10001, Watch = 10002,
                         Bed = 10003;  // The ladle gives 3% attack, and 1% more per level.
    MainLoop loop;
    Ref<RelicInformationPopup> popup;
    std::vector<std::string> sent;

    RelicInformationTest() {
        Service<Assets>().AddContent();
        Rehearsal();
        Role().relics.clear();
        // The quantity is exactly what one upgrade from level 1 costs, so a second upgrade has to
        // be refused.
        Role().relics[Ladle] = {.id = Ladle, .level = 1, .quantity = Table::RelicConfig::GetNeedCount(1)};
        Sender::Default().answer = [this](const std::string& command, std::string_view) {
            sent.push_back(command);
            if (command == WireName<Relic_Upgrade>()) {
                if (!Role().RelicCanUpgrade(Ladle)) return ServerMsg{.cmd = command, .code = 5000, .error = "too few"};
                // The new record leaves the quantity at its default, which is why the gauge starts
                // again from 0 at level 2.
                Role().relics[Ladle] = {.id = Ladle, .level = 2};
            }
            return ServerMsg{.cmd = command, .body = BinaryOf(std::string(EmptyRecord))};
        };
    }
    static GDRole& Role() { return OutGameClient::Role(); }
    // Twenty frames of 25 ms make half a second.
    void Run(int frames = 20) {
        while (frames-- > 0) loop.Step(RealMs(25));
    }
    // Opening is detached because the test does not wait for the popup's result; the popup is
    // looked up right after, so it must exist before the first frame runs.
    void Show(int id, bool withButton = true) {
        Open(RelicInformationParam{
                 .TableData = Table::Relic::Get(id), .ShowButton = withButton, .ShowQuickArrows = true})
            .Detach();
        popup = CanvasRoot::Popups().Find<RelicInformationPopup>();
        Run();
    }
    void Tap(std::string_view name) {
        Service<Pointer>().Click(Part(*popup, name));
        Run();
    }
    const ButtonParam& UpgradeButton() { return Part(*popup, "upgradeButton").Get<ButtonView>()->Data; }
};

TEST_F(RelicInformationTest, UpgradeRedrawsAndARefusalShowsTheServersText) {
    Show(Ladle);
    EXPECT_TRUE(Seen(*popup, "upgradeRoot"));
    // Level 1 gives 3%, and the green part previews the 1% that the next level adds.
    EXPECT_TRUE(Text(*popup, "descriptionText").contains("3%<color=#27981B>(+1%)</color>"));
    Tap("upgradeButton");
    EXPECT_EQ(Text(*popup, "levelText"), "2");
    EXPECT_EQ(Text(*popup, "gaugeView"), fmt::format("0/{}", Table::RelicConfig::GetNeedCount(2)));
    EXPECT_TRUE(Seen(*popup, "upgradeEffect") && UpgradeButton().IsLock && !Seen(*popup, "upgradeRoot"));
    // Another second lets the effect of the first upgrade end, so the check below can tell that
    // the refused one did not play it.
    Run(40);
    // The button is drawn locked but still sends the command, and the toast then shows the text of
    // the refusal.
    Tap("upgradeButton");
    EXPECT_EQ(Toast::LastToastText(), "too few");
    EXPECT_FALSE(Seen(*popup, "upgradeEffect"));
}

TEST_F(RelicInformationTest, ButtonFollowsOwnershipLevelAndGold) {
    Role().items[ItemType::Gold].quantity = 0;
    Show(Ladle);
    EXPECT_TRUE(UpgradeButton().IsLock && UpgradeButton().IsNotEnough.value());
    Show(Ladle, false);
    EXPECT_FALSE(Seen(*popup, "upgradeButton"));

    // A relic at level 0 is treated as not yet owned: there is no upgrade button, and the gauge
    // counts towards the need of level 1.
    Role().relics[Watch] = {.id = Watch, .level = 0};
    Show(Watch);
    EXPECT_FALSE(Seen(*popup, "upgradeButton"));
    EXPECT_EQ(Text(*popup, "gaugeView"), fmt::format("0/{}", Table::RelicConfig::GetNeedCount(1)));

    Role().relics[Ladle].level = Table::RelicConfig::GetMaxLevel();
    Show(Ladle);
    EXPECT_FALSE(Seen(*popup, "upgradeButton") || Seen(*popup, "upgradeRoot"));
    EXPECT_EQ(Text(*popup, "gaugeView"), "Max");
    EXPECT_TRUE(Text(*popup, "descriptionText").contains("<color=#DB570A>"));
}

// The arrows stay among owned relics or among relics not owned. The ladle is the only owned one at
// first, so it has no arrows, while the watch leads to the bed. Once the bed is owned too, the
// pair wraps in both directions.
TEST_F(RelicInformationTest, ArrowsWrapWithinTheGroupAndMarkOwnedRelicsSeenOnce) {
    Show(Ladle);
    EXPECT_FALSE(Seen(*popup, "quickArrows"));
    Show(Watch);
    Tap("next");
    EXPECT_EQ(popup->Data.TableData->Id, Bed);
    EXPECT_EQ(sent.size(), 1u);

    Role().relics[Bed] = {.id = Bed, .level = 1};
    Show(Ladle);
    Tap("previous");
    EXPECT_EQ(popup->Data.TableData->Id, Bed);
    Tap("next");
    EXPECT_EQ(popup->Data.TableData->Id, Ladle);
    EXPECT_EQ(Role().config.seenRelicList, (std::vector{Ladle, Bed}));
    // One command for the ladle and one for the bed; showing the ladle again sends nothing.
    EXPECT_EQ(sent.size(), 2u);
}

// In JSON the table row is written as its id, which the reader resolves to the row itself. An
// unknown id must throw instead of leaving the record without a row.
TEST_F(RelicInformationTest, RecordJsonNamesTheRelicById) {
    auto read = [](std::string_view json) {
        return FromJson<RelicInformationParam>(json, {.readOpaque = ReadRowPointer});
    };
    EXPECT_EQ(read(R"({"TableData": 10002})").TableData, Table::Relic::Get(Watch));
    EXPECT_THROW(read(R"({"TableData": 7})"), JsonError);
}

TEST_F(RelicInformationTest, ErrorCodesShowTheirText) {
    Controller::ShowError(EErrorCode::RELIC_NOT_ENOUGH_UPGRADE_COUNT);
    EXPECT_EQ(Toast::LastToastText(), "同样的遗物不够");
    // A code without a text of its own falls back to its key with the number.
    Controller::ShowError(EErrorCode{1500});
    EXPECT_EQ(Toast::LastToastText(), "errorcode_1500");
}

}  // namespace

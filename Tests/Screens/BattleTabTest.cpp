// The rules behind the battle tab's popups: the friend room, the level gauge and the reveals; and the marquee.
#include <gtest/gtest.h>

#include "Data/Tables/Units.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Layout.h"
#include "Framework/DataHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "Looking.h"
#include "Screens/Common/UnitItemView.h"
#include "Screens/Lobby/FriendRoom.h"
#include "Screens/Lobby/LevelUpPopup.h"
#include "Screens/Lobby/RevealPopups.h"

namespace {

using Mode = FriendRoom::Mode;
using Next = FriendRoom::Next;

// Nothing is shown until RoomReady brings a non-empty name: before that an invitation is told to
// wait and a timeout is ignored. Once the code is up the mode turns from Create to Join, and the
// same timeout closes the room.
TEST(FriendRoomTest, HostShowsTheCodeWithoutTheWaveGroup) {
    FriendRoom room;
    EXPECT_EQ(room.Enter(Mode::Create), Next::CreateRoom);
    EXPECT_EQ(room.Invite(), Next::AskToWait);
    EXPECT_EQ(room.RoomReady(""), Next::Nothing);
    EXPECT_EQ(room.TimeUp(), Next::Nothing);
    // The first character is not part of the code, so "20042" is shown as "0042". The leading
    // zeros count, which is why the code is text and not a number.
    EXPECT_EQ(room.RoomReady("20042"), Next::ShowCode);
    EXPECT_EQ(room.Code(), "0042");
    EXPECT_EQ(room.CurrentMode(), Mode::Join);
    EXPECT_EQ(room.TimeUp(), Next::Close);
}

// One FriendRoom serves both rooms. CardSent uses up the card of the current room, and the second
// pass can send again only because Leave and the next Enter forget that.
TEST(FriendRoomTest, EachRoomAllowsOneCard) {
    FriendRoom room;
    for (const char* name : {"11234", "15678"}) {
        room.Enter(Mode::Create);
        room.RoomReady(name);
        EXPECT_EQ(room.Invite(), Next::SendCard);
        room.CardSent();
        EXPECT_EQ(room.Invite(), Next::Nothing);
        room.Leave();
    }
    // Invite mode sends its card as soon as the room is ready, without a call to Invite, and stays
    // in its mode where Create would turn to Join. The code of the room before must be gone by
    // then.
    EXPECT_EQ(room.Enter(Mode::Invite), Next::CreateRoom);
    EXPECT_EQ(room.Code(), "");
    EXPECT_EQ(room.RoomReady("10001"), Next::SendCard);
    EXPECT_EQ(room.CurrentMode(), Mode::Invite);
}

// An empty text asks for the code and leaves the attempt open. The first non-empty text uses it
// up, whatever it says, so the second Join does nothing.
TEST(FriendRoomTest, GuestJoinsOnceAndClosesOnFailure) {
    FriendRoom room;
    EXPECT_EQ(room.Enter(Mode::Join), Next::Nothing);
    EXPECT_EQ(room.Join(""), Next::AskForCode);
    EXPECT_EQ(room.Join("any text"), Next::JoinRoom);
    EXPECT_EQ(room.Join("1234"), Next::Nothing);
    EXPECT_EQ(room.RoomReady("11234"), Next::Nothing);
    EXPECT_EQ(room.Ended(false), Next::Close);
}

TEST(FriendRoomTest, LateEventsChangeNothing) {
    FriendRoom room;
    room.Enter(Mode::Invite);
    room.RoomReady("11234");
    EXPECT_EQ(room.Ended(true), Next::Nothing);
    EXPECT_EQ(room.TimeUp(), Next::Nothing);  // The battle is loading.

    room.Enter(Mode::Create);
    room.Leave();
    // A braced list is evaluated from left to right, so the events arrive in this order, each
    // after the room was left.
    for (Next next : {room.RoomReady("11234"), room.TimeUp(), room.Ended(false)}) EXPECT_EQ(next, Next::Nothing);
}

// A digit is appended while the code is shorter than four. On a full code it only clears: "0042"
// with 7 gives "", not "7".
TEST(FriendRoomTest, FifthDigitClearsTheCode) {
    EXPECT_EQ(FriendRoom::WithDigit("004", 2), "0042");
    EXPECT_EQ(FriendRoom::WithDigit("0042", 7), "");
}

TEST(LevelUpGaugeTest, FillsTheOldLevelThenRollsOverToTheExperienceHeld) {
    auto expect = [](const LevelUpGauge& gauge, int have, int need, float fill) {
        EXPECT_EQ(std::pair(gauge.Have(), gauge.Need()), (std::pair<int64_t, int>(have, need)));
        EXPECT_NEAR(gauge.Fill(), fill, 0.001f);
    };
    // The need of 1005 checks the rounding: 1005 * 7 / 10 is 703 in whole numbers, so the gauge
    // has to cut off the fraction.
    for (auto [need, particles] : {std::pair(300, 4), {1000, 5}, {1005, 7}}) {
        LevelUpGauge gauge(need, 1200, 300, particles);
        for (int tenths : {7, 8, 9, 10}) {
            expect(gauge, need * tenths / 10, need, static_cast<float>(tenths) / 10);
            EXPECT_EQ(gauge.GainExp(), tenths == 10);
        }
        // The number jumps to 300 at once, but the bar climbs in equal parts. Four particles have
        // landed and the fourth, which completed the old level, already counts here: with 7
        // particles the bar stands at 0.25 / 4 = 0.0625, with 4 it is at its end of 300 / 1200 =
        // 0.25.
        expect(gauge, 300, 1200, 0.25f / static_cast<float>(particles - 3));
        while (gauge.Arrived() < particles) EXPECT_FALSE(gauge.GainExp());
        expect(gauge, 300, 1200, 0.25f);
    }
}

struct RevealTest : testing::Test {
    MainLoop loop;

    RevealTest() {
        Service<Assets>().AddContent();
        Rehearsal();
    }
    // Time moves in steps of 10 ms, so a length that isn't a multiple of ten is rounded up.
    void Run(int milliseconds) {
        for (; milliseconds > 0; milliseconds -= 10) loop.Step(RealMs(10));
    }
    // The task is detached so that the popup plays on while the test steps the loop. No step lies
    // between Open and GetCurrent, so Open must make the popup current before it returns.
    template <class Record>
    static ViewBase& Show(Record record) {
        Open(std::move(record)).Detach();
        return *CanvasRoot::Popups().GetCurrent();
    }
    static GiveUnitParam Units(std::initializer_list<int> ids) {
        GiveUnitParam param;
        for (int id : ids) param.FixedRewards.push_back({ItemType::Unit, id, 1});
        return param;
    }
    static std::vector<int> Cards(const ViewBase& popup) {
        std::vector<int> ids;
        for (auto* card : popup.node.GetAllBelow<UnitItemView>()) {
            if (card->node.Active()) ids.push_back(card->Data.TableData->Id);
        }
        return ids;
    }
};

TEST_F(RevealTest, UnitsAppearOneByOneFromTheLowestGrade) {
    ViewBase& popup = Show(Units({4001, 1002, 3001, 1001, 2001}));
    Run(250);
    // Units of one grade keep the order they were given in, so 1002 stays ahead of 1001.
    EXPECT_EQ(Cards(popup), (std::vector{1002, 1001}));
    Run(650);
    EXPECT_EQ(Cards(popup), (std::vector{1002, 1001, 2001, 3001, 4001}));
    EXPECT_FALSE(Seen(popup, "touchScreen"));
    EventManager::emit(GlobalSignal::Event_Data_Refresh);  // It must not start again.
    // After a restart 200 ms would not be enough for five cards: only two were out after the first
    // 250.
    Run(200);
    EXPECT_TRUE(Seen(popup, "touchScreen"));
}

TEST_F(RevealTest, ClosedRevealDoesNotDisturbTheNext) {
    int closes = 0;
    auto listening = EventManager::Of(GlobalSignal::Event_Close_RewardResultPopup).Subscribe([&] { ++closes; });
    ViewBase& popup = Show(Units({1001, 1002, 1003, 1004, 1005, 2001}));
    Run(150);
    // The reveal is cut off while its cards are still coming. Whatever it had left to do must
    // neither add cards to the next reveal nor report a second close.
    popup.Hide();
    Run(200);
    Show(Units({3001, 3002}));
    Run(1000);
    // The first reference is read on purpose: the second reveal plays in the same view.
    EXPECT_EQ(Cards(popup), (std::vector{3001, 3002}));
    EXPECT_EQ(closes, 1);
}

TEST_F(RevealTest, FirstCopyOfARecruitedMythIsNotExchanged) {
    struct Case {
        std::vector<int> ownedBefore;
        int count, paidCopies;
        bool showsExchange;
    };
    // One copy is free only if the list of owned myths has entries and lacks 5001: with {5002}, 3
    // copies pay for 2. With an empty list, or with 5001 in it, all copies pay. The amount is
    // filled in even where the exchange stays hidden, as in the third case.
    for (const Case& one : {Case{{}, 0, 0, false},
                            {{}, 2, 2, true},
                            {{5002}, 3, 2, false},
                            {{5001}, 3, 3, true},
                            {{5002}, 10, 9, true}}) {
        Service<DataHelper>().OwnMythRole = one.ownedBefore;
        ViewBase& popup = Show(GiveMythicalUnitParam{Table::PlayerUnit::Get(5001), one.count});
        Run(1000);
        EXPECT_EQ(Text(popup, "mythWaterCount"),
                  std::to_string(one.paidCopies * Table::UnitConfig::Get().MythicalExchangePoint));
        EXPECT_EQ(Seen(popup, "exchange"), one.showsExchange);
        popup.Hide();
        Run(300);
    }
}

TEST_F(RevealTest, EveryLevelUpPlaysInFull) {
    // The second round starts from the state the first one ended in, so the button must be hidden
    // again before the animation brings it back.
    for (int level : {5, 6}) {
        ViewBase& popup = Show(LevelUpParam{level, {{ItemType::Gold, 0, 100}}});
        Run(400);
        EXPECT_TRUE(Seen(popup, "PreLevelText"));
        EXPECT_FALSE(Seen(popup, "btn"));
        Run(2000);
        EXPECT_TRUE(Seen(popup, "btn") && Seen(popup, "rewardItemViews") && Seen(popup, "AfterLevelText"));
        EXPECT_EQ(Text(popup, "AfterLevelText"), std::to_string(level));
        popup.Hide();
        Run(300);
    }
}

TEST_F(RevealTest, MarqueeWaitsThenScrollsOnceOrForEver) {
    for (bool loops : {false, true}) {
        // The doubled braces are plain braces to fmt; only the single pair takes the value of
        // loops.
        auto layout = Layout::Decode(
            fmt::format(
                R"({{"size": [300, 50], "MarqueeTextView": {{"delay": 1, "startFromBegin": true, "loop": {}}}, "children": [
                 {{"name": "textContent", "anchor": "left", "size": [200, 50]}}]}})",
                loops),
            "Marquee");
        Node& text = layout->Build(CanvasRoot::Instance()->node).Child(0);
        Run(900);
        EXPECT_EQ(text.AnchoredPosition().x, 0);
        Run(1100);
        EXPECT_NEAR(text.AnchoredPosition().x, -100, 3);
        Run(2000);
        // The text moves 100 units a second after a delay of one second, so 3 seconds of scrolling
        // lie behind it. After two it has left the box at -200 and is put back at the right edge,
        // 300. There it stays, or with the loop on it scrolls another second to 200.
        EXPECT_NEAR(text.AnchoredPosition().x, loops ? 200 : 300, 3);
    }
}

}  // namespace

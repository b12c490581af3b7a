/*
 * Lists the role's stored battles as rows with the score, the wave, the players and a way to
 * report the partner. The popup copies the history into row params, last entry first, and hands
 * them to the scrolling list. Each row works from its own copy and looks the partner up in it,
 * both to draw the report button and to answer a tap.
 */
#include "Screens/Lobby/BattleHistoryPopup.h"

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Report.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/ComputerId.h"
#include "Screens/Common/TeamMemberView.h"
#include "Screens/Social/ProfilePopups.h"

static GDBattleHistory ExampleBattle() {
    return {.waveGroup = 1,
            .wave = 62,
            .score = 48'200,
            .amount = 0.64f,
            .players = {{.userId = OutGameClient::UserId(),
                         .profileId = 150010,
                         .nickName = "小守卫",
                         .level = 18,
                         .myths = {5001, 5003, 5009, 5012}},
                        {.userId = "42", .profileId = 150020, .frameId = 2, .nickName = "会飞的团子", .level = 23}}};
}

// ---- a row ----------------------------------------------------------------------------------------------------------

struct BattleHistoryViewParam {
    GDBattleHistory BattleHistory;

    static BattleHistoryViewParam Example() { return {ExampleBattle()}; }
};

class BattleHistoryView final : public View<BattleHistoryViewParam> {
    WIDGET(Label, scoreText);
    WIDGET(Label, waveText);
    WIDGET(Label, DifficultyText);
    WIDGET(GaugeView, amountGauge);
    WIDGETS(TeamMemberView, players, 2);
    WIDGET(ButtonView, reportButton);

    void OnRefresh(const Param& param) override {
        const GDBattleHistory& battle = param.BattleHistory;
        scoreText.Set("{0}", battle.score);
        DifficultyText.Say(Format("wavegroup_name_{0}", battle.waveGroup));
        waveText.Say("wave_number", battle.wave);
        amountGauge.SetAmount(battle.amount);
        bool isFirst = true;
        // The stored amount belongs to the first player of the entry and the other gets the rest:
        // 0.64 gives 0.64 and 0.36. That relies on Fill calling the lambda in list order, since
        // isFirst turns false after the first call. The plain myths list is converted only when
        // newMyths is empty, as in the example battle.
        players.Fill(battle.players, [&](const GDBattleHistoryPlayerData& player) {
            return TeamMemberParam{
                LookOf(player), std::exchange(isFirst, false) ? battle.amount : 1 - battle.amount,
                player.newMyths.empty() ? TeamMemberParam::WithoutSkins(player.myths) : player.newMyths};
        });
        // The null test has to come first, because an entry may hold nobody but the player. A
        // computer partner can't be reported either.
        const GDBattleHistoryPlayerData* mate = TeamMate();
        reportButton.RefreshIf(mate && mate->userId != ComputerId,
                               {.OnClick = {this, &BattleHistoryView::OnClickReport}});
    }

    // Goes by user id and not by position, so the player may stand first or second in the entry.
    // The result points into Data and is null if no one else took part.
    const GDBattleHistoryPlayerData* TeamMate() const {
        const auto& all = Data.BattleHistory.players;
        auto mate = std::ranges::find_if(all, [](const auto& one) { return one.userId != OutGameClient::UserId(); });
        return mate == all.end() ? nullptr : &*mate;
    }

    Task<> OnClickReport() {
        // Needs no null test as long as the button is offered only when OnRefresh has found a
        // partner.
        const GDBattleHistoryPlayerData& mate = *TeamMate();
        if (Controller::Report::IsAlreadyReport(mate.userId))
            co_return Toast::Show(LocalizationManager::GetText("errorcode_REPORT_ALREADY_REPORTED"));
        co_await Open(ReportParam{mate.userId, LookOf(mate)});
    }
};
REGISTER_SCREEN(BattleHistoryView);

// ---- the list -------------------------------------------------------------------------------------------------------

class BattleHistoryListView final : public LoopScrollView<BattleHistoryView> {};
REGISTER_SCREEN(BattleHistoryListView);

SCREEN_EXAMPLE(BattleHistoryListView, Filled) { return {2, BattleHistoryViewParam::Example()}; }

class BattleHistoryPopup final : public Popup<BattleHistoryParam> {
    WIDGET(BattleHistoryListView, battleHistoryViews);
    WIDGET(Node, noHistoryObj);

    void OnRefresh(const Param&) override {
        const auto& history = OutGameClient::Role().battleHistory;
        std::vector<BattleHistoryViewParam> rows;
        // The history runs from oldest to newest, so it is read backwards.
        for (auto battle = history.rbegin(); battle != history.rend(); ++battle) rows.push_back({*battle});
        battleHistoryViews.Refresh(rows);
        noHistoryObj.Show(rows.empty());
    }
};
REGISTER_SCREEN(BattleHistoryPopup);

SCREEN_EXAMPLE(BattleHistoryPopup, Filled) {
    auto& history = OutGameClient::Role().battleHistory;
    history.push_back(ExampleBattle());
    // This is the older of the two entries, so its row comes below the complete one. It keeps only
    // the player, which makes TeamMate return null and exercises the row without a report.
    history.back().players.pop_back();  // An entry may lack a player.
    history.push_back(ExampleBattle());
    return {};
}
SCREEN_EXAMPLE(BattleHistoryPopup, Empty) {
    OutGameClient::Role().battleHistory.clear();
    return {};
}

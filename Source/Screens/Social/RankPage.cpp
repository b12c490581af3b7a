/*
 * Draws the wave rankings by mode, the details of one entry, and an older row and details popup.
 * The page loads a ranking through Controller::Ranking and turns each entry into a row parameter
 * that carries its own action to open the details. The same parameters feed the scrolling list and
 * the top entry, while the local player's entry is requested afterwards and drawn by the same view
 * class. Parameters hold copies of the ranking data, so rows and popups do not depend on the
 * loaded vector. A new load cancels the one before it, which keeps two rankings from mixing on one
 * page.
 */
#include "Screens/Social/RankPage.h"

#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Controller.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/TeamMemberView.h"

using Controller::ERankingType;
using Controller::Ranking;
using Controller::WaveRankData;

namespace {

// Widget arrays for the places have one element more than this, because PlaceOf returns 0 to 3:
// rank 1 gives 0, rank 3 gives 2, and rank 4 as well as rank 0 gives 3.
constexpr int MedalCount = 3;

// Ranks 1 to 3 each have a look of their own; all others share the last one.
int PlaceOf(int rank) { return rank >= 1 && rank <= MedalCount ? rank - 1 : MedalCount; }

// Rank and score are given twice, once for the wrapper and once for the ranking data inside,
// because some views read one and some the other.
WaveRankData ExampleEntry(int rank) {
    GDRankingPlayerData first{
        .profileId = 150010, .frameId = 1, .nickname = "今天也要守住呀呀", .level = 41, .hasVIP = true};
    GDRankingPlayerData second{.profileId = 150020, .frameId = 2, .nickname = "会飞的团子", .level = 23};
    first.myths = {5001, 5003, 5009, 5012, 5010};
    second.myths = {5002, 5004};
    return {rank, 100'000, {.wave = 80, .amount = 0.625f, .rank = rank, .score = 100'000, .players = {first, second}}};
}

}  // namespace

// ---- an entry's details ---------------------------------------------------------------------------------------------

// `withSkins` selects the newer of the two lists of myth units that an entry may have.
static void DrawTeam(const WidgetList<TeamMemberView>& views, const GDRankingData& entry, bool withSkins) {
    // The entry stores one share, that of the first player, and the second gets the rest: 0.625
    // becomes 0.625 and 0.375. The flag relies on the players being filled in order.
    bool isFirst = true;
    views.Fill(entry.players, [&](const GDRankingPlayerData& player) {
        return TeamMemberParam{LookOf(player), std::exchange(isFirst, false) ? entry.amount : 1 - entry.amount,
                               withSkins ? player.newMyths : TeamMemberParam::WithoutSkins(player.myths)};
    });
}

class RankDetailPopup final : public Popup<RankDetailParam> {
    WIDGET(Label, rankText);
    WIDGET(Label, diffText);
    WIDGET(Label, scoreText);
    WIDGET(Label, waveText);
    WIDGETS(Node, medals, MedalCount + 1);
    WIDGET(GaugeView, contributionGauge);
    WIDGETS(TeamMemberView, players, 2);

    void OnRefresh(const Param& param) override {
        const GDRankingData& entry = param.rankingData;
        rankText.Say("rank_place", entry.rank);
        // Shows one of the four medal nodes, the last of them for every rank below third.
        medals.Only(PlaceOf(entry.rank));
        diffText.SetText(GetDiffText(param.rankingType));
        scoreText.Set("{0}", entry.score);
        waveText.Say("wave_number", entry.wave);
        // The choice is made once for the whole entry. If one player has the newer list, both are
        // drawn from it, and the other may then show no units.
        DrawTeam(players, entry, std::ranges::any_of(entry.players, [](auto& one) { return !one.newMyths.empty(); }));
        contributionGauge.SetAmount(entry.amount);
    }

    static std::string GetDiffText(ERankingType type) {
        // The text key is built from the enum's number, as in "mode_2" for a value of 2. Types
        // outside the range from Normal to Hell get a placeholder instead of a lookup with a key
        // that may not exist.
        if (type < ERankingType::Normal || type > ERankingType::Hell) return "???";
        return LocalizationManager::GetText(Format("mode_{0}", static_cast<int>(type)));
    }
};
REGISTER_SCREEN(RankDetailPopup);

RankDetailParam RankDetailParam::Example() { return {ExampleEntry(2).Data, ERankingType::Hard}; }

SCREEN_EXAMPLE(RankDetailPopup, Pair) { return RankDetailParam::Example(); }
SCREEN_EXAMPLE(RankDetailPopup, Alone) {
    // Rank 128 uses the shared look, and a single player shows how the popup draws with its second
    // place unused.
    GDRankingData entry = ExampleEntry(128).Data;
    entry.players = {{.nickname = "晚风", .level = 4}};
    return {entry, ERankingType::Normal};
}

// ---- the list -------------------------------------------------------------------------------------------------------

struct RankListItemParam {
    // A copy, since the loaded vector ends with LoadRanking while the rows stay on screen.
    WaveRankData waveRankData;
    ERankingType rankingType{};
    Action<> ShowDetail;
    static RankListItemParam Example() { return {ExampleEntry(1), ERankingType::Normal, {}}; }
};

// One entry: a row of the list, and in other layouts the page's first entry and the local player's own.
class RankListItemView final : public View<RankListItemParam> {
    WIDGETS(Node, places, MedalCount + 1);  // The background and medal for each of PlaceOf().
    OPTIONAL_WIDGET(Label, rankText);
    WIDGET(Label, scoreText);
    WIDGET(Label, waveText);
    WIDGETS(ProfileView, profileViews, 2);
    WIDGETS(Label, nameTexts, 2);
    VALUE(std::string, waveKey, "wave_number");
    OPERATION(OnClick);

    void OnRefresh(const Param& param) override {
        const GDRankingData& entry = param.waveRankData.Data;
        places.Only(PlaceOf(entry.rank));
        rankText.Set("{0}", entry.rank);
        scoreText.Set("{0}", entry.score);
        waveText.Say(waveKey, entry.wave);
        profileViews.Fill(entry.players, [](const GDRankingPlayerData& player) { return LookOf(player); });
        nameTexts.Fill(entry.players, [](Label& name, const GDRankingPlayerData& one) { name.SetText(one.nickname); });
    }
    void OnClick() { Data.ShowDetail(); }
};
REGISTER_SCREEN(RankListItemView);

SCREEN_EXAMPLE(RankListItemView, Row) { return {ExampleEntry(200), ERankingType::Normal, {}}; }
SCREEN_EXAMPLE(RankListItemView, RankTopView) { return RankListItemParam::Example(); }
SCREEN_EXAMPLE(RankListItemView, RankMeView) { return {ExampleEntry(1024), ERankingType::Normal, {}}; }

class RankListItemViewLoopContainer final : public LoopScrollView<RankListItemView> {};
REGISTER_SCREEN(RankListItemViewLoopContainer);

SCREEN_EXAMPLE(RankListItemViewLoopContainer, Filled) { return {2, RankListItemParam::Example()}; }

// ---- the page -------------------------------------------------------------------------------------------------------

class RankPage final : public Page<RankParam> {
    // Its length is also the number of modes that can be opened. There are three tab masks but two
    // types, so the third tab has index 2 and gets the notice in HandleModeChange.
    static constexpr ERankingType RankingTypes[] = {ERankingType::Normal, ERankingType::Hard};  // By mode tab.

    WIDGET(TopGoodsView, topGoodsView);
    WIDGETS(Node, ModeMaskList, 3);  // They dim the tabs that are not selected.
    WIDGET(Node, rankTipBubble);
    WIDGET(Node, ImageTipCloseArea);
    WIDGET(Node, emptyTip);
    WIDGET(RankListItemView, RankTopOne);
    WIDGET(RankListItemViewLoopContainer, rankList);
    WIDGET(Node, RankMe);
    WIDGET(RankListItemView, meHaveRank);
    WIDGET(Node, meHaveNotRank);
    OPERATION(HandleModeChange);
    OPERATION(HandleWXTabClick);
    OPERATION(HandleRankTipClick);
    OPERATION(ClosePageWithCurtain);

    // Kept in the page and not in its parameter, so a redraw loads the mode that was chosen last.
    int currentModeIndex = 0;
    ERankingType listedType = ERankingType::Unknown;  // The ranking that is on screen.
    // `loading` is kept so that it can be cancelled, `closing` so that a second press can be
    // ignored.
    Task<> loading, closing;

    // Clears what the previous showing left behind. ShowList turns the empty tip on for an empty
    // list, and it is hidden again here because the ranking has yet to load.
    void OnShow() override { ShowList(ERankingType::Unknown, {}), emptyTip.Show(false); }

    // Every redraw loads the ranking again, and drops the load before it.
    void OnRefresh(const Param&) override {
        ShowTip(false);
        int tab = 0;
        // The index is compared before it is increased: with mode 1 selected, masks 0 and 2 are
        // shown and mask 1 is hidden.
        for (Node& mask : ModeMaskList) mask.Show(tab++ != currentModeIndex);
        topGoodsView.Refresh({{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
        // Without this, a slow reply for the previous tab could fill the list under the new one.
        loading.Cancel();
        showing.Start(loading = LoadRanking(RankingTypes[currentModeIndex]));
    }

    Task<> LoadRanking(ERankingType type) {
        auto entries = co_await Blocker::Block(Ranking::GetRankingData(type), false);
        // The list is shown before the player's own rank is requested, so it does not wait for the
        // second reply.
        ShowList(type, entries);
        // An empty ranking needs no own entry, and ShowList has already hidden the area for it.
        if (entries.empty()) co_return;
        auto mine = co_await Ranking::GetMyRank(type);
        // The arguments are evaluated even when there is no rank, so value_or supplies an empty
        // entry that is then not shown. Exactly one of the two nodes below ends up visible.
        meHaveRank.RefreshIf(mine.has_value(), RowOf(mine.value_or(WaveRankData{}), type));
        meHaveNotRank.Show(!mine);
    }

    void ShowList(ERankingType type, const std::vector<WaveRankData>& entries) {
        std::vector<RankListItemParam> rows;
        for (const WaveRankData& entry : entries) rows.push_back(RowOf(entry, type));
        if (std::exchange(listedType, type) != type) {  // Another ranking starts at its top, without the own entry.
            // An empty refresh comes first, so that the list does not keep the scroll position of
            // the other ranking.
            rankList.Refresh(std::vector<RankListItemParam>());
            meHaveRank.Show(false);
            meHaveNotRank.Show(false);
        }
        rankList.Refresh(rows);
        emptyTip.Show(rows.empty());
        // The first entry appears both here and in the list. Calling front() on an empty vector is
        // undefined, and the argument is evaluated whatever the condition says, hence the choice
        // inside it.
        RankTopOne.RefreshIf(!rows.empty(), rows.empty() ? RankListItemParam{} : rows.front());
        RankMe.Show(!rows.empty());
    }

    static RankListItemParam RowOf(const WaveRankData& entry, ERankingType type) {
        // The details are copied into the action when the row is made, so a click still opens the
        // right entry after the ranking has been loaded again.
        return {entry, type, [detail = RankDetailParam{entry.Data, type}] { Open(detail).Detach(); }};
    }

    void HandleModeChange(int targetIndex) {
        if (targetIndex == currentModeIndex) return;
        // A tab without a ranking shows a notice and leaves the current mode as it was, so no load
        // starts.
        if (targetIndex >= std::ssize(RankingTypes))
            return Controller::ShowError(LocalizationManager::GetText("mode_coming_update"));
        currentModeIndex = targetIndex;
        Redraw();
    }
    void HandleWXTabClick() { Controller::ShowError(LocalizationManager::GetText("mode_coming_update")); }

    void HandleRankTipClick() { ShowTip(!rankTipBubble.ActiveSelf()); }
    void ShowTip(bool shown) {
        rankTipBubble.Show(shown);
        ImageTipCloseArea.Show(shown);
    }

    // The first Back closes the tip if it is open, and only the next one leaves the page.
    void Back() override { rankTipBubble.ActiveSelf() ? ShowTip(false) : ClosePageWithCurtain(); }
    void ClosePageWithCurtain() {
        // Pressing again while the curtain is playing must not start a second close.
        if (closing && !closing.Finished()) return;
        // The curtain calls this later, when the page may be gone. The Ref is therefore tested
        // before use.
        closing = Popups().Get<CurtainPopup>().DoPlay([self = Ref(this)]() -> Task<> {
            if (self) co_await self->HideAsnyc();
        });
        life.Start(closing);
    }
};
REGISTER_SCREEN(RankPage);

// ---- the older row and details, which no screen opens ---------------------------------------------------------------

class RankingItemView;

struct RankingItemParam {
    // These are drawn instead of the rank and score inside RankingData.
    int Rank = 0, Score = 0;
    GDRankingData RankingData;
    Action<RankingItemView&> OnClick;
    bool IsMine = false, IsNoRank = false, IsTopRank = false;
    static RankingItemParam Example() { return {.Rank = 4, .Score = 1820, .RankingData = ExampleEntry(4).Data}; }
};

class RankingItemView final : public View<RankingItemParam> {
    OPTIONAL_WIDGET(Node, meRoot);
    OPTIONAL_WIDGET(Node, rankRoot);
    OPTIONAL_WIDGET(Node, noRankRoot);
    WIDGET(Label, rankText);
    WIDGET(Label, killCountText);
    WIDGET(Label, waveText);
    WIDGETS(Node, rankRoots, MedalCount + 1);
    WIDGETS(ProfileView, profileViews, 2);
    OPERATION(OnClick);

    void OnRefresh(const Param& param) override {
        rankRoot.Show(!param.IsNoRank);
        noRankRoot.Show(param.IsNoRank);
        // Without a rank there is nothing valid to draw, so the parameter's entry is not read.
        if (param.IsNoRank) return;
        rankRoots.Only(PlaceOf(param.Rank));
        rankText.Set("{0}", param.Rank);
        // The label's name says kills, but it receives the score.
        killCountText.Set("{0}", param.Score);
        // Only the wording depends on IsTopRank; the medal follows the rank alone.
        waveText.Set(param.IsTopRank ? "BEST WAVE {0}" : "WAVE {0}", param.RankingData.wave);
        profileViews.Fill(param.RankingData.players, [](const GDRankingPlayerData& player) { return LookOf(player); });
        meRoot.Show(param.IsMine);
    }
    void OnClick() { Data.OnClick(*this); }
};
REGISTER_SCREEN(RankingItemView);

class RankingItemLoopContainer final : public LoopScrollView<RankingItemView> {};
REGISTER_SCREEN(RankingItemLoopContainer);

SCREEN_EXAMPLE(RankingItemLoopContainer, Filled) { return {2, RankingItemParam::Example()}; }

struct RankingDetailParam {
    WaveRankData WaveRank;
    static RankingDetailParam Example() { return {ExampleEntry(4)}; }
};

class RankingDetailPopup final : public Popup<RankingDetailParam> {
    WIDGET(Label, rankText);
    WIDGET(Label, killCountText);
    WIDGET(Label, waveText);
    WIDGET(GaugeView, contributionGauge);
    WIDGETS(TeamMemberView, players, 2);

    void OnRefresh(const Param& param) override {
        const GDRankingData& entry = param.WaveRank.Data;
        // Rank and score come from the wrapper and the wave from the data inside, so an entry has
        // to be filled in at both levels.
        rankText.Say("popup_ranking_rank_format", param.WaveRank.Rank);
        killCountText.Set("{0}", param.WaveRank.Score);
        waveText.Set("WAVE {0}", entry.wave);
        contributionGauge.SetAmount(entry.amount);
        // This popup draws the older list of myth units even if the entry has the newer one.
        DrawTeam(players, entry, false);
    }
};
REGISTER_SCREEN(RankingDetailPopup);

/*
 * Receives pushed notices and shows them in two independent ways. Achievement pushes enter a
 * queue, and a single coroutine plays them as banners one after another; item pushes correct the
 * role's counts and drive the currency effect. Toast notices have no queue: a new one replaces the
 * strip on screen, which then repeats its animation until the notice ends. The shared state lives
 * in services that the two Initialize functions fill, so they must run before notices can be
 * shown.
 */
#include "Screens/Activities/Notices.h"

#include <deque>

#include "Data/Tables/Players.h"
#include "Data/Tables/Quests.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/OutGameNotiHandler.h"
#include "OutGame/SettingController.h"
#include "Rpc/Sender.h"
#include "Screens/Common/CurrencyEffect.h"
#include "Screens/Common/Goods.h"
#include "Session/InGame.h"

REGISTER_SCREEN(AchievementNoticeView);
REGISTER_SCREEN(ToastNoticeView);

// ---- achievements and items -----------------------------------------------------------------------------------------

void AchievementNoticeView::OnRefresh(const Param& notice) {
    const auto* row = Table::AchievementQuest::Get(static_cast<EQuest>(notice.configId));
    if (!row) {
        Log::Warning("AchievementNoticeView: tableData is null");
        return Hide();
    }
    // A step outside the table's range falls back to the general text. With a highest step of 5,
    // step 2 names its needed count, while -1 and 6 do not.
    if (notice.step >= 0 && notice.step <= row->GetMaxStep())
        descText.Say(row->MissionDone, row->GetNeedCount(notice.step));
    else
        descText.Say(row->Text);
    rewardItemView.Refresh(ItemViewParam::FromItemParam(ItemParam::ToItem(row->Reward_1.GetFixedReward())));
}

// The whole run takes about 1.3 seconds: 200 ms in, one second of rest and 100 ms out.
Task<> AchievementNoticeView::Play(AchievementNotify notice) {
    constexpr float OutOfView = 1600, InView = 950;
    // The banner is moved out of view before it is shown, otherwise it would flash at its old
    // place.
    node.SetPosition({node.Position().x, OutOfView});
    Show(notice);
    // OnRefresh hides the view when the achievement is unknown, and then there is nothing to
    // slide.
    if (!IsShow()) co_return;
    co_await Tween::Move(node, {Tween::Same, InView}, RealMs(200)).Ease(Ease::OutQuart);
    co_await Tween::Move(node, {Tween::Same, OutOfView}, RealMs(100)).Ease(Ease::OutQuart).Delay(1);
    Hide();
}

namespace {

// The queue, its player and the push subscriptions, shared by the functions below.
struct Achievements {
    Ref<AchievementNoticeView> banner;
    std::deque<AchievementNotify> NoticeList;
    Task<> playing;
    Scope listening;
};

Task<> PlayBanners() {
    auto& state = Service<Achievements>();
    while (!state.NoticeList.empty()) {
        // The wait is repeated for each notice, so if the player leaves the lobby between two
        // banners, the rest stay queued until the return.
        co_await Until(
            [] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); });
        // Copied and removed before the await, because AddNotice may append to the queue while the
        // banner plays.
        AchievementNotify notice = state.NoticeList.front();
        state.NoticeList.pop_front();
        if (state.banner) co_await state.banner->Play(notice);
    }
}

// The two skip flags discard the push rather than postpone it. Direct calls of AddNotice bypass
// them.
void OnAchievement(const AchievementNotify& push) {
    if (Controller::InGame::skipTutorialOnInvite() || Controller::InGame::skipAchiveNotice()) return;
    AchievementNotice::AddNotice(push);
}

void OnItemChanged(const ItemIncrNotify& push) {
    if (!OutGameClient::IsLoggedIn()) return;  // The login brings the whole record.
    const int id = push.item.id;
    if (GDItem* item = OutGameClient::Role().items.Get(id)) {
        item->Refill();  // The pushed total includes the recharge so far, which must not be credited again.
        item->quantity = push.item.quantity;
    }
    // Captures the id by value, because the currency effect gets this function to call after the
    // handler has returned.
    auto refresh = [id] {
        if (id == ItemType::Stamina || id == ItemType::Gold || id == ItemType::Diamond) GoodsController::Changed(id);
    };
    // A plain correction updates the counters at once; a gain leaves that to the effect. From 100
    // to 150 the effect gets 50, while the role's record already holds 150.
    if (!push.isIncr) return refresh();
    double gain = static_cast<double>(push.item.quantity) - static_cast<double>(push.beforeCount);
    CurrencyEffect::AddCurrenySchedule(id, ToWhole<int>(gain), refresh);
}

}  // namespace

void AchievementNotice::Initialize(ViewCanvas& canvas) {
    auto& state = Service<Achievements>();
    state.banner = canvas.Get<AchievementNoticeView>();
    // Ends earlier subscriptions, so a repeated call does not handle each push twice.
    state.listening.End();
    state.listening.Add(Sender::Default().On<AchievementNotify>(OnAchievement));
    state.listening.Add(Sender::Default().On<ItemIncrNotify>(OnItemChanged));
}

void AchievementNotice::AddNotice(const AchievementNotify& notice) {
    auto& state = Service<Achievements>();
    state.NoticeList.push_back(notice);
    // A running player picks up the new notice by itself. A second one would compete for the same
    // banner, so another starts only after the last has finished.
    if (!state.playing || state.playing.Finished()) state.playing = PlayBanners();
}

SCREEN_EXAMPLE(AchievementNoticeView, Reached) { return {static_cast<int>(EQuest::ClearTargetWave), 2}; }

// ---- the toast strip ------------------------------------------------------------------------------------------------

namespace {

constexpr TimeSpan NoticeZone = TimeSpan::Hours(9);  // A notice's times lie this far behind the game's clock.

struct Toasts {
    Ref<ToastNoticeView> strip;
};

// Prefers the player's language, then the default entry. Null means that the notice has neither.
const std::string* TextOf(const DBToastNoticeNoti& notice) {
    const std::string* text = notice.Messages.Get(std::string(SettingController::GetLanguageCode()));
    return text ? text : notice.Messages.Get("default");
}

}  // namespace

void ToastNoticeView::OnRefresh(const Param& notice) {
    const std::string* text = TextOf(notice);
    messageText.SetText(text ? *text : "");
}

// The cycle count is a fraction that is counted down past zero, so the last cycle is played in
// full. With a half of 5 seconds and 32 seconds left, 3.2 cycles become four, or 40 seconds. A
// duration of zero or less gives no cycles, which also avoids the division.
Task<> ToastNoticeView::Cycle() {
    const double half = Table::UserConfig::Get().ToastNoticeDuration;
    const double left = (Data.EndTime + NoticeZone - ResetCalculator::Now()).TotalSeconds();
    for (double cycles = half > 0 ? left / (2 * half) : 0; cycles > 0; --cycles) {
        for (const char* state : {"Show", "Hide"}) {
            animator.Restart(state);
            co_await Delay(RealSeconds(half));
        }
    }
    Hide();
}

void ToastNotice::Initialize(ViewCanvas& canvas) {
    Service<Toasts>().strip = canvas.Get<ToastNoticeView>();
    Service<ServerToast>().play = &Play;
}

void ToastNotice::Play(const DBToastNoticeNoti& notice) {
    Ref<ToastNoticeView> strip = Service<Toasts>().strip;
    if (!strip) return;
    // Hiding comes before the checks, so a notice that fails them still clears the old one.
    strip->Hide();
    DateTime now = ResetCalculator::Now();
    // Both ends are inclusive. A notice from 01:00 to 03:00 plays from 10:00 to 12:00 on the
    // game's clock.
    if (notice.StartTime + NoticeZone <= now && now <= notice.EndTime + NoticeZone && TextOf(notice))
        strip->Show(notice);
}

SCREEN_EXAMPLE(ToastNoticeView, Maintenance) {
    // The nine-hour shift leaves this notice nine hours to run, although its end is set to now.
    DBToastNoticeNoti notice{.EndTime = ResetCalculator::Now()};
    notice.Messages["default"] = "服务器将于今晚 23:00 维护约 30 分钟，请提前结束战斗。";
    return notice;
}

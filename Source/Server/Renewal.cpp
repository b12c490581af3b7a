// What time does to a player's record: resets, daily goods, and what must survive when the server's clock was wrong.
//
// When a record holds times that lie ahead, the clock either was ahead and is right now, or is behind now, and only
// later does it show which. So these times count as now, and what this or a reset replaces is kept in PlayerFile:
//
//     endedSubscriptions, endedPass   if it was ahead, they had ended early and go on: ContinueWhatEndedEarly()
//     correctedStarts                 if it is behind, the former starts hold again later: CorrectStart()
//     nextPass                        if it is behind, the season that had begun goes on later: EndSeason()
//     clock, addedDays                if it is behind, what is bought now lasts longer: ExtendSubscriptions()
//
// While the clock is right, none of these has any effect.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Server/GameServer.h"

static constexpr int SeasonMail = 5;             // A row of Table::MailFormat.
static constexpr int64_t ClockJump = 2 * 86400;  // Whoever plays daily gets there in smaller steps.

void Player::Renew() {
    CorrectTimes();
    MailPaidGoods();
    int64_t day = role.lastResetTime;
    role.Renew();
    if (role.lastResetTime != day) RenewDay();
    // The pass can be bought once per season.
    auto* pass = role.shopProducts.Get(Table::WavePassConfig::Get().WavePassProductId);
    if (pass) pass->buyCount = role.wavePass.isPaidWavePass;
    std::erase_if(role.frameList, [this](const GDFrameItem& frame) {
        if (frame.IsExpired() && role.currentFrameId == frame.id) role.currentFrameId = 0;
        return frame.IsExpired();
    });
    std::erase_if(file.mail, [](const RMailUserMail& mail) {  // Goods are kept, because the clock may be ahead.
        return mail.state == RMailState::deleted || (mail.IsExpired() && !mail.CanReceiveMail());
    });
    role.roomInfo = server.RoomInfoFor(*this);
}

// A clock that was ahead leaves times in the future, which would stop resets and refills until then. They count as now.
void Player::CorrectTimes() {
    if (role.lastResetTime > Now()) {
        file.clock = {role.lastResetTime, Now()};
        ContinueWhatEndedEarly();
    }
    ExtendSubscriptions();
    auto correct = [now = Now()](int64_t& time) { time = std::min(time, now); };
    correct(role.lastResetTime);
    correct(role.dailyQuest.lastResetTime);
    correct(role.weekShop.lastResetTime);
    correct(role.inviteInfo.lastResetTime);
    for (auto& [id, item] : role.items) correct(item.lastResetTime);
    for (auto& [id, quest] : role.socialQuest) correct(quest.lastResetTime);
    for (auto& [id, quest] : role.liveQuest) correct(quest.lastResetTime);
    for (auto& [id, product] : role.shopProducts) {
        if (!Table::ShopSubscribe::Has(id))
            correct(product.lastResetTime);
        else if (product.buyCount < 2)  // Otherwise its last period may begin later.
            CorrectStart(id, product.lastResetTime, 1);
    }
    for (GDLinkShopItem& steps : role.linkShop) CorrectStart(steps.shopId, steps.lastResetTime, 1);
    for (GDShopTriggerItem& offer : role.shopTriggers) CorrectStart(offer.id, offer.lastTriggeredTime, 1);
    for (auto& [counter, time] : role.statisticsTime) correct(time);
    for (GDTipOffInfo& report : file.reports) correct(report.timeAt);
    correct(file.liveSince);

    CorrectStart(0, role.wavePass.lastResetTime, 1000);
    auto correctMs = [now = NowMs()](int64_t& time) { time = std::min(time, now); };
    for (RMailUserMail& mail : file.mail) correctMs(mail.createdAt);
    for (RIMMsg& message : file.messages) correctMs(message.time);
}

// Offers, and what was paid for, must not end early if instead this clock is behind. When it has jumped back to where
// it was, the former start holds again.
void Player::CorrectStart(int id, int64_t& start, int64_t unitsPerSecond) {
    const int64_t now = NowMs() * unitsPerSecond / 1000;
    CorrectedStart last = Entry(file.correctedStarts, id);
    if (last.to != start) last = {start};
    if (now >= last.from) {
        if (role.lastResetTime + ClockJump < Now()) start = last.from;
        file.correctedStarts.erase(id);
    } else if (start > now) {
        start = now;
        file.correctedStarts[id] = {last.from, now};
    }
}

// Whether the player has hardly played since the clock last went back. After days of play it counts as right: then it
// had been ahead.
bool Player::IsClockNew() const { return role.lastResetTime < file.clock.to + ClockJump; }

// A subscription that was bought while the clock was behind begins again when it has jumped forward. Its mails still
// count from the purchase, because the clock may have been ahead before and right since.
void Player::ExtendSubscriptions() {
    const auto [from, to] = file.clock;
    if (from - to < ClockJump || Now() < from || !IsClockNew()) return;
    for (const Table::ShopSubscribe& daily : Table::ShopSubscribe::Items()) {
        GDShopProductItem* bought = role.shopProducts.Get(daily.Id);
        if (!bought || bought->buyCount != 1 || file.correctedStarts.contains(daily.Id)) continue;
        if (bought->lastResetTime < to || bought->lastResetTime >= from) continue;
        const int days = ToWhole<int>(static_cast<double>(from - bought->lastResetTime) / 86400) + 1;
        bought->lastResetTime += int64_t{days} * 86400;
        file.addedDays[daily.Id] += days;
    }
}

static int64_t TotalPoints(const GDWavePass& pass) {
    int64_t total = pass.wavePassPoint;
    for (int level = 1; level < pass.wavePassLevel; ++level) total += Table::WavePass::GetNeedPassPoint(level);
    return total;
}

// Subscriptions whose days seemed to be over while the clock was ahead go on; their goods have been mailed. So does the
// season of the pass, with the points gained since, unless only the next one was paid for. The next one is kept,
// because it may be this clock that is wrong.
void Player::ContinueWhatEndedEarly() {
    for (const auto& [id, ended] : file.endedSubscriptions) {
        GDShopProductItem& bought = role.shopProducts[id];
        if (bought.buyCount == 0 && !ResetCalculator::CanReset(ended)) bought = ended;
    }
    GDWavePass& pass = role.wavePass;
    const GDWavePass& ended = file.endedPass;
    if (ended.lastResetTime == 0 || ended.resetCount == pass.resetCount || ResetCalculator::CanReset(ended)) return;
    if (ResetCalculator::LastReset(ended) > ResetCalculator::Now()) return;
    if (pass.isPaidWavePass && !ended.isPaidWavePass) return;
    file.nextPass = std::exchange(pass, ended);
    GainPassPoints(TotalPoints(file.nextPass));
}

// Runs before the resets, which clear what was paid for. Days are counted, so that a wrong clock neither repeats nor
// skips one.
void Player::MailPaidGoods() {
    const DateTime now = ResetCalculator::Now();
    for (const Table::ShopSubscribe& daily : Table::ShopSubscribe::Items()) {
        const GDShopProductItem* bought = role.shopProducts.Get(daily.Id);
        if (!bought || bought->buyCount < 1) continue;
        // Each renewal has moved the start.
        int renewed = (bought->buyCount - 1) * (daily.DurationDays + Table::ShopConfig::Get().VipRepurchaseBonusDays);
        const int moved = renewed + Entry(file.addedDays, daily.Id);
        const DateTime first = ResetCalculator::LastReset(*bought).AddDays(-moved).Midnight();
        int& mailed = file.mailedDays[daily.Id];
        if (mailed == 0)  // Older servers mailed the goods at each renewal of the record.
            mailed = std::max(1, ToWhole<int>((ResetCalculator::LastReset(role) - first).TotalSeconds() / 86400) + 1);
        while (mailed < renewed + daily.DurationDays && first.AddDays(mailed) <= now)
            SendSubscriptionMail(daily.Id, first.AddDays(mailed));  // Counts it.
        if (ResetCalculator::CanReset(*bought)) file.endedSubscriptions[daily.Id] = *bought;
    }
    if (!ResetCalculator::CanReset(role.wavePass)) return;
    const GDWavePass current = role.wavePass;
    if (EndSeason() && ResetCalculator::CanReset(role.wavePass)) {
        EndSeason();               // The next season had begun already, and seems to be over, too.
        file.endedPass = current;  // This is the one that goes on if the clock is ahead.
    }
}

// Returns whether a next season has begun already. Otherwise the resets begin it.
bool Player::EndSeason() {
    GDWavePass& pass = role.wavePass;
    GDWavePass next = std::exchange(file.nextPass, {});
    if (next.lastResetTime != 0 && next.lastResetTime <= NowMs() && IsClockNew()) {
        // The clock was behind. What was bought and gained meanwhile was meant for the season that had begun already.
        const GDWavePass before = std::exchange(file.endedPass, pass);
        const int64_t gained = TotalPoints(pass) - TotalPoints(before) - TotalPoints(next);
        next.isPaidWavePass |= pass.isPaidWavePass && !before.isPaidWavePass;
        file.endedPass.wavePassLevel = before.wavePassLevel;  // If it goes on once more, it gets these points again.
        file.endedPass.wavePassPoint = before.wavePassPoint;
        pass = std::move(next);
        GainPassPoints(gained);
        return true;
    }
    if (pass.isPaidWavePass) {
        OrderedMap<int, int> tracks;
        Rewards::List unclaimed = Rewards::GroupBy(Roll(TakePassRewards(tracks)));
        if (!unclaimed.empty()) Send(SeasonMail, unclaimed);
    }
    file.endedPass = pass;
    if (next.lastResetTime == 0) return false;
    // The clock had been ahead. That season begins now, with what was bought and taken.
    next.wavePassLevel = 1;
    next.wavePassPoint = 0;
    next.lastResetTime = NowMs();
    pass = std::move(next);
    return true;
}

void Player::RenewDay() {
    if (synced) {
        synced->adsStaminaCount = -1;  // Forces a sync: the client may have reset its copy.
        synced->dailyLuckId = 0;       // The reply to a draw names the luck, even if it is yesterday's again.
    }
    Count(EQuest::Login);
    FindOrAdd(role.dailyQuest.questList, EQuest::Login).count = 1;  // The daily reset has already counted this login.
}

void Player::SendSubscriptionMail(int subscription, DateTime day) {
    const auto* daily = Table::ShopSubscribe::Get(subscription);
    if (!daily) return;
    ++file.mailedDays[subscription];
    Send(daily->MaillFormatId, Roll(daily->Rewards), MailCategory, day.UnixMs());
}

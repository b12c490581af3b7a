// What time does to a player's record: resets, and the goods that were paid for.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Server/GameServer.h"

static constexpr int SeasonMail = 5;                    // A row of Table::MailFormat.
static constexpr int64_t FirstRelease = 1'767'196'800;  // In Unix seconds: 2026-01-01 in China.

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

// Times that lie ahead were stored while the server's clock was wrong, and would stop resets and refills until then.
// They count as now. But a clock that shows a time before the game's first release is itself wrong, such as 1970 on a
// machine with an empty battery. Then purchases, offers and the season keep their start.
void Player::CorrectTimes() {
    auto correct = [now = Now()](int64_t& time) { time = std::min(time, now); };
    correct(role.lastResetTime);
    correct(role.dailyQuest.lastResetTime);
    correct(role.weekShop.lastResetTime);
    correct(role.inviteInfo.lastResetTime);
    for (auto& [id, item] : role.items) correct(item.lastResetTime);
    for (auto& [id, quest] : role.socialQuest) correct(quest.lastResetTime);
    for (auto& [id, quest] : role.liveQuest) correct(quest.lastResetTime);
    for (auto& [counter, time] : role.statisticsTime) correct(time);
    if (Now() < FirstRelease) return;
    for (auto& [id, product] : role.shopProducts) {
        const bool isRenewed = Table::ShopSubscribe::Has(id) && product.buyCount > 1;  // Its last period may lie ahead.
        if (!isRenewed) correct(product.lastResetTime);
    }
    for (GDLinkShopItem& steps : role.linkShop) correct(steps.lastResetTime);
    for (GDShopTriggerItem& offer : role.shopTriggers) correct(offer.lastTriggeredTime);
    role.wavePass.lastResetTime = std::min(role.wavePass.lastResetTime, NowMs());
}

// Runs before the resets, which clear what was paid for. The mailed days are counted, so that a wrong clock neither
// repeats nor skips one.
void Player::MailPaidGoods() {
    const DateTime now = ResetCalculator::Now();
    for (const Table::ShopSubscribe& daily : Table::ShopSubscribe::Items()) {
        const GDShopProductItem* bought = role.shopProducts.Get(daily.Id);
        if (!bought || bought->buyCount < 1) continue;
        // Each renewal has moved the start.
        const int renewed =
            (bought->buyCount - 1) * (daily.DurationDays + Table::ShopConfig::Get().VipRepurchaseBonusDays);
        const DateTime first = ResetCalculator::LastReset(*bought).AddDays(-renewed).Midnight();
        const int& mailed = file.mailedDays[daily.Id];
        while (mailed < renewed + daily.DurationDays && first.AddDays(mailed) <= now)
            SendSubscriptionMail(daily.Id, first.AddDays(mailed));  // Counts it.
    }
    if (!ResetCalculator::CanReset(role.wavePass) || !role.wavePass.isPaidWavePass) return;
    OrderedMap<int, int> tracks;
    Rewards::List unclaimed = Rewards::GroupBy(Roll(TakePassRewards(tracks)));
    if (!unclaimed.empty()) Send(SeasonMail, unclaimed);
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

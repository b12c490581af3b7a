#include "Screens/Battle/GameResultPopup.h"

#include "Engine/Numbers.h"
#include "Framework/SoundController.h"

REGISTER_SCREEN(GameResultPopup);

Task<> GameResultPopup::Show(GameResult result) {
    return PersistantCanvas::Popups().Get<GameResultPopup>(result.IsClear ? "GameResultClear" : "").ShowAndWait(result);
}

static ProfileParam Profile(const GDPlayerContext& player) {
    return {.Nickname = player.nickName, .Level = player.level, .ProfileId = player.profileId, .ProfileFrameId = player.frameId,
            .IsVIP = player.hasVIP, .IsVVIP = player.hasVVIP, .AvatarUrl = player.avatarUrl};
}

constexpr int Gold = 101, Scroll = 103;
static bool IsDoubled(const FixedReward& reward) { return reward.ItemType == Gold || reward.ItemType == Scroll; }

bool GameResultPopup::HasNewOpponent() const { return Data.waveGroup < 2 && Data.Players.size() > 1 && Data.Players[1].isFirstEnter; }

void GameResultPopup::OnBeforeShow() { SoundController::Play(Data.IsClear ? "ingame_result_popup_clear" : "ingame_result_popup_fail", {.Volume = 0.5f}); }
void GameResultPopup::OnPlayResultSound() { SoundController::Play("ingame_result_popup_vox{0}", Data.IsClear ? 4 : 1, Data.IsClear ? 6 : 3); }

void GameResultPopup::OnRefresh(const Param& param) {
    ProfileView* profiles[]{&player1_ProfileView, &player2_ProfileView};
    for (size_t i = 0; i < 2; ++i) {
        profiles[i]->Show(i < param.Players.size());
        if (i < param.Players.size()) profiles[i]->Refresh(Profile(param.Players[i]));
    }
    waveText.Set("{0}", param.Wave);
    bestScoreRoot.Show(param.IsBestWave);
    contributionRoot.Show(param.Players.size() > 1);
    newerTip.Show(HasNewOpponent());
    itemViews.Fill(param.FixedRewards, [&](const FixedReward& reward) {
        auto item = ItemParam::ToItem(reward);
        auto card = ItemViewParam::FromItemParam(item);
        card.IsBoost = param.IsPassBoost && reward.ItemType + reward.ItemId == 11;
        return card;
    });
    continueButton.Refresh({.OnClick = {this, &GameResultPopup::OnClickButton}});
}

void GameResultPopup::OnOpen(const Param& param) {
    float amount = param.ContributionAmount < 0 ? 0.5f : param.ContributionAmount;
    Tween::Number(this, 0.5f, amount, RealMs(500), [this](float part) { ShowContribution(part); }).Delay(0.4).During(showing);
    ShowContribution(0.5f);
    if (HasNewOpponent()) showing.Start(PlayBonus());
}

void GameResultPopup::ShowContribution(float amount) {
    contributionGauge.SetAmount(amount);
    player1_ContributionPercentageText.Set("{0}%", RoundToInt(100 * amount));
    player2_ContributionPercentageText.Set("{0}%", RoundToInt(100 * (1 - amount)));
}

// Half of it is for the battle, the other half for the friend who was new to it.
Task<> GameResultPopup::PlayBonus() {
    const auto& rewards = Data.FixedRewards;
    auto each = [&](auto act) { for (size_t i = 0; i < std::min(rewards.size(), itemViews.size()); ++i) if (IsDoubled(rewards[i])) act(itemViews[i], rewards[i]); };
    each([](ItemView& card, FixedReward half) {
        half.Count /= 2;
        card.Edit([&](ItemViewParam& param) { param.CountText = ItemParam::ToItem(half).CountText(); });
    });
    co_await Delay(RealSeconds(1));
    each([](ItemView& card, const FixedReward& reward) { card.Play(static_cast<double>(reward.Count), 1, 0.6f); });
}

#include "Screens/Battle/GamePage.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Ui/Toast.h"

REGISTER_SCREEN(GamePage);

void GamePage::OnRefresh(const Param& param) {
    topDisplayView.Refresh();
    const NetPlayer* players[]{PlayerContainer::LocalPlayer(), PlayerContainer::OtherPlayer()};
    ProfileView* profiles[]{&playerProfile_1, &playerProfile_2};
    for (size_t i = 0; i < 2; ++i) {
        if (param.ShowProfile && players[i]) profiles[i]->Refresh(InGameProfile(players[i]));
        else profiles[i]->Refresh(std::nullopt);
    }
    if (!ClientSession::IsTutorial() || TutorialController::Instance().isTutorialObjEnter) inGameBottomView.Refresh();
    messageRoot.Show(!ClientSession::IsTutorial());
    RefreshChallenge();
    const auto* match = InGameController::Instance();
    huntWidgetView.Show(param.ShowHuntWidget && match && match->HasDungeon());
}

// ---- the challenge ---------------------------------------------------------------------------------------------------------

constexpr std::string_view ChallengePopup = "ChallengeBossDetailPopup";

void GamePage::RefreshChallenge() {
    const auto* match = InGameController::Instance();
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!match || !match->IsStarted || !player) return challengeButton.Refresh(std::nullopt);
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(match->WaveGroupTable().Id, player->ChallengeTableDataId);
    isHideChallenge = !row || !player->CanChallengeBoss();
    if (isHideChallenge || !Data.ShowChallenge || !ScreenClass::Find(ChallengePopup)) return challengeButton.Refresh(std::nullopt);
    challengeButton.Refresh({.IconSpritePath = row->IconButtonName, .CountText = Format("{0}", row->Parameters.empty() ? 0 : row->Parameters[0]),
                             .OnClick = {this, &GamePage::OnClickChallengeBoss}});
}

Task<> GamePage::HideChallengeButton() {
    isHideChallenge = true;
    if (auto* animator = challengeButton.node.GetBelow<Animator>()) animator->Play("Hide");
    co_await Delay(GameSeconds(3));
    if (isHideChallenge) challengeButton.Refresh(std::nullopt);
}

void GamePage::OnClickChallengeBoss() {
    if (isHideChallenge) return Toast::Show("挑战已开启.");
    ViewBase& popup = CanvasRoot::Instance()->Get(*ScreenClass::Find(ChallengePopup));
    popup.IsShow() ? popup.Hide() : popup.Show();
}

// ---- messages --------------------------------------------------------------------------------------------------------------

void GamePage::ShowMessage(const std::string& markup) {
    constexpr size_t Most = 5;
    std::erase(messages, nullptr);
    Ref<Node> line = ResourceAsset::InstantiateAsset("UI/Views/InGameMessageView");
    line->SetParent(messageRoot, Keep::Local);
    line->ToFront();
    line->GetBelow<Label>()->SetText(markup, true);
    messages.push_back(line);
    if (messages.size() > Most) ResourceAsset::FreeInstance(messages.front()), messages.pop_front();
    life.Start([this, line]() -> Task<> {
        co_await Delay(RealSeconds(4));
        if (std::erase(messages, line)) ResourceAsset::FreeInstance(line);
    });
}

// What a battle announces over its page: a banner comes, plays its animation and goes by itself.
//     co_await Banner<WaveStartView>().Play({.Wave = 3});
#pragma once

#include "Battle/BattleScreens.h"
#include "Data/Tables/Monsters.h"
#include "Framework/Ui/View.h"
#include "Screens/Common/ProfileView.h"

class NetPlayer;

class BannerBase : public AnimationViewBase {
  protected:
    Task<> Run(bool special);  // whatever becomes of the animation, the banner goes

  private:
    int plays = 0;
};

template <class TParam>
class ShowEffectView : public TypedView<BannerBase, ViewKind::View, TParam, EmptyParam> {
    TRAIT(ActiveWhileVisible());

  public:
    // Over once it is gone. Played again meanwhile, it begins anew.
    Task<> Play(const TParam& param, bool special = false) { return this->Refresh(param), this->Run(special); }
};

template <class T>
T& Banner(std::string_view name = {}) { return CanvasRoot::Instance()->Get<T>(name); }

ProfileParam InGameProfile(const NetPlayer* player);  // as he shows himself in a battle

struct InGameStartParam {
    bool HasNewer = false;  // the other one plays his first battle
    int TutorialBstep = 0;
};
class InGameStartView final : public ShowEffectView<InGameStartParam> {
    WIDGET(ProfileView, player1_ProfileView);
    WIDGET(ProfileView, player2_ProfileView);
    WIDGET(Node, right);  // where he stands
    WIDGET(Label, sloganText);
    OPTIONAL_WIDGET(Node, tutorialBObject);
    OPTIONAL_WIDGET(Label, tutorialBtext);
    void OnRefresh(const Param& param) override;
    Task<> ShowAnimation() override;
};

struct InGameDungeonStartParam { float RemainingTime = 0; };
class InGameDungeonStartView final : public ShowEffectView<InGameDungeonStartParam> {
    OPTIONAL_WIDGET(Label, timeText);
    WIDGET(Node, targetRoot);  // flies to the page's widget of the hunt
    void OnRefresh(const Param& param) override;
    Task<> ShowAnimation() override;
};

struct WaveStartParam {
    int Wave = 0;
    static WaveStartParam Example() { return {12}; }
};
class WaveStartView final : public ShowEffectView<WaveStartParam> {
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, newRecord);
    void OnRefresh(const Param& param) override;
};

struct WaveBossStartParam {
    int Wave = 0;
    static WaveBossStartParam Example() { return {10}; }
};
class WaveBossStartView final : public ShowEffectView<WaveBossStartParam> {
    WIDGET(Label, waveText);
    WIDGET(Label, nameText);
    WIDGET(Image, iconImage);
    WIDGET(Label, remainingTimeText);
    void OnRefresh(const Param& param) override;
};

struct ClearAnimationParam {
    std::string TitleText;
    EPointType PointType{};
    int GiveCount = 0;
    static ClearAnimationParam Example() { return {"击败首领！", EPointType::SpecialPoint, 3}; }
};
class ClearAnimationView final : public ShowEffectView<ClearAnimationParam> {
    WIDGET(Label, titleText);
    WIDGETS(Image, rewardIcons, 1);
    WIDGET(Label, rewardCountText);
    void OnRefresh(const Param& param) override;
};
std::string PointIcon(EPointType type);

struct InGameSpawnLottoParam {  // a unit that few get
    EUnitGradeType GradeType = EUnitGradeType::Epic;
    std::string NickName;
    bool IsLocalPlayer = true;
    float Percentage = 0;
    static InGameSpawnLottoParam Example() { return {EUnitGradeType::Legend, "小守卫", true, 0.5f}; }
};
class InGameSpawnLottoView final : public ShowEffectView<InGameSpawnLottoParam> {
    WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Image, frameImage);
    WIDGET(Label, percentageText);
    WIDGETS(Node, grades, 2);  // epic, legend
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
};

// Why the battle is lost. Each reason has a layout of its own.
struct GameOverReasonParam {
    const Table::Monster* TableData = nullptr;  // the boss that nobody has beaten in time
    int DeadCount = 0;
    static GameOverReasonParam Example() { return {.DeadCount = 100}; }
};
class GameOverReasonView final : public ShowEffectView<GameOverReasonParam> {
    OPTIONAL_WIDGET(Image, monsterImage);
    OPTIONAL_WIDGET(Image, monsterSmallImage);
    OPTIONAL_WIDGET(Label, deadCountText);
    void OnRefresh(const Param& param) override;
};

// What a battle announces over its page: a banner comes, plays its animation and goes by itself.
//     Banner<WaveStartView>().Play({.Wave = 3});
#pragma once

#include "Battle/BattleScreens.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Motion/Curve.h"
#include "Framework/Ui/View.h"
#include "Screens/Common/ProfileView.h"

class NetPlayer;

class BannerBase : public AnimationViewBase {
  public:
    Task<> UntilGone();

  protected:
    Task<> Run(bool special);  // whatever becomes of its drawing and its animation, the banner goes

  private:
    int plays = 0;
};

template <class TParam>
class ShowEffectView : public TypedView<BannerBase, ViewKind::View, TParam, EmptyParam> {
    TRAIT(ActiveWhileVisible());

  public:
    // Over when it begins to go. Played again meanwhile, it begins anew.
    Task<> PlayAsync(TParam param) { return Begin(std::move(param), false); }
    Task<> PlaySpecialAsync(TParam param) { return Begin(std::move(param), true); }
    void Play(TParam param) { PlayAsync(std::move(param)).Detach(); }
    void PlaySpecial(TParam param) { PlaySpecialAsync(std::move(param)).Detach(); }

  private:
    Task<> Begin(TParam param, bool special) {
        this->Data = std::move(param);
        return this->Run(special);
    }
};

template <class T>
T& Banner(std::string_view name = {}) {
    return CanvasRoot::Instance()->Get<T>(name);
}

ProfileParam InGameProfile(const NetPlayer* player);  // as he shows himself in a battle; it outlasts him
std::string PointIcon(EPointType type);
std::string ClockText(float seconds);  // "01:35"

// ---- the start ------------------------------------------------------------------------------------------------------

struct InGameStartParam {
    ProfileParam Player_1;
    std::optional<ProfileParam> Player_2;
    bool HasNewer = false;  // the other one plays his first battle
    int TutorialBstep = 0;
    static InGameStartParam Example();
};
class InGameStartView final : public ShowEffectView<InGameStartParam> {
    WIDGET(ProfileView, player1_ProfileView);
    WIDGET(ProfileView, player2_ProfileView);
    OPTIONAL_WIDGET(Node, alone);  // in his place
    WIDGET(Label, sloganText);
    OPTIONAL_WIDGET(Node, tutorialBObject);
    OPTIONAL_WIDGET(Label, tutorialBtext);
    void OnRefresh(const Param& param) override;
    Task<> ShowAnimation() override;
};

// Something new flies in an arc to the place where the player will find it, and then the view hides.
struct UnlockAnimParam {
    Ref<Node> Target;
    std::optional<Vec2> TargetScale;  // at the end; none: that of the target
    bool IsClone = false;             // a copy of the target flies, not the view's own mark
    Action<> OnStartEvent, OnStartAfterEvent;
    Action<Vec2, Ref<Node>> OnEndEvent;  // where it has arrived, and the target
};
class UnlockAnimView final : public View<UnlockAnimParam> {
    OPTIONAL_WIDGET(Animator, anim);
    WIDGET(Node, targetRoot);
    VALUE(float, duration, 1.5f);
    VALUE(Curve, durationCurve);
    VALUE(float, startHeight, 3);
    VALUE(float, endHeight, 3);
    void OnOpen(const Param& param) override { showing.Start(Fly(param)); }
    Task<> Fly(Param param);
    Node& CopyOf(const Node& target);
};

struct InGameDungeonStartParam {
    float RemainingTime = 0;
    static InGameDungeonStartParam Example() { return {1500}; }
};
class InGameDungeonStartView final : public ShowEffectView<InGameDungeonStartParam> {
    OPTIONAL_WIDGET(Label, timeText);
    WIDGET(UnlockAnimView, unlockAnimView);
    void OnRefresh(const Param& param) override;
    Task<> ShowAnimation() override;
};

// ---- waves ----------------------------------------------------------------------------------------------------------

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
    void OnOpen(const Param&) override;
};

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

// ---- the end --------------------------------------------------------------------------------------------------------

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
    void ShowSound() override;
};

class EndNoticePopup : public Popup<> {  // says that it is over, and no more
    OPERATION(OnClickButton);
    void OnClickButton() { Hide(); }
};
class ClearPopup final : public EndNoticePopup {};
class GameOverPopup final : public EndNoticePopup {};

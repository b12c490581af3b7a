// Banners that a battle shows over its page. A banner appears, plays its animation and hides itself.
//     Banner<WaveStartView>().Play({.Wave = 3});
#pragma once

#include "Battle/BattleScreens.h"
#include "Battle/Rules/Notices.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Motion/Curve.h"
#include "Framework/Signals.h"
#include "Framework/Ui/View.h"
#include "Screens/Common/ProfileView.h"

class NetPlayer;

class BannerBase : public AnimationViewBase {
    TRAIT(HiddenBy(InGameSignal::Event_GameFinish));  // It would cover the reason of a defeat.

  public:
    Task<> UntilGone();

  protected:
    Task<> Run(bool special);  // Hides the banner at the end, even if drawing or the animation fails.

  private:
    int plays = 0;
};

template <class TParam>
class ShowEffectView : public TypedView<BannerBase, ViewKind::View, TParam, EmptyParam> {
    TRAIT(ActiveWhileVisible());

  public:
    // Completes when the banner starts to hide. Playing it again restarts it.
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

// For banners that would cover the queued ones, which wait meanwhile.
template <class TParam>
Task<> PlayAlone(ShowEffectView<TParam>& banner, TParam param) {
    Subscription hold = InGameAnimation::Instance().Hold();
    co_await banner.PlayAsync(std::move(param));
}

template <class T>
T& Banner(std::string_view name = {}) {
    return CanvasRoot::Instance()->Get<T>(name);
}

inline void ToggleShown(ViewBase& view) { view.IsShow() ? view.Hide() : view.Show(); }

// part / whole, or 0 if there is no whole.
inline float Share(double part, double whole) { return whole > 0 ? static_cast<float>(part / whole) : 0; }
std::string UnitIcon(const NetPlayer& owner, const Table::PlayerUnit& unit);  // In the owner's skin.
ProfileParam InGameProfile(const NetPlayer* player);  // A copy that stays valid after the player leaves.
std::string PointIcon(EPointType type);
std::string ClockText(float seconds);  // "01:35"

// ---- the start ------------------------------------------------------------------------------------------------------

struct InGameStartParam {
    ProfileParam Player_1;
    std::optional<ProfileParam> Player_2;
    bool HasNewer = false;  // The partner is playing their first battle.
    int TutorialBstep = 0;
    static InGameStartParam Example();
};
class InGameStartView final : public ShowEffectView<InGameStartParam> {
    WIDGET(ProfileView, player1_ProfileView);
    WIDGET(ProfileView, player2_ProfileView);
    OPTIONAL_WIDGET(Node, alone);  // Shown instead of the second profile.
    WIDGET(Label, sloganText);
    OPTIONAL_WIDGET(Node, tutorialBObject);
    OPTIONAL_WIDGET(Label, tutorialBtext);
    void OnRefresh(const Param& param) override;
    Task<> ShowAnimation() override;
};

// Flies a newly unlocked thing in an arc to its place on the screen, then hides.
struct UnlockAnimParam {
    Ref<Node> Target;
    std::optional<Vec2> TargetScale;  // The final scale; by default the target's.
    bool IsClone = false;             // Flies a copy of the target instead of the view's own icon.
    Action<> OnStartEvent, OnStartAfterEvent;
    Action<Vec2, Ref<Node>> OnEndEvent;  // Receives the end position and the target.
};
class UnlockAnimView final : public View<UnlockAnimParam> {
    OPTIONAL_WIDGET(Animator, anim);
    WIDGET(Node, targetRoot);
    VALUE(float, delay, 0);  // Real seconds before the view's own icon leaves.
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

struct InGameSpawnLottoParam {  // Announces a rare summon.
    EUnitGradeType GradeType = EUnitGradeType::Epic;
    std::string NickName;
    bool IsLocalPlayer = true;
    float Percentage = 0;
    int tutorialStep = 0;  // Above 0, it announces this finished tutorial stage instead.
    static InGameSpawnLottoParam Example() { return {EUnitGradeType::Legend, "小守卫", true, 0.5f}; }
};
class InGameSpawnLottoView final : public ShowEffectView<InGameSpawnLottoParam> {
    WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Image, frameImage);
    WIDGET(Label, percentageText);
    WIDGETS(Node, grades, 2);  // Epic, legend.
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
};

// ---- the end --------------------------------------------------------------------------------------------------------

// Shows why the battle was lost. Each reason has its own layout.
struct GameOverReasonParam {
    const Table::Monster* TableData = nullptr;  // The boss that wasn't killed in time.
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

class EndNoticePopup : public Popup<> {  // Only announces the end of the battle. No screen opens one.
    OPERATION(OnClickButton);
    void OnClickButton() { Hide(); }
};
class ClearPopup final : public EndNoticePopup {};
class GameOverPopup final : public EndNoticePopup {};

/*
 * Plays a shell game whose outcome is fixed beforehand. OnOpen() resets the cups, deals the units
 * and starts Run(), which goes through intro, shuffle and selection as one coroutine and then
 * hides the popup. CupGame holds the logical order; PlaceCups() copies it to the widgets after
 * each swap. The `run` scope owns everything that must stop together, so ending it also restores
 * the music and the time scale.
 */
#include "Screens/Shop/MythOpenPopup.h"

#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Motion/Tween.h"
#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(MythOpenPopup);

using Table::PlayerUnit;

static Ref<AudioSource> PlaySound(std::string_view name) { return SoundController::Play(name, {.Volume = 0.5f}); }
static void ReleaseSound(Ref<AudioSource>& source) {
    // The exchange empties the member, so OnHide() does not release again a source that
    // SelectOpen() has already released.
    SoundController::ReleaseAudioSource(std::exchange(source, nullptr));
}

MythOpenParam MythOpenParam::Example() { return {PlayerUnit::GetOwnable(EUnitGradeType::Mythical).back()}; }

MythOpenPopup::MythOpenPopup() {
    // The positions must be read before the first swap moves a cup, since they define the slots
    // from then on.
    for (Animator& cup : characterRoot) startPositions.push_back(cup.node.AnchoredPosition());
}

void MythOpenPopup::OnOpen(const Param& param) {
    if (!param.TableData) return Hide();
    // An earlier run must end before Reset(), or it would go on moving the cups of the new game.
    run.End();
    Reset();
    std::vector<int> myths;
    for (const PlayerUnit* myth : PlayerUnit::GetOwnable(EUnitGradeType::Mythical)) myths.push_back(myth->Id);
    std::vector<int> units = CupGame::Deal(param.TableData->Id, myths, Well512::MakeSeed(), Well512::MakeSeed());
    for (int cup = 0; cup < std::min<int>(game.Cups(), static_cast<int>(units.size())); ++cup)
        RefreshCharacter(cup, Entry(units, cup));

    // The music and the time scale are restored however the run ends.
    SoundController::MuteBGM();
    run.Add(Subscription([] {
        SoundController::UnMuteBGM();
        Loop().SetTimeScale(1);
    }));
    showing.Add(Subscription([this] { run.End(); }));
    run.Start(Run());
}

void MythOpenPopup::OnHide() {
    run.End();
    for (Ref<AudioSource>* source : {&introAudio, &spinAudio, &selectAudio}) ReleaseSound(*source);
    PlaySound("outgame_myth_result");
}

void MythOpenPopup::Reset() {
    SelectIndex = -1;
    game = CupGame(static_cast<int>(characterRoot.size()));
    PlaceCups();
    for (Animator& cup : characterRoot) cup.Rebind();
    selectTextRootAnim.Show(false);
    buttonRootAnim.Show(false);
    trapAnims.First(0);
    catAnims.First(0);
    for (int slot = 0; ButtonView & button : selectButtons)
        button.Refresh({.OnClick = {this, &MythOpenPopup::OnClickSelect, slot++}});
}

void MythOpenPopup::PlaceCups() {
    // Going from the last slot to the first assigns the sibling indices in rising order, 0, 1, 2,
    // so that a later insertion does not shift a cup already placed. Slot 0 gets the highest index
    // and is drawn in front.
    for (int slot = game.Cups() - 1; slot >= 0; --slot) {
        int cup = game.CupAt(slot);
        Cup(cup).node.SetAnchoredPosition(startPositions.at(static_cast<size_t>(slot)));
        Cup(cup).node.SetSiblingIndex(static_cast<size_t>(game.DrawOrderOf(cup)));
    }
}

void MythOpenPopup::RefreshCharacter(int cup, int unitId) {
    const GDRole& role = OutGameClient::Role();
    characterImages[static_cast<size_t>(cup)].Load(Format("Icon/PlayerUnit/icon_{0}_uiprofile", unitId));
    characterNews[static_cast<size_t>(cup)].Show(unitId == Data.TableData->Id ? role.IsUnitNew(unitId)
                                                                              : role.IsUnitOwned(unitId));
}

Task<> MythOpenPopup::Run() {
    co_await Delay(GameSeconds(startDelay));
    introAudio = PlaySound("outgame_tumblew_myth_intro");
    for (Animator& cup : characterRoot) cup.Play("Show");
    co_await Delay(GameSeconds(showDelay / 2));
    selectTextRootAnim.Show();
    startText.Show();
    selectText.Show(false);
    co_await Delay(GameSeconds(showDelay / 2));
    selectTextRootAnim.Play("Hide");
    co_await Delay(GameSeconds(showDelay / 2));
    PlaySound("outgame_myth_cup_down");
    for (Animator& cup : characterRoot) cup.Play("Idle");
    co_await Delay(GameSeconds(readyDelay));

    // The distraction runs beside the shuffle and is not awaited, but it still ends with the run.
    run.Start(PlayTrap());
    co_await Shuffle();
    co_await Delay(GameSeconds(endDelay));
    co_await SelectOpen();
    co_await Delay(GameSeconds(finishDelay));
    Hide();
}

Task<> MythOpenPopup::Shuffle() {
    // The ramp lasts 20 game seconds by default, enough for about 40 swaps of half a second. As
    // the scale rises, these pass ever faster in real time.
    Tween ramp = Tween::Number(this, static_cast<float>(Loop().TimeScale()), maxTimeScale, GameSeconds(shuffleDuration),
                               [](float scale) { Loop().SetTimeScale(scale); });
    ramp.Ease(timeAccelateCurve).During(run);
    spinAudio = PlaySound("outgame_myth_cup_spin");
    const int32_t seed = Well512::MakeSeed();
    while (ramp.Playing()) co_await ShuffleCharacter(game.NextSwap(seed));
    Loop().SetTimeScale(1);
}

Task<> MythOpenPopup::ShuffleCharacter(CupGame::Swap swap) {
    Node &a = Cup(swap.source).node, &b = Cup(swap.destination).node;
    // The start positions are copied because both nodes move during the tween. Halfway, both cups
    // are at the midpoint of the path, one `height` to each side of it.
    const Vec2 fromA = a.AnchoredPosition(), fromB = b.AnchoredPosition();
    co_await Tween::Number(this, 0.0f, 1.0f, GameSeconds(swapDuration), [=, this, &a, &b](float progress) {
        float height = shuffleHeightCurve.At(progress) * shuffleHeight;
        a.SetAnchoredPosition(CupGame::OnArc(fromA, fromB, progress, height));
        b.SetAnchoredPosition(CupGame::OnArc(fromB, fromA, progress, height));
    }).Ease(Ease::Linear);
    // The swap must be recorded before PlaceCups(), which would otherwise put both cups back where
    // they started.
    game.Finish(swap);
    PlaceCups();
}

Task<> MythOpenPopup::PlayTrap() {
    co_await Delay(GameSeconds(trapDelay));
    trapAnims.Only(RandomExtensions::RandomIndex(trapAnims, Well512::MakeSeed()));
    PlaySound("outgame_myth_airplane");
    // The first wait is in real time and the second in game time. At a time scale of 10, they take
    // 3 and 0.3 real seconds.
    co_await Delay(RealSeconds(trapDuration));
    co_await Delay(GameSeconds(trapDuration));
    trapAnims.First(0);
}

Task<> MythOpenPopup::SelectOpen() {
    selectAudio = PlaySound("outgame_tumblew_myth_select");
    selectTextRootAnim.Rebind();
    startText.Show(false);
    selectText.Show();
    co_await Delay(GameSeconds(1));
    buttonRootAnim.Show();
    co_await Until([this] { return SelectIndex >= 0; });

    // The player picks a place, not a cup, and after the shuffle the two numbers usually differ.
    const int slot = SelectIndex, cup = game.CupAt(slot);
    buttonRootAnim.Play("Hide");
    selectTextRootAnim.Play("Hide");
    ReleaseSound(selectAudio);
    catAnims.Only(slot);
    co_await Delay(GameSeconds(0.6));
    // The picked cup receives the granted unit whatever it held before, so each choice reveals the
    // same unit. This must precede the opening, or the old image would show.
    RefreshCharacter(cup, Data.TableData->Id);
    Cup(cup).Play("Open");
    PlaySound("outgame_myth_cup_up");
}

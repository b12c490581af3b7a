// Reveals a myth unit that the player has already been granted as a shell game. The cups swap faster and faster, and
// whichever the player picks holds the unit. While it runs, it mutes the music and changes the global time scale. No
// screen opens it.
#pragma once

#include "Engine/Sound/Sound.h"
#include "Framework/Ui/ButtonView.h"
#include "Screens/Shop/CupGame.h"

namespace Table {
struct PlayerUnit;
}

struct MythOpenParam {
    const Table::PlayerUnit* TableData = nullptr;
    static MythOpenParam Example();
};

class MythOpenPopup final : public Popup<MythOpenParam> {
  public:
    MythOpenPopup();
    bool CanBack() const override { return false; }

  private:
    // Times are seconds of game time.
    VALUE(float, startDelay, 0.5f);
    VALUE(float, showDelay, 1);  // Each of the intro's three waits is half of it.
    VALUE(float, readyDelay, 0.5f);
    VALUE(float, endDelay, 0.5f);
    VALUE(float, finishDelay, 1);
    VALUE(float, trapDelay, 10);  // From the start of the shuffle to the distraction.
    VALUE(float, trapDuration, 3);
    VALUE(float, shuffleDuration, 20);
    VALUE(float, swapDuration, 0.5f);
    VALUE(float, maxTimeScale, 10);
    VALUE(float, shuffleHeight, 120);  // How far a cup swings aside, in canvas units.
    VALUE(Curve, shuffleHeightCurve);  // It should be 0 at both ends.
    VALUE(Curve, timeAccelateCurve);

    WIDGETS(Animator, characterRoot, 3);  // The cups, which are the node's only children.
    WIDGETS(Image, characterImages, 3);
    WIDGETS(Node, characterNews, 3);
    WIDGETS(Node, catAnims, 3);  // By slot: the paw that lifts the picked cup.
    WIDGETS(Node, trapAnims, 2);
    WIDGETS(ButtonView, selectButtons, 3);
    WIDGET(Node, startText);
    WIDGET(Node, selectText);
    WIDGET(Animator, selectTextRootAnim);
    WIDGET(Animator, buttonRootAnim);
    OPERATION(OnClickSkip);

    std::vector<Vec2> startPositions;  // By slot.
    CupGame game{0};
    int SelectIndex = -1;  // The slot that the player has picked.
    Ref<AudioSource> introAudio, spinAudio, selectAudio;
    Scope run;

    void OnOpen(const Param& param) override;
    void OnHide() override;
    void OnClickSkip() { Hide(); }
    void OnClickSelect(int slot) { SelectIndex = slot; }

    Animator& Cup(int cup) const { return characterRoot[static_cast<size_t>(cup)]; }
    void Reset();
    void PlaceCups();
    void RefreshCharacter(int cup, int unitId);
    Task<> Run();
    Task<> Shuffle();
    Task<> ShuffleCharacter(CupGame::Swap swap);
    Task<> PlayTrap();
    Task<> SelectOpen();
};

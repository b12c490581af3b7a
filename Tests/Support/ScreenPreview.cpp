/*
 * Builds the world that one screen example needs, either a sample player logged in to a server or
 * a match in progress, and then shows the example in it. The constructor does this in a fixed
 * order: the world, the screen size, one frame, the example. Afterwards Run and Settle advance the
 * current main loop in steps of equal length.
 */
#include "Support/ScreenPreview.h"

#include "Backstage/Backstage.h"
#include "Battle/Match.h"
#include "Data/Tables/Waves.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Random.h"
#include "Engine/TempFolder.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/LoginController.h"
#include "Screens/Battle/ClientScreens.h"
#include "Seeds.h"
#include "Server/SamplePlayer.h"

static constexpr RealSeconds Frame{0.025};

// Members are destroyed in reverse order: the view goes first, and the folder last, after the
// backstage that works in it.
struct ScreenPreview::State {
    TempFolder folder;
    ClientScreens screens;
    std::optional<Match> match;
    std::optional<MainLoop> loop;
    std::optional<Backstage> backstage;
    Ref<ViewBase> view;

    void LogIn() {
        // Must come before the rest, since the login below advances only when this loop is
        // stepped.
        loop.emplace();
        Service<Random>().Seed(1);
        if (const char* assets = std::getenv("ASSETS")) Service<Assets>().AddRoot(assets);
        Service<Assets>().AddContent();
        Rehearsal();
        UseSampleWorld(folder.path);
        backstage.emplace(folder.path);
        backstage->Server().newSeed = SeededRolls(1);
        Sender::Default().options.url = backstage->Server().Url();
        Task<bool> login = LoginController::Login();
        // Gives up after 2000 frames, which are 50 seconds of game time. Whether it worked is
        // judged by the server's list of players.
        for (int frame = 0; frame < 2000 && !login.Finished(); ++frame) loop->Step(Frame);
        if (backstage->Server().Players().empty()) throw std::runtime_error("the sample player could not log in");
    }

    void StartBattle() {
        match::Plan plan{.players = {match::Participant("1"), match::Participant("2", 1, true)}, .screens = &screens};
        plan.config.waveGroup = static_cast<int>(EWaveGroup::Hard);  // It has the hunt.
        plan.players[0].nickName = "小守卫";
        plan.players[0].profileId = 150010;
        plan.players[1].nickName = "滚滚";
        plan.players[1].profileId = 120010;
        match.emplace(std::move(plan));
        for (int unit : {1001, 1001, 1001, 1005, 2001, 2001, 3002, 3002, 3002, 4001, 5001}) match->Summon(unit);
        match->Player().AddSpecialPoint(3);
        match->Run(42);  // No banner covers the board now.
    }
};

ScreenPreview::ScreenPreview(const ScreenExample& example, int width, int height, std::string_view record)
    : state(std::make_unique<State>()) {
    example.inBattle ? state->StartBattle() : state->LogIn();
    Service<Screen>().SetSize(width, height);
    Run(Frame.value);
    state->view = Rehearsal::Show(example, record);
}

ScreenPreview::~ScreenPreview() = default;

ViewBase* ScreenPreview::View() const { return state->view.Get(); }

void ScreenPreview::Run(double seconds) {
    // A remainder shorter than a frame still gets a whole one: 0.03 seconds run two steps.
    for (; seconds > 0; seconds -= Frame.value) Loop().Step(Frame);
}

void ScreenPreview::Settle() {
    constexpr double Shortest = 0.7, Longest = 10;
    Run(Shortest);
    // Continues in slices of 0.1 seconds while the view is shown but not yet running. It ends
    // early if the view is hidden or destroyed, and gives up after 10 seconds in all.
    for (double time = Shortest; time < Longest && View() && View()->IsShow() && !View()->IsRunning(); time += 0.1)
        Run(0.1);
}

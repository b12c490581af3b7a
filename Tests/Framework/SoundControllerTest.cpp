/*
 * Plays short clips through SoundController and compares what the audio sources are doing after
 * given times. The fixture loads the clips from a temporary folder, and Playing() condenses all
 * active sources into sorted lines of name and volume. Effects are tested for repeat limits, reuse
 * of sources and release by id, music for switching and fading, and both for the separate mute
 * options. Time moves only through Pass(), so fades and clip ends happen at exact points.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/TempFolder.h"
#include "Engine/Ui/Button.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"
#include "Framework/SoundController.h"

namespace {

struct SoundControllerTest : testing::Test {  // Every clip is half a second long.
    TempFolder folder;
    MainLoop loop;

    SoundControllerTest() {
        std::filesystem::create_directories(folder.path / "Sound/Lobby");
        // Copies of one sound under different names, so the tests can tell them apart by name
        // alone.
        for (const char* name : {"click", "hit_1", "hit_2", "common_ui_button", "day", "night"}) {
            std::filesystem::copy_file("Tests/Data/beep.ogg",
                                       folder.path / "Sound/Lobby" / (std::string(name) + ".ogg"));
        }
        Service<Assets>().AddRoot(folder.path);
        // Sound/None doesn't exist; loading has to finish regardless.
        auto loading = SoundController::LoadClips({"Sound/Lobby", "Sound/None"});
        while (!loading.Finished()) Pass(1);
    }
    void Pass(int milliseconds) { loop.Step(RealMs(milliseconds)); }

    // A muted source is listed with volume 0. Sorting makes the result independent of the order in
    // which sources were created or reused.
    std::vector<std::string> Playing() const {
        std::vector<std::string> names;
        for (AudioSource* source : Service<Sound>().Sources()) {
            if (source->Playing())
                names.push_back(fmt::format("{} {}", source->Clip()->Name(), source->Muted() ? 0 : source->Volume()));
        }
        std::ranges::sort(names);
        return names;
    }
    using Lines = std::vector<std::string>;
};

TEST_F(SoundControllerTest, AClipIsNotRepeatedTooSoon) {
    EXPECT_TRUE(SoundController::Play("click"));
    Pass(50);
    EXPECT_FALSE(SoundController::Play("click"));
    // The name is a pattern with a range of numbers, and both hit_1 and hit_2 exist.
    EXPECT_TRUE(SoundController::Play("hit_{0}", 1, 2));
    // Forced at 50 ms. At 110 ms the normal play is refused, although the first play is long
    // enough ago, and at 150 ms, 100 ms after the forced one, it is allowed.
    EXPECT_TRUE(SoundController::Play("click", {.IsForce = true}));
    Pass(60);
    EXPECT_FALSE(SoundController::Play("click")) << "a forced play also starts the repeat limit";
    Pass(40);
    EXPECT_TRUE(SoundController::Play("click"));
}

TEST_F(SoundControllerTest, AnUnknownNameIsLoggedOnce) {
    Lines logged;
    Subscription listening = Log::Listen([&](LogLevel, const std::string& line) { logged.push_back(line); });
    EXPECT_FALSE(SoundController::Play("unknown"));
    EXPECT_FALSE(SoundController::PlayLoop("unknown"));
    // Two failed calls with the same name, one line in the log.
    EXPECT_EQ(logged, Lines{"no sound named unknown"});
}

TEST_F(SoundControllerTest, SourcesAreReusedWhenTheirClipEnds) {
    auto first = SoundController::Play("click", {.Volume = 0.5f});
    EXPECT_EQ(Playing(), Lines{"click 0.5"});
    // Released by hand before its end, so the clip's own end is still to come when the source is
    // reused.
    SoundController::ReleaseAudioSource(first);
    Pass(500);
    auto second = SoundController::Play("day");
    EXPECT_EQ(first, second);
    Pass(0);
    Pass(300);
    Pass(25);
    // The new clip has played for 325 of its 500 ms.
    EXPECT_EQ(Playing(), Lines{"day 1"}) << "the end of the first play doesn't stop the reused source";
    for (int i = 0; i < 40; ++i) Pass(25);
    EXPECT_FALSE(second->node.Active());

    auto loop = SoundController::PlayLoop("click");
    // Four seconds, eight times the clip's length, so the source must be looping.
    for (int i = 0; i < 40; ++i) Pass(100);
    EXPECT_TRUE(loop->Playing());
    SoundController::StopLoop(loop);
    EXPECT_EQ(Playing(), Lines{});
}

TEST_F(SoundControllerTest, OnlyTheLatestEffectWithAnIdIsReleased) {
    auto first = SoundController::Play("day", {.Id = "speech"});
    // Takes over the id. When the clips end, the source registered last is released, and the first
    // one's node stays active.
    auto second = SoundController::Play("night", {.Id = "speech"});
    for (int i = 0; i < 40; ++i) Pass(25);
    EXPECT_TRUE(first->node.Active());
    EXPECT_FALSE(second->node.Active());
}

TEST_F(SoundControllerTest, MusicContinuesSwitchesAndFades) {
    SoundController::PlayBGM("day", {.Volume = 0.6f});
    // Asking for the current track again changes nothing, not even the volume; IsRestart is what
    // applies the new one.
    SoundController::PlayBGM("day", {.Volume = 1});
    EXPECT_EQ(Playing(), Lines{"day 0.6"}) << "it is playing already";
    SoundController::PlayBGM("day", {.Volume = 1, .IsRestart = true});
    EXPECT_EQ(Playing(), Lines{"day 1"});

    SoundController::PlayBGM("night", {.FadeDuration = RealSeconds(1)});
    EXPECT_EQ(Playing(), (Lines{"day 1", "night 0"}));
    // Halfway through the crossfade: the old track falls from 1 and the new one rises from 0, so
    // both are at 0.5.
    Pass(500);
    EXPECT_EQ(Playing(), (Lines{"day 0.5", "night 0.5"}));
    Pass(500);
    EXPECT_EQ(Playing(), Lines{"night 1"});

    SoundController::FadeBGM("day", {.FadeDuration = RealSeconds(1)});
    SoundController::FadeBGM("night", {.FadeDuration = RealSeconds(1)});
    Pass(500);
    // Starts in the middle of a fade. The remaining 500 ms must finish that fade without lowering
    // the new music.
    SoundController::PlayBGM("day");
    Pass(500);
    EXPECT_EQ(Playing(), Lines{"day 1"}) << "on a source of its own";
    SoundController::Release();
    EXPECT_EQ(Playing(), Lines{});
    // Release() also drops the loaded clips, so the name is no longer known.
    EXPECT_FALSE(SoundController::Play("day"));
}

TEST_F(SoundControllerTest, EffectsAndMusicAreMutedSeparately) {
    SoundController::PlayBGM("day");
    auto effect = SoundController::Play("click");
    EXPECT_FALSE(effect->Muted()) << "audible unless the player says otherwise";
    SoundController::SetMuteEffectSound(true);
    EXPECT_TRUE(effect->Muted());
    int muted = 0;
    for (AudioSource* source : Service<Sound>().Sources()) muted += source->Muted();
    // Two sources exist, the music and the effect, and the effect option must reach just one of
    // them.
    EXPECT_EQ(muted, 1);
    // The option is a function that is asked when a sound starts, so the new effect is muted
    // without another SetMuteEffectSound() call.
    Service<SoundSettings>().muteEffect = [] { return true; };
    EXPECT_TRUE(SoundController::Play("night")->Muted());

    // Replaces the whole settings object, so the muteEffect function set above is gone as well.
    Service<SoundSettings>() = {.muteBGM = [] { return true; }};
    SoundController::PlayBGM("night", {.FadeDuration = RealSeconds(1)});
    Pass(1000);
    EXPECT_EQ(Playing(), Lines{"night 0"}) << "the next track is muted too";
}

TEST_F(SoundControllerTest, SilenceRestoresThePlayersOptions) {
    Service<SoundSettings>().muteEffect = [] { return true; };
    SoundController::PlayBGM("day");
    // Everything is muted for as long as this subscription lasts, including sounds that start in
    // the meantime.
    Subscription silence = SoundController::Silence();
    SoundController::PlayBGM("night");
    auto effect = SoundController::Play("click");
    for (AudioSource* source : Service<Sound>().Sources()) EXPECT_TRUE(source->Muted());
    silence.End();
    // Ending it must not simply unmute all: the effect stays muted by the player's option, the
    // music becomes audible.
    for (AudioSource* source : Service<Sound>().Sources()) EXPECT_EQ(source->Muted(), effect == source);
}

TEST_F(SoundControllerTest, ButtonSoundPlaysOnClick) {
    // The layout names no clip, so the button falls back to common_ui_button.
    Node& node =
        Layout::Decode(R"({"Button": {}, "ButtonSound": {"volume": 0.5}})", "test")->Build(Service<Stage>().Root());
    Pass(25);
    node.Get<Button>()->Click();
    EXPECT_EQ(Playing(), Lines{"common_ui_button 0.5"});
}

}  // namespace

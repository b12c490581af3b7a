/*
 * Runs each sound test twice, with SDL's dummy device and without any, and expects the same timing
 * from both. The fixture fills a temporary folder with two generated clips and a recorded one,
 * then opens the sound service. Time passes through Pass, which steps the loop, so playing and
 * fading can be checked without waiting. Whatever is logged above Info collects in `errors`;
 * failing to open a device is not among it.
 */
#include <SDL_mixer.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Sound/Sound.h"
#include "TempFolder.h"

namespace {

// Builds a mono WAV file in memory with one byte per sample, so 4000 samples last half a second.
// `number` copies the lowest bytes of a value, which gives the little-endian fields of the format
// on a little-endian machine. The size field counts what follows it: 36 bytes of headers plus the
// samples. Unsigned 8-bit audio has its midpoint at 0x80, hence the silence.
std::string Wave(uint32_t samples) {  // silence at 8000 Hz, 8 bits
    auto number = [](uint32_t value, size_t bytes) {
        return std::string(reinterpret_cast<const char*>(&value), bytes);
    };
    return "RIFF" + number(36 + samples, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) +
           number(8000, 4) + number(8000, 4) + number(1, 2) + number(8, 2) + "data" + number(samples, 4) +
           std::string(samples, '\x80');
}

struct SoundTest : testing::TestWithParam<bool> {
    TempFolder folder;
    MainLoop loop;
    Sound& sound = Service<Sound>();
    std::vector<std::string> errors;
    Subscription log = Log::Listen([this](LogLevel level, const std::string& text) {
        if (level != LogLevel::Info) errors.push_back(text);
    });

    SoundTest() {
        folder.Write("Sound/Lobby/click.wav", Wave(4000));
        folder.Write("Sound/Lobby/Deep/music.wav", Wave(8000));
        // copy_file makes no folders, so this has to follow the writes into Sound/Lobby. The
        // source path is relative to the working directory.
        std::filesystem::copy_file("Tests/Data/beep.ogg", folder.path / "Sound/Lobby/beep.ogg");
        Service<Assets>().AddRoot(folder.path);
        // SDL reads the variable when audio is opened, so it is set before Open. The destructor
        // removes it again, as it would otherwise outlive the test.
        setenv("SDL_AUDIODRIVER", GetParam() ? "dummy" : "none of these", 1);
        EXPECT_EQ(sound.Open(), GetParam());
    }
    ~SoundTest() override { unsetenv("SDL_AUDIODRIVER"); }

    AudioSource& Source(const char* address) {
        auto& source = Service<Stage>().Root().AddChild("source").Add<AudioSource>();
        source.SetClip(Service<Assets>().Load<SoundClip>(address));
        return source;
    }
    void Pass(int milliseconds) { loop.Step(RealMs(milliseconds)); }
};

INSTANTIATE_TEST_SUITE_P(, SoundTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "WithDevice" : "WithoutDevice"; });

TEST_P(SoundTest, LoadsAGroupAndLogsWhatIsBroken) {
    folder.Write("Sound/Lobby/noise.ogg", "OggS?");
    std::vector<std::shared_ptr<SoundClip>> clips;
    auto loading = Start([&]() -> Task<> { clips = co_await sound.LoadGroup("Sound/Lobby"); });
    while (!loading.Finished()) Pass(1);
    ASSERT_EQ(clips.size(), 3u);
    // The order is that of the paths byte by byte: the capital in "Deep" sorts before "beep" and
    // "click".
    EXPECT_EQ(clips[0]->Name(), "music");
    EXPECT_EQ(clips[1]->Name(), "beep");
    EXPECT_EQ(clips[1]->Length(), RealSeconds(0.5));
    EXPECT_EQ(clips[2]->Length(), RealSeconds(0.5));
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_TRUE(errors[0].contains("Sound/Lobby/noise"));
}

TEST_P(SoundTest, PlaysAsLongAsTheClipLasts) {
    AudioSource& source = Source("Sound/Lobby/beep");
    EXPECT_FALSE(source.Playing());
    source.Play();
    Pass(400);
    EXPECT_TRUE(source.Playing());
    source.Pause();
    Pass(400);
    EXPECT_FALSE(source.Playing());
    source.Play();
    EXPECT_TRUE(source.Playing());
    // The clip lasts 500 ms and 400 were played before the pause, so 150 more end it. Had Play
    // started over, it would still be playing.
    Pass(150);
    EXPECT_FALSE(source.Playing());

    source.loop = true;
    source.Play();
    Pass(9000);
    EXPECT_TRUE(source.Playing());
    EXPECT_EQ(sound.Sources(), std::vector{&source});
    source.node.SetActive(false);
    source.node.SetActive(true);
    EXPECT_FALSE(source.Playing()) << "deactivating its node stops it";
    source.SetClip(nullptr);
    source.Play();
    EXPECT_FALSE(source.Playing());
    EXPECT_TRUE(errors.empty());
}

TEST_P(SoundTest, CrossFadesMusic) {
    AudioSource &old = Source("Sound/Lobby/Deep/music"), &fresh = Source("Sound/Lobby/Deep/music");
    for (auto* source : {&old, &fresh}) {
        source->loop = true;
        source->Play();
    }
    fresh.SetVolume(0);
    fresh.Fade(0.8f, RealMs(500)).Detach();
    auto out = old.Fade(0, RealMs(500));
    Pass(250);
    EXPECT_FLOAT_EQ(old.Volume(), 0.5f);
    EXPECT_FLOAT_EQ(fresh.Volume(), 0.4f);
    // Setting the volume ends the running fade: after the full 500 ms it is still 1, not the
    // fade's target of 0.8.
    fresh.SetVolume(1);
    Pass(250);
    EXPECT_TRUE(out.Finished());
    EXPECT_EQ(old.Volume(), 0);
    EXPECT_EQ(fresh.Volume(), 1);
}

TEST_P(SoundTest, EndedSoundLeavesItsChannelToTheNext) {
    if (!GetParam()) return;  // There are no channels without a device.
    for (bool isStopped : {false, true}) {
        AudioSource &ended = Source("Sound/Lobby/click"), &next = Source("Sound/Lobby/click");
        ended.Play();
        if (isStopped) ended.Stop();
        // -1 halts all channels. In the first round `ended` hasn't been told to stop, in the
        // second it has.
        Mix_HaltChannel(-1);  // The device has played the clip to its end.
        next.loop = true;
        next.Play();
        int channel = Mix_GroupNewer(-1);  // The one that `next` plays on.
        ended.Stop();                      // As when its source is reused.
        // A channel that fades out still counts as playing, so both are checked.
        EXPECT_TRUE(Mix_Playing(channel) && Mix_FadingChannel(channel) == MIX_NO_FADING) << "the next sound goes on";
        Mix_HaltChannel(channel);
    }
}

TEST_P(SoundTest, HasMoreSourcesThanChannels) {
    // Whether or not a source gets a channel, playing it must not log an error.
    for (int i = 0; i < 100; ++i) Source("Sound/Lobby/click").Play();
    Service<Stage>().Root().DestroyChildren();
    EXPECT_TRUE(sound.Sources().empty());
    EXPECT_TRUE(errors.empty());
}

}  // namespace

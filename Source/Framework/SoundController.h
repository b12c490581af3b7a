// Plays sounds by clip name: one-shot effects, loops, and one music track at a time.
//     co_await SoundController::LoadClips({"Sound/Common", "Sound/Lobby"});
//     SoundController::Play("common_ui_toast", {.Volume = 0.5f});
//     SoundController::PlayBGM("bgm_tumblew_outgame", {.FadeDuration = RealSeconds(1)});
// A clip that wasn't loaded is silent.
#pragma once

#include <functional>

#include "Engine/Sound/Sound.h"

struct SoundConfig {
    RealSeconds SoundLimitSec{0.1};  // The minimum time between two plays of a clip.
    float Volume = 1;
    RealSeconds FadeDuration;  // Music only.
    bool IsRestart = false;    // Restarts the track if it is already playing.
    bool IsForce = false;      // Ignores SoundLimitSec.
    std::string Id;            // A later effect with this id cancels the automatic release of this one's source.
};

struct SoundSettings {  // The player's options. The application root sets them in Service<SoundSettings>().
    std::function<bool()> muteEffect = [] { return false; };
    std::function<bool()> muteBGM = [] { return false; };
    std::function<float()> effectVolume = [] { return 1.0f; };  // The volumes are applied when a clip starts.
    std::function<float()> bgmVolume = [] { return 1.0f; };
};

class SoundController {
  public:
    using Config = SoundConfig;

    static Task<> LoadClips(std::vector<std::string> folders);
    static Task<bool> PreloadSingleAudioRes(std::string address);
    static std::shared_ptr<SoundClip> GetClip(std::string_view name);
    static void Release();  // Unloads the clips and stops the music. Called when a scene exits.

    // Returns null if nothing is played. The source returns to its pool when the clip ends.
    static Ref<AudioSource> Play(std::string_view name, Config config = {});
    // Plays a random clip of a pattern such as "hit_{0}". The range is inclusive.
    static Ref<AudioSource> Play(std::string_view pattern, int first, int last, Config config = {});
    static Ref<AudioSource> PlayLoop(std::string_view name, Config config = {});  // Plays until StopLoop().
    static void StopLoop(Ref<AudioSource> source);
    static void ReleaseAudioSource(Ref<AudioSource> source);

    static void PlayBGM(std::string_view name, Config config = {});
    static void FadeBGM(std::string_view name, Config config = {});  // Only if this track is playing.
    static void PauseBGM();
    static void StopBGM();
    static void MuteBGM() { SetMuteBGMSound(true); }
    static void UnMuteBGM() { SetMuteBGMSound(Service<SoundSettings>().muteBGM()); }  // Respects the player's option.

    static void SetMuteEffectSound(bool mute);  // Affects the effects that are playing now.
    static void SetMuteBGMSound(bool mute);
    static Subscription Silence();  // Mutes everything until it ends. The player's options stay as they are.
};

// Plays a sound when the node's button is clicked: "ButtonSound": {}
class ButtonSound : public Component {
  public:
    struct Authored {
        std::string clipName = "common_ui_button";
        float volume = 1;
    };
    void Apply(const Authored& authored) { sound = authored; }
    void OnStart() override;

  private:
    void Play() { SoundController::Play(sound.clipName, {.Volume = sound.volume}); }
    Authored sound;
};

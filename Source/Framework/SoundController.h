// The game's sounds by the names of their clips: short effects, loops, and one piece of music at a time.
//     co_await SoundController::LoadClips({"Sound/Common", "Sound/Lobby"});
//     SoundController::Play("common_ui_toast", {.Volume = 0.5f});
//     SoundController::PlayBGM("bgm_tumblew_outgame", {.FadeDuration = RealSeconds(1)});
// A clip that wasn't loaded is silent.
#pragma once

#include <functional>

#include "Engine/Sound/Sound.h"

struct SoundConfig {
    RealSeconds SoundLimitSec{0.1};  // a clip that began less than this ago isn't played again
    float Volume = 1;
    RealSeconds FadeDuration;  // of music
    bool IsRestart = false;    // begins anew the music that is playing
    bool IsForce = false;      // plays in spite of the limit
    std::string Id;            // a further effect with this id leaves the earlier one's source to its caller
};

struct SoundSettings {  // the player's, set by the application root: Service<SoundSettings>().muteEffect = ...
    std::function<bool()> muteEffect = [] { return false; };
    std::function<bool()> muteBGM = [] { return false; };
    float effectVolume = 1, bgmVolume = 1;  // of all that begins to play
};

class SoundController {
  public:
    using Config = SoundConfig;

    static Task<> LoadClips(std::vector<std::string> folders);
    static Task<bool> PreloadSingleAudioRes(std::string address);
    static std::shared_ptr<SoundClip> GetClip(std::string_view name);
    static void Release();  // when a scene ends: forgets the clips and ends the music

    // None when nothing is played. The source is taken back after the clip's end.
    static Ref<AudioSource> Play(std::string_view name, Config config = {});
    // one of "hit_{0}", both included
    static Ref<AudioSource> Play(std::string_view pattern, int first, int last, Config config = {});
    static Ref<AudioSource> PlayLoop(std::string_view name, Config config = {});  // until StopLoop()
    static void StopLoop(Ref<AudioSource> source);
    static void ReleaseAudioSource(Ref<AudioSource> source);

    static void PlayBGM(std::string_view name, Config config = {});
    static void FadeBGM(std::string_view name, Config config = {});  // only if this is what is playing
    static void PauseBGM();
    static void StopBGM();
    static void MuteBGM() { SetMuteBGMSound(true); }
    static void UnMuteBGM() { SetMuteBGMSound(Service<SoundSettings>().muteBGM()); }  // unless the player wants it mute

    static void SetMuteEffectSound(bool mute);  // what is playing now
    static void SetMuteBGMSound(bool mute);
};

// A click on the button beside it is heard: "ButtonSound": {}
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

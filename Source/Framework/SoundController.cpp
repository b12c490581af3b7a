/*
 * Plays effects and music through audio sources borrowed from an ObjectPool. Clips are loaded
 * beforehand into a map by name, and a name that is not in it plays nothing. An effect gets a
 * source of its own, which a timed callback or the caller gives back, while the music keeps one
 * source in Sounds until it fades out or is released. A source is muted if its setting says so or
 * if the count of silences is above 0.
 */
#include "Framework/SoundController.h"

#include "Engine/Format.h"
#include "Engine/Random.h"
#include "Engine/Ui/Button.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"

REGISTER_COMPONENT(ButtonSound);

namespace {

struct Sounds {
    std::map<std::string, std::shared_ptr<SoundClip>, std::less<>> clips;
    std::map<std::string, RealSeconds, std::less<>> since;  // When each clip was last started.
    Ref<AudioSource> music;
    int silences = 0;  // See SoundController::Silence().
    // Built in code and shared by the Begin() calls, so that their sources come from one pool.
    std::shared_ptr<Layout> source = Layout::Decode(R"({"name": "AudioSource", "AudioSource": {}})", "AudioSource");

    bool MayPlay(std::string_view name, const SoundConfig& config) {
        RealSeconds now = Loop().RealTime();
        auto last = since.find(name);
        if (!config.IsForce && last != since.end() && now - last->second < config.SoundLimitSec) return false;
        // Refused calls don't get here, so the limit counts from the last start let through: with
        // 0.1 seconds, of requests at 0, 0.06 and 0.12 the first and third pass. A forced one is
        // recorded too.
        since.insert_or_assign(std::string(name), now);
        return true;
    }
    Ref<AudioSource> Begin(std::shared_ptr<SoundClip> clip, float volume, bool muted, bool loop) {
        auto player = ObjectPool::GetInstance<AudioSource>(source);
        Begin(*player, std::move(clip), volume, muted, loop);
        return player;
    }
    static void Begin(AudioSource& player, std::shared_ptr<SoundClip> clip, float volume, bool muted, bool loop) {
        player.Stop();
        player.SetClip(std::move(clip));
        player.SetVolume(volume);
        player.SetMuted(muted || Service<Sounds>().silences > 0);
        player.loop = loop;
        player.Play();
    }
    // Detaches the fading source, so that the next track gets a new one.
    void FadeOut(RealSeconds duration) {
        if (!music) return;
        ::Start(*music, [source = std::exchange(music, nullptr), duration]() -> Task<> {
            co_await source->Fade(0, duration);
            SoundController::ReleaseAudioSource(source);
        }).Detach();
    }
    // Only the clip is compared, so paused or stopped music still counts as playing.
    bool IsPlaying(std::string_view name) const { return music && music->Clip() && music->Clip()->Name() == name; }
};

}  // namespace

// ---- clips ----------------------------------------------------------------------------------------------------------

Task<> SoundController::LoadClips(std::vector<std::string> folders) {
    for (const std::string& folder : folders) {
        // The key is the clip's own name, not its address, and a later clip of the same name
        // replaces the earlier one.
        for (auto& clip : co_await Service<Sound>().LoadGroup(folder)) Service<Sounds>().clips[clip->Name()] = clip;
    }
}

Task<bool> SoundController::PreloadSingleAudioRes(std::string address) {
    auto clip = co_await ResourceAsset::LoadAssetAsync<SoundClip>(std::move(address));
    if (clip) Service<Sounds>().clips[clip->Name()] = clip;
    co_return clip != nullptr;
}

std::shared_ptr<SoundClip> SoundController::GetClip(std::string_view name) {
    const auto& clips = Service<Sounds>().clips;
    auto clip = clips.find(name);
    if (clip != clips.end()) return clip->second;
    // An empty name, or one asked for before any clip is loaded, gives null without a warning.
    if (!clips.empty() && !name.empty()) Log::Once(LogLevel::Warning, fmt::format("no sound named {}", name));
    return nullptr;
}

void SoundController::Release() {
    auto& sounds = Service<Sounds>();
    sounds.clips.clear();
    sounds.since.clear();
    ReleaseAudioSource(std::exchange(sounds.music, nullptr));
}

// ---- effects --------------------------------------------------------------------------------------------------------

Ref<AudioSource> SoundController::Play(std::string_view name, Config config) {
    if (!Service<Sounds>().MayPlay(name, config)) return nullptr;
    auto clip = GetClip(name);
    if (!clip) return nullptr;
    config.Volume *= Service<SoundSettings>().effectVolume();
    auto source = Service<Sounds>().Begin(clip, config.Volume, Service<SoundSettings>().muteEffect(), false);
    auto release = [source] {
        // The caller may have released the source, which may now play another clip or hold paused music.
        if (source && !source->Playing() && source != Service<Sounds>().music) ReleaseAudioSource(source);
    };
    // The length goes in as the delay, with a duration of zero: a clip of 1.5 seconds is checked
    // after 1.7. Real time keeps this running while the game is paused.
    RoutineHelper::WaitCallEvent(config.Id, RealSeconds(), release, {}, clip->Length() + RealSeconds(0.2));
    return source;
}

Ref<AudioSource> SoundController::Play(std::string_view pattern, int first, int last, Config config) {
    // The limit between starts goes by the formatted name, so each variant has its own.
    return Play(Format(pattern, Service<Random>().Range(first, last + 1)), std::move(config));
}

Ref<AudioSource> SoundController::PlayLoop(std::string_view name, Config config) {
    // No start limit applies and no release is scheduled; the caller has to hand the source to
    // StopLoop().
    auto clip = GetClip(name);
    config.Volume *= Service<SoundSettings>().effectVolume();
    return clip ? Service<Sounds>().Begin(clip, config.Volume, Service<SoundSettings>().muteEffect(), true) : nullptr;
}

void SoundController::StopLoop(Ref<AudioSource> source) { ReleaseAudioSource(source); }

void SoundController::ReleaseAudioSource(Ref<AudioSource> source) {
    if (!source) return;
    // An idle source in the pool should not keep its clip alive.
    source->SetClip(nullptr);
    ObjectPool::FreeInstance(source);
}

void SoundController::SetMuteEffectSound(bool mute) {
    for (AudioSource* source : Service<Sound>().Sources()) {
        if (Service<Sounds>().music != source) source->SetMuted(mute || Service<Sounds>().silences > 0);
    }
}

// ---- music ----------------------------------------------------------------------------------------------------------

void SoundController::PlayBGM(std::string_view name, Config config) {
    auto& sounds = Service<Sounds>();
    auto clip = GetClip(name);
    if (!clip || (sounds.IsPlaying(name) && !config.IsRestart)) return;
    bool muted = Service<SoundSettings>().muteBGM();
    config.Volume *= Service<SoundSettings>().bgmVolume();
    if (config.FadeDuration > RealSeconds()) {
        // This must come before Begin(), because it detaches whatever is in music, which would
        // otherwise be the new track.
        sounds.FadeOut(config.FadeDuration);
        sounds.music = sounds.Begin(clip, 0, muted, true);
        // With a Volume of 0.8 and a music setting of 0.5, the new track rises from 0 to 0.4 while
        // the old one falls.
        sounds.music->Fade(config.Volume, config.FadeDuration).Detach();
    } else if (sounds.music) {
        sounds.Begin(*sounds.music, clip, config.Volume, muted, true);
    } else {
        sounds.music = sounds.Begin(clip, config.Volume, muted, true);
    }
}

void SoundController::FadeBGM(std::string_view name, Config config) {
    if (!Service<Sounds>().IsPlaying(name)) return;
    if (config.FadeDuration > RealSeconds())
        Service<Sounds>().FadeOut(config.FadeDuration);
    else
        MuteBGM();
}

void SoundController::PauseBGM() {
    if (auto& music = Service<Sounds>().music) music->Pause();
}

void SoundController::StopBGM() {
    if (auto& music = Service<Sounds>().music) music->Stop();
}

void SoundController::SetMuteBGMSound(bool mute) {
    if (auto& music = Service<Sounds>().music) music->SetMuted(mute || Service<Sounds>().silences > 0);
}

Subscription SoundController::Silence() {
    auto change = [](int by) {
        // Silences are counted so that they can overlap: with two held, ending one leaves a count
        // of 1 and the effects stay muted.
        Service<Sounds>().silences += by;
        // Passing on the player's setting keeps the effects muted after the last silence if the
        // player had muted them.
        SetMuteEffectSound(Service<SoundSettings>().muteEffect());
        UnMuteBGM();
    };
    change(1);
    return Subscription([change] { change(-1); });
}

void ButtonSound::OnStart() {
    if (auto* button = node.Get<Button>()) button->clicked.Add({this, &ButtonSound::Play});
}

/*
 * Plays sources on SDL_mixer channels, while their timing follows the main loop's clock. Decode()
 * works out only a clip's length from the file; the samples are read later by Unpack(), at the
 * first Play(), or together with the length on a worker when a whole folder is loaded. Start()
 * links a source and a channel in both directions and Halt() undoes the link, so a channel that is
 * fading out no longer belongs to a source.
 */
#include "Engine/Sound/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <cstring>

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"

REGISTER_COMPONENT(AudioSource);

// ---- clips ----------------------------------------------------------------------------------------------------------

namespace {

template <class T>
T Read(std::string_view bytes, size_t at) {  // both formats are little-endian, like all supported machines
    T value{};
    if (at + sizeof value > bytes.size()) throw std::runtime_error("the file is truncated");
    std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

double WaveLength(std::string_view file) {
    double bytesPerSecond = 0;
    // Chunks follow the 12-byte RIFF header, each with a 4-byte kind and a 4-byte size before its
    // content.
    for (size_t at = 12; at + 8 <= file.size();) {
        std::string_view kind = file.substr(at, 4);
        auto size = Read<uint32_t>(file, at + 4);
        if (kind == "fmt ") bytesPerSecond = Read<uint32_t>(file, at + 16);
        // The stated size is capped at the bytes that are there. 352800 bytes at 176400 per second
        // give 2 seconds.
        if (kind == "data" && bytesPerSecond > 0)
            return std::min<double>(size, static_cast<double>(file.size() - at - 8)) / bytesPerSecond;
        // Content of odd size is followed by a padding byte: a size of 5 moves on by 14.
        at += 8 + size + size % 2;
    }
    throw std::runtime_error("no audio data");
}

double VorbisLength(std::string_view file) {
    constexpr std::string_view header = "\x01vorbis";
    size_t start = file.find(header), lastPage = file.rfind("OggS");
    if (start == std::string_view::npos) throw std::runtime_error("not a Vorbis file");
    // The rate comes after a 4-byte version and a 1-byte channel count.
    auto rate = Read<uint32_t>(file, start + header.size() + 5);
    // The last page's granule position counts the samples per channel up to its end; 96000 at a
    // rate of 48000 are 2 seconds.
    auto samples = Read<int64_t>(file, lastPage + 6);
    if (rate == 0 || samples < 0) throw std::runtime_error("no audio data");
    return static_cast<double>(samples) / rate;
}

Samples ReadSamples(const std::string& file) {
    // The mixer decodes into its own memory, so the file is needed only during the call. The final
    // 1 makes it close the stream too. On failure the result is null.
    return Samples(Mix_LoadWAV_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1));
}

}  // namespace

std::shared_ptr<SoundClip> SoundClip::Decode(std::string_view bytes, std::string_view address) {
    auto clip = std::make_shared<SoundClip>();
    clip->name = address.substr(address.rfind('/') + 1);
    clip->address = address;
    clip->length = RealSeconds(bytes.starts_with("RIFF") ? WaveLength(bytes) : VorbisLength(bytes));
    return clip;
}

void FreeSamples::operator()(Mix_Chunk* samples) const { Mix_FreeChunk(samples); }

// ---- sources --------------------------------------------------------------------------------------------------------

void AudioSource::OnEnable() { Service<Sound>().sources.push_back(this); }

void AudioSource::OnDisable() {
    Stop();
    std::erase(Service<Sound>().sources, this);
}

void AudioSource::SetClip(std::shared_ptr<SoundClip> value) {
    if (value == clip) return;
    Stop();
    clip = std::move(value);
}

void AudioSource::Play() {
    if (!clip || !Running()) return;
    // Moves the start back by the time already played: paused at 3 s and resumed at clock time 20,
    // since becomes 17. If nothing was paused, playback starts over.
    since = Loop().RealTime() - paused;
    running = true;
    if (paused > RealSeconds() && channel >= 0)
        Mix_Resume(channel);
    else
        Service<Sound>().Start(*this);
    paused = {};
}

void AudioSource::Pause() {
    if (!Playing()) return;
    running = false;
    paused = Loop().RealTime() - since;
    if (channel >= 0) Mix_Pause(channel);
}

void AudioSource::Stop() {
    running = false;
    paused = {};
    Service<Sound>().Halt(*this);
}

bool AudioSource::Playing() const { return running && clip && (loop || Loop().RealTime() - since < clip->Length()); }

void AudioSource::SetVolume(float value) {
    // Ends a running Fade(), which stops once the number is no longer its own.
    ++fades;
    volume = value;
    Tune();
}

void AudioSource::SetMuted(bool value) {
    muted = value;
    Tune();
}

void AudioSource::Tune() {
    // Muting leaves volume alone, so a fade goes on unheard and unmuting returns to the current
    // value.
    if (channel >= 0)
        Mix_Volume(channel, muted ? 0 : static_cast<int>(std::clamp(volume, 0.0f, 1.0f) * MIX_MAX_VOLUME));
}

Task<> AudioSource::Fade(float to, RealSeconds duration) {
    uint32_t mine = ++fades;
    float from = volume;
    for (RealSeconds begin = Loop().RealTime(); mine == fades;) {
        RealSeconds passed = Loop().RealTime() - begin;
        // With a duration of zero this holds at once, so the division below is not reached.
        bool done = passed >= duration;
        volume = done ? to : std::lerp(from, to, static_cast<float>(passed / duration));
        Tune();
        if (done) break;
        co_await NextFrame();
    }
}

// ---- the device -----------------------------------------------------------------------------------------------------

Sound::~Sound() {
    if (!open) return;
    channels.clear();
    Mix_CloseAudio();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

bool Sound::Open() {
    if (open) return true;
    constexpr int NoChanges = 0;  // SDL converts the mix for other devices, so clips need no resampling
    constexpr int Buffer = 2048;  // samples; with half as many, the sound has gaps while the computer is busy
    open = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 &&
           Mix_OpenAudioDevice(44100, MIX_DEFAULT_FORMAT, 2, Buffer, nullptr, NoChanges) == 0;
    // One entry per mixer channel, so that a channel number is also an index.
    if (open)
        channels.resize(static_cast<size_t>(Mix_AllocateChannels(64)));
    else
        Log::Info("no sound: {}", SDL_GetError());
    return open;
}

void Sound::SetVolume(float value) {
    Mix_MasterVolume(static_cast<int>(std::clamp(value, 0.0f, 1.0f) * MIX_MAX_VOLUME));
}

void Sound::Unpack(SoundClip& clip) {
    if (!open || clip.samples || clip.address.empty()) return;
    // The address is emptied before reading, so a broken clip is tried and logged once, not at
    // each Play().
    auto file = Service<Assets>().ReadFile(std::exchange(clip.address, {}), SoundClip::Endings);
    if (file) clip.samples = ReadSamples(*file);
    if (!clip.samples) Log::Error("can't play {}: {}", clip.name, SDL_GetError());
}

Task<> Sound::LoadOnWorker(std::vector<std::string> addresses) {
    Assets& assets = Service<Assets>();
    std::erase_if(addresses, [&](const std::string& address) { return assets.IsLoaded<SoundClip>(address); });
    std::vector<std::shared_ptr<SoundClip>> clips(addresses.size());
    co_await OnWorker([&] {
        for (size_t i = 0; i < clips.size(); ++i) {
            try {
                std::string file = assets.ReadFile(addresses[i], SoundClip::Endings).value();
                auto clip = SoundClip::Decode(file, addresses[i]);
                // If this gives null, the address is still set, so Unpack() tries again at the
                // first Play() and logs the error.
                clip->samples = ReadSamples(file);
                clips[i] = std::move(clip);
            } catch (const std::exception&) {  // The main thread tries again, and logs what is wrong.
            }
        }
    });
    for (size_t i = 0; i < clips.size(); ++i)
        if (clips[i]) assets.Keep(addresses[i], std::move(clips[i]));
}

Task<std::vector<std::shared_ptr<SoundClip>>> Sound::LoadGroup(std::string folder) {
    constexpr RealSeconds LengthPerFrame(10);  // without a device, loading pauses until the next frame after this much
    Assets& assets = Service<Assets>();
    std::vector<std::string> addresses = assets.List<SoundClip>(folder);
    if (open) co_await LoadOnWorker(addresses);
    std::vector<std::shared_ptr<SoundClip>> clips;
    RealSeconds read;
    for (const std::string& address : addresses) {
        // With clips of 4 s, three make 12 and the fourth waits for the next frame.
        if (!open && read > LengthPerFrame) {
            co_await NextFrame();
            read = {};
        }
        auto clip = assets.Load<SoundClip>(address);
        if (!clip) continue;
        read += clip->Length();
        clips.push_back(std::move(clip));
    }
    co_return clips;
}

void Sound::Start(AudioSource& source) {
    Halt(source);
    Unpack(*source.clip);
    if (!source.clip->samples) return;
    int channel = Mix_PlayChannel(-1, source.clip->samples.get(), source.loop ? -1 : 0);
    if (channel < 0) return;  // all channels are busy; the sound is dropped
    Channel& taken = channels.at(static_cast<size_t>(channel));
    // The former owner's sound may have run out without a Halt(). It must forget the channel, or
    // its next Stop() would cut off the new sound.
    if (taken.owner) taken.owner->channel = -1;
    taken = {&source, source.clip};
    source.channel = channel;
    // A mixer channel keeps the volume set for its last sound.
    source.Tune();
}

void Sound::Halt(AudioSource& source) {
    if (source.channel < 0) return;
    constexpr int FadeMs = 250;  // an abrupt stop would click
    // A paused channel would not get on with its fade, so it is halted at once, as is one where no
    // fade could be started. The entry keeps its clip, since the mixer still reads the samples.
    if (Mix_Paused(source.channel) || !Mix_FadeOutChannel(source.channel, FadeMs)) Mix_HaltChannel(source.channel);
    channels.at(static_cast<size_t>(source.channel)).owner = nullptr;
    source.channel = -1;
}

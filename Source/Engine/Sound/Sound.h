// Audio: clips, the sources that play them, and the output device. SoundController builds the game's sound on it.
// Without a device or a clip everything behaves as usual but is silent, because playing time is measured on the main
// loop's real clock.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Engine/MainLoop.h"
#include "Engine/Scene/Component.h"

struct Mix_Chunk;
struct FreeSamples {
    void operator()(Mix_Chunk* samples) const;
};
using Samples = std::unique_ptr<Mix_Chunk, FreeSamples>;

class SoundClip {
  public:
    static constexpr std::string_view Endings[] = {".ogg", ".wav"};
    static std::shared_ptr<SoundClip> Decode(std::string_view bytes, std::string_view address);

    const std::string& Name() const { return name; }  // the last part of its address
    RealSeconds Length() const { return length; }

  private:
    friend class Sound;
    std::string name;
    std::string address;  // where the samples are read from; empty once that was tried
    RealSeconds length;
    Samples samples;
};

class AudioSource : public Component {
  public:
    const std::shared_ptr<SoundClip>& Clip() const { return clip; }
    void SetClip(std::shared_ptr<SoundClip> value);  // stops playback if the clip differs
    bool loop = false;

    void Play();  // from the start, or resumes after Pause
    void Pause();
    void Stop();  // fades out quickly; also happens when the node is deactivated
    bool Playing() const;

    float Volume() const { return volume; }
    void SetVolume(float value);
    bool Muted() const { return muted; }
    void SetMuted(bool value);

    // Fades the volume. The task also ends early if another Fade() or SetVolume() takes over.
    Task<> Fade(float to, RealSeconds duration);

  private:
    friend class Sound;
    void OnEnable() override;
    void OnDisable() override;
    void Tune();

    std::shared_ptr<SoundClip> clip;
    float volume = 1;
    bool muted = false;
    bool running = false;
    RealSeconds since;   // the start time, adjusted for pauses
    RealSeconds paused;  // the position at which it was paused
    uint32_t fades = 0;
    int channel = -1;  // the mixer channel while it is audible
};

class Sound {
  public:
    ~Sound();
    bool Open();                  // false if there is no audio device
    void SetVolume(float value);  // master volume, 0 to 1

    // Loads all clips in a folder such as "Sound/Lobby", on a worker thread if there is a device to play them.
    Task<std::vector<std::shared_ptr<SoundClip>>> LoadGroup(std::string folder);
    std::vector<AudioSource*> Sources() const { return sources; }  // the enabled sources

  private:
    friend class AudioSource;
    Task<> LoadOnWorker(std::vector<std::string> addresses);
    void Unpack(SoundClip& clip);
    void Start(AudioSource& source);
    void Halt(AudioSource& source);

    bool open = false;
    std::vector<AudioSource*> sources;
    struct Channel {
        AudioSource* owner = nullptr;     // the last source that used it
        std::shared_ptr<SoundClip> clip;  // kept alive during the fade-out
    };
    std::vector<Channel> channels;
};

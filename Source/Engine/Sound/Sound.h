// Sound: clips by address, the sources that play them, and the device.
// Until Open() has found a device, and wherever a clip is missing, everything goes on as usual and is merely silent:
// how long a source plays is counted on the main loop's real clock. The game's rules for sounds and music stand on top
// of this.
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
    std::string file;  // until it is unpacked
    RealSeconds length;
    Samples samples;
};

class AudioSource : public Component {
  public:
    const std::shared_ptr<SoundClip>& Clip() const { return clip; }
    void SetClip(std::shared_ptr<SoundClip> value);  // stops another one
    bool loop = false;

    void Play();  // from the beginning, or on from where it was paused
    void Pause();
    void Stop();  // dies away in a moment. Also happens when its node is put aside
    bool Playing() const;

    float Volume() const { return volume; }
    void SetVolume(float value);
    bool Muted() const { return muted; }
    void SetMuted(bool value);

    // Moves the volume there and ends. It also ends when another fade or SetVolume() takes over.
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
    RealSeconds since;   // it began then, or would have without pauses
    RealSeconds paused;  // how far it was when it was paused
    uint32_t fades = 0;
    int channel = -1;  // of the device, while it is heard there
};

class Sound {
  public:
    ~Sound();
    bool Open();                  // false when there is no device
    void SetVolume(float value);  // of everything, 0 to 1

    // All clips below a folder: "Sound/Lobby". They are unpacked without holding up the frames.
    Task<std::vector<std::shared_ptr<SoundClip>>> LoadGroup(std::string folder);
    std::vector<AudioSource*> Sources() const { return sources; }  // all that are active

  private:
    friend class AudioSource;
    void Unpack(SoundClip& clip);
    void Start(AudioSource& source);
    void Halt(AudioSource& source);

    bool open = false;
    std::vector<AudioSource*> sources;
    struct Channel {
        AudioSource* owner = nullptr;     // who was given it last
        std::shared_ptr<SoundClip> clip;  // kept while it dies away
    };
    std::vector<Channel> channels;
};

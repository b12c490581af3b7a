// What an Animator can play: states with their tracks, keys and calls. Authored in its layout, or in a file that many
// use.
//     "Show": {"tracks": [{"node": "panel", "scale": "0 0.6, 0.4 1 OutBack", "alpha": "0 0, 0.2 1"}],
//              "events": [{"at": 0.2, "call": "Sound", "with": "common_ui_popup"}], "next": "Idle"}
#pragma once

#include "Engine/Json.h"
#include "Engine/Motion/Curve.h"
#include "Engine/Time.h"

struct Motions {
    struct Track {  // everything of one node; position, rotation and size are added to its own, scale is multiplied
        std::string node;  // its path or name below the animator's node; empty: that node itself
        std::optional<Keys<Vec2>> position, scale, size;
        std::optional<Keys<float>> rotation, alpha;  // alpha is that of the whole node
        std::optional<Keys<Color>> color;            // covers the own colour, as far as it is opaque
        std::optional<Keys<bool>> active;
        std::optional<Keys<std::string>> picture;
    };
    struct Event {  // calls an operation of a component on the animator's node, else on the nearest above that has it
        float at = 0;
        std::string call, with;
    };
    struct Rule {  // "Open: Opened", "!Open: Closed", "MoveSpeed > 0.1: Walk", "Random = 2: Wink"
        std::string parameter;
        char relation = '>';
        float value = 0;
        std::string state;
        bool Parse(std::string_view text);
        bool Holds(float parameterValue) const;
    };
    struct State {
        float length = 0;  // in seconds; unless given, up to its last key or event
        bool loop = false;
        float speed = 1;
        std::string speedBy;  // a parameter that its speed is multiplied with
        float frameRate = 60;
        std::vector<Track> tracks;
        std::vector<Event> events;
        std::vector<Rule> rules;  // which state follows, and when
        std::string next;         // what follows at its end

        float Length() const;
    };

    std::string use;       // the address of a file with more states
    std::string default_;  // where it begins, and begins again whenever its node appears; empty: it waits for Play
    OrderedMap<std::string, State> states;
    std::vector<Rule> rules;                            // of every state
    OrderedMap<std::string, std::vector<Track>> skins;  // colours, pictures and switches that are put on by name
    std::optional<Clock> clock;                         // real unless given
    std::optional<float> speed;

    static constexpr std::string_view Endings[] = {".json"};
    static std::shared_ptr<Motions> Decode(std::string_view text, std::string_view address);
};

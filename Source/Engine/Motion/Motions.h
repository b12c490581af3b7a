// The data of an Animator: states with their tracks, keys and events. It is authored in a layout or in a shared file.
//     "Show": {"tracks": [{"node": "panel", "scale": "0 0.6, 0.4 1 OutBack", "alpha": "0 0, 0.2 1"}],
//              "events": [{"at": 0.2, "call": "Sound", "with": "common_ui_popup"}], "next": "Idle"}
#pragma once

#include "Engine/Json.h"
#include "Engine/Motion/Curve.h"
#include "Engine/Time.h"

struct Motions {
    struct Track {         // animates one node; position, rotation and size are added to its own, scale is multiplied
        std::string node;  // a path or name below the animator's node; empty for that node itself
        std::optional<Keys<Vec2>> position, scale, size;
        std::optional<Keys<float>> rotation, alpha;  // alpha applies to the whole subtree
        std::optional<Keys<Color>> color;            // blended over the graphic's own colour by its alpha
        std::optional<Keys<bool>> active;
        std::optional<Keys<std::string>> picture;
    };
    struct Event {  // calls an operation on the animator's node or on the nearest ancestor that has it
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
        float length = 0;  // in seconds; defaults to the time of the last key or event
        bool loop = false;
        float speed = 1;
        std::string speedBy;  // a parameter that multiplies the speed
        float frameRate = 60;
        std::vector<Track> tracks;
        std::vector<Event> events;
        std::vector<Rule> rules;  // transitions out of this state
        std::string next;         // the state that follows when this one ends

        float Length() const;
    };

    std::string use;       // the address of a file with more states
    std::string default_;  // plays whenever the node is activated; if empty, the animator waits for Play
    OrderedMap<std::string, State> states;
    std::vector<Rule> rules;                            // transitions out of any state
    OrderedMap<std::string, std::vector<Track>> skins;  // named sets of colours, pictures and active flags
    std::optional<Clock> clock;                         // Real by default
    std::optional<float> speed;

    static constexpr std::string_view Endings[] = {".json"};
    static std::shared_ptr<Motions> Decode(std::string_view text, std::string_view address);
};

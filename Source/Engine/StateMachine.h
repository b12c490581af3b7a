// A state machine over an enumeration. Each state may have actions for its entry, its end and every update.
//     states.Register(State::Running, {.enter = {this, &Session::Resume}, .update = {this, &Session::Pump}});
//     states.ChangeState(State::Running);
//     states.Update();  // once a frame
#pragma once

#include <fmt/format.h>

#include <map>
#include <optional>

#include "Engine/Action.h"
#include "Engine/Reflect.h"

struct StateActions {
    Action<> enter, exit, update, fixedUpdate;
};

// The first state is the enumeration's 0, which is not entered. A state without actions needs no registration.
template <class State>
class StateMachine {
  public:
    void Register(State state, StateActions actions) { states[state] = std::move(actions); }

    State Current() const { return current; }
    State Previous() const { return previous; }
    bool FirstUpdate() const { return firstUpdate; }  // No update has run since the last change.
    bool FirstFixedUpdate() const { return firstFixedUpdate; }

    void ChangeState(State state) {  // The current state, too, is left and entered again.
        Run(&StateActions::exit);
        previous = std::exchange(current, state);
        firstUpdate = firstFixedUpdate = entered = true;
        Run(&StateActions::enter);
    }
    // The next update begins with this change. It is dropped if the entry of a state asks for it during such a change.
    void ChangeStateNextFrame(State state) { next = state; }

    void Update() {
        if (next) {
            ChangeState(*next);
            next.reset();
        }
        Run(&StateActions::update);
        firstUpdate = false;
    }
    void FixedUpdate() {
        Run(&StateActions::fixedUpdate);
        firstFixedUpdate = false;
    }

    std::string Text() const { return fmt::format("[cur:{}] [pre:{}]", EnumName(current), EnumName(previous)); }

  private:
    void Run(Action<> StateActions::* action) {
        if (auto found = states.find(current); entered && found != states.end()) (found->second.*action)();
    }

    std::map<State, StateActions> states;
    State current{}, previous{};
    std::optional<State> next;
    bool entered = false, firstUpdate = true, firstFixedUpdate = true;
};

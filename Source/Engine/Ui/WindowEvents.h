// Forwards the window's events to the pointer, the keyboard and the stage.
#pragma once

#include "Engine/MainLoop.h"

union SDL_Event;

class WindowEvents {  // created when a window is opened
  public:
    WindowEvents();

  private:
    void Take(const SDL_Event& event);
    void Pause(bool value);
    void CheckButton();
    bool paused = false, pressed = false;
    Subscription pumping;
};

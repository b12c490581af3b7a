// Brings what the player and the device do to the program's window to the pointer, the keyboard and the stage.
#pragma once

#include "Engine/MainLoop.h"

union SDL_Event;

class WindowEvents {  // there is one as soon as a window has been opened
  public:
    WindowEvents();

  private:
    void Take(const SDL_Event& event);
    void Pause(bool value);
    bool paused = false;
    Subscription pumping;
};

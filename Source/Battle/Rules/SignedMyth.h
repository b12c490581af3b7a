// The myth unit whose recipe the player before the screen has marked: his board shows how far he is.
#pragma once

class SignedMyth {
  public:
    static int Id();  // 0: none
    static void Set(int unitId);
};

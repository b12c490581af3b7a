// The myth unit whose recipe the local player has pinned. Their board shows the progress toward it.
#pragma once

class SignedMyth {
  public:
    static int Id();  // 0 when nothing is pinned.
    static void Set(int unitId);
};

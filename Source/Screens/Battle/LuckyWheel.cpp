// A small wheel that draws the eye to the button of the bonus wheel: UI/Kit/LuckyWheel. Between its idles it plays one
// of four animations at random. The states of its animator set the pace and call these operations.
#include "Engine/Motion/Skeleton.h"
#include "Engine/Random.h"
#include "Framework/Ui/Bindings.h"

class LuckyWheel final : public Component, private Bindings {
    WIDGET(Skeleton, ZhuanPan);
    OPERATION(OnIdleStart);
    OPERATION(OnIdleEnd);
    OPERATION(OnShow1Start);
    OPERATION(OnShow2Start);
    OPERATION(OnShow3Start);
    OPERATION(OnShow4Start);

    void OnIdleStart() { ZhuanPan.Play("idle"); }
    void OnIdleEnd() {
        constexpr int Shows = 4;
        if (auto* pace = node.Get<Animator>()) pace->Set("Index", static_cast<float>(Service<Random>().Below(Shows)));
    }
    void OnShow1Start() { ZhuanPan.Play("show1"); }
    void OnShow2Start() { ZhuanPan.Play("show2"); }
    void OnShow3Start() { ZhuanPan.Play("show3"); }
    void OnShow4Start() { ZhuanPan.Play("show4"); }
};
REGISTER_COMPONENT(LuckyWheel);

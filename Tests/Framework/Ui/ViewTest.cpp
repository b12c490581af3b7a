#include "ScreenTest.h"

namespace {

struct WaveStartParam { int Wave = 0; };
struct AskParam {
    using Result = bool;
    std::string text;
};

std::string said;  // what the hooks of the views here were called, in order

template <class Base>
class Talker : public Base {
  public:
    using Param = typename Base::Param;
    void OnLoad() override { Say("load"); }
    void OnUnmanagedShow() override { Say("unmanagedShow"), Base::OnUnmanagedShow(); }
    void OnBeforeShow() override { Say("beforeShow"); }
    void OnShow() override { Say("show"); }
    void OnAfterShow() override { Say("afterShow"); }
    void OnUnmanagedHide() override { Say("unmanagedHide"), Base::OnUnmanagedHide(); }
    void OnBeforeHide() override { Say("beforeHide"); }
    void OnHide() override { Say("hide"); }
    void OnAfterHide() override { Say("afterHide"); }
    void Release() override { Say("release"); }
    void OnRefresh(const Param&) override { Say("refresh"); }
    void OnOpen(const Param&) override { Say("open"); }
    void ShowSound() override { Say("sound"); }

  private:
    void Say(std::string_view what) { said += fmt::format("{}{}.{}", said.empty() ? "" : " ", this->node.name, what); }
};

class WaveStartView final : public View<WaveStartParam> {
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, newRecord);
    void OnRefresh(const Param& param) override {
        newRecord.Show(param.Wave > 3);
        waveText.Set("第{0}波", param.Wave);
    }
};
REGISTER_SCREEN(WaveStartView);

class AskPopup final : public Popup<AskParam> {
  public:
    WIDGET(Label, question);
    void OnRefresh(const Param& param) override { question.Set("{0}", param.text); }
};
REGISTER_SCREEN(AskPopup);

}  // namespace

using ViewTest = ScreenTest;

TEST_F(ViewTest, AScreenIsOpenedByItsRecord) {
    Open(WaveStartParam{.Wave = 4}).Detach();
    auto* view = canvas.views.Find<WaveStartView>();
    ASSERT_TRUE(view);
    EXPECT_EQ(view->node.FindBelow("waveText")->GetBelow<Label>()->Text(), "第4波");
}

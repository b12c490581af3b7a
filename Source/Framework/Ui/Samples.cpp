// Sample screens that demonstrate the framework. The game never opens them; try `draw SamplePopup picture.png`.
#include "Framework/Ui/BindingModel.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/View.h"

namespace {

// The smallest kind of page: it has no record fields, and its one operation closes it.
class SamplePage final : public Page<> {
    OPERATION(SampleClose);
    void SampleClose() { Hide(); }
};
REGISTER_SCREEN(SamplePage);
SCREEN_EXAMPLE(SamplePage, Plain) { return {}; }
// Named after a layout, so that Rehearsal::Show() picks that layout if it exists. "Plain" above is
// merely a label.
SCREEN_EXAMPLE(SamplePage, SamplePage2) { return {}; }

class SamplePopup final : public Popup<> {
    OPERATION(SampleClose);
    void SampleClose() { Hide(); }
};
REGISTER_SCREEN(SamplePopup);
SCREEN_EXAMPLE(SamplePopup, Plain) { return {}; }
SCREEN_EXAMPLE(SamplePopup, SamplePopup2) { return {}; }

class SampleView final : public View<> {
    OPERATION(SampleClose);
    void SampleClose() { Hide(); }
};
REGISTER_SCREEN(SampleView);

// Opens the samples. Passing a name selects another layout for the same class.
class ViewSample final : public Component {
    OPERATION(ShowPage);
    OPERATION(ShowPage2);
    OPERATION(ShowPopup);
    OPERATION(ShowPopup2);
    OPERATION(ShowView);
    // Keeps the page, because ShowPopup() and ShowPopup2() pass its node on to the popup factory.
    void ShowPage() { (samplePage = CanvasRoot::Pages().Get<SamplePage>())->Refresh(); }
    void ShowPage2() { (samplePage2 = CanvasRoot::Pages().Get<SamplePage>("SamplePage2"))->Refresh(); }
    // Needs an earlier ShowPage(), as samplePage is empty until then.
    void ShowPopup() { CanvasRoot::Popups().Get<SamplePopup>({}, &samplePage->node).Refresh(); }
    void ShowPopup2() { CanvasRoot::Popups().Get<SamplePopup>("SamplePopup2", &samplePage->node).Refresh(); }
    // Gets the view from the factory of the second page, so ShowPage2() has to come first.
    void ShowView() { samplePage2->Views().Get<SampleView>().Refresh(); }
    Ref<SamplePage> samplePage, samplePage2;
};
REGISTER_COMPONENT(ViewSample);

// The member Color hides the type of the same name inside the struct, hence the ::Color.
struct SampleModel {
    std::string Name;
    ::Color Color;
    std::string GetName() const { return Name; }
    ::Color GetColor() const { return Color; }
};
struct SampleParam {
    std::string TitleName;
    SampleModel Model;
};
class SampleViewModel final : public ViewModel<SampleParam> {  // The layout binds its widgets.
  public:
    // Offers values under names that a layout can refer to. They come from methods of this class,
    // from methods of the model inside the record, and from lambdas.
    SampleViewModel() {
        OfferMethod(*this, "Test1", &SampleViewModel::Test1);
        // The list names the method's parameters, here the `test` of Title().
        OfferMethod(*this, "Title", &SampleViewModel::Title, {"test"});
        OfferMethod(Data.Model, "GetName", &SampleModel::GetName);
        OfferMethod(Data.Model, "GetColor", &SampleModel::GetColor);
        Offer<std::string>("MainTitleName", [] { return "Test"; });
        // Reads the record at each call, so it returns the new name after Sample_1() or
        // Sample_2().
        Offer<std::string>("NameProperty", [this] { return Data.Model.Name; });
    }

  private:
    bool Test1() const { return false; }
    // Without the flag the title is empty, whatever the record holds.
    std::string Title(bool test) const { return test ? Data.TitleName : ""; }
    OPERATION(Sample_1);
    OPERATION(Sample_2);
    // The comma operator guarantees that the record is replaced before Refresh() runs.
    void Sample_1() { Data = {"Sample Title 1", {"阿橙", Color::Rgb(0xFF0000)}}, Refresh(); }
    void Sample_2() { Data = {"Sample Title 2", {"小蓝", Color::Rgb(0x0000FF)}}, Refresh(); }
};
REGISTER_COMPONENT(SampleViewModel);

}  // namespace

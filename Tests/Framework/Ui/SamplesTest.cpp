/*
 * Runs the sample screens and the sample model by the names of their operations and checks the
 * result through the canvas, the widgets and the error log. The first test opens pages and popups
 * in a needed order, as a popup wants its page first. The others build widgets bound to a model,
 * invoke an operation that fills the model and read the bound labels without stepping a frame.
 */
#include "ScreenTest.h"

using SamplesTest = ScreenTest;

TEST_F(SamplesTest, ScreensOpenAndClose) {
    auto& sample = canvas.node.AddChild("sample").Add(*ComponentType::Find("ViewSample"));
    sample.Invoke("ShowPopup");
    EXPECT_EQ(errors.size(), 1u) << "it needs its page";
    // The pages come first, so the ShowPopup that failed above now succeeds and the error count
    // stays at 1.
    for (const char* operation : {"ShowPage", "ShowPage2", "ShowPopup", "ShowPopup2", "ShowView"})
        sample.Invoke(operation);
    Frames(20);
    EXPECT_EQ(canvas.pages.GetCount(), 2);
    EXPECT_EQ(canvas.popups.GetCount(), 2);
    ViewBase* popup = canvas.popups.GetCurrent();
    EXPECT_EQ(popup->Name(), "SamplePopup2");
    EXPECT_EQ(popup->node.Parent()->name, "SamplePage");
    popup->node.FindBelow("SampleClose")->Get<Button>()->Click();
    Frames(20);
    EXPECT_FALSE(popup->IsShow());
    EXPECT_EQ(errors.size(), 1u);
}

TEST_F(SamplesTest, WidgetsTakeTheirValuesFromAModel) {
    Node& node = Build(canvas.views, R"json({"SampleViewModel": {}, "children": [
        {"name": "title", "Label": {}, "RichTextBinding": {"text": "TitleName"}},
        {"name": "name", "Label": {}, "RichTextBinding": {"text": "GetName()", "color": "Color"}},
        {"name": "method", "Label": {}, "RichTextBinding": {"text": {"call": "Title(bool test)", "with": {"test": {"value": true}}}}},
        {"name": "nested", "Label": {}, "RichTextBinding": {"text": {"call": "Title(bool test)", "with": {"test": "Test1()"}}}},
        {"name": "fixed", "Label": {}, "RichTextBinding": {"text": {"value": "Hello"}, "color": {"value": "#0000FF"}}},
        {"name": "unbound", "Label": {"text": "-"}, "RichTextBinding": {"color": "Color"}},
        {"name": "inner", "SampleViewModel": {}, "children": [{"name": "deep", "Label": {"text": "-"}, "RichTextBinding": {"text": "Name"}}]}]})json");
    // The model is the sole component authored on the root node, hence index 0. Invoking it is
    // what updates the bindings.
    node.Components()[0]->Invoke("Sample_2");
    auto text = [&](std::string_view name) { return node.FindBelow(name)->Get<Label>()->Text(); };
    EXPECT_EQ(text("title"), "Sample Title 2");
    EXPECT_EQ(text("name"), "小蓝");
    EXPECT_EQ(text("method"), "Sample Title 2");
    // The argument is itself bound, to Test1(), where "method" passes a fixed true; the title
    // comes out empty.
    EXPECT_EQ(text("nested"), "");
    EXPECT_EQ(text("fixed"), "Hello");
    EXPECT_EQ(text("unbound"), "-");
    EXPECT_EQ(text("deep"), "-") << "it belongs to the nearer model";
    // The model's colour and the fixed #0000FF both have full blue. The "unbound" label binds just
    // its colour, so its text stayed as authored.
    for (const char* name : {"name", "fixed", "unbound"}) EXPECT_EQ(node.Find(name)->Get<Label>()->color.b, 1) << name;
    EXPECT_EQ(errors, std::vector<std::string>{});
}

TEST_F(SamplesTest, AWrongKeyGivesTheFixedValue) {
    Node& node = Build(canvas.views, R"({"SampleViewModel": {}, "children": [
        {"name": "other", "ObjectBinding": {"active": {"call": "Name", "value": true}, "not": true}},
        {"name": "missing", "Label": {}, "RichTextBinding": {"text": {"call": "Nmae", "value": "?"}}}]})");
    node.Components()[0]->Invoke("Sample_1");
    // The binding falls back to its fixed value, true, and "not" turns that into inactive.
    EXPECT_FALSE(node.Find("other")->ActiveSelf()) << "a string can't bind to a bool";
    EXPECT_EQ(node.Find("missing")->Get<Label>()->Text(), "?");
    // An assertion, because the next check indexes the second error.
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_NE(errors[1].find("string TitleName"), std::string::npos) << "the message lists what the model offers";
}

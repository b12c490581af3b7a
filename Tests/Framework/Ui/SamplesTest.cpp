#include "ScreenTest.h"

using SamplesTest = ScreenTest;

TEST_F(SamplesTest, ScreensOpenAndClose) {
    auto& sample = canvas.node.AddChild("sample").Add(*ComponentType::Find("ViewSample"));
    sample.Invoke("ShowPopup");
    EXPECT_EQ(errors.size(), 1u) << "it needs its page";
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
    Node& node = Build(canvas.views, R"({"SampleViewModel": {}, "children": [
        {"name": "title", "Label": {}, "RichTextBinding": {"text": "TitleName"}},
        {"name": "name", "Label": {}, "RichTextBinding": {"text": "Name", "color": "Color"}},
        {"name": "inner", "SampleViewModel": {}, "children": [{"name": "deep", "Label": {"text": "-"}, "RichTextBinding": {"text": "Name"}}]},
        {"name": "wrong", "ObjectBinding": {"active": "Name"}}]})");
    node.Components()[0]->Invoke("Sample_2");
    EXPECT_EQ(node.Find("title")->Get<Label>()->Text(), "Sample Title 2");
    EXPECT_EQ(node.Find("name")->Get<Label>()->Text(), "小蓝");
    EXPECT_EQ(node.Find("name")->Get<Label>()->color.b, 1);
    EXPECT_EQ(node.FindBelow("deep")->Get<Label>()->Text(), "-") << "it belongs to the nearer model";
    EXPECT_EQ(errors.size(), 1u) << "a string can't bind to a bool";
}

/*
 * Builds text fields, toggles and sliders from JSON and checks what they report when code, taps or
 * drags change them. The "change" entries name an operation of the Settings component further up
 * the tree or on the same node, optionally with leading arguments, and the new value is passed
 * after these. Settings writes what it is told into one string, so a test can compare a whole
 * sequence of notifications at once.
 */
#include "Engine/Ui/Slider.h"
#include "Engine/Ui/TextInput.h"
#include "Engine/Ui/Toggle.h"
#include "Engine/Ui/UiTest.h"

namespace {

class Settings final : public Component {
  public:
    std::string received;
    OPERATION(OnSound);
    void OnSound(std::string channel, bool on) { received += fmt::format("{} {};", channel, on); }
    OPERATION(OnCount);
    void OnCount(float count) { received += fmt::format("{};", count); }
    OPERATION(OnText);
    // Replaces the string instead of adding to it, so that each text in the loop is compared by
    // itself.
    void OnText(int field, std::string text) { received = fmt::format("{}:{}", field, text); }
};
REGISTER_COMPONENT(Settings);

struct WidgetTest : UiTest {};

TEST_F(WidgetTest, TextInputPassesItsTextUnchanged) {
    Node& root = Build(R"J({"Settings": {}, "size": [400, 80], "TextInput": {"change": "OnText(2)"}})J");
    // Quotes, commas and outer spaces would be lost or split if the text were parsed together with
    // the arguments in "OnText(2)".
    for (std::string text : {"滚滚", " a, b ", R"("c", ")", ""}) {
        root.Get<TextInput>()->SetText(text);
        EXPECT_EQ(root.Get<Settings>()->received, "2:" + text);
    }
}

TEST_F(WidgetTest, TogglesNotifyUnlessSetSilently) {
    Node& root = Build(
        R"J({"Settings": {}, "children": [{"name": "music", "size": [200, 80], "Toggle": {"on": true, "change": "OnSound(music)"},
        "children": [{"name": "on"}, {"name": "off"}]}]})J");
    auto& settings = *root.Get<Settings>();
    auto& toggle = *root.Find("music")->Get<Toggle>();
    std::vector<bool> received;
    toggle.changed.Add([&](bool on) { received.push_back(on); });
    EXPECT_TRUE(toggle.node.Find("on")->ActiveSelf() && !toggle.node.Find("off")->ActiveSelf());
    Tap(toggle.node);
    EXPECT_TRUE(!toggle.On() && !toggle.node.Find("on")->ActiveSelf() && toggle.node.Find("off")->ActiveSelf());
    toggle.SetSilently(true);
    // The toggle is already on, so this changes nothing and must not notify either.
    toggle.Set(true);
    EXPECT_EQ(received, std::vector{false});
    toggle.Set(false);
    EXPECT_EQ(settings.received, "music false;music false;");
}

TEST_F(WidgetTest, SlidersKeepTheirRange) {
    Node& root = Build(R"({"Settings": {}, "children": [{"name": "slider", "size": [900, 60],
        "Slider": {"min": 1, "max": 10, "value": 4, "whole": true, "change": "OnCount"}, "children": [
            {"name": "fill", "anchor": "fill", "margin": [10, 0, 10, 0]}, {"name": "handle", "anchor": "fill-left", "size": [60, 0]}]}]})");
    auto& slider = *root.Find("slider")->Get<Slider>();
    Node &fill = *slider.node.Find("fill"), &handle = *slider.node.Find("handle");
    auto handleAt = [&] { return std::round(handle.Position().x - slider.node.LocalRect().min.x); };
    // The value 4 in the range 1 to 10 is a third of the way: (4 - 1) / 9 * 900 = 300. The fill
    // has margins of 10, so it gets a third of 880.
    EXPECT_EQ(handleAt(), 300);
    EXPECT_NEAR(fill.Size().x, 880.0f / 3, 0.01f);
    EXPECT_NEAR(fill.Position().x + fill.LocalRect().min.x, -440, 0.01f) << "it grows from its left edge";

    // Only this call notifies, with the value clamped to 10. The next one is clamped to 1 without
    // a notification, and NaN leaves that value alone.
    slider.Set(50);
    slider.SetSilently(-7);
    slider.SetSilently(std::nanf(""));
    EXPECT_EQ(slider.Value(), 1);
    // The press in the middle gives 1 + 9 * 450 / 900 = 5.5, rounded to 6. At 560 it is 6.6,
    // rounded to 7, and only these two changes are reported.
    DragBy(slider.node, {110, 0});
    EXPECT_EQ(slider.Value(), 7) << "at 560 of 900: whole numbers only";
    EXPECT_EQ(handleAt(), 600);
    // Taking away the interaction in the middle of a drag must stop it: the move to the left edge
    // adds nothing to the string.
    slider.node.Add<TransparencyGroup>().interactable = false;
    pointer.Move({0, 960});
    Frames();
    EXPECT_EQ(root.Get<Settings>()->received, "10;6;7;");
}

TEST_F(WidgetTest, GaugesIgnoreTouches) {
    // This slider has a fill but no handle and covers the middle of the card, where the tap lands.
    // The toggle behind it must get the tap.
    Node& root = Build(R"({"name": "card", "size": [400, 400], "Toggle": {}, "children": [
        {"name": "gauge", "size": [300, 40], "Slider": {"value": 0.5}, "children": [{"name": "fill", "anchor": "fill", "Image": {}}]}]})");
    Tap(root);
    EXPECT_TRUE(root.Get<Toggle>()->On());
    EXPECT_EQ(root.Find("gauge")->Get<Slider>()->Value(), 0.5f);
}

}  // namespace

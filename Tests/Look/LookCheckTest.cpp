/*
 * Checks the fault finders themselves against a table of tiny layouts. Each case is built in a
 * fresh main loop, stepped once and passed to both the display and the input check. Their findings
 * are joined into one text, which must contain the expected words or, for a sound layout, be
 * empty. Many faulty layouts have a sound twin that differs in one property, so a check that
 * reports too much fails as well.
 */
#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/Rehearsal.h"
#include "Support/LookCheck.h"

TEST(LookCheck, FindsEachKindOfFault) {
    // nodes is a piece of a JSON list, possibly with several nodes; fault is a part of the
    // expected message, or empty if nothing may be found.
    struct Case {
        std::string nodes, fault;
    };
    // Left without its closing brace, so that a case can append properties such as "at" before it
    // closes the node.
    const std::string button = R"({"name": "it", "size": [200, 100], "Button": {})";
    // Continues the open button with a label, closes it and ends in a comma, ready for a following
    // node. The lid below is likewise left open for its position and size.
    const std::string word = R"(, "children": [{"anchor": "fill", "Label": {"text": "领取奖励"}}]}, )";
    const std::string lid = R"({"name": "lid", "Image": {"color": "red"}, "Button": {}, )";
    auto label = [](const std::string& values) {
        return R"({"name": "it", "size": [600, 60], "Label": {)" + values + "}}";
    };
    const std::string longText = R"("text": "很长很长很长很长很长很长很长很长很长很长很长很长")";
    // The long text overflows even when wrapped, because the label is only 60 high, but passes
    // with Shrink. The lids cover the word from the side, from below and almost entirely, and each
    // must be noticed. An inactive button far outside is no fault, nor is one in the long content
    // of a scroll area.
    const Case cases[] = {
        {label(R"("text": "第3波")"), ""},
        {label(R"("key": "no_such_key")"), "it shows a text key"},
        {label(R"("text": "第{0:N0}波")"), "it shows a placeholder"},
        {label(R"("text": "<color=red>3</color>")"), "it shows markup"},
        {label(R"("text": "<color=red>3</color>", "markup": true)"), ""},
        {label(longText), "it overflows"},
        {label(longText + R"(, "wrap": true)"), "it overflows"},
        {label(longText + R"(, "fit": "Shrink")"), ""},
        {R"({"name": "it", "size": [90, 90], "Image": {"picture": "No/Such"}})", "it shows the missing-picture tile"},
        {R"({"name": "it", "size": [90, 90], "Image": {}})", "it has no picture"},
        {R"({"use": "UI/Views/GameOverReasonView", "children": [{"name": "monsterSmallImage"}]})",
         "monsterSmallImage is not bound"},
        {button + "}", ""},
        {button + R"(, "at": [500, 0]})", "it is outside the screen"},
        {button + R"(, "at": [5000, 0]})", "it is outside the screen"},
        {button + R"(}, {"name": "lid", "size": [300, 300], "Image": {}})", "it can't be tapped: the tap hits"},
        {button + word + lid + R"("at": [90, 0], "size": [80, 80]})", "\"领取奖励\" lies under"},
        {button + word + lid + R"("at": [0, -40], "size": [80, 80]})", "\"领取奖励\" lies under"},
        {button + word + lid + R"("size": [180, 80]})", "\"领取奖励\" lies under"},
        {button + R"(, "active": false, "at": [5000, 0]})", ""},
        {R"({"size": [400, 400], "ScrollArea": {}, "children": [{"name": "content", "anchor": "fill-top",
            "size": [0, 4000], "children": [)" +
             button + "}]}]}",
         ""},
    };
    for (const auto& [nodes, fault] : cases) {
        MainLoop loop;
        Service<Assets>().AddContent();
        // This temporary is destroyed at the end of the statement, so the case depends only on
        // what it leaves behind.
        Rehearsal();
        Node& tree = Layout::Decode(R"({"anchor": "fill", "children": [)" + nodes + "]}", "fixture")
                         ->Build(CanvasRoot::Instance()->node);
        loop.Step(RealMs(25));
        std::string found =
            fmt::format("{}{}", fmt::join(FindDisplayFaults(tree), ""), fmt::join(FindInputFaults(tree), ""));
        // An empty fault needs its own branch, because every string contains the empty string.
        EXPECT_TRUE(fault.empty() ? found.empty() : found.contains(fault)) << nodes << "\nfound: " << found;
    }
}

/*
 * Checks how texts are found by key and filled with values, how the buffs of a daily luck row are
 * described, and how labels follow a change of language. The fixture supplies a small set of
 * texts, and the buff test fills the table storage by hand, so neither depends on the game's data.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Label.h"
#include "Framework/LocalizationManager.h"
#include "TextTables.h"

namespace {

struct LocalizationTest : testing::Test {
    MainLoop loop;
    LocalizationTest() {
        // The first key also has a built-in text, which takes precedence over the "other" given
        // here.
        SetTexts({{"popup_system_title", "other"},
                  {"greeting", "你好，{0}！"},
                  {"two", "{0}和{1}"},
                  {"gold", "金币"},
                  {"unit_grade_legend", "传说"},
                  {"dailyluck_unit", "所有单位"}});
    }
};

TEST_F(LocalizationTest, FindsAndFillsTexts) {
    using L = LocalizationManager;
    EXPECT_EQ(L::GetText("popup_system_title", 5), "通知") << "built in";
    EXPECT_EQ(L::GetText("unknown", 5), "unknown");
    EXPECT_EQ(L::GetText(""), "");
    EXPECT_EQ(L::GetText("greeting"), "你好，{0}！");
    EXPECT_EQ(L::GetText("greeting", "小明"), "你好，小明！");
    // Two slots but one value: the unfilled text comes back with a "!" in front instead of an
    // exception.
    EXPECT_EQ(L::GetText("two", 1), "!{0}和{1}");
}

TEST_F(LocalizationTest, DescribesDailyLuckBuffs) {
    auto describe = [](ELuckBuffType type, std::vector<float> parameters, const char* text = "two") {
        Table::DailyLuck luck;
        luck.BuffType = type;
        luck.BuffParams = std::move(parameters);
        luck.Description = text;
        return LocalizationManager::ToBuffLocalize(luck);
    };
    auto& items = Service<Table::Item::Storage>();
    // The storages are marked as read, so lookups use what the test puts there: one item and no
    // units.
    items.state = table::State::Read;
    Table::Item gold;
    gold.Id = 101;
    gold.Name = "gold";
    items.byKey.Add(&gold);
    Service<Table::PlayerUnit::Storage>().state = table::State::Read;

    EXPECT_EQ(describe(ELuckBuffType::GameReward, {101, 50}), "金币和+50");
    EXPECT_EQ(describe(ELuckBuffType::GameReward, {999, 50}, "greeting"), "你好，+50！")
        << "a skipped value shifts the later ones";
    // Unit 0 stands for all units and takes its name from "dailyluck_unit".
    EXPECT_EQ(describe(ELuckBuffType::AttackDamage, {0, 2.5f}), "所有单位和2.5%");
    EXPECT_EQ(describe(ELuckBuffType::SpecialSpawn, {3, 10}), "传说和10%");
    // Grade 3 above has a name, but -1 has none and is left out, so 10% fills the first slot.
    EXPECT_EQ(describe(ELuckBuffType::SpecialSpawn, {-1, 10}, "greeting"), "你好，10%！");
    EXPECT_EQ(describe(ELuckBuffType::StartPoint, {30, 1}, "greeting"), "你好，+30！");
}

TEST_F(LocalizationTest, LabelsOfALayoutShowTheirTextAndFollowTheLanguage) {
    Node& root = Service<Stage>().Root();
    auto build = [&](const char* values) -> Node& {
        return Layout::Decode(fmt::format(R"({{"Label": {{}}, "LocalizationText": {}}})", values), "test")->Build(root);
    };
    Node& follows = build(R"({"key": "greeting", "args": ["小明"], "useCallback": true})");
    Node& stays = build(R"({"key": "greeting"})");
    Ref<Node> gone = build(R"({"key": "greeting", "useCallback": true})");
    EXPECT_EQ(follows.Get<Label>()->Text(), "你好，小明！");
    EXPECT_EQ(stays.Get<Label>()->Text(), "你好，{0}！");

    // The labels are emptied so that a text found afterwards can only come from the change of
    // language.
    for (Node* node : {&follows, &stays}) node->Get<Label>()->SetText("");
    // Its label also asked for the callback, so the change of language has to cope with a listener
    // that is gone.
    gone->Destroy();
    LocalizationManager::SetLanguage(ESupportedLanguage::English);
    EXPECT_EQ(follows.Get<Label>()->Text(), "你好，小明！");
    // Without "useCallback" the text is set only when the layout is built, so the label stays
    // empty.
    EXPECT_EQ(stays.Get<Label>()->Text(), "");
}

}  // namespace

/*
 * Checks that plain structs and enums can be compared, printed, and written to and read from JSON
 * without code of their own. EverythingRecord has a member of each kind under test, and Filled
 * gives it values that are easily damaged on the way. Reading is tested both leniently, where odd
 * input is skipped or adjusted, and strictly, where it throws a JsonError that names the source
 * and line.
 */
#include <gtest/gtest.h>

#include "Engine/Json.h"
#include "Engine/Reflect.h"

// Starts below zero, so names have to work for negative values too; 9 serves as a value without a
// name.
enum class ETestGrade { None = -1, Common, Rare };

namespace Table {
struct TestRow {
    int Id = 0;
    std::string Name;
};
}  // namespace Table

// The defaults double as expectations for members missing from the JSON. `ratio` and `exact` have
// to stay neighbours, as a test looks for both in one piece of text.
struct EverythingRecord {
    bool flag = true;
    int8_t small = -3;
    uint64_t large = 0;
    float ratio = 0.1f;
    double exact = 0.1;
    std::string text = "x";
    ETestGrade grade = ETestGrade::Rare;
    std::array<int, 2> pair{1, 2};
    std::vector<Table::TestRow> rows;
    OrderedMap<int, std::string> names;
    std::optional<int> maybe;
    std::shared_ptr<EverythingRecord> inner;
    std::variant<int, bool, std::string> any;
    std::function<void()> callback;
};

namespace {

EverythingRecord Filled() {
    EverythingRecord r;
    // Doesn't fit a double, so a round trip through floating point would change it.
    r.large = UINT64_MAX;
    r.text = "a \"quoted\"\n路";
    r.rows = {{1, "one"}, {2, "two"}};
    // Inserted as 7, then 3, so that sorting by key would show.
    r.names[7] = "seven";
    r.names[3] = "three";
    r.maybe = 5;
    r.inner = std::make_shared<EverythingRecord>();
    r.any = std::string("text");
    return r;
}

TEST(Reflect, ComparesAndPrintsEveryKindOfMember) {
    EverythingRecord a = Filled(), b = Filled();
    EXPECT_TRUE(a == b);
    // Each record has its own `inner`, so the equality above compares what the pointers lead to,
    // and this change leaves `a` alone.
    b.inner->rows.push_back({3, ""});
    EXPECT_FALSE(a == b);
    a.callback = [] {};
    EXPECT_FALSE(a == Filled()) << "a callback equals nothing but itself";
    EXPECT_EQ(ToText(Table::TestRow{4, "four"}), "TestRow { Id = 4, Name = four }");
    EXPECT_EQ(EnumName(ETestGrade::None), "None");
    EXPECT_EQ(EnumValue<ETestGrade>("Rare"), ETestGrade::Rare);
    EXPECT_EQ(EnumName(static_cast<ETestGrade>(9)), "");
    EXPECT_EQ(NameOf<Table::TestRow>(), "TestRow");
}

TEST(Reflect, RoundTripsThroughJson) {
    EverythingRecord record = Filled();
    std::string text = ToJson(record);
    EXPECT_TRUE(FromJson<EverythingRecord>(text) == record) << text;
    // The float is written with the fewest digits that restore it, not as the double
    // 0.100000001490116.
    EXPECT_NE(text.find(R"("ratio":0.1,"exact":0.1,)"), std::string::npos);
    EXPECT_NE(text.find(R"("names":{"7":"seven","3":"three"})"), std::string::npos) << "in order of insertion";
}

TEST(Reflect, ReadsHandWrittenAndOutdatedJson) {
    // The row is given as an array, whose values fill the members in order of declaration: Id = 1,
    // Name = "one".
    auto row = FromJson<EverythingRecord>(
        std::string_view(R"({"unknown": [1, {}], "grade": "Common", "small": 1000, "rows": [[1, "one"]]})"));
    EXPECT_EQ(row.grade, ETestGrade::Common);
    EXPECT_EQ(row.small, 127) << "out of range gives the nearest value";
    EXPECT_EQ(row.rows[0].Name, "one");
    EXPECT_EQ(row.ratio, 0.1f) << "a missing member keeps its default";
}

TEST(Reflect, ErrorsNameFileAndLine) {
    struct Case {
        const char* text;
        const char* message;
    };
    for (auto [text, message] : {
             Case{"{\n \"Id\": 1,\n \"Nam\": \"x\"\n}", "row.json:3: a TestRow has no 'Nam'"},
             Case{"{\n \"Id\": \"x\"}", "row.json:2: expected a whole number"},
             Case{"{\n \"Id\": 3000000000}", "row.json:2: 3000000000 is out of range"},
             Case{"{\n \"Id\": \n\n}", "row.json:4: "},
         }) {
        try {
            // With `strict`, an unknown member and a number beyond int are errors, where the test
            // above skips the one and clamps the other.
            FromJson<Table::TestRow>(std::string_view(text), {.source = "row.json", .strict = true});
            ADD_FAILURE() << "accepted " << text;
        } catch (const JsonError& error) {
            EXPECT_TRUE(std::string_view(error.what()).starts_with(message)) << error.what();
        }
    }
    // Nesting this deep must end in an error, not exhaust the stack.
    EXPECT_THROW(Json::Parse(std::string(100'000, '[')), JsonError);
}

}  // namespace

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Json.h"
#include "Mutator.h"
#include "Rpc/Kiv.h"
#include "Rpc/KivBytes.h"
#include "Rpc/Messages.h"

enum class ETestSlot { Head = 1, Hand = 2 };

struct KivUpgrade {
    int configId = 0;
};
struct KivNumbers {
    int whole = 0;
    bool truth = false;
    double wide = 0;
    ETestSlot slot{};
    int64_t big = 0;
    float narrow = 0;
};

struct KivHero {
    int id = 0, count = 0;
    std::string name;
};

struct KivColour {  // Has a text form of its own.
    std::string name;
    std::string Text() const { return "#" + name; }
    bool Parse(std::string_view text) {
        name = text.substr(std::min<size_t>(1, text.size()));
        return text.starts_with('#');
    }
};
struct KivTinted {
    KivColour colour;
    std::shared_ptr<KivHero> hero;
};

struct KivScore {
    int wave = 0;
    std::optional<int> best;
};

struct KivRole {
    int lv = 0;
    int64_t exp = 0;
    float rate = 0;
    bool isNew = false;
    std::string nick;
    KivHero first;
    std::shared_ptr<KivHero> worn;
    OrderedMap<int, std::shared_ptr<KivHero>> heroes;
    OrderedMap<std::string, int64_t> counters;
    OrderedMap<ETestSlot, int> slots;
    std::vector<KivHero> bag;
    std::vector<uint8_t> bytes;
    std::array<int, 2> pair{};
    uint32_t flags = 0;
    uint8_t small = 0;
    DateTime time;
    KivValue any;
};

namespace {

std::string Hex(std::string_view bytes) {
    std::string text;
    for (uint8_t byte : bytes) text += fmt::format("{}{:02x}", text.empty() ? "" : " ", byte);
    return text;
}
std::string Bytes(std::string_view hex) {
    std::string bytes;
    for (size_t i = 0; i < hex.size(); i += 3) {
        bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
    }
    return bytes;
}

TEST(Kiv, WritesAndReadsTheAgreedBytes) {
    struct Case {
        KivValue value;
        const char* hex;
    };
    for (const auto& [value, hex] : {
             Case{KivDocument{{"a", "x"}, {"b", "x"}, {"c", KivArray{"a"}}},
                  "08 03 05 01 61 05 01 78 05 01 62 63 01 05 01 63 09 01 63 00"},
             Case{1, "01 01 00 00 00"},
             Case{int64_t{-1}, "02 ff ff ff ff ff ff ff ff"},
             Case{1.5f, "03 00 00 c0 3f"},
             Case{1.5, "04 00 00 00 00 00 00 f8 3f"},
             Case{true, "06 01"},
             Case{KivBinary{1, 2}, "07 02 01 02"},
             Case{KivDocument{}, "08 00"},
             Case{{}, "00"},
         }) {
        EXPECT_EQ(Hex(KivUtils::B2D(value)), hex);
        EXPECT_EQ(KivUtils::D2B(Bytes(hex)), value) << hex;
    }
    ClientMsg request{.seq = 1, .time = 1000, .cmd = "unit_upgrade", .body = BinaryOf(KivUtils::O2D(KivUpgrade{5}))};
    const char* frame =
        "08 04 05 03 73 65 71 01 01 00 00 00 05 04 74 69 6d 65 02 e8 03 00 00 00 00 00 00 "
        "05 03 63 6d 64 05 0c 75 6e 69 74 5f 75 70 67 72 61 64 65 "
        "05 04 62 6f 64 79 07 11 08 01 05 08 63 6f 6e 66 69 67 49 64 01 05 00 00 00";
    EXPECT_EQ(Hex(KivUtils::O2D(request)), frame);
    EXPECT_EQ(KivUtils::D2O<ClientMsg>(Bytes(frame)), request);

    struct Length {
        size_t size;
        const char* hex;
    };  // Lengths are 7-bit varints.
    for (auto [size, hex] : {Length{0, "05 00"},
                             {127, "05 7f"},
                             {128, "05 80 01"},
                             {300, "05 ac 02"},
                             {16383, "05 ff 7f"},
                             {16384, "05 80 80 01"}}) {
        std::string text(size, 'x');
        EXPECT_TRUE(KivUtils::B2D(text) == Bytes(hex) + text) << size;
        EXPECT_EQ(KivUtils::D2B(Bytes(hex) + text).AsString().size(), size);
    }
    std::string longText(300, 'x');
    KivDocument many;
    for (int i = 0; i < 1000; ++i) many[std::to_string(i)] = i % 2 ? std::to_string(i - 1) : longText;
    EXPECT_EQ(KivUtils::D2B(KivUtils::B2D(many)), KivValue(many)) << "string indices beyond one byte";
}

TEST(Kiv, ReadsEncodingsThatWeNeverWrite) {
    struct Case {
        const char* hex;
        const char* json;
    };
    for (auto [hex, json] : {
             Case{"0a e8 03 00 00 00 00 00 00", "1000"},                  // A DateTime.
             Case{"08 01 01 07 00 00 00 06 02", R"({"7":true})"},         // A numeric name, and a boolean other than 1.
             Case{"09 02 0b 01 05 00 00 00", "[null,5]"},                 // An unknown tag has no payload.
             Case{"08 02 05 01 61 06 01 63 00 06 00", R"({"a":false})"},  // A repeated name.
             Case{"08 01 05 01 ff 05 02 61 c3", "{\"\uFFFD\":\"a\uFFFD\"}"},  // Invalid UTF-8.
         }) {
        EXPECT_EQ(KivUtils::D2J(Bytes(hex)), json) << hex;
    }
}

TEST(Kiv, RejectsMalformedBytes) {
    std::string deep(100'000, '\x09');
    for (size_t i = 1; i < deep.size(); i += 2) deep[i] = 1;
    // A decompression bomb: one long string and a million references to it.
    std::string bomb = Bytes("09 ff ff 3f 05 ff ff 3f") + std::string(0x0FFFFF, 'x');
    for (int i = 0; i < 0x0FFFFE; ++i) bomb += std::string("\x63\0", 2);
    for (const std::string& bytes :
         {Bytes("01 01 00"), Bytes("05 05 61"), Bytes("09 ff ff ff ff 0f 00"), Bytes("09 80 80 80 80 80 00"),
          Bytes("09 02 05 01 61 63 01"), std::string(), deep, bomb}) {
        EXPECT_THROW(KivUtils::D2B(bytes), KivError) << Hex(bytes.substr(0, 20));
        std::vector<std::string> texts;
        EXPECT_THROW(KivUtils::D2O(bytes, texts), KivError) << Hex(bytes.substr(0, 20));
    }
    KivRole role{.lv = 5};
    std::string half = KivUtils::O2D(KivRole{.lv = 6});
    half.pop_back();
    EXPECT_THROW(KivUtils::D2O(half, role), KivError);
    EXPECT_EQ(role.lv, 5) << "a malformed message changes nothing";
}

TEST(Kiv, ConvertsBetweenTypes) {
    struct Case {
        KivValue value;
        int64_t whole;
        double number;
        bool truth;
        const char* text;
    };
    for (const auto& [value, whole, number, truth, text] : {
             Case{"12abc", 0, 0, true, "12abc"},
             Case{"12", 12, 12, true, "12"},
             Case{"FALSE", 0, 0, false, "FALSE"},
             Case{"no", 0, 0, true, "no"},
             Case{-2.7, -2, -2.7, true, "-2.7"},
             Case{true, 1, 1, true, "true"},
             Case{KivBinary{1, 2, 3}, 0, 0, false, "AQID"},
             Case{DateTime::FromUnixMs(1000), 1000, 1000, true, "1000"},
             Case{KivDocument{{"a", 1}}, 0, 0, false, R"({"a":1})"},
             Case{{}, 0, 0, false, ""},
         }) {
        EXPECT_EQ(value.AsLong(), whole) << text;
        EXPECT_EQ(value.AsInt(), whole) << text;
        EXPECT_EQ(value.AsDouble(), number) << text;
        EXPECT_EQ(value.AsBoolean(), truth) << text;
        EXPECT_EQ(value.AsString(), text);
    }
    EXPECT_EQ(KivValue((int64_t{1} << 32) + 1).AsInt(), 1);
    EXPECT_EQ(KivValue("AQID").AsBinary(), (KivBinary{1, 2, 3}));
    EXPECT_EQ(KivValue(1000).AsDateTime(), DateTime::FromUnixMs(1000));
    EXPECT_EQ(KivValue(1000.5).AsDateTime(), DateTime::FromUnixMs(1000) + TimeSpan{5000});
}

TEST(Kiv, MergesDocuments) {
    KivDocument document{{"a", KivDocument{{"x", 1}, {"y", 2}}}, {"b", KivArray{1, 2}}, {"c", 1}};
    document.Merge("a", KivDocument{{"y", {}}, {"z", 3}}).Merge("b", KivArray{3}).Merge("c", {}).Merge("d", 4);
    EXPECT_EQ(KivUtils::B2J(document), R"({"a":{"x":1,"z":3},"b":[3],"d":4})");
    EXPECT_EQ(document.GetInt("d"), 4);
    EXPECT_EQ(document.GetInt("c", 7), 7);
    EXPECT_EQ(document.GetDocument("a")->GetFloat("z"), 3);
    EXPECT_FALSE(document.GetDocument("b", &document)) << "it is an array";
    EXPECT_EQ(document.GetDocument("missing", &document), &document);

    KivArray list;
    list.Set(2, "x");
    list.Set(0, 5);
    EXPECT_EQ(KivUtils::B2J(list), R"([5,null,"x"])");
    EXPECT_FALSE(list.Get(3));
}

TEST(Kiv, WritesJson) {
    KivDocument document{{"a", 1},
                         {"b", KivArray{true, {}}},
                         {"c", KivDocument{}},
                         {"token", "secret"},
                         {"d", KivBinary{1, 2, 3, 4, 5}}};
    EXPECT_EQ(KivUtils::B2J(document, {.shortBinary = true, .hideSecrets = true}),
              R"({"a":1,"b":[true,null],"c":{},"token":"...","d":"\"binary(5)\""})");
    EXPECT_EQ(KivUtils::B2J(KivDocument{{"b", KivArray{true, 1}}, {"c", KivDocument{}}}, {.lines = true}),
              "{\n  \"b\":[\n    true,\n    1\n  ],\n  \"c\":{}\n}");
    EXPECT_EQ(KivUtils::B2J("\x01\n\"\\\x7f"
                            "é路"),
              R"("\u0001\n\"\\\u007f\u00e9路")");
    EXPECT_EQ(KivUtils::J2B("5").Type(), KivTypes::Long);
    EXPECT_EQ(KivUtils::J2B("5.0").Type(), KivTypes::Double);
    EXPECT_EQ(KivUtils::J2B(KivUtils::B2J(document)).AsDocument()->GetString("d"), "AQIDBAU=");
}

KivRole Filled() {
    KivRole role{.lv = 3, .exp = int64_t{1} << 40, .rate = 0.5f, .isNew = true, .nick = "路"};
    role.first = {1, 2, "one"};
    role.worn = std::make_shared<KivHero>(7, 1, "worn");
    for (int id : {3, 4, 5}) role.heroes[id] = std::make_shared<KivHero>(id, id * 10, "hero");
    role.counters["a"] = 1;
    role.slots[ETestSlot::Hand] = 9;
    role.bag = {{8, 1, ""}, {9, 2, "x"}};
    role.bytes = {0, 255};
    role.pair = {1, 2};
    role.flags = 0xFFFFFFFF;
    role.small = 200;
    role.time = DateTime::FromUnixMs(1234);
    role.any = KivDocument{{"orderId", "A1"}};
    return role;
}

TEST(Kiv, RoundTripsRecords) {
    KivRole role = Filled();
    EXPECT_EQ(KivUtils::D2O<KivRole>(KivUtils::O2D(role)), role);
    KivRole read;
    KivUtils::J2O(KivUtils::O2J(role), read);
    EXPECT_EQ(read.heroes.Get(4)->get()->count, 40);
    EXPECT_EQ(read.bytes, role.bytes);
    EXPECT_EQ(KivUtils::O2J(KivHero{}), R"({"id":0,"count":0,"name":""})") << "zeros are written";
    EXPECT_FALSE(KivUtils::O2B(KivRole{}).AsDocument()->contains("worn")) << "null pointers are omitted";

    KivTinted tinted{.colour = {.name = "red"}, .hero = std::make_shared<KivHero>(1, 2, "one")};
    KivUtils::D2O(KivUtils::O2D(KivTinted{.colour = {.name = "blue"}, .hero = {}}, false), tinted);
    EXPECT_EQ(KivUtils::O2J(tinted), R"({"colour":"#blue"})") << "a null pointer that is written clears its target";
}

TEST(Kiv, FastPathWritesTheSameBytes) {
    struct Both {
        std::vector<KivNumbers> numbers;
        std::vector<KivHero> heroes;
        std::vector<KivScore> scores;
    } sent;
    for (int i = 0; i < 5; ++i) {
        sent.numbers.push_back({i, i % 2 == 0, i / 3.0, static_cast<ETestSlot>(i), int64_t{i} << 40, i / 7.0f});
        sent.heroes.push_back({i, -i, i % 2 ? "odd" : "even"});
        sent.scores.push_back({i, i % 2 ? std::optional(i) : std::nullopt});
    }
    std::string bytes = KivUtils::O2D(sent);
    EXPECT_TRUE(Equal(KivUtils::D2O<Both>(bytes), sent));
    EXPECT_EQ(KivUtils::B2D(KivUtils::D2B(bytes)), bytes);
}

TEST(Kiv, MergesIntoRecords) {
    KivRole role = Filled();
    auto kept = role.heroes[4];
    auto worn = role.worn;
    KivUtils::B2O(
        KivDocument{
            {"lv", {}},
            {"nick", {}},
            {"exp", "55"},
            {"unknown", KivDocument{{"deep", KivArray{1, "x"}}}},
            {"first", KivDocument{{"count", 5}}},
            {"worn", KivDocument{{"count", 6}}},
            {"heroes",
             KivDocument{{"3", {}}, {"4", KivDocument{{"count", 2}}}, {"new", KivDocument{{"id", 1}}}, {"5", 1}}},
            {"counters", KivDocument{{"b", 2}}},
            {"bag", KivArray{KivDocument{{"id", 1}}}},
            {"time", {}},
            {"isNew", 0},
        },
        role);
    EXPECT_EQ(role.lv, 0);
    EXPECT_EQ(role.nick, "");
    EXPECT_EQ(role.exp, 55);
    EXPECT_FALSE(role.isNew);
    EXPECT_EQ(role.first, (KivHero{1, 5, "one"}));
    EXPECT_EQ(role.worn, worn) << "the same object";
    EXPECT_EQ(worn->count, 6);
    EXPECT_EQ(*kept, (KivHero{4, 2, "hero"}));
    EXPECT_EQ(role.heroes.size(), 2u) << "3 was removed, 5 was no hero, and a key that is no number is 0";
    EXPECT_TRUE(role.heroes.contains(4) && role.heroes.contains(0));
    EXPECT_EQ(role.counters.size(), 2u);
    EXPECT_EQ(role.bag, (std::vector{KivHero{1, 0, ""}}));
    EXPECT_EQ(role.rate, 0.5f) << "not named";

    KivUtils::B2O(KivDocument{{"worn", {}}, {"first", {}}, {"bag", {}}, {"heroes", {}}, {"pair", KivArray{5, 6, 7}}},
                  role);
    EXPECT_FALSE(role.worn);
    EXPECT_EQ(role.first, KivHero{});
    EXPECT_TRUE(role.bag.empty() && role.heroes.empty());
    EXPECT_EQ(role.pair, (std::array{5, 6}));
}

TEST(Kiv, ReplacesNamedMembers) {
    KivRole role = Filled();
    KivUtils::B2O(KivDocument{{"first", KivDocument{{"count", 5}}}, {"counters", KivDocument{{"b", 2}}}}, role, true);
    EXPECT_EQ(role.first, (KivHero{.count = 5}));
    EXPECT_EQ(KivUtils::O2J(role.counters), R"({"b":2})");
    EXPECT_EQ(role.lv, 3) << "not named";

    KivUtils::B2O(KivDocument{{"c", 3}}, role.counters, true);
    EXPECT_EQ(KivUtils::O2J(role.counters), R"({"c":3})");
}

TEST(Kiv, DifferenceYieldsAPatch) {
    KivRole before = Filled(), after = KivUtils::D2O<KivRole>(KivUtils::O2D(before));
    EXPECT_TRUE(KivUtils::Difference(before, after).AsDocument()->empty());
    after.lv = 4;
    after.first.count = 3;
    after.worn = nullptr;
    after.heroes.erase(3);
    after.heroes[4]->name = "new";
    after.heroes[9] = std::make_shared<KivHero>(9);
    after.bag.pop_back();
    KivValue changes = KivUtils::Difference(before, after);
    EXPECT_EQ(
        KivUtils::B2J(changes),
        R"({"lv":4,"first":{"id":1,"count":3,"name":"one"},"worn":null,)"
        R"("heroes":{"4":{"id":4,"count":40,"name":"new"},"9":{"id":9,"count":0,"name":""},"3":null},"bag":[{"id":8,"count":1,"name":""}]})");
    KivUtils::B2O(changes, before);
    EXPECT_EQ(before, after);
}

TEST(Kiv, SurvivesMutatedInput) {
    const std::vector<std::string> corpus = {
        KivUtils::O2D(Filled()),
        KivUtils::O2D(KivDocument{{"heroes", KivDocument{{"3", {}}, {"4", KivDocument{{"count", 2}}}}},
                                  {"bag", KivArray{KivDocument{{"id", 1}}, {}}}}),
        Bytes("08 02 05 01 61 09 02 63 00 08 01 05 05 63 6f 75 6e 74 04 00 00 00 00 00 00 f8 3f 63 01 07 02 01 02"),
    };
    PlaySeeds([&](Mutator& mutator) {
        KivRole role = Filled();
        int whole = 0;
        for (int i = 0; i < 20'000; ++i) {
            std::string bytes = mutator.Mutate(corpus[mutator.Below(corpus.size())], corpus);
            try {
                KivUtils::D2O(bytes, role);
                KivValue value = KivUtils::D2B(bytes);
                ASSERT_EQ(KivUtils::D2B(KivUtils::B2D(value)), value) << Hex(bytes);
                ++whole;
                std::string json = KivUtils::B2J(value, {.lines = i % 2 == 0});
                KivUtils::J2O(mutator.Mutate(json, {json}), role);
            } catch (const KivError&) {
            } catch (const JsonError&) {
            }
        }
        EXPECT_TRUE(Equal(KivUtils::D2O<KivRole>(KivUtils::O2D(role)).heroes, role.heroes));
        EXPECT_GT(whole, 1000);
    });
}

}  // namespace

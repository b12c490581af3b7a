/*
 * Checks the conversions between raw bytes and their encoded forms: Base64, URL escapes, gzip, zip
 * archives and UTF-8. Most cases convert in both directions or feed in damaged input, which the
 * decoders answer in different ways: Base64, gzip and zip throw, while URL escapes and UTF-8 carry
 * on with the text. The zip tests write real archives into a temporary folder and unpack them next
 * to the archive, so a path that escapes the target would still end up inside that folder.
 */
#include <gtest/gtest.h>
#include <zip.h>

#include "Engine/Encoding.h"
#include "Engine/Utf8.h"
#include "TempFolder.h"

namespace {

TEST(Encoding, ReadsBase64Strictly) {
    // One byte left over needs two padding signs, two bytes need one, and three need none. The
    // last case yields a slash, which belongs to the standard alphabet.
    struct {
        std::string_view plain, text;
    } cases[] = {{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFF\xFE\xFB", "//77"}};
    for (const auto& c : cases) {
        EXPECT_EQ(ToBase64(c.plain), c.text);
        EXPECT_EQ(FromBase64(c.text), c.plain);
    }
    // Covers missing, lone and misplaced padding, white space, the URL alphabet's "-", and two
    // encoded texts in a row.
    for (const char* bad : {"Zg", "Zg=", "Z===", "====", "Z=8=", "Zm9v\n", " Zm9v", "Zm9-", "Zm9vZg==Zm9v"})
        EXPECT_ANY_THROW(FromBase64(bad)) << bad;
}

TEST(Encoding, EscapesUrls) {
    EXPECT_EQ(EscapeUrl("a-Z_0.~ /?&=+%金"), "a-Z_0.~%20%2F%3F%26%3D%2B%25%E9%87%91");
    EXPECT_EQ(UnescapeUrl("a-Z_0.~%20%2F%3f%26%3D%2B%25%E9%87%91"), "a-Z_0.~ /?&=+%金");
    // A percent sign without two hex digits after it stays as it is.
    EXPECT_EQ(UnescapeUrl("100% %zz%-1%4"), "100% %zz%-1%4");
}

TEST(Encoding, GzipRoundTripsAndLimitsItsOutput) {
    for (size_t size : {0u, 1u, 16384u, 100'000u}) {
        std::string plain(size, 'x'), packed = Gzip(plain);
        EXPECT_EQ(Gunzip(packed, size), plain);
        // The limit is inclusive: exactly the size passes, one byte less throws. Size 0 is left
        // out because 0 - 1 wraps around to the largest size_t.
        if (size) EXPECT_ANY_THROW(Gunzip(packed, size - 1));
        EXPECT_ANY_THROW(Gunzip(packed.substr(0, packed.size() - 1), size)) << "cut off";
        EXPECT_ANY_THROW(Gunzip(packed + "x", size));
    }
    EXPECT_ANY_THROW(Gunzip("", 10));
    EXPECT_ANY_THROW(Gunzip("no gzip at all", 100));
}

struct ZipTest : testing::Test {
    TempFolder folder;
    std::filesystem::path target = folder.path / "out";

    // Replaces the archive of an earlier call. The sources don't copy their data, and libzip reads
    // it in zip_close, so the texts must live until then; the parameter taken by value sees to
    // that.
    std::filesystem::path Pack(std::vector<std::pair<std::string, std::string>> files) {
        std::filesystem::path path = folder.path / "archive.zip";
        zip_t* archive = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        for (const auto& [name, text] : files)
            zip_file_add(archive, name.c_str(), zip_source_buffer(archive, text.data(), text.size(), 0),
                         ZIP_FL_ENC_UTF_8);
        zip_close(archive);
        return path;
    }
};

TEST_F(ZipTest, Unpacks) {
    auto archive = Pack({{"Table/Text.bytes", std::string(200'000, 'a')}, {"b.txt", "new"}, {"空/", ""}});
    Unzip(archive, target, false);
    EXPECT_EQ(folder.Read("out/Table/Text.bytes").size(), 200'000u);
    // The old text is longer than the new one, so a file that was overwritten without being
    // truncated would show its tail.
    folder.Write("out/b.txt", "a longer old one");
    EXPECT_ANY_THROW(Unzip(archive, target, false));
    EXPECT_EQ(folder.Read("out/b.txt"), "a longer old one");
    Unzip(archive, target, true);
    EXPECT_EQ(folder.Read("out/b.txt"), "new");
}

TEST_F(ZipTest, RefusesOversizedArchivesAndEscapingPaths) {
    for (const char* name : {"../evil", "a/../../evil", "/tmp/evil"}) {
        EXPECT_ANY_THROW(Unzip(Pack({{"good", "1"}, {name, "2"}}), target, true)) << name;
        // Entries before the bad one have already been unpacked when the exception comes.
        EXPECT_EQ(folder.Read("out/good"), "1");
        EXPECT_FALSE(std::filesystem::exists(folder.path / "evil"));
    }
    auto archive = Pack({{"a", std::string(600, 'a')}, {"b", std::string(600, 'b')}});
    // The limit applies to the sum: each file has 600 bytes, but together they have 1200.
    EXPECT_ANY_THROW(Unzip(archive, target, true, {.bytes = 1000}));
    EXPECT_ANY_THROW(Unzip(archive, target, true, {.entries = 1}));
    EXPECT_NO_THROW(Unzip(archive, target, true, {.entries = 2, .bytes = 1200}));
    EXPECT_ANY_THROW(Unzip(folder.Write("text", "no archive"), target, true));
    EXPECT_ANY_THROW(Unzip(folder.path / "none", target, true));
}

TEST(Utf8, ClassifiesCharacters) {
    // Each invalid byte becomes its own replacement character, so the two bytes of the cut-off
    // character give two.
    EXPECT_EQ(Utf8::Clean("a\xFF金\xE9\x87"), "a\uFFFD金\uFFFD\uFFFD");
    // The explicit length is needed because a plain literal would end at the zero byte.
    EXPECT_EQ(Utf8::Clean(std::string_view("a\0b", 3)), std::string_view("a\0b", 3));
    // 1 + 1 + 2: the emoji lies outside the basic plane and takes a surrogate pair.
    EXPECT_EQ(Utf8::Utf16Length("a金😀"), 4u);
    EXPECT_EQ(Utf8::Lower("ÄBC ΔΣ I金"), "äbc δσ i金");
    EXPECT_EQ(Utf8::Encode(Utf8::Decode("a金😀")), "a金😀");
    EXPECT_TRUE(Utf8::IsLetter(U'金') && Utf8::IsLetter(U'é') && !Utf8::IsLetter(U'_') && !Utf8::IsLetter(U'3'));
    EXPECT_TRUE(Utf8::IsDigit(U'3') && Utf8::IsDigit(U'３') && !Utf8::IsDigit(U'½'));
}

}  // namespace

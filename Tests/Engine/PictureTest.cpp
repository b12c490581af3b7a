/*
 * Checks how an address becomes a picture: from an image file if there is one, else from a recipe
 * in Pictures.json, else as a shared placeholder with one line in the log. The fixture writes a
 * theme and recipes into a temporary folder and adds it as an asset root. Warnings and errors
 * collect in `trace`, so a test can also prove that nothing went wrong. Deferred textures are
 * tested apart from this, with painters that record their names.
 */
#include <gtest/gtest.h>
#include <turbojpeg.h>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Log.h"
#include "Engine/Scene/Layout.h"
#include "TempFolder.h"

namespace {

struct PictureTest : testing::Test {
    MainLoop loop;
    TempFolder folder;
    std::vector<std::string> trace;
    // Declared after `trace`, so it is destroyed before the vector its callback writes to.
    Subscription listening = Log::Listen([this](LogLevel level, const std::string& line) {
        if (level != LogLevel::Info) trace.push_back(line);
    });

    PictureTest() {
        Log::SetConsole(LogLevel::Error);
        folder.Write(
            "Theme.json",
            R"({"ink": "#102030", "line": "ink", "shadow": "#00000080", "rare": "#0000FF", "epic": "#FF00FF"})");
        folder.Write("Pictures.json", R"({
            "sets": {"grade": {"2*": "rare", "3*": "epic", "20*": "line"}, "face": {"*": "A B"}},
            "pictures": {
                "Card/*": {"size": [10, 10], "border": [2, 2, 2, 2], "shapes": [{"fill": ["{grade}"]}]},
                "Card/special": {"use": "Card/31", "shapes": [{"margin": 2, "fill": ["ink"]}]},
                "Face/*": {"size": [20, 20], "shapes": [{"glyph": "{face}", "fill": ["*"]}]},
                "Odd": {"shapes": [{"fill": ["tartan"]}]},
                "Typo": {"shapes": [{"fil": []}]}}})");
        Service<Assets>().AddRoot(folder.path);
    }
    // Takes row height / 2 and column width / 2, index 55 for 10 by 10. Pixels hold red in the
    // lowest byte, so #102030 reads as 0xFF302010.
    static uint32_t Middle(const Picture& picture) {
        const Texture& t = *picture.texture;
        return t.Pixels()[static_cast<size_t>(t.height / 2 * t.width + t.width / 2)];
    }
};

TEST_F(PictureTest, OneRecipePatternDrawsManySprites) {
    EXPECT_EQ(Middle(*LoadPicture("Card/2")), 0xFFFF0000u);
    EXPECT_EQ(Middle(*LoadPicture("Card/31")), 0xFFFF00FFu);
    // 201 fits both "2*" and "20*"; the latter leads to line, then ink.
    EXPECT_EQ(Middle(*LoadPicture("Card/201")), 0xFF302010u) << "the longest match wins, and colour aliases resolve";
    EXPECT_EQ(LoadPicture("Card/2")->border[0], 2);
    EXPECT_EQ(LoadPicture("Card/2"), LoadPicture("Card/2"));
    auto special = LoadPicture("Card/special");
    EXPECT_EQ(Middle(*special), 0xFF302010u);
    EXPECT_TRUE(Service<Assets>().Has<Picture>("Card/9"));
    EXPECT_FALSE(Service<Assets>().Has<Picture>("Cards/9"));
    EXPECT_TRUE(trace.empty());
}

TEST_F(PictureTest, DeferredTextureIsPaintedOnceWhenNeededOrAhead) {
    std::string painted;
    auto defer = [&](char name) {
        return Texture::Deferred(2, 2, [&painted, name] {
            painted += name;
            return std::vector<uint32_t>(4, 0xFF0000FF);
        });
    };
    auto first = defer('a'), dropped = defer('b'), third = defer('c'), needed = defer('d');
    dropped = nullptr;
    // With 0 nothing is painted yet, and true tells that work is left.
    EXPECT_TRUE(Texture::PaintAhead(0));
    EXPECT_EQ(needed->As(Texture::Half).Pixels(), std::vector<uint32_t>{0xFF0000FF});
    EXPECT_EQ(painted, "d");
    EXPECT_FALSE(Texture::PaintAhead(60'000));
    // d was painted on demand and isn't painted again; b was dropped before its turn.
    EXPECT_EQ(painted, "dac");
}

TEST_F(PictureTest, PrefersAFile) {
    folder.Write("Card/2.png", EncodePng(1, 2, {0x80FF0000, 0xFF00FF00}));
    EXPECT_EQ(LoadPicture("Card/2")->texture->Pixels(), (std::vector<uint32_t>{0x80FF0000, 0xFF00FF00}));

    std::vector<uint32_t> white(64, 0xFFFFFFFF);
    // A null buffer lets TurboJPEG allocate one, hence tjFree, which has to come after the write.
    // Plain white survives the lossy format exactly.
    unsigned char* jpeg = nullptr;
    unsigned long size = 0;
    tjhandle writer = tjInitCompress();
    tjCompress2(writer, reinterpret_cast<unsigned char*>(white.data()), 8, 0, 8, TJPF_RGBA, &jpeg, &size, TJSAMP_444,
                90, 0);
    folder.Write("Photo.jpg", {reinterpret_cast<char*>(jpeg), size});
    tjFree(jpeg);
    tjDestroy(writer);
    EXPECT_EQ(LoadPicture("Photo")->texture->Pixels(), white);
}

TEST_F(PictureTest, ShowsAPlaceholderAndLogsOnce) {
    folder.Write("Card/2.png", "no picture");
    std::string huge = EncodePng(1, 1, {0});
    // PNG stores the width at bytes 16 to 19, highest first, so 1 becomes 0x7F000001.
    huge[16] = 0x7F;  // its width
    folder.Write("Gone.png", huge);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(Middle(*LoadPicture("Card/2")), 0xFFFF0000u) << "its recipe";
        for (const char* address : {"Gone", "Missing", "Odd", "Typo", "../etc/passwd"})
            EXPECT_EQ(LoadPicture(address), LoadPicture("Nothing"));
    }
    // Card/2, the five addresses and Nothing, once each despite three rounds. Nothing is logged
    // next to Gone, in either order, so the indices from 3 on are fixed.
    ASSERT_EQ(trace.size(), 7u);
    EXPECT_TRUE(trace[0].starts_with("can't load Card/2: ")) << trace[0];
    EXPECT_EQ(trace[4], "can't load Odd: 'tartan' is not a colour");
    EXPECT_EQ(trace[5], "can't load Typo: Pictures.json:8: a Shape has no 'fil'");
}

}  // namespace

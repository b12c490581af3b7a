/*
 * Builds small scenes from layout JSON, draws them and checks either the order in which graphics
 * are drawn or the colours of single pixels. The fixture's geometry makes the expected values easy
 * to work out: the world's origin lies in the middle of the picture, at pixel (50, 50), and world
 * y points up while pixel rows count downwards. Nodes and components are changed directly, and a
 * change reaches the pixels with the next frame, so a test steps the loop or calls DrawFrame
 * before it reads them.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Image.h"

namespace {

struct DrawTest : testing::Test {
    // Members are initialised in the order of declaration, so the loop exists before the
    // references below ask for their services.
    MainLoop loop;
    Stage& stage = Service<Stage>();
    Screen& screen = Service<Screen>();
    Camera& camera = stage.Root().AddChild("camera").Add<Camera>();

    DrawTest() {
        // The size is half of the visible height: 50 units above and 50 below the centre fill the
        // 100 pixels.
        camera.size = 50;
        // A layer outranks the order number: a graphic in "Back" stays behind one in "Default"
        // whatever their orders are.
        Sorting::SetLayers({"Back", "Default", "Tutorial"});
        screen.OpenHidden(100, 100);  // one pixel per world unit
    }
    Node& Build(std::string_view json) { return Layout::Decode(json, "test")->Build(stage.Root()); }
    // Joins the names of the visible graphics from back to front, which is why the layouts use
    // names of one letter.
    std::string Order() {
        std::string names;
        for (const Visible& visible : FindVisible(camera)) names += visible.graphic->node.name;
        return names;
    }
    std::string At(int x, int y) {  // from the top left, RRGGBB
        // Pixels are stored row by row with red in the lowest byte, so 0xFF0000FF reads as
        // "FF0000"; alpha is left out.
        uint32_t p = screen.ReadPixels()[static_cast<size_t>(y * screen.Width() + x)];
        return fmt::format("{:02X}{:02X}{:02X}", p & 255, p >> 8 & 255, p >> 16 & 255);
    }
};

TEST_F(DrawTest, SortsCanvasesGroupsAndSpritesTogether) {
    Node& root = Build(R"({"children": [
        {"name": "b", "Sprite": {}},
        {"name": "popup", "Canvas": {"sorting": {"order": 100}}, "children": [
            {"name": "c", "Image": {}, "children": [{"name": "d", "Image": {}}]},
            {"name": "unit", "SortingGroup": {"sorting": {"order": 200}}, "children": [
                {"name": "g", "Sprite": {"sorting": {"order": 5}}},
                {"name": "f", "Sprite": {"sorting": {"order": -5}}}]},
            {"name": "e", "Image": {}},
            {"name": "x", "Canvas": {"sorting": {"order": 500}}, "children": [{"name": "e", "Image": {}}]},
            {"name": "hint", "Canvas": {"overrides": true, "sorting": {"layer": "Tutorial", "order": 0}},
             "children": [{"name": "h", "Image": {}}]}]},
        {"name": "a", "depth": 3, "Sprite": {}},
        {"name": "0", "Sprite": {"sorting": {"layer": "Back", "order": 900}}}]})");
    // "0" comes first through its layer, despite order 900. "a" is deeper than "b" and so is drawn
    // before it. The popup at order 100 follows in tree order, and the canvas "x" stays in it
    // because its 500 doesn't count without "overrides". The group at 200 sorts its own sprites,
    // -5 before 5, and "h" is last through its layer.
    EXPECT_EQ(Order(), "0abcdeefgh");
    auto& hint = *root.FindBelow("hint")->Get<Canvas>();
    // 150 lies between the popup's 100 and the group's 200, so "h" moves in front of "e" but
    // behind "f" and "g".
    hint.sorting = {"Default", 150};
    EXPECT_EQ(Order(), "0abcdeehfg") << "the order can change at any time";
    root.FindBelow("popup")->SetActive(false);
    EXPECT_EQ(Order(), "0ab");
}

TEST_F(DrawTest, SkipsOnlyWhatAnOpaqueImageCoversCompletely) {
    // The image behind is just 10 units wide, and even the cover of 98 units lies over all of it.
    // That cover still hides nothing, since it leaves a pixel free at each side of the screen:
    // what counts is covering the whole screen with opaque pixels.
    const std::pair<std::string_view, bool> covers[] = {
        {R"({"size": [100, 100], "Image": {}})", true},
        {R"({"size": [98, 100], "Image": {}})", false},
        {R"({"size": [100, 100], "rotate": 45, "Image": {}})", false},
        {R"({"size": [100, 100], "Image": {"color": "#FFFFFF80"}})", false},
        {R"({"size": [100, 100], "Image": {"fill": "Horizontal", "amount": 0.5}})", false},
        {R"({"size": [100, 100], "Image": {}, "TransparencyGroup": {"opacity": 0.5}})", false},
        {R"({"size": [50, 50], "Mask": {}, "children": [{"size": [100, 100], "Image": {}}]})", false}};
    auto& behind = Build(R"({"size": [10, 10], "Image": {}})").GetOrAdd<Image>();
    // Tells whether the image behind was drawn by giving it a texture whose pixels are made on
    // demand: the callback runs when drawing needs them. Each call needs a new texture, as one
    // that is already painted would not report again.
    auto isBehindDrawn = [&] {
        bool painted = false;
        behind.picture = Picture::Make(1, 1, {0});
        behind.picture->texture = Texture::Deferred(1, 1, [&] { return painted = true, std::vector<uint32_t>{0}; });
        screen.DrawFrame();
        // The callback refers to the local flag, so the picture is taken away before that flag
        // goes out of scope.
        behind.picture = nullptr;
        return painted;
    };
    for (auto [json, hides] : covers) {
        Node& cover = Build(json);
        EXPECT_EQ(isBehindDrawn(), !hides) << json;
        // Otherwise the first cover, which does hide the image, would spoil the cases after it.
        cover.SetActive(false);
    }

    auto& cover = Build(covers[0].first).GetOrAdd<Image>();
    cover.picture = Picture::Make(2, 1, {0xFFFFFFFF, 0xFFFFFFFF});
    EXPECT_FALSE(isBehindDrawn());
    // The second pixel's alpha drops from FF to FE, which is enough to make the picture count as
    // transparent. Opacity must therefore follow the texture's current contents.
    cover.picture->texture->Replace({0xFFFFFFFF, 0xFEFFFFFF});
    EXPECT_TRUE(isBehindDrawn());
}

TEST_F(DrawTest, PaintsManyNewSpritesOverSeveralFrames) {
    constexpr int Width = 150, Height = 700, Count = 3;  // One is more than a frame paints.
    std::string painted;
    auto add = [&](std::string name) {
        // At 98 units the images leave the screen's edge free, so none of them hides those behind
        // it and all need painting.
        auto& image = Build(R"({"size": [98, 500], "Image": {}})").GetOrAdd<Image>();
        image.picture = Picture::Make(Width, Height, std::vector<uint32_t>(Width * Height));
        image.picture->texture = Texture::Deferred(Width, Height, [&painted, name] {
            painted += name;
            return std::vector<uint32_t>(Width * Height);
        });
        return image.picture;
    };
    // The comma runs the frame first; the exchange then returns the names painted in it and
    // empties the list for the next step.
    auto step = [&] { return loop.Step(RealMs(25)), std::exchange(painted, ""); };
    for (int i = 0; i < Count; ++i) add(std::to_string(i));
    // The border marks the picture as a panel. It is painted in the first frame although it was
    // added last and "0" has already used up that frame's share.
    add("panel")->border = {1, 1, 1, 1};
    EXPECT_EQ(step(), "0panel") << "an icon mustn't appear before its panel";
    EXPECT_EQ(step(), "1");
    EXPECT_EQ(step(), "2");

    for (int i = 0; i < Count; ++i) add(std::to_string(i));
    // Drawing directly, without the loop, ignores the limit per frame and paints all three at
    // once.
    screen.DrawFrame();
    EXPECT_EQ(painted, "012") << "a screenshot is complete";
}

TEST_F(DrawTest, KeepsAGroupTogetherUnlessAtRoot) {
    Node& root = Build(R"({"children": [
        {"name": "outer", "SortingGroup": {"sorting": {"order": 1}}, "children": [
            {"name": "a", "Sprite": {"sorting": {"order": 9}}},
            {"name": "inner", "SortingGroup": {"sorting": {"order": 5}}, "children": [{"name": "b", "Sprite": {}}]}]},
        {"name": "c", "Sprite": {"sorting": {"order": 2}}}]})");
    // Inside the outer group "b" gets the inner group's 5 and comes before "a" with 9. To the
    // outside the whole group counts as 1, so "c" with 2 follows both.
    EXPECT_EQ(Order(), "bac");
    // The inner group now competes beside the outer one with its own 5: outer 1, "c" 2, inner 5.
    root.FindBelow("inner")->Get<SortingGroup>()->atRoot = true;
    EXPECT_EQ(Order(), "acb");
}

TEST_F(DrawTest, TransparentGraphicsAreNotDrawnButCatchHits) {
    Build(R"({"TransparencyGroup": {"opacity": 0.5}, "children": [
        {"name": "a", "Image": {}, "TransparencyGroup": {"opacity": 0.5}},
        {"name": "b", "Image": {}, "TransparencyGroup": {"opacity": 0}},
        {"name": "c", "Image": {}, "TransparencyGroup": {"catchesHits": false}}]})");
    EXPECT_EQ(Order(), "ac");
    // With true the search also returns graphics of opacity 0, so "b" appears here between "a" and
    // "c".
    std::vector<Visible> all = FindVisible(camera, true);
    ASSERT_EQ(all.size(), 3u);
    // Opacities multiply down the tree: 0.5 * 0.5.
    EXPECT_FLOAT_EQ(all[0].opacity, 0.25f);
    EXPECT_TRUE(all[1].catchesHits);
    EXPECT_FALSE(all[2].catchesHits);
}

TEST_F(DrawTest, DrawsClipsAndFades) {
    // The mask leaves pixels 30 to 69 in both directions. The red bar fills rows 40 to 59 and the
    // green one columns 40 to 59, so they cross in the middle, with green on top as the later
    // child.
    Build(R"({"size": [40, 40], "Mask": {}, "children": [
        {"size": [100, 20], "Image": {"color": "#FF0000"}},
        {"size": [20, 100], "at": [0, 0], "TransparencyGroup": {"opacity": 0.5}, "Image": {"color": "#00FF00"}}]})");
    loop.Step(RealMs(25));
    EXPECT_EQ(At(35, 50), "FF0000");
    EXPECT_EQ(At(25, 50), "000000") << "clipped at the side";
    EXPECT_EQ(At(50, 35), "008000");
    EXPECT_EQ(At(50, 25), "000000") << "clipped at the top";
    // Half of green's 255 rounds to 80 in hex, and what remains of the red below it is 7F.
    EXPECT_EQ(At(50, 50), "7F8000") << "the two colours are blended";
}

TEST_F(DrawTest, DrawsThinLinesButNothingInAnEmptyArea) {  // Such as a text's caret, and its empty selection.
    // The line reaches from 0.01 to 0.41, which is pixel 50.01 to 50.41, and so misses the pixel's
    // centre at 50.5. It must be widened to a full pixel to be seen at all.
    Node& line = Build(R"({"size": [0.4, 50], "at": [0.21, 0], "Image": {}})");
    loop.Step(RealMs(25));
    EXPECT_EQ(At(50, 50), "FFFFFF");
    // The widening must not apply to a width of zero, or an empty selection would show as a line.
    line.SetSize({0, 50});
    loop.Step(RealMs(25));
    EXPECT_EQ(At(50, 50), "000000");
}

TEST_F(DrawTest, NeighboursLeaveNoGap) {  // Such as the bands of the lobby's sky, in any window.
    // The bands meet at y = 0 and end at 10.6 and -10.6, in the middle of a pixel. Rows 40 to 59
    // lie fully inside them, so a darker row there would be a seam.
    Build(R"({"children": [
        {"size": [100, 10.6], "at": [0, 5.3], "Image": {}},
        {"size": [100, 10.6], "at": [0, -5.3], "Image": {}}]})");
    loop.Step(RealMs(25));
    for (int y = 40; y < 60; ++y) EXPECT_EQ(At(50, y), "FFFFFF") << y;
}

TEST_F(DrawTest, PanelsKeepEvenEdgesAndTheirMiddleAtAnyScale) {  // In a small window, or while a popup grows from 0.
    constexpr int Side = 40, Line = 2;
    // A dark red line, two pixels wide, runs around a white middle. The borders of 19 leave 40 -
    // 38 = 2 pixels in the middle to be stretched.
    std::vector<uint32_t> pixels(Side * Side, 0xFF000080);
    for (int y = Line; y < Side - Line; ++y) std::fill_n(&pixels[y * Side + Line], Side - 2 * Line, 0xFFFFFFFF);
    auto& image = Build(R"({"Image": {}})").GetOrAdd<Image>();
    image.picture = Picture::Make(Side, Side, pixels);
    image.picture->border = {19, 19, 19, 19};
    // 0.5 must stay last, because the check of the line's colour after the loop reads the frame
    // drawn at that scale.
    for (float scale : {0.7f, 0.354f, 0.25f, 0.01f, 0.5f}) {
        image.node.SetScale(scale);
        // Dividing by the scale keeps the panel 80 pixels wide on the screen, from pixel 10 to 89,
        // while its borders shrink with the scale.
        image.node.SetSize(Vec2(80 / scale));
        loop.Step(RealMs(25));
        EXPECT_EQ(At(50, 50), "FFFFFF") << scale;
        // Row 10 and column 89 are the panel's outermost pixels; the range stays clear of the
        // corners.
        for (int at = 15; at < 85; ++at) {
            EXPECT_EQ(At(at, 10), At(50, 10)) << scale << ", above at " << at;
            EXPECT_EQ(At(89, at), At(89, 50)) << scale << ", on the right at " << at;
        }
    }
    // 2 * 0.5 gives a line of exactly one pixel, which therefore shows its colour unmixed.
    EXPECT_EQ(At(89, 50), "800000") << "the line is complete at half the size";
    image.node.SetScale(0);
    loop.Step(RealMs(25));
    EXPECT_EQ(At(50, 50), "000000");
}

TEST_F(DrawTest, DrawsPartialFills) {
    auto& image = Build(R"({"size": [100, 100], "Image": {}})").GetOrAdd<Image>();
    image.picture = Picture::Make(2, 2, {0xFF0000FF, 0xFF0000FF, 0xFF00FF00, 0xFF00FF00});  // red over green
    image.amount = 0.5f;
    // Samples the four corners: top left, top right, bottom left, bottom right. At half the
    // amount, the black ones show which side stays empty.
    auto seen = [&](Image::Fill fill) {
        image.fill = fill;
        loop.Step(RealMs(25));
        return At(10, 10) + " " + At(90, 10) + " " + At(10, 90) + " " + At(90, 90);
    };
    EXPECT_EQ(seen(Image::Fill::Horizontal), "FF0000 000000 00FF00 000000");
    EXPECT_EQ(seen(Image::Fill::Vertical), "000000 000000 00FF00 00FF00");
    EXPECT_EQ(seen(Image::Fill::Radial), "000000 FF0000 000000 00FF00") << "clockwise from above";
}

TEST_F(DrawTest, AppliesMaterials) {
    auto& image = Build(R"({"size": [100, 100], "Image": {}})").GetOrAdd<Image>();
    image.picture = Picture::Make(2, 2, {0xFF0000FF, 0xFF00FF00, 0xFF00FF00, 0xFF00FF00});
    image.picture->area = {{0, 0}, {1, 1}};  // The red part of a larger texture.
    auto seen = [&](const std::string& key, float value) {
        // A new material for each call keeps the previous key from taking part in the next result.
        image.material = std::make_shared<Material>();
        image.material->floats[key] = value;
        loop.Step(RealMs(25));
        return At(50, 10) + " " + At(50, 90);
    };
    // Grey weighs the channels by brightness: red counts for about 0.3, and 0.3 * 255 is about 4C
    // in hex.
    EXPECT_EQ(seen("_Gray", 1), "4C4C4C 4C4C4C");
    EXPECT_EQ(seen("_HitEffectBlend", 1), "FFFFFF FFFFFF");
    // The grey part covers the upper half and leaves the lower one red.
    EXPECT_EQ(seen("_Amount", 0.5f), "4C4C4C FF0000");
    EXPECT_EQ(seen("_RingRadius", 0.5f), "000000 000000");
}

TEST_F(DrawTest, ShowsSeveralCameras) {
    Build(R"({"size": [10, 10], "layer": "Map", "Image": {"color": "#0000FF"}})");
    auto& small = stage.Root().AddChild("small").Add<Camera>();
    // The viewport is a position and a size in parts of the screen, from the bottom left. Here 50
    // pixels show 10 units, so the blue image would fill this quarter exactly.
    small.Apply({.size = 5,
                 .main = false,
                 .background = Color::Rgb(0xFFFFFF),
                 .viewport = {{0.5f, 0.5f}, {0.5f, 0.5f}},
                 .layers = {"Other"},
                 .order = 1});
    loop.Step(RealMs(25));
    EXPECT_EQ(At(48, 52), "0000FF");
    EXPECT_EQ(At(75, 25), "FFFFFF") << "the upper right quarter shows no such layer";
    small.layers = {"Map"};
    loop.Step(RealMs(25));
    EXPECT_EQ(At(75, 25), "0000FF");
    // Screen positions count upwards, so (75, 75) is the pixel that At finds at (75, 25).
    EXPECT_EQ(small.ToScreen({0, 0}), Vec2(75, 75));
    EXPECT_EQ(small.ToWorld({75, 75}), Vec2(0, 0));
    EXPECT_EQ(small.ToViewport({5, -5}), Vec2(1, 0));
    EXPECT_EQ(stage.MainCamera, &camera);
}

TEST_F(DrawTest, SwitchesToAWindow) {
    auto& image = Build(R"({"size": [50, 50], "Image": {}})").GetOrAdd<Image>();
    image.picture = Picture::Make(1, 1, {0xFF0000FF});
    loop.Step(RealMs(25));
    // The last 0 keeps a driver that is already set. It must happen before the window opens, as
    // SDL reads the variable when its video starts.
    setenv("SDL_VIDEODRIVER", "dummy", 0);
    screen.OpenWindow("test", 100, 200);
    loop.Step(RealMs(25));
    EXPECT_EQ(screen.Height(), 200);
    EXPECT_EQ(At(50, 100), "FF0000") << "textures are uploaded again";

    screen.OpenWindow("wide", 490, 160);  // the game stays in portrait, centred
    // 160 * 9 / 16 = 90. The other 400 pixels are split evenly, so the game begins 200 pixels from
    // the left.
    EXPECT_EQ(screen.Width(), 90);
    // The window counts from its top and the game from its bottom, so the window's y of 160 is the
    // game's 0.
    EXPECT_EQ(screen.FromWindow({200, 160}), Vec2(0, 0));
    EXPECT_EQ(screen.ToWindow({0, 0}), Vec2(200, 160));
}

TEST_F(DrawTest, KeepsCanvasesOverTheMainCamera) {
    Node& canvas =
        Build(R"({"Canvas": {"reference": [200, 200]}, "children": [{"name": "corner", "anchor": "top-right"}]})");
    int changes = 0;
    screen.Changed.Add([&] { ++changes; });
    camera.node.SetPosition(Vec2(7, 9));
    screen.SetSize(100, 200);
    // Setting the same size again must not announce another change.
    screen.SetSize(100, 200);
    loop.Step(RealMs(25));
    EXPECT_EQ(changes, 1);
    // The width of 200 units is kept on 100 pixels, a scale of 0.5, so the height of 200 pixels
    // becomes 400 units.
    EXPECT_EQ(canvas.Size(), Vec2(200, 400));
    // The corner lands in the screen's top right although the camera has moved, so the canvas has
    // followed it.
    EXPECT_EQ(camera.ToScreen(Vec2(canvas.Find("corner")->WorldPosition())), Vec2(100, 200));

    auto& other = stage.Root().AddChild("other").Add<Camera>();  // as when a new scene brings its own camera
    EXPECT_EQ(stage.MainCamera, &other);
    other.node.Destroy();
    EXPECT_EQ(stage.MainCamera, &camera);
}

}  // namespace

/*
 * Drives a text field the way a player would: text and keys go to the keyboard service, taps to
 * the pointer, and frames are then stepped so that the field can react. The last test pushes SDL
 * events instead, which also covers their translation into keys, text and pointer positions. The
 * checks read the field's text, focus and child nodes, and ask the keyboard whether Back is still
 * reported, which shows if the field kept the key for itself.
 */
#include <SDL.h>

#include "Engine/Ui/TextInput.h"
#include "Engine/Ui/UiTest.h"
#include "Engine/Utf8.h"

namespace {
using Key = Keyboard::Key;

struct TextInputTest : UiTest {
    Keyboard& keyboard = Service<Keyboard>();
    TextInput& BuildInput(std::string_view values) {
        // The doubled braces are fmt's escape for literal ones; only the inner pair is replaced,
        // by the JSON object in values.
        return *Build(fmt::format(R"({{"size": [400, 80], "TextInput": {}}})", values)).Get<TextInput>();
    }
    void Type(std::string text) {
        keyboard.Type(std::move(text));
        Frames();
    }
    void Press(std::initializer_list<Key> keys, bool selecting = false) {
        for (Key key : keys) keyboard.Press(key, selecting);
        Frames();
    }
};

TEST_F(TextInputTest, TakesTextWhileFocused) {
    auto& input = BuildInput(R"({"placeholder": "名字", "limit": 8})");
    Node& hint = *input.node.FindBelow("placeholder");
    std::string received;
    input.changed.Add([&] { received += input.Text() + ";"; });
    input.submitted.Add([&] { received += "sent"; });

    Type("x");
    Press({Key::Back});
    EXPECT_TRUE(keyboard.WentDown(Key::Back)) << "without a focus the key is passed on";
    Tap(input.node);
    EXPECT_TRUE(input.Focused() && hint.Active());
    Type("球球\n");
    Type("ab🐸cd");
    EXPECT_EQ(received, "球球;球球ab🐸cd;") << "the field has a single line, and an emoji counts as two characters";
    EXPECT_FALSE(hint.Active());
    // The text already has 2 + 2 + 2 + 2 = 8 UTF-16 units, which is the limit, so one more letter
    // is dropped.
    Type("e");
    EXPECT_EQ(input.Text(), "球球ab🐸cd");
    Press({Key::Enter});
    EXPECT_TRUE(received.ends_with("sent") && !input.Focused());

    Tap(input.node);
    Press({Key::Back});
    EXPECT_FALSE(input.Focused() || keyboard.WentDown(Key::Back)) << "it only clears the focus";
    // The text is empty for both of the next presses of Back; only the unfinished word makes the
    // field keep the first one.
    input.SetText("");
    input.Focus();
    keyboard.Compose("ni");
    Press({Key::Back});
    EXPECT_FALSE(input.Focused() || keyboard.WentDown(Key::Back)) << "nor does an unfinished word close the screen";
    input.Focus();
    Press({Key::Back});
    EXPECT_TRUE(!input.Focused() && keyboard.WentDown(Key::Back)) << "an empty field doesn't keep the key";
    Tap(input.node);
    pointer.Press(Vec2(0, 0));
    Frames();
    EXPECT_FALSE(input.Focused());
    // The limit holds for text set by code too: ten characters are cut to eight.
    input.SetText("一二三四五六七八九十");
    EXPECT_EQ(input.Text(), "一二三四五六七八");
}

TEST_F(TextInputTest, EditsExistingText) {
    auto& input = BuildInput(R"({"text": "hello"})");
    input.Focus();
    // From the end of "hello", Left and Backspace remove the second l, then Home and Delete remove
    // the h.
    Press({Key::Left, Key::Backspace, Key::Home, Key::Delete});
    EXPECT_EQ(input.Text(), "elo");
    // The cursor is at the start after Delete, so this selects the "e", which the typed character
    // replaces.
    Press({Key::Right}, true);
    Type("夏");
    EXPECT_EQ(input.Text(), "夏lo");
    Press({Key::All, Key::Cut, Key::Paste, Key::Paste});
    EXPECT_EQ(input.Text(), "夏lo夏lo");
    pointer.Click(input.node);
    keyboard.Compose("ni");
    Frames(2);
    EXPECT_EQ(input.Text(), "夏lo夏lo") << "not before the word is finished";
    // The label already shows the unfinished word: 10 bytes of UTF-8 for the text and 2 for "ni".
    EXPECT_EQ(input.node.FindBelow("text")->Get<Label>()->Text().size(), 12u);
    Type("你");
    EXPECT_EQ(input.Text(), "夏lo夏lo你") << "the tap was beyond the text's end";
}

TEST_F(TextInputTest, FiltersEveryCharacter) {
    auto& input = BuildInput("{}");
    // The filter sees the text accepted so far: 3 is refused by itself, and after 1245 the length
    // of 4 refuses the rest.
    input.accepts = [](std::string_view text, std::string_view character) {
        return Utf8::Utf16Length(text) < 4 && character != "3";
    };
    input.Focus();
    Type("12345678");
    EXPECT_EQ(input.Text(), "1245");
}

TEST_F(TextInputTest, WritesSeveralLines) {
    auto& input = BuildInput(R"({"multiLine": true, "text": "one"})");
    input.Focus();
    Press({Key::Enter});
    Type("two\nthree");
    // Up leads from the end of "three" into the line "two", and Home to the start of that line
    // only.
    Press({Key::Up, Key::Home});
    Type("-");
    EXPECT_EQ(input.Text(), "one\n-two\nthree");
}

TEST_F(TextInputTest, ReceivesWindowEvents) {
    // The dummy driver needs no display. It has to be chosen before the window is opened.
    SDL_setenv("SDL_VIDEODRIVER", "dummy", 1);
    Service<Screen>().OpenWindow("test", 540, 960);
    Frames();
    auto push = [](uint32_t type, auto&& fill) {
        SDL_Event event{};
        event.type = type;
        fill(event);
        SDL_PushEvent(&event);
    };
    auto press = [&](SDL_Keycode key) { push(SDL_KEYDOWN, [&](SDL_Event& event) { event.key.keysym.sym = key; }); };
    // The mouse events must name their window. Counting up finds its ID, and ends only because a
    // window is open.
    uint32_t window = 1;
    while (!SDL_GetWindowFromID(window)) ++window;

    auto& input = BuildInput("{}");
    auto mouse = [&](uint32_t type) {
        push(type, [&](SDL_Event& event) {
            event.button.windowID = window;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = 270;
            event.button.y = 470;
        });
    };
    mouse(SDL_MOUSEBUTTONDOWN);
    mouse(SDL_MOUSEBUTTONUP);
    Frames();
    // SDL counts y from the top and the pointer from the bottom: 960 - 470 = 490.
    EXPECT_EQ(pointer.Position(), Vec2(270, 490));
    Frames();
    EXPECT_TRUE(input.Focused());
    input.Unfocus();
    mouse(SDL_MOUSEBUTTONUP);
    Frames(2);
    EXPECT_TRUE(input.Focused()) << "SDL doesn't report a press after a release that it has missed";
    constexpr auto Unfinished = "wo men jin tian wan shang yi qi wan";
    // Whoever receives an extended editing event frees its text with SDL_free, so the text must
    // come from SDL's allocator.
    push(SDL_TEXTEDITING_EXT, [](SDL_Event& event) { event.editExt.text = SDL_strdup(Unfinished); });
    Frames();
    EXPECT_EQ(input.node.FindBelow("text")->Get<Label>()->Text(), Unfinished);
    push(SDL_TEXTINPUT, [](SDL_Event& event) { SDL_strlcpy(event.text.text, "你好", sizeof event.text.text); });
    // Backspace leaves one character. The first of the other two keys clears the focus, and the
    // second then finds no focus and is passed on as Back.
    for (SDL_Keycode key : {SDLK_BACKSPACE, SDLK_AC_BACK, SDLK_ESCAPE}) press(key);
    Frames();
    EXPECT_EQ(input.Text(), "你");
    EXPECT_TRUE(!input.Focused() && keyboard.WentDown(Key::Back));
    push(SDL_QUIT, [](SDL_Event&) {});
    Frames();
    EXPECT_TRUE(loop.Quitting());
}

}  // namespace

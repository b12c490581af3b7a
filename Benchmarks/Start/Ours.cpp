// Starts the engine and shows one frame of a scene with an image and a label.
#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Scene/Stage.h"

int main(int, char**) {
    MainLoop loop;
    Service<Assets>().AddRoot("Content");
    Service<Screen>().OpenWindow("ours", 1080, 1920);
    Node& root = Service<Stage>().Root();
    root.AddChild("Camera").Add<Camera>();
    Layout::Decode(R"({"size": [800, 200], "Image": {"picture": "UI/Panel"}, "children": [
        {"anchor": "fill", "Label": {"text": "点击开始", "size": 60}}]})",
                   "start")
        ->Build(root.AddChild("Canvas").Add<Canvas>().node);
    loop.Step(RealMs(25));
}

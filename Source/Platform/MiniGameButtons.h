// Where the chat app puts its own buttons on the profile, settings and benefit popups. The game doesn't run in that app
// here: both only say so, and the first one takes no room.
#pragma once

#include "Engine/Log.h"
#include "Engine/Scene/Node.h"

class WXAuthComp final : public Component {  // lets the player give his avatar
  public:
    void InitButton() {
        Log::Info("非微信环境，初始化小程序更新头像按钮失败");
        node.SetActive(false);
    }
    void ShowButton() {}
    void HideButton() {}
};

class WXGameCircleComp final : public Component {  // opens the game's circle
  public:
    void InitButton() { Log::Info("[WXGameCircleView] 非微信环境，初始化失败"); }
    void ShowButton() {}
    void HideButton(bool) {}
};

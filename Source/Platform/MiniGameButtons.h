// Placeholders for the buttons that the chat app adds to the profile, settings and benefit popups. This edition doesn't
// run inside that app, so both only log a line, and the first one hides its node.
#pragma once

#include "Engine/Log.h"
#include "Engine/Scene/Node.h"

class WXAuthComp final : public Component {  // Asks for permission to use the player's avatar.
  public:
    void InitButton() {
        Log::Info("非微信环境，初始化小程序更新头像按钮失败");
        node.SetActive(false);
    }
    void ShowButton() {}
    void HideButton() {}
};

class WXGameCircleComp final : public Component {  // Opens the game's community page.
  public:
    void InitButton() { Log::Info("[WXGameCircleView] 非微信环境，初始化失败"); }
    void ShowButton() {}
    void HideButton(bool) {}
};

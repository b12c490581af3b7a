// The general dialog, with OK or with Yes and No. Its texts are keys of the text table, or texts.
//     SystemPopup::Ok("popup_system_server_full");
//     if (co_await SystemPopup::YesNoWait("popup_system_logout")) ...
// A new question ends the one before, as if it had been closed without a button: that counts as No, and an OK is
// carried out.
#pragma once

#include "Framework/Ui/View.h"

struct SystemParam {
    using Result = bool;  // OK or Yes
    std::string Title, Message;
    std::string OkText, YesText, NoText;  // empty: as the layout says
    bool HideIcon = false;                // the message stands higher
    Action<> OnOk, OnYes, OnNo;           // a button is there only if it does something
    static SystemParam Example();
};

class SystemPopup final : public Popup<SystemParam> {
  public:
    static void Ok(std::string_view message, Action<> onOk = {}) { Ok("popup_system_title", message, std::move(onOk)); }
    static void Ok(std::string_view title, std::string_view message, Action<> onOk = {});
    static Task<bool> OkWait(std::string_view message) { return OkWait("popup_system_title", message); }
    static Task<bool> OkWait(std::string_view title, std::string_view message, bool persist = false);
    static void YesNo(std::string_view message, Action<> onYes, Action<> onNo = {}) {
        YesNo("popup_system_title", message, std::move(onYes), std::move(onNo));
    }
    static void YesNo(std::string_view title, std::string_view message, Action<> onYes, Action<> onNo = {});
    // On the persistent canvas it outlives a change of the scene.
    static Task<bool> YesNoWait(std::string_view message, bool hideIcon = false, bool persist = false) {
        return YesNoWait("popup_system_title", message, hideIcon, persist);
    }
    static Task<bool> YesNoWait(std::string_view title, std::string_view message, bool hideIcon = false,
                                bool persist = false);

  private:
    WIDGET(Label, txtTitle);
    WIDGET(Label, txtMessage);
    WIDGET(Button, okButton);
    WIDGET(Button, yesButton);
    WIDGET(Button, noButton);
    WIDGET(Label, txtOkButton);
    WIDGET(Label, txtYesButton);
    WIDGET(Label, txtNoButton);
    OPERATION(OnClickOK);
    OPERATION(OnClickYes);
    OPERATION(OnClickNo);
    const Vec2 originalTransform = txtMessage.node.AnchoredPosition();
    int questions = 0;  // that were asked so far

    static Task<bool> Ask(SystemParam param, bool persist = false);
    Task<bool> AskNext(SystemParam param);
    void OnRefresh(const Param& param) override;
    void OnHide() override;
    void OnClickOK() { Close(true, Data.OnOk); }
    void OnClickYes() { Close(true, Data.OnYes); }
    void OnClickNo() { Close(false, Data.OnNo); }
    void Close(bool answer, Action<> call);
};

// The general dialog, with OK or with Yes and No. Titles and messages are text keys or literal texts.
//     SystemPopup::Ok("popup_system_server_full");
//     if (co_await SystemPopup::YesNoWait("popup_system_logout")) ...
// A new dialog closes the previous one on the same canvas. Closing without a button answers No and runs the OK
// callback.
#pragma once

#include "Framework/Ui/View.h"

struct SystemParam {
    using Result = bool;  // True for OK and Yes.
    std::string Title, Message;
    std::string OkText, YesText, NoText;  // Empty keeps the layout's text.
    bool HideIcon = false;                // The message moves up into its place.
    Action<> OnOk, OnYes, OnNo;           // A button is shown only if its callback is set.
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
    static Task<bool> YesNoWait(std::string_view message) { return YesNoWait("popup_system_title", message); }
    // With `persist` the dialog opens on the persistent canvas and survives a scene change. `hideIcon` accepts nothing
    // but a bool, because a quoted message would convert to one.
    static Task<bool> YesNoWait(std::string_view message, std::same_as<bool> auto hideIcon, bool persist = false) {
        return YesNoWait("popup_system_title", message, hideIcon, persist);
    }
    static Task<bool> YesNoWait(std::string_view title, std::string_view message, bool hideIcon = false,
                                bool persist = false);

  private:
    WIDGET(Label, txtTitle);
    OPTIONAL_WIDGET(Node, icon);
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
    int questions = 0;  // Counts the requests, to detect superseded ones.

    static Task<bool> Ask(SystemParam param, bool persist = false);
    void OnRefresh(const Param& param) override;
    void OnHide() override;
    void OnClickOK() { Close(true, Data.OnOk); }
    void OnClickYes() { Close(true, Data.OnYes); }
    void OnClickNo() { Close(false, Data.OnNo); }
    void Close(bool answer, Action<> call);
};

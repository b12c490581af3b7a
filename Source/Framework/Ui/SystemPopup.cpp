#include "Framework/Ui/SystemPopup.h"

#include "Framework/LocalizationManager.h"

REGISTER_SCREEN(SystemPopup);

static Action<> OrNothing(Action<> action) {
    return action ? action : Action<>([] {});
}

static SystemParam Question(std::string_view title, std::string_view message) {
    return {.Title = LocalizationManager::GetText(title),
            .Message = LocalizationManager::GetText(message),
            .OkText = LocalizationManager::GetText("button_ok"),
            .YesText = LocalizationManager::GetText("button_yes"),
            .NoText = LocalizationManager::GetText("button_no")};
}

SystemParam SystemParam::Example() {
    SystemParam param = Question("popup_system_title", "popup_system_quit");
    param.OnYes = param.OnNo = OrNothing({});
    return param;
}

// ---- asking ---------------------------------------------------------------------------------------------------------

// Waits until the previous dialog has faded out, so that a second tap on it can't answer the new question. It is
// static, so that a question whose canvas ends during the wait is still answered. Between two scenes there is none.
Task<bool> SystemPopup::Ask(SystemParam param, bool persist) {
    ViewCanvas* canvas = CanvasRoot::Instance().Get();
    if (persist) canvas = PersistantCanvas::Instance().Get();
    Ref<SystemPopup> popup = canvas ? &canvas->Get<SystemPopup>() : nullptr;
    int number = popup ? ++popup->questions : 0;
    if (popup) popup->Hide();
    co_await Until([popup] { return !popup || !popup->IsShow(); });
    if (popup && popup->IsLoaded() && popup->questions == number) co_return co_await popup->ShowAndWait(param);
    param.OnOk();  // A newer question or scene has taken its place.
    param.OnNo();
    co_return false;
}

void SystemPopup::Ok(std::string_view title, std::string_view message, Action<> onOk) {
    SystemParam param = Question(title, message);
    param.OnOk = OrNothing(std::move(onOk));
    Ask(std::move(param)).Detach();
}

Task<bool> SystemPopup::OkWait(std::string_view title, std::string_view message, bool persist) {
    SystemParam param = Question(title, message);
    param.OnOk = OrNothing({});
    return Ask(std::move(param), persist);
}

void SystemPopup::YesNo(std::string_view title, std::string_view message, Action<> onYes, Action<> onNo) {
    SystemParam param = Question(title, message);
    param.OnYes = OrNothing(std::move(onYes));
    param.OnNo = OrNothing(std::move(onNo));
    Ask(std::move(param)).Detach();
}

Task<bool> SystemPopup::YesNoWait(std::string_view title, std::string_view message, bool hideIcon, bool persist) {
    SystemParam param = Question(title, message);
    param.OnYes = param.OnNo = OrNothing({});
    param.HideIcon = hideIcon;
    return Ask(std::move(param), persist);
}

// ---- the dialog -----------------------------------------------------------------------------------------------------

void SystemPopup::OnRefresh(const Param& param) {
    std::string message = param.Message;  // It may come from the server, so only <br> is interpreted.
    for (size_t at = message.find("<br>"); at != message.npos; at = message.find("<br>", at))
        message.replace(at, 4, "\n");
    txtTitle.SetText(param.Title);
    txtMessage.SetText(message);
    if (!param.OkText.empty()) txtOkButton.SetText(param.OkText);
    if (!param.YesText.empty()) txtYesButton.SetText(param.YesText);
    if (!param.NoText.empty()) txtNoButton.SetText(param.NoText);
    okButton.Show(static_cast<bool>(param.OnOk));
    yesButton.Show(static_cast<bool>(param.OnYes));
    noButton.Show(static_cast<bool>(param.OnNo));
    icon.Show(!param.HideIcon);
}

void SystemPopup::Close(bool answer, Action<> call) {
    Data.OnOk = Data.OnYes = Data.OnNo = nullptr;  // Keeps OnHide() from calling them.
    Hide(answer);
    call();  // May open the next dialog.
}

void SystemPopup::OnHide() {  // Handles closing without a button.
    Action<> ok = std::exchange(Data.OnOk, nullptr), no = std::exchange(Data.OnNo, nullptr);
    Data.OnYes = nullptr;
    ok();
    no();
}

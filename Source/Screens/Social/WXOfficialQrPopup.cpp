/*
 * Downloads QR codes and shows them. The official account's URL comes from the localized texts,
 * the group's from the publisher's platform. ShowOfficialQrCode() deals with a missing picture
 * itself, while LoadGroupQrCode() returns null or throws and leaves the message to its caller.
 */
#include "Screens/Social/WXOfficialQrPopup.h"

#include "Framework/RemoteImgHelper.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Toast.h"
#include "Platform/Platform.h"

// The arguments are taken by value because a coroutine can outlive the caller's temporaries.
Task<> ShowOfficialQrCode(Ref<Image> image, std::string urlKey) {
    std::string url = LocalizationManager::GetText(urlKey);
    auto picture = co_await RemoteImgHelper::LoadRemoteUrl(url);
    // Assigned even if it is null, so a code from an earlier call doesn't stay behind in the
    // hidden image.
    image->picture = picture;
    image->Show(picture != nullptr);
    if (picture) co_return Log::Info("activePublicQrCode: {}", url);
    Log::Info("GetWechatPublicQrCode fail:PublicQrCode is not exist");
    Toast::Show(LocalizationManager::GetText("qr_missing"));
}

Task<std::shared_ptr<Picture>> LoadGroupQrCode() {
    std::string url = (co_await Vemmel::Platform::GetWechatGroupQrCode({.attr = "group"})).activeQrCode;
    if (url.empty()) co_return nullptr;
    auto picture = co_await RemoteImgHelper::LoadRemoteUrl(url);
    if (!picture) throw std::runtime_error("下载二维码失败，activeQrCode: " + url);
    co_return picture;
}

class WXOfficialQrPopup final : public Popup<WXOfficialQrParam> {
    WIDGET(Image, wxOfficialQRCode);

    void OnOpen(const Param&) override { showing.Start(ShowOfficialQrCode(wxOfficialQRCode, "support_des_4")); }
};
REGISTER_SCREEN(WXOfficialQrPopup);

// The group's code with a loading message and a retry button, for any layout to embed. None does.
struct WXQrcodeParam {};

class WXQrcodeView final : public View<WXQrcodeParam> {
    WIDGET(Image, qrCode);
    WIDGET(Node, msgGBO);
    WIDGET(Label, msgText);
    WIDGET(ButtonView, refreshBtn);
    bool isFail = false;
    Task<> request;

    void OnOpen(const Param&) override { Retry(); }
    void OnRefresh(const Param&) override { refreshBtn.RefreshIf(isFail, {.OnClick = {this, &WXQrcodeView::Retry}}); }

    void Retry() {
        // The first call passes because `request` is still empty. Later ones pass only once the
        // previous request has finished, so two downloads never run side by side.
        if (request && !request.Finished()) return Log::Info("[微信群二维码] 请不要重复请求接口");
        ShowMessage("loading_description1");
        showing.Start(request = RequestQrCode());
    }

    Task<> RequestQrCode() {
        try {
            if (auto picture = co_await LoadGroupQrCode()) OnSuccess(std::move(picture));
        } catch (const std::runtime_error& error) {
            Log::Info("[微信群二维码]  获取二维码失败:{}", error.what());
            // Has to be set before the Redraw() below, since OnRefresh() offers the retry button
            // only if it is true.
            isFail = true;
            ShowMessage("social_des_13");
        }
        Redraw();
    }

    void OnSuccess(std::shared_ptr<Picture> picture) {
        Log::Info("[微信群二维码] 获取二维码成功");
        isFail = false;
        qrCode.picture = std::move(picture);
        qrCode.Show();
        msgGBO.Show(false);
    }

    void ShowMessage(std::string_view key) {
        msgText.Say(key);
        msgGBO.Show();
    }
};
REGISTER_SCREEN(WXQrcodeView);

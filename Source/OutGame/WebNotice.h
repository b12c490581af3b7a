// Web announcements: a JSON list per game, used to detect unread notices, and a page per language. The service is ready
// only if the settings have its addresses, which this edition doesn't.
//     if (co_await WebNoticeController::CheckNewNotice()) ...
#pragma once

#include <string>
#include <vector>

#include "Engine/Task.h"
#include "Platform/DeveloperServices.h"

struct NoticeSettings {
    std::string contents;  // The base URL of the lists: "https://notices.example/contents"
    std::string site;      // The base URL of the pages.
    int gameId = 0;
    std::vector<std::string> entryPoints{"notice"};
};

enum class NoticeErrorCode { Success, LoadFail, InvalidParam, NetError, SystemError };

class CorvaleNotice {
  public:
    enum class Env { Dev, Qa, Prod };
    struct RefreshResult {
        NoticeErrorCode errorCode{};
        bool hasNewNotice = false, webViewLoaded = false;
    };

    std::shared_ptr<CorvaleWebView> webView = std::make_shared<CorvaleWebView>();  // Shows the page.

    bool Initialize(Env environment, std::string language);  // Always true; see IsInitialized().
    bool IsInitialized() const { return initialized; }
    bool HasNewNotice() const { return hasNewNotice; }
    bool WebViewLoaded() const { return webViewLoaded; }
    const std::string& LanguageCode() const { return languageCode; }

    // These throw before the service is ready. A language becomes the current one.
    Task<bool> CheckNewNoticeAsync(std::string language = {});
    Task<RefreshResult> RefreshNoticeAsync(std::string language = {});
    void LoadNotice();
    Task<NoticeErrorCode> LoadNoticeAsync();
    void OpenNoticeWindow();

  private:
    void Guard() const;
    std::string EnvName() const;
    std::string PageAddress() const;
    bool CompareReadAndNotice(const std::vector<std::string>& listed);

    Env env = Env::Dev;
    std::string languageCode;
    bool initialized = false, hasNewNotice = false, webViewLoaded = false;
};

namespace WebNoticeController {
Task<bool> CheckNewNotice();  // True if there is an unread notice.
Task<> ShowNotice();
}  // namespace WebNoticeController

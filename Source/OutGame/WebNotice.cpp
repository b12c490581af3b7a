/*
 * Finds unread announcements by comparing downloaded ids with those saved on the device, and shows
 * the announcement page in a web view. The WebNoticeController functions get the service through
 * Ready(), which initializes it on demand. CheckNewNoticeAsync also settles languageCode, and
 * PageAddress builds the page's URL from it, so a check decides the language of a page loaded
 * later. A page must be loaded before its window is opened.
 */
#include "OutGame/WebNotice.h"

#include "Data/Split.h"
#include "Engine/Json.h"
#include "Engine/Preferences.h"
#include "Engine/Utf8.h"
#include "Engine/Web/Http.h"
#include "Framework/Settings.h"
#include "OutGame/SettingController.h"

namespace {

// Takes the place of the language code in the page's path. It differs from "default", the key in a
// notice's titles.
constexpr auto DefaultLanguage = "defaultLang";  // The language of the page for everybody else.
constexpr auto ReadIds = "readNoticeIds";

struct NoticeJsonFormat {
    std::string id;
    OrderedMap<std::string, std::string> titles;  // By language code; "default" applies to all.
};
struct NoticeJsonData {
    std::vector<NoticeJsonFormat> data;
};

struct LoadNoticeJsonResponse {
    NoticeErrorCode errorCode{};
    std::string error;
    NoticeJsonData njd;
};

Task<LoadNoticeJsonResponse> RequestJson(std::string url) {
    HttpReply reply = co_await Http::Get(url);
    if (!reply.Ok()) {
        // Status 0 counts as a system error; a failed reply with another status, such as 404, is a
        // net error.
        auto code = reply.status == 0 ? NoticeErrorCode::SystemError : NoticeErrorCode::NetError;
        co_return LoadNoticeJsonResponse{code, reply.error, {}};
    }
    try {
        co_return LoadNoticeJsonResponse{{}, {}, FromJson<NoticeJsonData>(reply.body, {.source = url})};
    } catch (const std::exception& error) {
        // A malformed list becomes an error result, so the caller's loop can go on to the next
        // entry point.
        co_return LoadNoticeJsonResponse{NoticeErrorCode::SystemError, error.what(), {}};
    }
}

}  // namespace

bool CorvaleNotice::Initialize(Env environment, std::string language) {
    const auto& settings = Settings<NoticeSettings>();
    // Both addresses are needed. If one is missing, the environment and language stay as they were
    // and Guard() throws.
    initialized = !settings.contents.empty() && !settings.site.empty();
    if (initialized) {
        env = environment;
        languageCode = std::move(language);
    }
    return true;
}

void CorvaleNotice::Guard() const {
    if (!initialized) throw std::logic_error("CorvaleNotice Instance is not initialized");
}

std::string CorvaleNotice::EnvName() const { return Utf8::Lower(EnumName(env)); }

std::string CorvaleNotice::PageAddress() const {
    const auto& settings = Settings<NoticeSettings>();
    // The "prod" in the path is fixed; the environment goes into the query. Language "en", game 7
    // and Env::Qa give "/site/prod/en/default.html?gameid=7&env=qa" after the site.
    return fmt::format("{}/site/prod/{}/default.html?gameid={}&env={}", settings.site, languageCode, settings.gameId,
                       EnvName());
}

// ---- the list -------------------------------------------------------------------------------------------------------

Task<bool> CorvaleNotice::CheckNewNoticeAsync(std::string language) {
    Guard();
    const auto& settings = Settings<NoticeSettings>();
    if (!language.empty()) languageCode = language;
    std::vector<std::string> listed;
    bool knowsLanguage = false;
    for (const std::string& entry : settings.entryPoints) {
        auto response =
            co_await RequestJson(fmt::format("{}/{}/{}/{}.json", settings.contents, EnvName(), entry, settings.gameId));
        // A failed reply carries no notices, so the loop below adds nothing for it and the other
        // entry points still count.
        if (response.errorCode != NoticeErrorCode::Success) {
            Log::Warning("Load notice json data failed!!! : {}", response.error);
        }
        for (const NoticeJsonFormat& notice : response.njd.data) {
            bool ours = notice.titles.contains(languageCode);
            // An id may appear under several entry points. Listing it once keeps it from being
            // saved twice as read.
            bool isNew = !notice.id.empty() && !std::ranges::count(listed, notice.id);
            if (isNew && (ours || notice.titles.contains("default"))) listed.push_back(notice.id);
            knowsLanguage |= ours;
        }
    }
    // A "default" title makes a notice count as listed but doesn't make the language known. With
    // "ko" and notices that have just a "default" title, the page switches to DefaultLanguage. The
    // same happens if all the downloads fail.
    if (!knowsLanguage) languageCode = DefaultLanguage;
    co_return CompareReadAndNotice(listed);
}

bool CorvaleNotice::CompareReadAndNotice(const std::vector<std::string>& listed) {
    auto& preferences = Service<Preferences>();
    std::string saved = preferences.GetText(ReadIds), still;
    auto read = Split(saved, ';');
    hasNewNotice = false;
    // With "1;2;3" saved and 2, 3, 4 listed, `still` becomes "2;3" and 4 makes the result true.
    // Unread ids aren't added here, so a check doesn't mark them as read.
    for (const std::string& id : listed) {
        if (std::ranges::count(read, id))
            still += (still.empty() ? "" : ";") + id;
        else
            hasNewNotice = true;
    }
    // When nothing remains, the saved text is left alone; otherwise a check whose downloads failed
    // would wipe the read ids.
    if (!still.empty()) preferences.SetText(ReadIds, still);  // Drops ids that are no longer listed.
    return hasNewNotice;
}

Task<CorvaleNotice::RefreshResult> CorvaleNotice::RefreshNoticeAsync(std::string language) {
    // The check comes first because it chooses the language that the page's address needs. An
    // empty language means DefaultLanguage here, whereas the check alone would keep the current
    // one.
    bool isNew = co_await CheckNewNoticeAsync(language.empty() ? DefaultLanguage : language);
    auto code = co_await LoadNoticeAsync();
    if (code != NoticeErrorCode::Success) Log::Warning("the notice page was not loaded: {}", EnumName(code));
    co_return RefreshResult{code, isNew, code == NoticeErrorCode::Success};
}

// ---- the page -------------------------------------------------------------------------------------------------------

void CorvaleNotice::LoadNotice() {
    Guard();
    webView->LoadURL(PageAddress());
}

Task<NoticeErrorCode> CorvaleNotice::LoadNoticeAsync() {
    constexpr int TimeoutMs = 5000;
    Guard();
    // Cleared first, so that a load that throws doesn't leave the success of an earlier page
    // behind for ShowNotice.
    webViewLoaded = false;
    try {
        webViewLoaded = co_await webView->LoadUrlAsync(PageAddress(), TimeoutMs);
    } catch (const std::exception& error) {
        Log::Error("{}", error.what());
        co_return NoticeErrorCode::SystemError;
    }
    co_return webViewLoaded ? NoticeErrorCode::Success : NoticeErrorCode::LoadFail;
}

void CorvaleNotice::OpenNoticeWindow() {
    Guard();
    webView->OpenWebView();
}

// ---- for the game's screens -----------------------------------------------------------------------------------------

static CorvaleNotice* Ready() {  // Null if the service isn't.
    auto& notice = Service<CorvaleNotice>();
    // While the addresses are missing, each call tries again. Once initialized, the language
    // passed here no longer matters; the checks update it.
    if (!notice.IsInitialized()) {
        notice.Initialize(CorvaleNotice::Env::Prod, std::string(SettingController::GetLanguageCode()));
    }
    return notice.IsInitialized() ? &notice : nullptr;
}

Task<bool> WebNoticeController::CheckNewNotice() {
    CorvaleNotice* notice = Ready();
    if (!notice) co_return false;
    co_return co_await notice->CheckNewNoticeAsync(std::string(SettingController::GetLanguageCode()));
}

Task<> WebNoticeController::ShowNotice() {
    CorvaleNotice* notice = Ready();
    if (!notice) co_return;
    co_await notice->LoadNoticeAsync();
    // The flag covers both a refused load and an exception, so the error code isn't needed and no
    // window opens on failure.
    if (notice->WebViewLoaded()) notice->OpenNoticeWindow();
}

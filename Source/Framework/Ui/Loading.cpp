/*
 * Keeps one loading page and one spinner on the persistent canvas, each with its own count in a
 * service, so the counts don't depend on a view. A page stays up until its count is back to 0,
 * unless it is forced away or replaced by another type. The spinner only reacts when its count
 * leaves or reaches 0.
 */
#include "Framework/Ui/Loading.h"

#include "Engine/Random.h"

REGISTER_SCREEN(LoadingPage);
REGISTER_SCREEN(LoadingPageReconnect);
REGISTER_SCREEN(DLoadingView);

void LoadingPageBase::OnOpen(const Param&) { loadings.Only(Service<Random>().Below(loadings.size())); }

// ---- pages ----------------------------------------------------------------------------------------------------------

namespace {
constexpr std::string_view Curtain = "LoadingPageIntro";

struct Pages {
    Ref<ViewBase> loadingPage;
    int refCount = 0;

    void Drop() {  // Also releases the page.
        if (loadingPage) PersistantCanvas::Pages().Release(*loadingPage);
        loadingPage = nullptr;
        refCount = 0;
    }
    bool IsCurtain() const { return loadingPage && loadingPage->Type().name == Curtain; }
};
}  // namespace

ViewBase& Loading::Show(const ComponentType& type) {
    auto& pages = Service<::Pages>();
    // Compares by part of the name: a request for "LoadingPage" keeps a "LoadingPageIntro" or
    // "LoadingPageReconnect" that is already there. Otherwise Drop() also clears the count, so the
    // new page starts at 1.
    if (pages.loadingPage && !pages.loadingPage->Type().name.contains(type.name)) {
        Log::Info("Destroy now : {}, for dst: {}", pages.loadingPage->Name(), type.name);
        pages.Drop();
    }
    if (!pages.loadingPage) pages.loadingPage = PersistantCanvas::Pages().Get(type);
    if (pages.loadingPage->IsHiding()) pages.loadingPage->SetActive(false);  // It must cover the screen again at once.
    ++pages.refCount;
    pages.loadingPage->Show();
    return *pages.loadingPage;
}

void Loading::Hide() {
    auto& pages = Service<::Pages>();
    if (pages.IsCurtain()) return;
    // Surplus calls stop at 0, so they can't cancel a later Show().
    pages.refCount = std::max(0, pages.refCount - 1);
    if (pages.refCount == 0 && pages.loadingPage) pages.loadingPage->Hide();
}

void Loading::ForceHide() {
    auto& pages = Service<::Pages>();
    pages.refCount = 0;
    if (pages.loadingPage) pages.loadingPage->Hide();
}

bool Loading::IsShow() {
    const auto& page = Service<::Pages>().loadingPage;
    return page && page->IsShow();
}

bool Loading::IsFading() { return IsShow() && Service<::Pages>().loadingPage->IsHiding(); }

bool Loading::IsCurtainShow() { return IsShow() && Service<::Pages>().IsCurtain(); }

void Loading::Reset() {
    if (Service<::Pages>().IsCurtain()) Service<::Pages>().Drop();
    HideReconnectLoading();
}

Task<> Loading::HidePage(std::string_view name) {
    const ComponentType* type = ComponentType::Find(name);
    ViewBase* page = type && PersistantCanvas::IsValid() ? PersistantCanvas::Pages().Find(*type) : nullptr;
    if (page) co_await page->HideAsnyc();
}

// ---- the spinner ----------------------------------------------------------------------------------------------------

void DLoadingView::OnUpdate() {
    float step = SpinDuration / static_cast<float>(FrameCount);
    since += static_cast<float>(Loop().RealDelta().value);
    if (since <= step) return;
    // Whole steps that have passed, at least one here. With 12 frames in 0.8 s a step is about
    // 0.067 s; if `since` is 0.15, this gives 2, turns the spinner by 60 degrees and carries about
    // 0.017 s over.
    float steps = std::ceil(since / step) - 1;
    since -= steps * step;
    Spinner.SetRotation(Spinner.Rotation() - steps * 360 / static_cast<float>(FrameCount));
}

namespace {
struct SpinnerCount {
    int count = 0;
};
}  // namespace

void DLoading::Show() {
    // The count rises before the canvas is checked, so calls stay paired even without one.
    if (Service<SpinnerCount>().count++ == 0 && PersistantCanvas::IsValid())
        PersistantCanvas::Instance()->Get<DLoadingView>().Show();
}

void DLoading::Hide() {
    int& count = Service<SpinnerCount>().count;
    // Tests for 0 first, so the count can't become negative.
    if (count == 0 || --count > 0 || !PersistantCanvas::IsValid()) return;
    if (auto* view = PersistantCanvas::Views().Find<DLoadingView>()) view->Hide();
}

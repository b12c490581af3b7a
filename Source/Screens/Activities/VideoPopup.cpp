/*
 * Lists videos and opens the chosen one at its address. Opening the popup starts a request, and
 * until it finishes the list shows what the controller already has. The popup keeps its own copy
 * of the list, and the item views hold pointers into that copy, so the copy and the views must be
 * renewed together.
 */
#include "Screens/Activities/VideoPopup.h"

#include "Engine/Device.h"
#include "Engine/Ui/ScrollArea.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/VideoController.h"
#include "Screens/Common/Grow.h"

// Declared early because the parameter's callback names the view, while the view's base class
// needs the parameter.
class VideoItemView;

struct VideoItemParam {
    const LoadedVideoData* VideoData = nullptr;
    Action<VideoItemView&> OnClick;
    static VideoItemParam Example() {
        // The parameter holds only a pointer, so the example video needs storage that outlives
        // this function.
        auto& video = Service<LoadedVideoData>();
        video = {.Title = "新手也能守住 80 波：从第一次召唤到最后一个首领的完整思路",
                 .Thumbnail = LoadPicture("Lobby/Sky/hard")};
        return {.VideoData = &video};
    }
};

class VideoItemView final : public View<VideoItemParam> {
    WIDGET(Image, thumbnailImage);
    WIDGET(Label, titleText);  // The layout cuts off a title that is too long.
    WIDGET(Node, reddotRoot);
    OPERATION(OnClickVideo);

    void OnRefresh(const Param& param) override {
        thumbnailImage.picture = param.VideoData->Thumbnail;
        titleText.SetText(param.VideoData->Title);
        reddotRoot.Show(!OutGameClient::Config().IsSeenVideo(param.VideoData->Id));
    }
    void OnClickVideo() { Data.OnClick(*this); }
};
REGISTER_SCREEN(VideoItemView);

class VideoPopup final : public Popup<VideoParam> {
    WIDGET(ScrollArea, scrollRect);
    WIDGET(Node, emptyRoot);
    WidgetList<VideoItemView> videoItemViews;
    std::vector<LoadedVideoData> videos;  // The views point into it.

    void OnOpen(const Param&) override {
        scrollRect.SetPosition({0, 1});
        showing.Start(LoadVideos());
    }

    Task<> LoadVideos() {
        co_await Blocker::Block(VideoController::RequestVideoInformations(), false);
        Redraw();
    }

    void OnRefresh(const Param&) override {
        // Replacing the vector invalidates the pointers held by the views. The Fill below must
        // therefore follow in the same refresh.
        videos = VideoController::GetLoadedVideo();
        emptyRoot.Show(videos.empty());
        Grow(videoItemViews, videos.size(), scrollRect.content);
        videoItemViews.Fill(videos, [this](const LoadedVideoData& video) {
            return VideoItemParam{&video, {this, &VideoPopup::OnClickVideo}};
        });
    }

    void OnClickVideo(VideoItemView& item) {
        const LoadedVideoData& video = *item.Data.VideoData;
        // Returning false for a video already seen leaves the config unchanged, so each id enters
        // the list once.
        Controller::User::TrySaveConfig([&](GDConfig& config) {
            if (config.IsSeenVideo(video.Id)) return false;
            config.seenVideoList.push_back(video.Id);
            return true;
        });
        Service<Device>().OpenAddress(video.Url);
        // Clears the item's red dot. It has to come last, because the refresh replaces the list
        // that the video reference points into.
        Redraw();
    }
};
REGISTER_SCREEN(VideoPopup);

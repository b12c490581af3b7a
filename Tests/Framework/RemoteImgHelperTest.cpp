/*
 * Downloads pictures from a local web server and checks how RemoteImgHelper shares, limits, caches
 * and decodes them. The server answers each request with the bytes in png, so a test changes the
 * picture by changing that string. It also counts requests, which shows whether a picture came
 * from the cache. Server and client run on the same loop, so a download advances only while Wait()
 * steps it.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>
#include <turbojpeg.h>

#include <thread>

#include "Engine/MainLoop.h"
#include "Engine/Web/WebServer.h"
#include "Framework/RemoteImgHelper.h"

namespace {

struct RemoteImgHelperTest : testing::Test {
    MainLoop loop;
    Own<WebServer> server = Make<WebServer>();
    // Requests being answered now, their highest number so far, and their total.
    int open = 0, most = 0, requests = 0;
    std::string png = EncodePng(2, 3, std::vector<uint32_t>(6, 0xFF0000FF));

    RemoteImgHelperTest() {
        server->On("/", [this](HttpRequest) -> Task<HttpReply> {
            ++requests;
            most = std::max(most, ++open);
            // Keeps requests open long enough to overlap; without the delay the peak in most would
            // say little about the limit.
            co_await Delay(RealMs(50));
            --open;
            co_return HttpReply{.body = png};
        });
    }
    std::string Url(int number) const { return fmt::format("http://127.0.0.1:{}/{}", server->Port(), number); }
    // Steps the loop until the task ends. Null stands for a failed download.
    std::shared_ptr<Picture> Wait(Task<std::shared_ptr<Picture>> task) {
        std::shared_ptr<Picture> picture;
        auto watch = Start([&]() -> Task<> { picture = co_await task; });
        while (!watch.Finished()) {
            loop.Step(RealMs(1));
            std::this_thread::sleep_for(std::chrono::microseconds(200));  // The sockets are real.
        }
        return picture;
    }
    std::vector<std::shared_ptr<Picture>> Load(int first, int last) {
        std::vector<std::shared_ptr<Picture>> pictures;
        std::vector<Task<std::shared_ptr<Picture>>> tasks;
        // All downloads start before the first wait, so they compete for the limited connections.
        for (int i = first; i <= last; ++i) tasks.push_back(RemoteImgHelper::LoadRemoteUrl(Url(i)));
        for (auto& task : tasks) pictures.push_back(Wait(task));
        return pictures;
    }
};

TEST_F(RemoteImgHelperTest, LimitsAndSharesConcurrentDownloads) {
    auto again = RemoteImgHelper::LoadRemoteUrl(Url(7));
    auto pictures = Load(1, 7);
    EXPECT_EQ(pictures[0]->Size(), Vec2(2, 3));
    // Picture 7 is asked for twice while under way. Both calls get the same object, and eight
    // calls cause seven requests.
    EXPECT_EQ(Wait(again), pictures[6]);
    EXPECT_EQ(most, 5);
    EXPECT_EQ(requests, 7);
}

TEST_F(RemoteImgHelperTest, CachesTheLastTwentyUsed) {
    Load(1, 20);
    // Using 1 again makes 2 the oldest of the twenty, so 21 displaces 2. Loading 1 then costs no
    // request, and loading 2 costs the 22nd.
    Load(1, 1);
    Load(21, 21);
    EXPECT_EQ(requests, 21);
    Load(1, 1);
    EXPECT_EQ(requests, 21) << "a recently used image stays cached";
    Load(2, 2);
    EXPECT_EQ(requests, 22);
}

TEST_F(RemoteImgHelperTest, DecodesJpeg) {
    std::vector<unsigned char> gray(8 * 8, 128), jpeg(tjBufSize(8, 8, TJSAMP_GRAY));
    unsigned char* buffer = jpeg.data();
    unsigned long size = jpeg.size();
    std::unique_ptr<void, decltype(&tjDestroy)> writer(tjInitCompress(), &tjDestroy);
    // tjBufSize gives the worst-case size, so the buffer needs no reallocation and still points
    // into the vector. The call sets size to the length actually written.
    tjCompress2(writer.get(), gray.data(), 8, 0, 8, TJPF_GRAY, &buffer, &size, TJSAMP_GRAY, 90, TJFLAG_NOREALLOC);
    png.assign(buffer, buffer + size);
    auto picture = Load(1, 1)[0];
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Size(), Vec2(8, 8));
}

TEST_F(RemoteImgHelperTest, ReturnsNullForBadUrlsAndImages) {
    EXPECT_FALSE(Wait(RemoteImgHelper::LoadRemoteUrl("http://pictures.example/a.png"))) << "not encrypted";
    EXPECT_FALSE(Wait(RemoteImgHelper::LoadRemoteUrl("avatar")));
    // A PNG's signature and header chunk take 33 bytes, so 30 end within the header.
    png.resize(30);
    EXPECT_FALSE(Load(1, 1)[0]);
    // A valid picture, but refused for its width of 3000 pixels.
    png = EncodePng(3000, 1, std::vector<uint32_t>(3000));
    EXPECT_FALSE(Load(1, 1)[0]);
}

}  // namespace

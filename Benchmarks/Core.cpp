// Compares tasks with bare coroutines, and reflected JSON with hand-written JSON code.
#include <coroutine>
#include <cstdlib>
#include <nlohmann/json.hpp>

#include "Benchmark.h"
#include "Engine/Json.h"
#include "Engine/MainLoop.h"
#include "Engine/Task.h"

namespace {

struct Bare {  // The smallest coroutine type that can be resumed.
    struct promise_type {
        Bare get_return_object() { return {std::coroutine_handle<promise_type>::from_promise(*this)}; }
        // The body runs to its first co_await when called, so CountBare has counted once before
        // the first resume.
        std::suspend_never initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() {}
    };
    std::coroutine_handle<promise_type> handle;
};

// Doesn't end, so the same frame can be resumed in each run. The frame keeps the reference, so the
// sum must outlive it.
Bare CountBare(int64_t& sum) {
    for (;;) {
        ++sum;
        co_await std::suspend_always();
    }
}

Task<> Count(int64_t& sum) {
    for (;;) {
        ++sum;
        // Here the main loop resumes the coroutine, in its next step, instead of a call on a
        // handle.
        co_await NextFrame();
    }
}

constexpr int Waiting = 10'000;

BENCHMARK_RATIO("10,000 waiting tasks, each resumed once, against bare coroutines", 3) {
    // Static because the coroutines and the closures go on using it after this function has
    // returned.
    static int64_t sum = 0;
    auto bare = std::make_shared<std::vector<Bare>>();
    for (int i = 0; i < Waiting; ++i) {
        // Detached tasks wait in the main loop, so a single Step() resumes all 10,000.
        Count(sum).Detach();
        bare->push_back(CountBare(sum));
    }
    return {[] { Loop().Step(RealMs(25)); },
            [bare] {
                for (Bare& b : *bare) b.handle.resume();
            }};
}

struct Item {
    int itemId = 0;
    int64_t count = 0;
    bool isNew = false;
};
struct Mail {
    int64_t id = 0;
    std::string title, content, sender;
    int64_t sentAt = 0, endsAt = 0;
    float ratio = 0;
    std::vector<Item> attachments;
    std::map<std::string, std::string> extra;
};

Mail Typical() {
    Mail mail{123456789,      "维护补偿", "感谢您的耐心等待，请领取附件中的奖励。",
              "Tumblewarden", 1766724506, 1767329306,
              0.75f,          {},         {}};
    for (int i = 0; i < 8; ++i) mail.attachments.push_back({100 + i, 1000 * i, i % 2 == 0});
    mail.extra = {{"season", "12"}, {"language", "zh-Hans"}};
    return mail;
}

nlohmann::json WriteByHand(const Mail& m) {
    // Made an array explicitly, because a record without attachments would otherwise be written
    // with null instead of an empty list.
    nlohmann::json items = nlohmann::json::array();
    // nlohmann-json turns a braced list into an object when each element is a pair that starts
    // with a string, as here.
    for (const Item& i : m.attachments) items.push_back({{"itemId", i.itemId}, {"count", i.count}, {"isNew", i.isNew}});
    return {{"id", m.id},         {"title", m.title},   {"content", m.content}, {"sender", m.sender},
            {"sentAt", m.sentAt}, {"endsAt", m.endsAt}, {"ratio", m.ratio},     {"attachments", std::move(items)},
            {"extra", m.extra}};
}

// Parses the whole text into a tree first, then copies the members out. The values must stand in
// the order of Mail's members, and a missing key throws when its null is converted.
Mail ReadByHand(const std::string& text) {
    nlohmann::json j = nlohmann::json::parse(text);
    Mail m{j["id"], j["title"], j["content"], j["sender"], j["sentAt"], j["endsAt"], j["ratio"], {}, j["extra"]};
    for (const auto& i : j["attachments"]) m.attachments.push_back({i["itemId"], i["count"], i["isNew"]});
    return m;
}

BENCHMARK_RATIO("a record written as JSON, against nlohmann-json by hand", 1.2) {
    // Static, so that the closure, which captures nothing, can still use it after this function
    // returns.
    static const Mail mail = Typical();
    return {[] { ToJson(mail); }, [] { WriteByHand(mail).dump(); }};
}

BENCHMARK_RATIO("a record read from JSON, against nlohmann-json by hand", 1.2) {
    static const std::string text = ToJson(Typical());
    return {[] { FromJson<Mail>(text); }, [] { ReadByHand(text); }};
}

BENCHMARK_RATIO("process start to first frame, against a bare SDL program", 3) {
    // The last argument, 0, keeps a driver that is already set in the environment.
    setenv("SDL_VIDEODRIVER", "dummy", 0);  // For machines without a display.
    // std::system waits for the command to end, so a run covers the whole life of the process.
    return {[] { std::system(START_FOLDER "/start-ours"); }, [] { std::system(START_FOLDER "/start-bare"); }};
}

}  // namespace

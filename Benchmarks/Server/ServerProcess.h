// Runs the stand-alone server as a process on a temporary folder, for benchmarks that measure it from outside.
//     ServerProcess server("build/release/Tools/server", 17340);
//     server.Start();
//     RunUntil([&] { return ...; });      steps the main loop in real time
#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <thread>

#include "Engine/Files.h"
#include "Engine/MainLoop.h"
#include "Engine/Random.h"
#include "Engine/Web/Http.h"

inline double WallSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

inline bool RunUntil(const std::function<bool()>& isDone, double seconds = INFINITY) {  // False if the time is up.
    const double end = WallSeconds() + seconds;
    for (double last = WallSeconds(); !isDone();) {
        double now = WallSeconds();
        if (now >= end) return false;
        Loop().Step(RealSeconds(now - std::exchange(last, now)));
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

inline void RunFor(double seconds) {
    RunUntil([] { return false; }, seconds);
}

class Process {  // A silent child process, which is killed with this object.
  public:
    explicit Process(std::vector<std::string> words) {
        fflush(stdout);  // The child must not repeat buffered output.
        if ((id = fork()) != 0) return;
        freopen("/dev/null", "w", stdout);
        freopen("/dev/null", "w", stderr);
        std::vector<char*> arguments;
        for (std::string& word : words) arguments.push_back(word.data());
        arguments.push_back(nullptr);
        _exit(execv(arguments[0], arguments.data()));
    }
    Process(const Process&) = delete;
    ~Process() {
        if (HasEnded()) return;
        kill(id, SIGKILL);
        waitpid(id, nullptr, 0);
    }
    bool HasEnded() { return hasEnded = hasEnded || waitpid(id, nullptr, WNOHANG) != 0; }

  private:
    pid_t id;
    bool hasEnded = false;
};

class ServerProcess {
  public:
    ServerProcess(std::string program, int port)
        : url(fmt::format("http://127.0.0.1:{}", port)), program(std::move(program)) {
        std::filesystem::create_directories(folder);
        ReplaceFile(folder / "settings.json", fmt::format(R"({{"port": {}, "relayPort": {}}})", port, port + 10));
    }
    ~ServerProcess() {
        Kill();
        std::filesystem::remove_all(folder);
    }

    void Start() {  // Returns once it answers.
        process.emplace(std::vector{program, folder.string()});
        for (int status = 0; status == 0;) {
            if (process->HasEnded()) throw std::runtime_error("the server didn't start");
            auto probe =
                ::Start([&]() -> Task<> { status = (co_await Http::Post(url + "/publisher/paid", "")).status; });
            RunUntil([&] { return probe.Finished(); });
        }
    }
    void Kill() { process.reset(); }

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / Service<Random>().Guid();
    const std::string url;

  private:
    std::string program;
    std::optional<Process> process;
};

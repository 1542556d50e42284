// A first start with 300 files of 30 MB together, from the request of the configuration to the last delivered section,
// beside what bare libcurl needs for the same files: six at a time, with one thread to check and write them.

#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <queue>
#include <random>

#include "Network/AdminDataLoader/client/Start.h"
#include "QK/QKMD5.h"
#include "make/sections/Publisher.h"
#include "server/Server.h"
#include "support/Folder.h"

namespace {

// Members are built in the order they are declared, and that order matters: game and options()
// read folder.path, and start needs the port of a server that already runs. The files are made in
// the constructor's body, so the server is up before there is anything in www to serve.
struct World {
    struct File {
        std::string path, md5;
    };

    World() {
        // Left with its default seed, it gives the same bytes in each run, so results of different
        // runs can be compared.
        std::mt19937 random;
        demo::Publisher www(folder.path + "www");
        const std::string first[] = {"phrases", "settings", "moneyTypes", "battleSettings"};
        for (int i = 0; i < 300; ++i) {
            // 300 times 100,000 bytes make the 30 MB.
            std::string bytes(100'000, '\0');
            for (char& byte : bytes) byte = char(random());
            const std::string name = i < 4 ? first[i] : std::to_string(i);
            // Files 0 to 19 are sections, the first four under fixed names; the other 280 are
            // plain content. firstStart() counts on this 20.
            const bool isSection = i < 20;
            const std::string path = isSection ? "shr/ae/en/" + name + ".amf" : "shr/g/data-etc1/ui/" + name;
            // The md5 from the published record is kept, so that bareLibcurl() can check a body
            // without reading the configuration.
            files.push_back(
                {path, www.add(path, isSection ? demo::encipheredSection(bytes) : bytes).getString("md5", "")});
        }
        www.publish();
        start.logIn(AuthAction::REGISTER);
    }

    demo::ServerOptions options() const {
        demo::ServerOptions options;
        options.www = folder.path + "www";
        return options;
    }
    // Nothing is deleted before the end: a file system is slow to make files where others have just been.
    void emptyGameFolder(benchmark::State& state) {
        state.PauseTiming();
        // The first call moves game/ to "1", the next to "2". The rename throws if game/ isn't
        // there, so it must exist before the first call.
        std::filesystem::rename(game, folder.path + std::to_string(++foldersPutAside));
        std::filesystem::create_directory(game);
        state.ResumeTiming();
    }

    Folder folder;
    const std::string game = folder.path + "game/";
    demo::Server server{options()};
    Start start{game, server.httpPort()};
    std::vector<File> files;
    int foldersPutAside = 0;
};

// Set by main() before the benchmarks run, as they are plain functions that can't be handed a
// World.
World* world;

void bareLibcurl(benchmark::State& state) {
    const std::string host = DataHolder::instance()->authParams.contentUrl;
    // Without a capture the lambda converts to the plain function pointer that libcurl's C
    // interface takes. libcurl passes 1 as the second argument, so the third is the number of
    // bytes; returning anything else would abort the transfer.
    const curl_write_callback append = [](char* bytes, size_t, size_t size, void* body) {
        static_cast<std::string*>(body)->append(bytes, size);
        return size;
    };
    for (auto _ : state) {
        world->emptyGameFolder(state);
        std::atomic<size_t> next = 0;
        std::mutex mutex;
        std::condition_variable arrival;
        std::queue<std::pair<size_t, std::string>> arrived;

        std::vector<std::thread> fetchers(6);
        for (std::thread& fetcher : fetchers) {
            fetcher = std::thread([&] {
                CURL* curl = curl_easy_init();
                // The atomic counter gives each index to one thread. A thread ends when it draws
                // 300 or more.
                for (size_t i; (i = next++) < world->files.size();) {
                    std::string body;
                    // libcurl copies the URL, so the temporary string may die here; the body isn't
                    // copied and has to live until the transfer is over.
                    curl_easy_setopt(curl, CURLOPT_URL, (host + world->files[i].path).c_str());
                    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, append);
                    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
                    // A failed transfer is queued like a good one: the md5 check below notices it,
                    // and the count of 300 arrivals still comes out, so the loop below doesn't
                    // wait forever.
                    curl_easy_perform(curl);
                    const std::lock_guard lock(mutex);
                    arrived.emplace(i, std::move(body));
                    arrival.notify_one();
                }
                curl_easy_cleanup(curl);
            });
        }
        for (size_t left = world->files.size(); left > 0; --left) {
            std::unique_lock lock(mutex);
            arrival.wait(lock, [&] { return !arrived.empty(); });
            // The pair is moved out before the pop destroys it, and the lock is then given up, so
            // that fetchers can queue more while this thread hashes and writes.
            const auto [i, body] = std::move(arrived.front());
            arrived.pop();
            lock.unlock();
            if (md5(body) != world->files[i].md5) state.SkipWithError("a file came damaged");
            std::ofstream(world->game + std::to_string(i), std::ios::binary) << body;
        }
        // The threads hold references to the locals of this iteration and must end before those
        // do.
        for (std::thread& fetcher : fetchers) fetcher.join();
    }
}
BENCHMARK(bareLibcurl)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

// The callback sleeps until a deadline that moves on by one frame per call: 16.667 ms after the
// start, then 33.333 ms. A deadline already past doesn't sleep, so time lost in one frame is
// caught up in the next. With a frame of zero the deadline stays at the start and nothing ever
// sleeps.
void firstStart(benchmark::State& state, std::chrono::microseconds frame) {
    for (auto _ : state) {
        world->emptyGameFolder(state);
        auto due = std::chrono::steady_clock::now();
        const std::string error = world->start.load([&] { std::this_thread::sleep_until(due += frame); });
        if (!error.empty() || world->start.sections.size() != 20) state.SkipWithError("the load failed");
    }
}
BENCHMARK_CAPTURE(firstStart, withoutPause, {})->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK_CAPTURE(firstStart, at60FramesASecond, std::chrono::microseconds(16'667))
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);

}  // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    // Lives on the stack of main(), so it outlasts the runs that reach it through the pointer.
    World made;
    world = &made;
    benchmark::RunSpecifiedBenchmarks();
}

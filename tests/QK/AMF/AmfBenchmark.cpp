// How fast an Amf is read and written, beside RapidJSON with the same document. Each step does both, so that whatever
// else the machine does slows both. A time includes destroying what was made.
#define RAPIDJSON_SSE2
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <chrono>
#include <random>

#include "QK/AMF/Amf.h"
#include "QK/AMF/Strap.h"

namespace {

// Shaped like a section of game data: lists of small records with the same keys, whole numbers and short texts.
struct Document {
    Amf amf{Amf::Array};
    std::string encoded;
    std::string json;

    Document() {
        const char* kinds[] = {"ground", "air", "boss", "summoned"};
        const char* syllables[] = {"ka", "ro", "mi", "tar", "ul", "ven", "gor", "shi"};
        // The seed is fixed and mt19937 is defined exactly by the standard, so each run measures
        // the same document.
        std::mt19937 random(7);
        const auto number = [&](int below) { return static_cast<int>(random() % below); };
        // Four syllables of two or three letters give names of 8 to 12 characters, drawn from 8 *
        // 8 * 8 * 8 = 4096 combinations. With 6000 records in a section, names are bound to
        // repeat.
        const auto name = [&] {
            std::string text;
            for (int i = 0; i < 4; ++i) text += syllables[number(8)];
            return text;
        };
        for (const char* section : {"mobs", "heroes", "skills", "rewards"}) {
            Amf& list = amf[section];
            for (int id = 0; id < 6000; ++id) {
                Amf& record = list.add();
                record["id"] = id;
                record["name"] = name();
                record["kind"] = kinds[number(4)];
                record["level"] = number(30);
                record["health"] = number(20000);
                record["damage"] = number(900);
                record["speed"] = number(100);
                record["boss"] = number(9) == 0;
                record["price"]["gold"] = number(5000);
                record["price"]["gems"] = number(50);
                // About one record in three has this additional key, so the records do not all
                // have the same shape.
                if (number(3) == 0) record["skill"] = name();
            }
        }
        encoded = amf.serializeAmf();
        rapidjson::StringBuffer out;
        rapidjson::Writer<rapidjson::StringBuffer> writer(out);
        write(writer, amf);
        json.assign(out.GetString(), out.GetSize());
    }

    // Walks the value recursively and passes it to a RapidJSON writer, so that both libraries work
    // on the same content. Only the types that Document() produces are told apart: a double would
    // end up in the default branch, so a new kind of value in the data needs a case of its own.
    template <class Writer>
    static void write(Writer& writer, const Amf& value) {
        switch (value.type()) {
            case Amf::True:
                writer.Bool(true);
                break;
            case Amf::False:
                writer.Bool(false);
                break;
            case Amf::Integer:
                writer.Int(value.intValue());
                break;
            case Amf::String:
                writer.String(value.getConstCharWithoutConversion(), value.strLen());
                break;
            default:
                // An Amf array can hold elements and named entries at once, JSON cannot. Elements
                // win here, and a value without any is written as an object, even when it is
                // empty. The lists and records above use just one of the two.
                if (value.indexedSize() > 0) {
                    writer.StartArray();
                    for (const Amf& element : value.vecValue()) write(writer, element);
                    writer.EndArray();
                } else {
                    writer.StartObject();
                    for (const AmfEntry& entry : value) {
                        writer.Key(entry.first.c_str(), entry.first.size());
                        write(writer, entry.second);
                    }
                    writer.EndObject();
                }
        }
    }
};

// Built on the first call and shared afterwards. The benchmarks call it before their timed loop,
// so building it is not measured.
const Document& document() {
    static const Document made;
    return made;
}

// What the work creates locally is destroyed before work() returns, so that falls within the time.
// The steady clock does not jump when the system time is set.
template <class Work>
double seconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs both works in each step but reports only ours as the benchmark's time; the other is summed
// separately and shown as a counter. With steps of 3 and 5 ms for ours and 4 and 4 ms for theirs,
// rapidjson_ms is 4 and ratio is 8 / 8 = 1. A ratio below 1 means that Amf was faster.
template <class Ours, class Theirs>
void compare(benchmark::State& state, Ours ours, Theirs theirs) {
    double ourTime = 0;
    double theirTime = 0;
    for (auto _ : state) {
        const double time = seconds(ours);
        // UseManualTime() at the registration makes the library take this figure; its own clock
        // would count RapidJSON's share as well.
        state.SetIterationTime(time);
        ourTime += time;
        theirTime += seconds(theirs);
    }
    state.counters["rapidjson_ms"] = theirTime / state.iterations() * 1000;
    state.counters["ratio"] = ourTime / theirTime;
    state.counters["amf_bytes"] = document().encoded.size();
    state.counters["json_bytes"] = document().json.size();
}

void decode(benchmark::State& state) {
    const Document& from = document();
    compare(
        state,
        [&] {
            Amf value;
            benchmark::DoNotOptimize(value.decode(from.encoded.data(), from.encoded.size(), false));
        },
        [&] {
            rapidjson::Document value;
            // Parse on a const text copies the strings and leaves the source untouched, so the
            // same json serves in each step. DoNotOptimize keeps the work from being dropped as
            // unused.
            benchmark::DoNotOptimize(value.Parse(from.json.c_str()).HasParseError());
        });
}
BENCHMARK(decode)->UseManualTime()->Unit(benchmark::kMillisecond);

// Both values are read from their encoded form before the loop, so that only writing is timed and
// each library starts from a value as its own reader builds it.
void encode(benchmark::State& state) {
    const Document& from = document();
    rapidjson::Document parsed;
    parsed.Parse(from.json.data(), from.json.size());
    Amf value;
    value.decode(from.encoded.data(), from.encoded.size(), false);
    compare(
        state,
        [&] {
            Strap out;
            benchmark::DoNotOptimize(value.encode(out));
        },
        [&] {
            rapidjson::StringBuffer out;
            rapidjson::Writer<rapidjson::StringBuffer> writer(out);
            benchmark::DoNotOptimize(parsed.Accept(writer));
        });
}
BENCHMARK(encode)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

// The allocator is set up before the benchmarks run, and thus before document() makes its first
// large allocations.
int main(int argc, char** argv) {
    // Keep freed memory in the process: whether it goes back to the system each time is a matter of chance.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

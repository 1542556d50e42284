#include <benchmark/benchmark.h>
#include <malloc.h>

#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "support/BitmapFont.h"

// Laying out a wrapped text of 5,000 characters may cost twelve times as much as one of 500, each with the same twenty
// tags. A label that is set anew 100,000 times holds no more memory than after the first hundred.

namespace {

engine::RefPtr<UiHtmlLabel> makeLabel(const Folder& folder, const std::string& text) {
    writeBitmapFont(folder);
    folder.write("icon.png", picture(16, 16));
    UiHtmlLabel* label = UiHtmlLabel::create(text, "m.fnt");
    label->setLabelContentWidth(400);
    return label;
}

std::string textOf(size_t characters) {
    const std::pair<const char*, const char*> tags[] = {{"<font color=#FF8000>", "</font>"},
                                                        {"<nobr>", "</nobr>"},
                                                        {"<line_spacing=1.5>", "</line_spacing>"},
                                                        {"<img=icon.png>", ""}};
    std::string piece;
    while (piece.size() < characters / 20) piece += "AVA IV-A AAVIA ";
    piece.resize(characters / 20);
    std::string text;
    for (int i = 0; i < 20; ++i) text += tags[i % 4].first + piece.substr(0, 8) + tags[i % 4].second + piece.substr(8);
    return text;
}

void layOutWrappedText(benchmark::State& state) {
    const Folder folder;
    const auto label = makeLabel(folder, textOf(static_cast<size_t>(state.range(0))));
    for (auto _ : state) {
        label->createFontChars();
        engine::AutoreleasePool::drain();
    }
}
BENCHMARK(layOutWrappedText)->Arg(500)->Arg(5000)->Unit(benchmark::kMicrosecond);

void setTextAnew(benchmark::State& state) {
    const Folder folder;
    const auto label = makeLabel(folder, "");
    label->setStrokeEnabled(true, 1, StrokeDirection::Outline);
    const std::string texts[] = {"AVA <img=icon.png><br><font color=#FF0000>VIA</font>", "A<br>V<br>I", "VAVA AVAV"};
    size_t count = 0;
    double bytesAtFirst = 0, bytesAtLast = 0;
    for (auto _ : state) {
        label->setString(texts[count++ % std::size(texts)]);
        engine::AutoreleasePool::drain();
        if (count == 100) bytesAtFirst = static_cast<double>(mallinfo2().uordblks);
        if (count == 100'000) bytesAtLast = static_cast<double>(mallinfo2().uordblks);
    }
    // The allocator counts its own cache of freed blocks, which wavers by less than a kilobyte; to switch it off:
    // GLIBC_TUNABLES=glibc.malloc.tcache_count=0
    state.counters["bytes grown"] = bytesAtLast - bytesAtFirst;
}
BENCHMARK(setTextAnew)->Iterations(100'000)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();

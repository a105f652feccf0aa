// The live Markdown view with large documents. How long the main thread is held, which may be 4 ms: usually and at worst, by what
// is done and the frame after it, and at worst by all else that comes of it.

#include "markdown/editor/MarkdownView.h"
#include "platform/testing/fakes.h"
#include "support/application.h"
#include "worked.h"

#include <QImage>
#include <QKeyEvent>

#include <benchmark/benchmark.h>

#include <algorithm>

namespace qorv {
namespace {

const QString words = "Some **words** of a [paragraph](https://a.org), with `code` and *more* of it, 中文也有，so that every row has something to do. ";

// A bit of everything: some 2,600 letters and 20 lines a section.
QStringList sections(int count) {
    QStringList lines;
    for (int section = 0; section < count; ++section) {
        lines << QString("## Section %1").arg(section) << "";
        for (int i = 0; i < 6; ++i) lines << words.repeated(1 + (section + i) % 7) << "";
        lines << "- an item" << "  - a nested one with `code`" << "" << "```cpp" << "int value = 1;  // a comment" << "```";
        if (section % 12 == 0) lines << "" << "| a | b |" << "|---|---|" << "| some text | **more** |" << "| and | `code` |";
        if (section % 5 == 0) lines << "" << "$$" << "x^2" << "$$";
        if (section % 25 == 0) lines << "" << "```mermaid" << "flowchart LR" << QString("A%1 --> B --> C").arg(section) << "B --> D" << "```";
        lines << "";
    }
    return lines;
}

struct Text {
    const char* what;
    std::function<QStringList()> lines;
};

const Text texts[] = {
    {"100 KB", [] { return sections(33); }},
    {"1 MB", [] { return sections(330); }},
    {"20,000 items", [] { return QStringList(20'000, "- a short item of a list"); }},
    {"paragraph of 8,000 lines", [] { return QStringList(8'000, words); }},
    {"line of 1 MB", [] { return QStringList{words.repeated(8'000)}; }},
};

class Frames {
   public:
    explicit Frames(QStringList lines, int ratio = 1) : image(QSize(1360, 840) * ratio, QImage::Format_RGB32), lines(std::move(lines)) {
        fakes().animation = false;
        image.setDevicePixelRatio(ratio);
        pane = std::make_unique<MarkdownView>();
        pane->resize(1360, 840);
        pane->setAttribute(Qt::WA_DontShowOnScreen);
        pane->show();
        rest();
    }
    void open() {
        const auto shown = std::make_shared<DiffDocument>(TextBuffer::empty(), std::make_shared<TextBuffer>(lines), QList<Hunk>(), LanguageSpec::text());
        shown->isPlainFile = true;
        shown->editing = EditInfo{};
        session = EditorSession::open(shown, Location::folder("/"), "a.md", false);
        pane->text->show(shown->right, session, false);
    }
    void close() { pane.reset(); }
    void press(Qt::Key key, const QString& text) {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(pane->text, &event);
    }
    void insert(const QString& text) {             // at the start
        session->change(0, [&] { return QList{session->edit({{0, 0}, {0, 0}, text}, EditorSession::Kind::other, *session->selection)}; });
    }
    void rest() {
        for (int turn = 0; turn < 500; ++turn) turnOnce();
    }

    // Measures what is done, with the frame after it, and what comes of it later.
    void act(const std::function<void()>& action) {
        const double begin = workedSeconds();
        action();
        paint();
        times.push_back((workedSeconds() - begin) * 1000);
        isMeasured = true;
        rest();
        isMeasured = false;
    }
    void tell(benchmark::State& state) {
        std::ranges::sort(times);
        state.counters["usual ms"] = times[times.size() / 2];
        state.counters["worst ms"] = times.back();
        state.counters["else ms"] = longest;
    }

    const QApplication& application = test::application();     // before any widget
    const FakesScope scope;
    std::unique_ptr<MarkdownView> pane;

   private:
    void paint() {
        if (pane) pane->text->render(&image, {}, {}, QWidget::DrawChildren);
    }
    void turnOnce() {
        const double begin = workedSeconds();
        QCoreApplication::processEvents();
        if (isMeasured) longest = std::max(longest, (workedSeconds() - begin) * 1000);
    }

    QImage image;
    QStringList lines;
    std::shared_ptr<EditorSession> session;
    std::vector<double> times;
    double longest = 0;
    bool isMeasured = false;
};

void showing(benchmark::State& state, const Text& text) {
    Frames frames(text.lines());
    for (auto _ : state) frames.act([&] { frames.open(); });
    frames.tell(state);
}

void closing(benchmark::State& state, const Text& text) {
    Frames frames(text.lines());
    frames.open();
    frames.rest();
    for (auto _ : state) frames.act([&] { frames.close(); });
    frames.tell(state);
}

void type(benchmark::State& state, const Text& text) {
    Frames frames(text.lines());
    frames.open();
    frames.pane->text->goToLine(int(frames.pane->text->lines().size()) / 2, 0.3);
    frames.rest();
    for (int keys = 1; auto _ : state) {
        const bool breaks = keys++ % 20 == 0;      // now and then Return
        frames.act([&] { breaks ? frames.press(Qt::Key_Return, "\r") : frames.press(Qt::Key_X, "x"); });
    }
    frames.tell(state);
}

// All that follows becomes code, and text again.
void openFence(benchmark::State& state, const Text& text) {
    Frames frames(text.lines());
    frames.open();
    frames.rest();
    frames.pane->text->placeCaret(0, 0);
    for (auto _ : state) {
        frames.act([&] { frames.insert("~~~\n"); });
        frames.act([&] { frames.pane->text->undo(); });
    }
    frames.tell(state);
}

void scroll(benchmark::State& state, const Text& text, int ratio) {
    Frames frames(text.lines(), ratio);
    frames.open();
    frames.rest();
    for (auto _ : state) frames.act([&] { frames.pane->scrollBy({0, 60}); });
    frames.tell(state);
}

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    const auto add = [](const std::string& name, int times, auto... what) {
        benchmark::RegisterBenchmark(name.c_str(), what...)->Iterations(times)->Unit(benchmark::kMillisecond);
    };
    for (const Text& text : texts) {
        const std::string name = std::string(text.what) + "/";
        add(name + "open", 25, showing, text);
        add(name + "close", 1, closing, text);
        add(name + "letter", 60, type, text);
        add(name + "fence at the top", 3, openFence, text);
        add(name + "scroll", 300, scroll, text, 1);
        add(name + "scroll at ratio 2", 300, scroll, text, 2);
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

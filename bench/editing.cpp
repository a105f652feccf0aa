// Editing large files in a whole window, which compares and saves the text while the next key comes.
// Each row tells how long the main thread is held, which may be 4 ms: by the key and the text painted
// after it, usually and at worst, and at worst by all else.

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/MarkdownPanes.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/input/clipboard.h"
#include "platform/testing/fakes.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
#include "support/application.h"
#include "support/repository.h"
#include "ui/frame/RootView.h"
#include "view/probe.h"
#include "worked.h"

#include <QKeyEvent>

#include <benchmark/benchmark.h>

#include <algorithm>

namespace qorv {
namespace {

using namespace std::chrono_literals;

struct File {
    const char* what;
    QString name;
    int lines;
    QString line;                                  // %1: its number
    int changeEvery = 0;                           // lines; 0: nothing to compare with

    // The parameters hide the fields of the same name, so a caller gets a text without marks
    // unless it passes changeEvery itself. The committed text and the copied lines are made that
    // way.
    QByteArray text(int lines, int changeEvery = 0) const {
        QString text;
        for (int i = 0; i < lines; i++) text += line.arg(i) + (changeEvery && i % changeEvery == 0 ? "  // changed\n" : "\n");
        return text.toUtf8();
    }
};

// A change every 10 lines makes 5,000 in 50,000. The Markdown line ends with a line break of its
// own, so a blank line follows it and each one is a paragraph; its 4,500 entries are 9,000 lines
// of text.
const File largeFiles[] = {
    {"text 100,000", "a.txt", 100'000, "line %1 of a long text"},
    {"C++ 100,000", "a.cpp", 100'000, "    int value%1 = find(\"key\");"},
    {"C++ 50,000, 5,000 changes", "a.cpp", 50'000, "    int value%1 = find(\"key\");", 10},
    {"Markdown 900 KB", "a.md", 4'500,
     "Paragraph %1 with some **words**, a [link](https://a.org), `code`, *more* of it, " + QString(110, u'a') + u'\n'},
    {"lines of 6,000 letters", "a.txt", 500, "%1 " + QString(5990, u'x')},
};

class Session {
   public:
    explicit Session(const File& file) : file(file) {
        fakes().animation = false;
        // Without changes to make, the commit holds the text under another name, so the file
        // opened below has no committed text to be compared with.
        repo.commit("first", file.changeEvery ? file.name : "other", file.text(file.lines));
        repo.write(file.name, file.text(file.lines, file.changeEvery));
        store->settings.viewer.markdownDiffView.set("split");
        const auto project = std::make_shared<Project>(repo.location());
        store->attach(project);
        Viewing::select(*store, *project);
        test::waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); });
        Viewing::openFile(*store, file.name, *project);
        // The editor can be asked for after this: prepare() waits until the viewer has loaded the
        // file.
        prepare([this] { viewer.focus(); });
        editor().placeCaret(file.lines / 3, 3);
        editor().revealCaret();
        prepare([this] { pane().render(&image, {}, {}, QWidget::DrawChildren); });     // so that it has its size
    }
    // Waits for the calls still in the background before the members they may use are destroyed.
    ~Session() { rest(); }

    void prepare(const std::function<void()>& action) {
        action();
        rest();
    }
    // Measures one action in two parts: the key with its paint goes into keys, what timers and
    // events do on the main thread afterwards into afterwards. It doesn't wait for background
    // work, so the next action may come while that still runs.
    void act(const std::function<void()>& action) {
        const double begin = workedSeconds();
        action();
        probe.settle();
        pane().render(&image, {}, {}, QWidget::DrawChildren);
        keys.push_back((workedSeconds() - begin) * 1000);
        afterwards.begin();
        // The time just pushed counts already, so the first action, with a size of 1, moves the
        // clock by 150 ms and the second by 1000 ms.
        clock.advance(keys.size() % 2 ? 150ms : 1000ms);           // until it is compared, or saved too
        QCoreApplication::processEvents();
        afterwards.end();
    }

    void press(Qt::Key key, const QString& text) {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(&pane(), &event);
    }
    void paste() { editor().perform(StandardEdit::Paste); }
    void undo() { editor().perform(StandardEdit::Undo); }
    // Shorter files give what they have: the one with 500 lines is copied whole.
    void copyLines() { copyText(QString::fromUtf8(file.text(std::min(file.lines, 10'000)))); }
    void selectLines(int count) {
        const int from = file.lines / 3;
        editor().select({from, 0}, {std::min(from + count, file.lines - 1), 0});
    }

    void tell(benchmark::State& state) {
        std::ranges::sort(keys);
        state.counters["key ms"] = keys[keys.size() / 2];
        state.counters["worst ms"] = keys.back();
        state.counters["else ms"] = afterwards.longestMilliseconds();
    }

   private:
    // Picks the Markdown text if there is such a view, else the canvas, and returns it as the base
    // asked for. It looks anew at each call, so no reference to a replaced view is kept.
    template <class Base>                          // the view is both
    Base& shownAs() const {
        if (viewer.markdown->view) return *viewer.markdown->view->text;
        return *viewer.canvas();
    }
    TextEditor& editor() const { return shownAs<TextEditor>(); }
    QWidget& pane() const { return shownAs<QWidget>(); }
    void rest() {
        // Finished background work can change the view, and settling the view can start new work,
        // so one round may not be enough.
        for (int i = 0; i < 3; i++) {
            probe.settle();
            test::waitFor([&] { return !viewer.isLoading && backgroundCalls() == 0; });
        }
    }

    // The order of the members matters: the application comes before the widgets, the store before
    // the viewer taken from it and before the probe, which is therefore destroyed earlier than the
    // store it shows.
    const QApplication& application = test::application();
    const FakesScope scope;
    FakeClock clock;
    const File& file;
    const test::Repository repo;
    const std::shared_ptr<AppStore> store = AppStore::make();
    ViewerModel& viewer = *store->viewer;
    view::Probe probe{View(RootView{}).provide(store.get()), {1360, 840}};
    QImage image{1360, 840, QImage::Format_RGB32};
    std::vector<double> keys;
    MainThread afterwards;
};

struct Step {
    const char* what;
    int times;
    std::function<void(Session&)> take;
};

const Step steps[] = {
    {"letter", 300, [](Session& open) { open.act([&] { open.press(Qt::Key_X, "x"); }); }},
    {"Return", 300, [](Session& open) { open.act([&] { open.press(Qt::Key_Return, "\r"); }); }},
    {"paste 10,000 lines", 10, [](Session& open) {
        open.prepare([&] { open.copyLines(); });
        open.act([&] { open.paste(); });
        // Takes the lines out again, unmeasured, so that the file doesn't grow from one round to
        // the next.
        open.prepare([&] { open.undo(); });
    }},
    {"undo that", 10, [](Session& open) {
        // The paste belongs to the preparation, so that the undo alone is measured.
        open.prepare([&] { open.copyLines(); open.paste(); });
        open.act([&] { open.undo(); });
    }},
    {"type over 10,000 lines", 10, [](Session& open) {
        open.prepare([&] { open.selectLines(10'000); });
        open.act([&] { open.press(Qt::Key_X, "x"); });
        open.prepare([&] { open.undo(); });
    }},
    {"indent 5,000 lines", 10, [](Session& open) {
        // Nothing is undone here: the same lines are selected again in each round and carry the
        // indents of the rounds before.
        open.prepare([&] { open.selectLines(5'000); });
        open.act([&] { open.press(Qt::Key_Tab, "\t"); });
    }},
};

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    for (const File& file : largeFiles) {
        for (const Step& step : steps) {
            // The references lead to elements of the two constant arrays, which live as long as
            // the program, so run may be called after the loops have ended.
            const auto run = [&](benchmark::State& state) {
                Session open(file);
                // The time the library reports for a round includes what prepare() does; the
                // counters that tell() sets leave it out.
                for (auto _ : state) step.take(open);
                open.tell(state);
            };
            benchmark::RegisterBenchmark((std::string(file.what) + "/" + step.what).c_str(), run)
                ->Iterations(step.times)->Unit(benchmark::kMillisecond);
        }
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

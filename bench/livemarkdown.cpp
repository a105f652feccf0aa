// The live Markdown view with large and odd documents. How long the main thread is held, which may be 4 ms: usually and at worst,
// by what is done and the frame after it, and at worst by all else that comes of it.

#include "markdown/editor/MarkdownView.h"
#include "platform/testing/fakes.h"
#include "support/application.h"
#include "support/folder.h"
#include "support/text_alone.h"
#include "worked.h"

#include <QImage>
#include <QKeyEvent>

#include <benchmark/benchmark.h>

#include <algorithm>

namespace qorv {
namespace {

const QString words = "Some **words** of a [paragraph](https://a.org), with `code` and *more* of it, 中文也有，"
                      "so that every row has something to do. ";

// A bit of everything: some 2,600 letters and 20 lines a section.
QStringList sections(int count) {
    // The paragraphs vary in length, from one to seven copies of `words`: section 0 has 1 to 6,
    // section 1 has 2 to 7. The rarer blocks come at their own intervals, so they meet in
    // different ways: section 0 has a table, a formula and a diagram, section 25 a formula and a
    // diagram, section 60 a table and a formula.
    QStringList lines;
    for (int section = 0; section < count; ++section) {
        lines << QString("## Section %1").arg(section) << "";
        for (int i = 0; i < 6; ++i) lines << words.repeated(1 + (section + i) % 7) << "";
        lines << "- an item" << "  - a nested one with `code`" << "" << "```cpp" << "int value = 1;  // a comment" << "```";
        if (section % 12 == 0) lines << "" << "| a | b |" << "|---|---|" << "| some text | **more** |" << "| and | `code` |";
        if (section % 5 == 0) lines << "" << "$$" << "x^2" << "$$";
        if (section % 25 == 0)
            lines << "" << "```mermaid" << "flowchart LR" << QString("A%1 --> B --> C").arg(section) << "B --> D" << "```";
        lines << "";
    }
    return lines;
}

// The same line again and again, "%1" being its number.
QStringList numbered(int count, const QString& line) {
    QStringList lines;
    // The copy is needed because replace() changes the string in place. Splitting lets one pattern
    // stand for several lines, so `count` is the number of repetitions: "a %1\n" with number 3
    // gives "a 3" and an empty line.
    for (int number = 0; number < count; ++number) lines << QString(line).replace("%1", QString::number(number)).split(u'\n');
    return lines;
}

// Holds a function instead of the lines, so a large text is made only when a benchmark with it
// runs.
struct Text {
    const char* what;
    std::function<QStringList()> lines;
};

// Only the text with pictures may have the word "picture" in its first line, since Frames decides
// by it whether to make the files. The 1,000 formulas come from 500 repetitions with one formula
// in the text and one block each.
const Text texts[] = {
    {"100 KB", [] { return sections(33); }},
    {"1 MB", [] { return sections(330); }},
    {"20,000 items", [] { return numbered(20'000, "- item %1 of a list"); }},
    {"paragraph of 8,000 lines", [] { return QStringList(8'000, words); }},
    {"line of 1 MB", [] { return QStringList{words.repeated(8'000)}; }},
    {"table of 10,000 rows",
     [] { return QStringList{"| number | what | and more |", "|---|---|---|"} +
                 numbered(10'000, "| %1 | some **words** of row %1 | `more` of it |"); }},
    {"code of 1 MB",
     [] { return QStringList{"```cpp"} + numbered(20'000, "    const int value%1 = f(%1);  // the next one") +
                 QStringList{"```"}; }},
    {"10,000 headings, links and notes",
     [] { return numbered(10'000, "## Heading %1\n\nA [link][%1] and a note[^%1]\n\n"
                                  "[%1]: https://a.org/%1\n\n[^%1]: The note"); }},
    {"1,000 formulas",
     [] { return numbered(500, "A formula $\\frac{x_{%1}}{\\sqrt{y^2 + 1}}$ in a text\n\n"
                               "$$\n\\sum_{i=0}^{%1} \\frac{a_i}{b_i} = \\int_0^1 f(x)\\,dx\n$$\n"); }},
    {"300 diagrams", [] { return numbered(300, "```mermaid\nflowchart LR\nA%1 --> B --> C\nB --> D{ask} --> A%1\n```\n"); }},
    {"1,000 pictures", [] { return numbered(1'000, "A picture ![number %1](%1.png) and text\n"); }},
};

// A Markdown view that is never on the screen, driven by hand. open() has to come before anything
// that uses the session, such as lineCount(), insert() or replaceAll(). Each act() adds one
// sample, and tell() needs at least one of them.
class Frames {
   public:
    // The image has `ratio` times as many pixels each way, 2720 by 1680 at ratio 2, while its
    // device pixel ratio keeps the coordinates at 1360 by 840.
    explicit Frames(QStringList lines, int ratio = 1)
        : image(QSize(1360, 840) * ratio, QImage::Format_RGB32), lines(std::move(lines)) {
        fakes().animation = false;
        image.setDevicePixelRatio(ratio);
        image.fill(Qt::white);
        // `this->lines` is the member, as the parameter of the same name has already been moved
        // from. The text must have a first line. The pictures are 100 to 199 pixels high, so rows
        // differ in height.
        for (int number = 0; number < 1'000 && this->lines[0].contains("picture"); ++number) {
            QImage(300, 100 + number % 100, QImage::Format_RGB32).save(pictures.path(QString("%1.png").arg(number)));
        }
        pane = std::make_unique<MarkdownView>();
        pane->resize(1360, 840);
        // Must be set before show(): the view then counts as shown and is laid out, but no window
        // appears.
        pane->setAttribute(Qt::WA_DontShowOnScreen);
        pane->show();
        pane->text->setPictures({.folder = pictures.location(), .root = pictures.location()});
        rest();
    }
    // Makes a new session from the original lines, so edits of earlier turns do not carry over.
    void open() {
        const auto shown = test::textAlone(lines);
        session = EditorSession::open(shown, Location::folder("/"), "a.md", false);
        pane->text->show(shown->right, session, false);
    }
    // Destroys the view. Afterwards only paint() still checks for it, so nothing else that uses
    // the view may follow.
    void close() { pane.reset(); }
    int lineCount() const { return int(session->lines().size()); }
    // The turns of rest() run outside act() and are not measured, so the jump itself does not show
    // in the results.
    void goTo(int line) {
        pane->text->goToLine(line, 0.3);
        rest();
    }
    void press(Qt::Key key, const QString& text, Qt::KeyboardModifiers with = {}) {
        QKeyEvent event(QEvent::KeyPress, key, with, text);
        // sendEvent returns when the key has been handled, so its work falls into the time of the
        // action. A posted event would be handled only in a later turn.
        QCoreApplication::sendEvent(pane->text, &event);
    }
    void insert(const QString& text) {             // at the start
        session->change(0, [&] {
            return QList{session->edit({{0, 0}, {0, 0}, text}, EditorSession::Kind::other, *session->selection)};
        });
    }
    void replaceAll(const QString& text) {
        // The end of the text is behind the last character of the last line, so the session must
        // have at least one line.
        const TextPosition end{lineCount() - 1, int(session->lines().last().size())};
        session->change(0, [&] {
            return QList{session->edit({{0, 0}, end, text}, EditorSession::Kind::other, *session->selection)};
        });
    }
    // A fixed number of turns, without a condition that tells when the view is done.
    void rest() {
        for (int turn = 0; turn < 500; ++turn) turnOnce();
    }

    // Measures what is done, with the frame after it, and what comes of it later.
    void act(const std::function<void()>& action, int turns = 500) {
        // The sample covers the action and the frame after it. The turns that follow do not add to
        // it; they count only towards the longest single turn. An action with two calls of act()
        // gives two samples a round.
        const double begin = workedSeconds();
        action();
        paint();
        times.push_back((workedSeconds() - begin) * 1000);
        isMeasured = true;
        for (int turn = 0; turn < turns; ++turn) turnOnce();
        isMeasured = false;
    }
    // Sorts the samples, then takes the middle and the last one. With an even number the middle is
    // the upper of the two: of 40 samples the 21st. These counters are the result to look at,
    // since the time of the benchmark itself also contains all unmeasured turns.
    void tell(benchmark::State& state) {
        std::ranges::sort(times);
        state.counters["usual ms"] = times[times.size() / 2];
        state.counters["worst ms"] = times.back();
        state.counters["else ms"] = longest;
    }

    // The order of the members is that of their making: the application before the view, and the
    // fakes before the constructor changes them. In reverse, the view is destroyed before the
    // folder with its pictures.
    const QApplication& application = test::application();     // before any widget
    const FakesScope scope;
    const test::Folder pictures;
    std::unique_ptr<MarkdownView> pane;

   private:
    void paint() {
        // After close() there is no view, and the sample then holds the closing alone.
        if (pane) pane->text->render(&image, {}, {}, QWidget::DrawChildren);
    }
    void turnOnce() {
        const double begin = workedSeconds();
        QCoreApplication::processEvents();
        // Keeps the longest single round of events, not their sum, because what counts is how long
        // the main thread is held at a stretch.
        if (isMeasured) longest = std::max(longest, (workedSeconds() - begin) * 1000);
    }

    QImage image;
    QStringList lines;
    std::shared_ptr<EditorSession> session;
    std::vector<double> times;
    double longest = 0;
    bool isMeasured = false;
};

// `times` is the number of rounds, each of which calls `act` once. The function itself has to wrap
// in Frames::act() what is to be measured; what it does outside, such as moving the caret, stays
// out of the samples.
struct Action {
    const char* what;
    int times;
    std::function<void(Frames& frames, int turn)> act;         // the turns count from 0
    int ratio = 1;
};

// `where`: which part of the text lies above.
Action typing(const char* what, double where) {
    return {what, 40, [where](Frames& frames, int turn) {
                if (turn == 0) frames.goTo(int(where * (frames.lineCount() - 1)));
                // In 40 turns, turns 19 and 39 press Return.
                const bool breaks = turn % 20 == 19;           // now and then Return
                frames.act([&] { breaks ? frames.press(Qt::Key_Return, "\r") : frames.press(Qt::Key_X, "x"); });
            }};
}

// At the end of the last code, or in the last line.
Action deleting(const char* what, Qt::KeyboardModifiers with) {
    return {what, 40, [with](Frames& frames, int turn) {
                const auto lastFence = frames.pane->text->lines().lastIndexOf("```");
                if (turn == 0) frames.goTo(lastFence < 0 ? frames.lineCount() - 1 : int(lastFence) + 1);
                frames.act([&] { frames.press(Qt::Key_Backspace, {}, with); });
            }};
}

void scroll(Frames& frames, int) {
    // Fewer turns than usual follow each step, as there are 300 of them.
    frames.act([&] { frames.pane->scrollBy({0, 60}); }, 20);
}

// Each of these gets a view of its own, so none sees what another has done to the text. "close"
// may have only one round, because there is no view left for a second. "width" goes down from 700
// to 510, so every round has to lay the text out again.
const Action actions[] = {
    {"open", 8, [](Frames& frames, int) { frames.act([&] { frames.open(); }); }},
    typing("letter at the top", 0),
    typing("letter in the middle", 0.5),
    typing("letter at the end", 1),
    deleting("Backspace below code", {}),
    deleting("word away below code", Qt::ControlModifier),
    {"fence at the top", 5, [](Frames& frames, int turn) {     // all that follows becomes code, and text again
         if (turn == 0) frames.pane->text->placeCaret(0, 0);
         // A fence that is never closed reaches to the end of the document, and the fences made of
         // backticks further down cannot close one made of tildes.
         frames.act([&] { frames.insert("~~~\n"); });
         frames.act([&] { frames.pane->text->undo(); });
     }},
    {"replace all", 3, [](Frames& frames, int turn) {          // by what is nearly the same
         if (turn == 0) frames.pane->text->placeCaret(0, 0);
         // Made outside act(), so only the replacing is measured. Undoing it afterwards lets each
         // turn start from the same text.
         const QString other = frames.pane->text->lines().join(u'\n').replace("e", "ee");
         frames.act([&] { frames.replaceAll(other); });
         frames.act([&] { frames.pane->text->undo(); });
     }},
    {"scroll", 300, scroll},
    {"scroll at ratio 2", 300, scroll, 2},
    {"scroll in an unread text", 20, [](Frames& frames, int) { // through all of it, before it is laid out
         // Opens the text again without a rest, so the scrolling meets it before later turns could
         // prepare it. The opening itself is not in the samples. farthestY() is asked at each
         // step, as it may change while more of the text is laid out.
         frames.open();
         for (int step = 0; step < 10; ++step) frames.act([&] { frames.pane->scrollBy({0, frames.pane->farthestY() / 10}); }, 1);
         for (int step = 0; step < 10; ++step) frames.act([&] { frames.pane->scrollBy({0, -700}); }, 1);
     }},
    {"width", 20, [](Frames& frames, int turn) { frames.act([&] { frames.pane->resize(700 - 10 * turn, 840); }, 20); }},
    {"font size", 5, [](Frames& frames, int turn) {
         if (turn == 0) frames.goTo(frames.lineCount() / 2);
         // The sizes go 14, 15, 16, 14, 15, so no turn sets the one that is already in use.
         frames.act([&] { frames.pane->text->setMetrics({{}, 14.0 + turn % 3}); });
     }},
    {"theme", 4, [](Frames& frames, int turn) {
         if (turn == 0) frames.goTo(frames.lineCount() / 2);
         // With four turns the last one sets the light appearance.
         frames.act([&] { setDesktopAppearance(turn % 2 == 0 ? Appearance::Dark : Appearance::Light); });
     }},
    {"close", 1, [](Frames& frames, int) { frames.act([&] { frames.close(); }); }},
};

// The text is opened and has come to rest before the first round, so "open" measures opening it
// again in a view that already shows it.
void measure(benchmark::State& state, const Text& text, const Action& action) {
    Frames frames(text.lines(), action.ratio);
    frames.open();
    frames.rest();
    for (int turn = 0; auto _ : state) action.act(frames, turn++);
    frames.tell(state);
}

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    for (const Text& text : texts) {
        for (const Action& action : actions) {
            const std::string name = std::string(text.what) + "/" + action.what;
            // Capturing by reference is possible here because both refer to elements of constant
            // arrays that live until the program ends. Each of the 11 texts is paired with each of
            // the 15 actions, and the fixed number of iterations keeps a round count that the
            // actions rely on.
            benchmark::RegisterBenchmark(name.c_str(), [&](benchmark::State& state) { measure(state, text, action); })
                ->Iterations(action.times)->Unit(benchmark::kMillisecond);
        }
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

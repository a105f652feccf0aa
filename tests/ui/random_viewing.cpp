// Somebody goes through files and views at random: reads, searches, types, folds, blames, while other programs write the same
// files and commit. Whatever text takes the place of another, nothing may ask about the one before. Qt's assertions and the
// sanitizers (`cmake --preset sanitize`) tell when something does.
//
// QORV_VIEWING_STEPS lets it run for longer, QORV_VIEWING_SEED takes another way, QORV_VIEWING_TOLD names each step.

#include "canvas/CodeScrollContainer.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"
#include "store/AddingProjects.h"
#include "store/AppCommand.h"
#include "store/Regions.h"
#include "store/Viewing.h"
#include "support.h"
#include "support/random_text.h"
#include "support/repository.h"
#include "ui/frame/RootView.h"

namespace qorv {
namespace {

using test::randomLine;
using test::upTo;

// Puts a setting back that the commands change, for the tests that follow.
template <class T>
struct Kept {
    // A reference to the shared setting; the value beside it is taken when the guard is made and
    // written back when it goes, however the test ends by then.
    Observed<T>& setting;
    const T before = setting.peek();
    ~Kept() { setting.set(before); }
};

struct RandomViewing : UiTest {
    ViewerSettings& shown = Settings::shared().viewer;
    // These read the settings through "shown", which therefore has to be declared before them.
    // They go with the fixture, after the test body has run.
    const Kept<bool> keptText[4]{{shown.unified}, {shown.ignoreWhitespace}, {shown.foldUnchanged}, {shown.wrapLines}};
    const Kept<QString> keptViews[2]{{shown.markdownFileView}, {shown.markdownDiffView}};
    const Kept<double> keptSize{shown.fontSize};
    const Kept<std::optional<double>> keptSplit{shown.diffSplit};
    const test::Repository repository;
    // Without the variable the seed is 0, so a plain run draws the same numbers each time.
    test::Random random{unsigned(qEnvironmentVariableIntValue("QORV_VIEWING_SEED"))};
    Project* project = nullptr;

    // Before it is done, so that the last line names what ended in a crash.
    static void tell(const QString& what) {
        // Standard error is not buffered, so the line is out even if the step then crashes.
        if (qEnvironmentVariableIsSet("QORV_VIEWING_TOLD")) fprintf(stderr, "%s\n", qPrintable(what));
    }

    // upTo includes both ends, hence the size less one. The list must not be empty.
    template <class T>
    T any(const QList<T>& all) { return all[upTo(int(all.size()) - 1, random)]; }

    // "a.png" and "new.md" are not written at the start, so opening them also tries files that do
    // not exist yet.
    QString anyFile() {
        return any(QStringList{"code.c", "long.txt", "notes.md", "docs/guide.md", "short.txt", "empty.txt", "a.png", "new.md"});
    }
    QByteArray anyText(bool isMarkdown) {
        static const QStringList rows{"# Title", "- item", "- [ ] task", "| a | b |", "|---|---|", "```c", "int x;", "```",
                                      "> quote", "![](picture.png)", "$$x^2$$", "word **bold** word", "", ""};
        QStringList lines;
        // Usually at most 20 lines, but up to 400 when the first draw is 0, so that some texts
        // need scrolling. A draw of 0 from 0 to 30 puts 300 letters in front of a line, which
        // gives wrapping and sideways scrolling something to do. Without any lines the result is
        // empty or a single line break.
        for (int count = upTo(3, random) ? upTo(20, random) : upTo(400, random); count > 0; --count)
            lines.append(isMarkdown && upTo(1, random) ? any(rows)
                                                       : QString(upTo(30, random) ? 0 : 300, 'w') + randomLine(random));
        return lines.join('\n').toUtf8() + (upTo(3, random) ? "\n" : "");
    }
    // Some lines go, others come.
    QByteArray changed(const QByteArray& text) {
        QStringList lines = QString::fromUtf8(text).split('\n');
        // The count may be 0, and then the same text is written again.
        for (int count = upTo(6, random); count > 0; --count) {
            const int at = upTo(int(lines.size()) - 1, random);
            switch (upTo(2, random)) {
                case 0: lines[at] = "changed line"; break;
                case 1: lines.insert(at, "new line"); break;
                default: lines.remove(at, std::min<qsizetype>(upTo(8, random) + 1, lines.size() - at));
            }
            if (lines.isEmpty()) lines = {""};
        }
        return lines.join('\n').toUtf8();
    }

    void othersWrite() {
        const QString path = anyFile();
        // Of the ten draws, 0 removes the file, 1 makes it binary, 2 and 3 replace its text and
        // the rest change some lines. A file that is not there cannot be changed and gets new text
        // instead. The binary bytes need their length of 7, since they begin with a zero that
        // would otherwise end the string.
        const int how = upTo(9, random);
        tell("others write " + path + QString::number(how));
        if (how == 0) repository.remove(path);
        else if (how == 1) repository.write(path, QByteArray("\0binary", 7));
        else if (how < 4 || !repository.has(path)) repository.write(path, anyText(path.endsWith(".md")));
        else repository.write(path, changed(repository.read(path)));
    }
    void othersRunGit() {
        // Some of these fail, such as popping a stash when there is none. That is part of the
        // game, so the result is ignored.
        const QStringList command = any(QList<QStringList>{
            {"add", "-A"}, {"commit", "-qam", "Some"}, {"reset", "-q"}, {"checkout", "--", "."}, {"stash"}, {"stash", "pop"}});
        tell("git " + command.join(' '));
        (void)repository.status(command);
    }
    void command(const QString& id) {
        tell(id);
        const auto found = buildCommand(id, *store);
        // Runs a command only if it exists for the current state, has an action and is enabled;
        // one without isEnabled counts as enabled.
        if (found && found->action && (!found->isEnabled || found->isEnabled())) found->action();
    }
    QPointF somewhere() {
        const auto& pane = store->viewer->container;
        // Without a pane in the viewer, a fixed point within the window of 1200 by 700 has to do.
        if (!pane) return {700, 400};
        return pane->mapTo(window.get(), QPoint(upTo(pane->width() - 1, random), upTo(pane->height() - 1, random)));
    }
    void usePointer() {
        // Both points are drawn although only the drag uses the second, so every kind of step
        // takes the same two points before it chooses.
        const QPointF from = somewhere(), to = somewhere();
        const int how = upTo(5, random);
        tell(QString("pointer %1 %2,%3 %4,%5").arg(how).arg(from.x()).arg(from.y()).arg(to.x()).arg(to.y()));
        switch (how) {
            case 0: return robot::drag(window.get(), from, to);
            case 1: return robot::scroll(window.get(), from, {0, double(upTo(40, random) - 20)});
            case 2: return robot::click(window.get(), from, 2 + upTo(1, random));
            case 3: return robot::move(window.get(), from);
            default: return robot::click(window.get(), from);
        }
    }
    void useKeys() {
        static const QStringList keys{"↩", "⌫", "⌦", "⇥", "↑", "↓", "⇧↓", "⇞", "⇟", "⌘↖", "⌘↘", "⌘z", "⇧⌘z",
                                      "⇧⌘⌫", "⌘a", "⎋", "Space"};
        const QString key = any(keys);
        tell(key);
        upTo(1, random) ? robot::press(window.get(), key) : robot::type(window.get(), "word ");
    }
    void search() {
        auto& find = *store->viewer->find;
        const int how = upTo(3, random);
        tell("find " + QString::number(how));
        if (how == 0) return find.close();
        if (how == 1) return find.step(upTo(1, random) ? 1 : -1);
        // The remaining two draws open the search and give it a word. Stepping or closing may
        // therefore come before any search was opened, which has to work as well.
        find.show();
        find.query.set(any(QStringList{"line", "a", "int", "word"}));
        find.update(upTo(1, random));
    }
    void step() {
        static const QStringList views{
            "view.unified", "view.whitespace", "view.fold", "view.wrap", "view.markdown", "view.fontUp", "view.fontDown",
            "view.closeFile", "view.log", "view.changes", "view.maximize", "git.annotate", "git.stagingArea", "git.refresh"};
        // "nav.nextDiff" is listed twice so that it is drawn twice as often and the way leads
        // forwards more than back.
        static const QStringList steps{"nav.nextDiff", "nav.nextDiff", "nav.prevDiff", "nav.nextFile", "nav.prevFile"};
        switch (upTo(15, random)) {
            case 0: case 1: case 2: {
                const QString path = anyFile();
                tell("open " + path);
                Viewing::openFile(*store, path, *project);
                // Half the time the viewer gets the focus, so that later keys land in the text;
                // otherwise they go to whatever has it.
                if (upTo(1, random)) store->viewer->focus();
                return;
            }
            case 3: return othersWrite();
            case 4: return othersRunGit();
            case 5: case 6: return search();
            case 7: case 8: return command(any(views));
            case 9: case 10: return command(any(steps));
            case 11: return usePointer();
            case 12: case 13: return useKeys();
            // The draws 14 and 15 are the only steps that wait for loading to end. All others go
            // on while texts may still be on their way, which is when an old text can be mistaken
            // for a new one.
            default: settle();
        }
    }
    void settle() const {
        // Gives up after five seconds without failing, as the walk can go on from a state that is
        // still loading.
        test::waitFor([&] { return !store->viewer->isLoading && backgroundCalls() == 0; }, std::chrono::seconds(5));
    }
};

TEST_F(RandomViewing, MeetsNoTextThatHasGone) {
    qorv::fakes().animation = false;
    // Keeps the run from making sounds and from opening anything outside the program.
    qorv::fakes().beep = [] {};
    qorv::fakes().open = [](const QString&) { return true; };
    for (const char* path : {"code.c", "long.txt", "notes.md", "docs/guide.md", "short.txt", "empty.txt"})
        repository.write(path, path == QLatin1String("empty.txt") ? QByteArray() : anyText(QString(path).endsWith(".md")));
    repository.commit("Begin");
    AddingProjects::addFolders(*store, {repository.location()});
    ASSERT_TRUE(test::waitFor([&] { return store->selectedProject() && store->selectedProject()->hasLoaded; }));
    project = store->selectedProject();
    show(RootView{}.provide(store.get()), {1200, 700});
    // The variable can only lengthen the run: unset it reads as 0, and 300 steps remain the least.
    const int steps = std::max(300, qEnvironmentVariableIntValue("QORV_VIEWING_STEPS"));
    for (int i = 0; i < steps; ++i) {
        step();
        // Between none and three rounds of events, so that the next step meets loading and drawing
        // at different stages.
        for (int turns = upTo(3, random); turns > 0; --turns) QCoreApplication::processEvents();
        // A dialog left open would take the keys of the steps that follow.
        if (store->dialog.peek()) robot::press(window.get(), "⎋");
    }
}

}  // namespace
}  // namespace qorv

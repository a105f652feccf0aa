// A viewer with a canvas in a real window, and somebody who types.

#pragma once

#include "canvas/CodeScrollContainer.h"
#include "model/BlameColumn.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "model/saved.h"
#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "platform/testing/fakes.h"
#include "platform/windows/window.h"
#include "settings/Settings.h"
#include "support/application.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {

// Builds a viewer on a canvas in a real window over a fresh repository, with a fake clock and fake
// platform services, for tests to derive from. A test shows a request, types, and then either
// settles, which waits for work under way, or passes time, which moves the clock first and settles
// after. Toasts and written files are gathered in toasts and writes. startViewer() may be called
// again in a test and replaces viewer, window and canvas together.
class ViewerTest : public testing::Test {
   protected:
    using Source = DiffRequest::Source;

    ViewerTest() {
        fakes().animation = false;
        UnsavedTexts::all() = {};                  // those of the test before
        startViewer();
    }
    // Runs before the members are destroyed, so background work ends while the repository and the
    // clock are still there.
    ~ViewerTest() { test::waitFor([] { return backgroundCalls() == 0; }); }

    void startViewer() {
        viewer = std::make_shared<ViewerModel>(settings);
        viewer->onToast = viewer->onWarning = [this](const QString& message) { toasts.append(message); };
        viewer->typed->onFileWritten = [this](const Location&) { writes++; };
        attachCanvas();
    }
    void attachCanvas() {
        window = std::make_unique<Window>(Window::Options{.size = {900, 400}, .leastSize = {100, 100}});
        window->setContent(container = new CodeScrollContainer);
        canvas = container->canvas;
        window->bringForward();
        // The canvas gets its height with the layout. The viewer is attached after that, so it
        // does not begin with an unlaid canvas.
        test::waitFor([&] { return window->isActiveWindow() && canvas->height() == 400; });
        viewer->attach(*container);
    }

    DiffRequest change(const QString& path, const Source& source = DiffRequest::Worktree{"HEAD"}) const {
        return {.root = repo.location(), .path = path, .kind = FileChange::Kind::modified, .source = source};
    }
    static DiffRequest file(const test::Folder& folder, const QString& path) {
        return {.root = folder.location(), .path = path, .source = DiffRequest::File()};
    }
    void show(const DiffRequest& request) {
        viewer->display(request);
        settle();
    }
    // Everything that is under way has come to an end; timers have not.
    void settle() {
        for (int step = 0; step < 4; ++step) {     // one may lead to the next
            test::waitFor([&] { return !viewer->isLoading && !viewer->blame->isAsking && backgroundCalls() == 0; });
            for (int turn = 0; turn < 5; ++turn) QCoreApplication::processEvents();
        }
        // The event turns of the last step may have begun another load. Blame is not waited for
        // here.
        test::waitFor([&] { return !viewer->isLoading && backgroundCalls() == 0; });
    }
    void pass(std::chrono::milliseconds time) {
        // Timers that are set by the work which this starts need a further pass(), so some tests
        // call it twice in a row.
        clock.advance(time);
        settle();
    }

    // Goes to the editor directly and not through key events. The range is empty, so the text is
    // inserted, and the caret is placed first because the edit takes the selection along. A text
    // that can be edited must be showing.
    void type(const QString& text, int line, int column = 0) {
        canvas->placeCaret(line, column);
        const TextPosition place{line, column};
        viewer->editor->change(line, [&] {
            return QList{viewer->editor->edit({place, place, text}, EditorSession::Kind::typing, *viewer->editor->selection)};
        });
    }
    // Hosts are not waited for.
    bool save() const {
        // For a host this returns true while the write is still on its way; a test then waits
        // until isOnItsWay() is false.
        const bool isOnHost = viewer->editor && viewer->editor->root.isRemote();
        return (isOnHost ? viewer->typed->save() : test::saved(*viewer->typed)) != TextState::refused;
    }
    QString text() const { return viewer->document->right->lines.join('\n'); }

    // The order of these members matters. The application comes before any widget, the preferences
    // before the settings that use them, and these before the viewer; they are destroyed the other
    // way round.
    QApplication& application = test::application();
    FakesScope scope;
    FakeClock clock;
    const test::Repository repo;
    const test::Folder preferencesFolder;
    Preferences stored{preferencesFolder.path("preferences.json")};
    Settings settings{stored};
    QStringList toasts;
    int writes = 0;
    std::shared_ptr<ViewerModel> viewer;
    std::unique_ptr<Window> window;
    CodeScrollContainer* container = nullptr;
    CodeCanvasView* canvas = nullptr;
};

}  // namespace qorv

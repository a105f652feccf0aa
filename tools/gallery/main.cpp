// gallery                     opens the window
// gallery --pictures FOLDER   draws every page and dialog in both appearances, at three sizes and in both languages

#include "Gallery.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "platform/windows/start.h"
#include "settings/LookSettings.h"
#include "view/host.h"
#include "view/probe.h"

#include <QTemporaryDir>

using namespace qorv;

namespace {

// Goes through 2 languages, 2 appearances and 3 sizes, so each page and each dialog is drawn 12
// times.
void drawAll(const QString& folder) {
    using namespace gallery;
    // Has to come before the first view is built, so that the pictures show the final state and no
    // step on the way to it.
    fakes().animation = false;
    auto& settings = Settings::shared();
    for (bool chinese : {false, true}) {
        // Set before the views are built, because texts are picked by language while building.
        setUsesChinese(chinese);
        for (auto appearance : {Appearance::Light, Appearance::Dark}) {
            settings.look.appearance.set(appearance);
            settings.applyAppearance();
            for (double size : {11, 13, 17}) {
                settings.look.uiFontSize.set(size);
                const char* shade = appearance == Appearance::Dark ? "dark" : "light";
                // Every setting is part of the name, or later rounds would overwrite earlier ones.
                // Size 13, dark and Chinese give "13-dark-zh", and the page "texts" is then saved
                // as "texts-13-dark-zh.png".
                QString look = fill("%1-%2%3", int(size), shade, chinese ? "-zh" : "");
                auto keep = [&](const QString& name, view::Probe& probe) {
                    // Waiting events may still change the view, so they are handled before it
                    // settles, and the picture is taken last.
                    QCoreApplication::processEvents();
                    probe.settle();
                    probe.picture(2).save(join(folder, fill("%1-%2.png", name, look)));
                };
                for (auto& page : pages()) {
                    // A store of its own for each picture keeps a popup or choice from the one
                    // before out of it. The view points to shown, which is declared before the
                    // probe and therefore outlives it.
                    auto store = AppStore::make();
                    Observed<std::optional<QString>> shown = std::optional(page.id);
                    view::Probe probe(View(GalleryView{.store = store, .page = &shown}).provide(store.get()), {1100, 760});
                    keep(page.id, probe);
                }
                for (auto& opener : openers()) {
                    auto store = AppStore::make();
                    // Must be the id of the page in Dialogs.cpp, which then stands behind the
                    // popup.
                    Observed<std::optional<QString>> shown = std::optional(QString("dialogs"));
                    view::Probe probe(View(GalleryView{.store = store, .page = &shown}).provide(store.get()), {900, 620});
                    // The view already stands when the dialog is opened, as it does in the real
                    // window.
                    opener.open(*store);
                    keep("dialog " + opener.title, probe);
                }
            }
        }
    }
}

}  // namespace

int main(int argc, char** argv) {
    // The folder is deleted with all its content when main returns.
    QTemporaryDir preferences;                     // the user's own stay as they are
    // Both variables must be set before the platform starts and the settings are first asked for,
    // or the user's own folders could already have been read.
    qputenv("XDG_CONFIG_HOME", pathToBytes(preferences.path()));
    qputenv("XDG_DATA_HOME", pathToBytes(preferences.path()));
    auto app = startPlatform(argc, argv);
    Settings::shared().applyAppearance();

    auto arguments = app->arguments();
    // The program's name counts as the first of the three arguments. Anything else opens the
    // window.
    if (arguments.size() == 3 && arguments[1] == "--pictures") {
        files::makeFolders(arguments[2]);
        // drawAll returns nothing; the comma makes 0 the exit code.
        return drawAll(arguments[2]), 0;
    }
    auto store = AppStore::make();
    // The window's content keeps a pointer to this value, so it is declared before the window and
    // goes after it.
    Observed<std::optional<QString>> page = std::optional(gallery::pages().front().id);
    Window window({.title = "Gallery", .size = {1100, 760}});
    store->window = &window;
    window.setContent(new view::Host(View(gallery::GalleryView{.store = store, .page = &page}).provide(store.get())));
    window.closed = [] { QCoreApplication::quit(); };
    window.show();
    return app->exec();
}

#include "app/QorvelApp.h"

#include "app/AppDelegate.h"
#include "platform/desktop/instance.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/environment.h"
#include "platform/tasks/endwork.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/start.h"
#include "settings/Settings.h"

#include <QMessageBox>
#include <QSet>

#include <algorithm>
#include <cstdio>

#include <malloc.h>

namespace qorv::QorvelApp {

using namespace std::chrono_literals;

namespace {

// What we were started with, without the options that Qt will take for itself and their values.
QStringList ourArguments(int argc, char** argv) {
    static const QSet<QString> withValue{"platform", "platformpluginpath", "platformtheme", "plugin",
                                         "qwindowgeometry", "geometry", "qwindowtitle", "title", "qwindowicon", "icon",
                                         "style", "stylesheet", "session", "display", "name"};
    QStringList result;
    int i = 1;
    for (; i < argc && qstrcmp(argv[i], "--") != 0; i++) {
        const QString argument = pathFromBytes(argv[i]);
        const bool takesNext = argument.startsWith('-') && withValue.contains(argument.mid(argument.startsWith("--") ? 2 : 1));
        takesNext ? void(i++) : result.append(argument);
    }
    while (++i < argc) result.append((argv[i][0] == '-' ? "./" : "") + pathFromBytes(argv[i]));      // "--": only names follow
    return result;
}

// A large comparison is made of a million small pieces. Left to itself, the allocator joins them late and keeps them for ever.
void giveBackWhatIsFreed() {
    constexpr int most = 4 << 20;
    mallopt(M_MXFAST, 0);
    mallopt(M_TRIM_THRESHOLD, most);
    mallopt(M_MMAP_THRESHOLD, most);
}

// Nobody may be looking at a terminal.
int reportSilence(const Error& error, int argc, char** argv) {
    const auto application = startPlatform(argc, argv);
    qCritical("%s", qUtf8Printable(error.text));
    QMessageBox::critical(nullptr, "Qorvel", error.text);
    return 1;
}

// What can be answered without a window: the status to end with.
std::optional<int> answer(const QStringList& arguments) {
    if (arguments.contains("--version")) {
        std::printf("Qorvel %s\n", QORV_VERSION);
        return 0;
    }
    // With one dash they are Qt's.
    const auto unknown = std::ranges::find_if(arguments, [](const QString& argument) {
        return argument.startsWith("--") && argument != u"--help";
    });
    if (unknown != arguments.end()) {
        const QString problem = say("qorvel: there is no option %1 (see qorvel --help)\n",
                                    "qorvel：没有选项 %1（见 qorvel --help）\n");
        std::fputs(qUtf8Printable(fill(problem, *unknown)), stderr);
        return 2;
    }
    if (!arguments.contains("--help") && !arguments.contains("-h")) return {};
    const QString help = say("qorvel              opens the main window with your repositories\n"
                             "qorvel FOLDER…      opens each folder in a window of its own\n"
                             "qorvel --version    prints the version\n",
                             "qorvel              打开主窗口，列出你的仓库\n"
                             "qorvel 文件夹…      每个文件夹各用一个窗口打开\n"
                             "qorvel --version    显示版本号\n");
    std::fputs(qUtf8Printable(help), stdout);
    return 0;
}

}  // namespace

int run(int argc, char** argv) {
    const StartRequest request{.arguments = ourArguments(argc, argv),
                               .folder = files::linkTarget("/proc/self/cwd").value_or("/")};
    if (const auto status = answer(request.arguments)) return *status;
    try {
        if (!claim(request)) return 0;
    } catch (const Error& error) {
        return reportSilence(error, argc, argv);
    }
    giveBackWhatIsFreed();
    startLoginPathProbe();
    Settings::shared();                            // before the first text: it knows the language
    auto application = startPlatform(argc, argv);
    auto delegate = std::make_shared<AppDelegate>();
    delegate->launch(request);
    onStartRequest([&](const StartRequest& later) { delegate->open(later); });
    onEndRequest([&] { delegate->quitWithoutQuestions(); });
    onSaveRequest([&] { delegate->saveNow(); });

    application->exec();
    const bool again = delegate->relaunchAfterQuit;
    delegate.reset();
    if (again) qorv::restart();
    if (!endWork(500ms)) (void)application.release();    // a worker may still need it
    return 0;
}

}  // namespace qorv::QorvelApp

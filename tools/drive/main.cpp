// qorvel-drive [--size 1360x840] [--dark] [--ratio 2] [--language zh] [--home DIR] [--display] [--quick]
//              [--reader] [--go-on] [FOLDER…] [-- ARGUMENT…] < script
//
// Starts the application as Qorv/main.cpp does, but in a home folder of its own and without a screen, and does in it what the
// script says. See README.md.

#include "Commands.h"
#include "Script.h"
#include "ScreenReader.h"
#include "app/QorvelApp.h"
#include "platform/files/files.h"
#include "platform/files/location.h"
#include "platform/files/paths.h"
#include "platform/tasks/background.h"
#include "platform/testing/fakes.h"
#include "platform/text/json.h"
#include "remote/PasswordRelay.h"
#include "remote/ProxyRelay.h"
#include "support/leftovers.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonObject>
#include <QSize>

#include <cstdlib>
#include <cstring>
#include <iostream>

using namespace qorv;

namespace {

struct Options {
    QSize size{1360, 840};
    bool dark = false, display = false, isQuick = false, hasReader = false, goesOn = false;
    double ratio = 1;
    QString language = "en", home;
    QStringList folders;                           // the projects of the main window
    std::vector<char*> handedOn;                   // the application's own arguments
};

Options optionsOf(int argc, char** argv) {
    Options options;
    options.handedOn.push_back(argv[0]);
    for (int i = 1; i < argc; i++) {
        QString option = pathFromBytes(argv[i]);
        auto value = [&] { return i + 1 < argc ? pathFromBytes(argv[++i]) : throw Error{option + " needs a value"}; };
        if (option == u"--size") {
            QString size = value();
            options.size = {size.section(u'x', 0, 0).toInt(), size.section(u'x', 1).toInt()};
        } else if (option == u"--dark") {
            options.dark = true;
        } else if (option == u"--display") {
            options.display = true;
        } else if (option == u"--quick") {
            options.isQuick = true;
        } else if (option == u"--reader") {
            options.hasReader = true;
        } else if (option == u"--go-on") {
            options.goesOn = true;
        } else if (option == u"--ratio") {
            options.ratio = value().toDouble();
        } else if (option == u"--language") {
            options.language = value();
        } else if (option == u"--home") {
            options.home = realPath(value());
        } else if (option == u"--") {
            options.handedOn.insert(options.handedOn.end(), argv + i + 1, argv + argc);
            break;
        } else if (option.startsWith(u"--")) {
            throw Error{"There is no option " + option};
        } else {
            options.folders += realPath(option);
        }
    }
    if (options.size.isEmpty() || options.ratio <= 0) throw Error{"A size is written 1360x840, a ratio 1 or 2"};
    return options;
}

// Goes away with all that the application has kept.
struct TemporaryFolder {
    TemporaryFolder() {
        char name[] = "/tmp/qorvel-drive-XXXXXX";
        if (!mkdtemp(name)) throw Error{"There is no room in /tmp"};
        path = name;
        test::removeAtOurEnd(name);
    }
    ~TemporaryFolder() { files::removeItem(path); }
    QString path;
};

void set(const char* name, const QString& value) { setenv(name, pathToBytes(value).constData(), 1); }

// Nothing of the person who runs this is read or changed.
void moveInto(const QString& home, const QString& runtime) {
    for (auto* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "DBUS_SESSION_BUS_ADDRESS", "SSH_AUTH_SOCK",
                       "LC_MESSAGES", "GIT_CONFIG_GLOBAL", "GIT_AUTHOR_DATE", "GIT_COMMITTER_DATE"}) {
        unsetenv(name);
    }
    set("HOME", home);
    set("XDG_RUNTIME_DIR", runtime);
    set("GIT_CONFIG_NOSYSTEM", "1");
    QString git = join(home, ".gitconfig");
    files::makeFolders(home);
    if (!files::exists(git)) files::writeAtomic(git, files::read(QORV_SOURCE_FOLDER "/tests/support/gitconfig", 1 << 20).bytes);
}

// Without a display the screen is as large as the window, so that menus stay within the picture.
void prepareScreen(const Options& options, const QString& runtime) {
    set("QT_SCALE_FACTOR", QString::number(options.ratio));
    if (options.display) return;
    QSize pixels = (QSizeF(options.size) * options.ratio).toSize();
    QJsonObject screen{{"name", "drive"}, {"x", 0}, {"y", 0}, {"width", pixels.width()}, {"height", pixels.height()}};
    QString file = join(runtime, "screen.json");
    files::writeAtomic(file, writeJson(QJsonObject{{"screens", QJsonArray{screen}}}));
    set("QT_QPA_PLATFORM", "offscreen:configfile=" + file);
}

// As if they had been chosen at an earlier start.
void prepareSettings(const Options& options) {
    QString file = join(configFolder(), "preferences.json");
    QJsonObject stored = readJson(files::read(file, 1 << 20).bytes).value_or(QJsonValue()).toObject();
    QJsonArray projects = stored["projects"].toArray();
    for (auto& folder : options.folders) {
        QString key = Location::folder(folder).projectKey();
        if (!projects.contains(key)) projects.append(key);
    }
    stored["projects"] = projects;
    stored["frame.main"] = QJsonArray{0, 0, options.size.width(), options.size.height()};
    stored["appearance"] = options.dark ? "dark" : "light";
    files::writeAtomic(file, writeJson(stored));
}

// Qt says of each window that it cannot be raised where there is no screen.
void hushQt() {
    static QtMessageHandler usual = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& at, const QString& text) {
        if (!text.startsWith(u"This plugin does not support")) usual(type, at, text);
    });
}

int runApplication(Options options) {
    TemporaryFolder own;
    moveInto(options.home.isEmpty() ? join(own.path, "home") : options.home, own.path);
    prepareScreen(options, own.path);
    set("LC_ALL", "C.UTF-8");
    set("LANGUAGE", options.language);

    prepareSettings(options);

    hushQt();
    drive::fakeTheDesktop();
    const bool isWatched = options.display && !options.isQuick;
    fakes().animation = isWatched;
    drive::Script script(std::chrono::milliseconds(isWatched ? 300 : 0), options.goesOn);
    script.start();
    if (options.hasReader) onMain([] { (new drive::ScreenReader)->setParent(qApp); });

    int count = int(options.handedOn.size());
    options.handedOn.push_back(nullptr);
    QorvelApp::run(count, options.handedOn.data());
    return script.status();
}

}  // namespace

int main(int argc, char** argv) {
    QStringList arguments;
    for (int i = 0; i < argc; i++) arguments.append(pathFromBytes(argv[i]));
    // Git and `ssh` start this program, too.
    if (const auto status = ProxyRelay::main(arguments)) return *status;
    if (const auto status = PasswordRelay::main(arguments)) return *status;
    try {
        endProgram(runApplication(optionsOf(argc, argv)));
    } catch (const Error& error) {
        std::cerr << error.text.toStdString() << std::endl;
        return 2;
    }
}

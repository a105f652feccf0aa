#include "app/QorvelApp.h"

#include "app/AppDelegate.h"
#include "platform/environment.h"
#include "platform/paths.h"
#include "platform/start.h"
#include "settings/Settings.h"

#include <QDir>

namespace qorv::QorvelApp {

int run(int argc, char** argv) {
    StartRequest request{.arguments = {}, .folder = pathFromBytes(QDir::currentPath().toUtf8())};
    for (int i = 1; i < argc; i++) request.arguments.append(pathFromBytes(argv[i]));
    if (!claim(request)) return 0;

    startLoginPathProbe();
    Settings::shared();                            // before the first text: it knows the language
    auto application = startPlatform(argc, argv);
    auto delegate = std::make_shared<AppDelegate>();
    delegate->launch(request);
    return application->exec();
}

}  // namespace qorv::QorvelApp

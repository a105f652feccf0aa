#include "app/QorvelApp.h"
#include "platform/files/paths.h"
#include "platform/tasks/background.h"
#include "remote/PasswordRelay.h"
#include "remote/ProxyRelay.h"

int main(int argc, char** argv) {
    QStringList arguments;
    for (int i = 0; i < argc; i++) arguments.append(qorv::pathFromBytes(argv[i]));
    if (const auto status = qorv::ProxyRelay::main(arguments)) return *status;
    if (const auto status = qorv::PasswordRelay::main(arguments)) return *status;
    qorv::endProgram(qorv::QorvelApp::run(argc, argv));
}

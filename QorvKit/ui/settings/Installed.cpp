#include "ui/settings/Installed.h"

#include "platform/desktop/edition.h"
#include "platform/drawing/fonts.h"
#include "platform/processes/environment.h"
#include "platform/tasks/tasks.h"
#include "store/CommandLineTool.h"
#include "store/assistant/AICommand.h"
#include "terminal/Shell.h"

namespace qorv {

Installed& Installed::shared() {
    static auto& only = *new Installed;
    return only;
}

// An equal result changes nothing on the page.
template <class T>
static void lookFor(Observed<T>& list, T (*find)()) {
    spawn([&list, find]() -> Task<> { list.set(co_await background(find, Lane::Quiet)); });
}

static QStringList findAssistants() {
    if (edition() == Edition::appStore) return {};
    const auto environment = processEnvironment(5);
    const auto path = environment.find("PATH");
    return AICommand::suggestedCommands(path == environment.end() ? QString() : path->second);
}

// Programs of the desktop that open files. Many name no media types, but their command has a place for a file.
static std::vector<Program> findPrograms() {
    auto found = programs();
    std::erase_if(found, [](const Program& program) {
        const auto takes = [&](const char* code) { return program.command.contains(QLatin1String(code)); };
        return program.types.isEmpty() && !takes("%f") && !takes("%F") && !takes("%u") && !takes("%U");
    });
    return found;
}

void Installed::look() {
    lookFor(programs, findPrograms);
    lookFor(shells, Shell::availableShells);
    lookFor(codeFonts, monospacedFontFamilies);
    lookFor(editors, ExternalEditor::detect);
    lookFor(assistants, findAssistants);
    lookFor(commandLineTool, isCommandLineToolInstalled);
}

}  // namespace qorv

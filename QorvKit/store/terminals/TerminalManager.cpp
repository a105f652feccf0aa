#include "store/terminals/TerminalManager.h"

#include "platform/text/language.h"
#include "platform/text/shellword.h"
#include "platform/text/text.h"
#include "settings/Settings.h"
#include "store/AppStore.h"

namespace qorv {

TerminalManager::TerminalManager() {
    isVisible.didSet([this](bool) {
        Settings& settings = Settings::shared();
        if (settings.terminalVisible.peek() == isVisible.peek()) return;
        settings.terminalVisible.set(isVisible.peek());
        settings.save();
    });
}

TerminalSession* TerminalManager::open(const std::optional<QUuid>&, const Location&, const std::optional<TerminalStart>&, bool) {
    return nullptr;
}

void TerminalManager::insertPath(const QString& path, Project& project, const QString& lines) {
    // Quotes do not help: a terminal takes control characters for keys, so a cloned repository could run a command.
    if (canBeTyped(path)) return send(shellWord(path) + lines + ' ', project);
    if (auto window = store.lock()) {
        window->showToast(say("This file's name holds control characters and can't be typed into a terminal",
                              "这个文件的名称含有控制字符，不能输入到终端里"));
    }
}

void TerminalManager::toggle() {
    auto window = store.lock();
    if (isVisible.peek()) return window ? window->hideTerminal() : hide();
    view::animate(regionMotion, [this] { isVisible.set(true); });
}

void TerminalManager::hide() {
    if (!isVisible.peek()) return;
    isVisible.set(false);
    auto window = store.lock();
    if (window && focusedID.peek()) window->focusFirstVisibleRegion();
}

}  // namespace qorv

// Terminals with real programs in them.

#pragma once

#include "settings/TerminalSettings.h"
#include "store/store_fixture.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"
#include "terminal/shown.h"

namespace qorv::test {

// A tab as it is once somebody has seen it: a shell of few words runs in it.
inline TerminalSession& openShell(AppStore& store, const Project& project) {
    store.settings.terminals.terminalShell.set(QStringLiteral("/bin/bash --norc"));
    auto& tab = *store.terminals->open(project.id, project.url);
    tab.setSize({});
    EXPECT_TRUE(waitFor([&] { return !shown(tab.emulator).isEmpty(); }));
    return tab;
}

// One with a program that does not end.
inline TerminalSession& openBusyShell(AppStore& store, const Project& project) {
    auto& tab = openShell(store, project);
    tab.type("sleep 100\r");
    EXPECT_TRUE(waitFor([&] {
        tab.refreshForegroundProcess();
        return tab.isBusy.peek() && *tab.processName == "sleep";         // and no longer the shell's own copy
    }));
    return tab;
}

// Shows what is typed and does nothing with it.
inline TerminalSession& openEcho(AppStore& store, const Project& project) {
    auto& tab = *store.terminals->open(project.id, project.url, TerminalStart{"exec cat", {}});
    tab.setSize({});
    return tab;
}

// What has been typed into such a tab since the last time.
inline QString typedInto(TerminalSession& tab) {
    const auto text = [&] { return shown(tab.emulator).trimmed(); };
    tab.type("|");
    EXPECT_TRUE(waitFor([&] { return text().endsWith('|'); }));
    const QString all = text().chopped(1);
    tab.type("\x15");                              // the line is dropped
    EXPECT_TRUE(waitFor([&] { return text().isEmpty(); }));
    return all;
}

}  // namespace qorv::test

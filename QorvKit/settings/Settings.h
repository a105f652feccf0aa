// Every preference of the user. Views that read a field while they are built are built anew when it changes. Main thread only.
//
//     settings.wrapLines.set(!settings.wrapLines);
//
// That is all: it is stored, in a file written a moment later, and whoever obeys it follows, in all windows.
// The theme of an appearance is chosen with `ThemeLibrary::setScheme`, the interface language with `setLanguage`.

#pragma once

#include "platform/tasks/observe.h"
#include "settings/ExternalEditor.h"
#include "settings/WindowLayout.h"

#include <QList>
#include <QMap>
#include <QString>

#include <optional>

namespace qorv {

class Preferences;

struct SavedTerminalTab {
    QString project;                               // its key
    QString directory;                             // where its shell started
    bool active = false;                           // it was the selected one
    bool operator==(const SavedTerminalTab&) const = default;
};

class Settings {
   public:
    enum class Appearance { system, light, dark };
    enum class Language { system, english, chinese };
    enum class AuthorAvatars { off, letters, github };
    enum class LogDetails { all, message, files };

    static Settings& shared();                     // the program's own; its first use must come before the first shown text
    explicit Settings(Preferences&);               // bad values give the defaults
    Settings(const Settings&) = delete;
    Settings& operator=(const Settings&) = delete;

    // Look and language.
    Observed<Appearance> appearance = Appearance::dark;
    Observed<QString> lightScheme, darkScheme;     // theme keys
    Observed<Language> language = Language::system;
    Observed<double> uiFontSize = 13;              // 11 to 17
    Observed<double> fontSize = 12;                // of code
    Observed<std::optional<QString>> codeFontFamily;
    Observed<double> terminalFontSize = 12;        // 9 to 24
    Observed<std::optional<QString>> terminalFontFamily;

    // The viewer.
    Observed<bool> unified = false;
    Observed<bool> ignoreWhitespace = false;
    Observed<bool> wrapLines = false;
    Observed<bool> scrollIntoNextFile = false;
    Observed<bool> foldUnchanged = false;
    Observed<int> foldContext = 3;                 // lines kept around a change, 0 to 20
    Observed<bool> prominentScrollbars = false;
    Observed<std::optional<double>> diffSplit;     // where the panes meet, as a fraction; none: in the middle
    Observed<QString> markdownFileView = QStringLiteral("rendered");     // "source", "split" or "rendered"
    Observed<QString> markdownDiffView = QStringLiteral("source");
    Observed<bool> markdownWebPictures = false;

    // The regions of a window and their stored lengths.
    Observed<WindowLayout::Preset> layout = WindowLayout::Preset::standard;
    Observed<bool> sidebarVisible = true;
    Observed<bool> listVisible = true;
    Observed<bool> viewerVisible = true;
    Observed<bool> terminalVisible = false;
    Observed<double> sidebarWidth = defaultValue(WindowLayout::SizeKey::sidebarWidth);
    Observed<double> listWidth = defaultValue(WindowLayout::SizeKey::listWidth);
    Observed<double> listHeight = defaultValue(WindowLayout::SizeKey::listHeight);
    Observed<double> terminalHeight = defaultValue(WindowLayout::SizeKey::terminalHeight);
    Observed<double> terminalWidth = defaultValue(WindowLayout::SizeKey::terminalWidth);
    Observed<double> sidebarHeight = defaultValue(WindowLayout::SizeKey::sidebarHeight);
    Observed<double> columnWidth = defaultValue(WindowLayout::SizeKey::columnWidth);

    // Panels; an absent length leaves it to the panel.
    Observed<bool> flatList = false;               // changes without folders
    Observed<bool> projectTabs = false;            // projects as tabs above the window
    Observed<std::optional<double>> projectsHeight;
    Observed<double> commitBoxHeight = 140;
    Observed<double> commitBoxWidth = 380;
    Observed<LogDetails> logDetails = LogDetails::all;
    Observed<double> logDetailsWidth = 460;
    Observed<std::optional<double>> logDetailsHeight;
    Observed<std::optional<double>> logMessageHeight;
    Observed<AuthorAvatars> authorAvatars = AuthorAvatars::github;
    Observed<bool> gitGraphMaximized = false;
    Observed<std::optional<double>> gitGraphBranchesWidth;
    Observed<bool> gitGraphDetails = true;
    Observed<std::optional<double>> gitGraphDetailsWidth;
    Observed<bool> followFile = false;             // the file tree selects the opened file
    Observed<bool> showIgnoredFiles = false;
    Observed<std::optional<QString>> treeOpenApp;  // opens files on a double click in the tree

    // Git and tools.
    Observed<bool> useStagingArea = false;         // commits take the index instead of the ticked files
    Observed<bool> confirmCommitPush = true;
    Observed<int> autoFetchMinutes = 10;           // 0 (never), 5, 10, 30 or 60
    Observed<int> scanDepth = 2;                   // how deep folders are searched for repositories, 1 to 8
    Observed<std::optional<QString>> networkProxy; // may hold a password: show it through `maskPassword`
    Observed<std::optional<ExternalEditor>> editor;
    Observed<std::optional<QString>> aiCommand;
    Observed<std::optional<QString>> terminalShell;
    Observed<std::optional<QList<SavedTerminalTab>>> terminalTabs;       // those to open again at the next start
    Observed<QMap<QString, QMap<QString, bool>>> branchFavorites;        // by project key and branch: set or cleared by the user
    Observed<QMap<QString, QString>> shortcuts;    // the user's own: command id to keymap text

    double size(WindowLayout::SizeKey) const;
    QMap<WindowLayout::SizeKey, double> layoutSizes() const;
    void setSize(double length, WindowLayout::SizeKey);

    void applyAppearance() const;                  // to all windows; `shared` does it after each change

    // Stored at once, takes effect at the next start.
    void setLanguage(Language);
    bool languageNeedsRestart() const;

    static QString title(Appearance);
    static QString title(Language);                // each language in its own words
    static QString title(AuthorAvatars);
    static QString title(LogDetails);

   private:
    template <class Visit>
    void eachPreference(Visit);
    void keepAll();

    Preferences& defaults;
};

}  // namespace qorv

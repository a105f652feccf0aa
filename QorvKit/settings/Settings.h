// Every preference of the user, in groups with a header each. Views that read a field while they are built are built anew when
// it changes. Main thread only.
//
//     settings.viewer.wrapLines.set(!settings.viewer.wrapLines);        // with settings/ViewerSettings.h
//
// That is all: it is stored, in a file written a moment later, and all that obeys the preference follows, in every window.

#pragma once

#include <QString>

#include <memory>

namespace qorv {

class Preferences;
enum class Appearance;
struct ChangesSettings;
struct HistorySettings;
struct LookSettings;
struct ProjectSettings;
struct RegionSettings;
struct TerminalSettings;
struct ToolSettings;
struct ViewerSettings;

class Settings {
    struct Groups;
    const std::unique_ptr<Groups> groups;

   public:
    enum class Language { system, english, chinese };
    enum class AuthorAvatars { off, letters, github };
    enum class LogDetails { all, message, files };

    static Settings& shared();                     // the program's own; its first use must come before the first shown text
    explicit Settings(Preferences&);               // bad values give the defaults
    ~Settings();
    Settings(const Settings&) = delete;
    Settings& operator=(const Settings&) = delete;

    LookSettings& look;
    ViewerSettings& viewer;
    RegionSettings& regions;
    ChangesSettings& changes;
    HistorySettings& history;
    ProjectSettings& projects;
    TerminalSettings& terminals;
    ToolSettings& tools;

    void applyAppearance() const;                  // to all windows; `shared` does it after each change

    // Stored at once, takes effect at the next start.
    void setLanguage(Language);
    bool languageNeedsRestart() const;

    static QString title(Appearance);
    static QString title(Language);                // each language in its own words
    static QString title(AuthorAvatars);
    static QString title(LogDetails);

   private:
    void keepAll();

    Preferences& defaults;
};

}  // namespace qorv

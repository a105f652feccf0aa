// The themes there are, and the active one: a theme for the light appearance and one for the dark. Main thread only.
//
// A theme's key is the id of a built-in one or "custom:" with the name, less ".json", of a file in the themes folder.

#pragma once

#include "platform/tasks/job.h"
#include "platform/tasks/observe.h"
#include "themes/CanvasTheme.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeSpec.h"

#include <array>
#include <optional>

namespace qorv {

class Settings;

struct CustomTheme {
    QString key;
    ThemeSpec spec;
    bool operator==(const CustomTheme&) const = default;
};

class ThemeLibrary {
   public:
    static ThemeLibrary& shared();
    ThemeLibrary(Settings&, const QString& folder);
    ~ThemeLibrary() { reading.cancel(); }
    ThemeLibrary(const ThemeLibrary&) = delete;
    ThemeLibrary& operator=(const ThemeLibrary&) = delete;

    Observed<QString> lightKey, darkKey;
    Observed<ThemeSpec> spec;                      // the active theme: the light side of one key, the dark side of the other
    Observed<int> revision = 0;                    // grows by one with each other `spec`
    Observed<bool> dark = false;                   // the appearance in effect
    Observed<ChromeColors> chrome;                 // of `spec` in that appearance
    Observed<QList<CustomTheme>> customThemes;     // by name

    ThemeSpec theme(const QString& key) const;     // a theme that has gone keeps its colours until the end, if it was chosen
    CanvasTheme canvasTheme(bool dark);

    void setScheme(const QString& key, std::optional<bool> dark);        // for the dark look, the light one or (none) both; saves
    ThemeSpec resolve();                           // what the two keys mean now
    void apply(const ThemeSpec&);                  // announces a change

    bool reloadCustomThemes();                     // true when the active theme changed
    void reloadCustomThemesInBackground();         // whenever the program comes to the front: files may have been edited

    struct Imported {
        QString key, name;
        bool replaced = false;                     // a theme of the same name
    };
    Imported importTheme(const QString& file);     // throws what is wrong, with line and column; then nothing has changed
    QString exportTheme(const QString& file) const;                      // the active one; throws, returns the path written
    void showThemesFolder() const;

   private:
    void recolor();
    void install(const QList<CustomTheme>&);

    Settings& settings;
    const QString folder;
    QMap<QString, ThemeSpec> chosen;               // what the chosen keys meant last
    std::array<std::optional<CanvasTheme>, 2> canvasThemes;              // light and dark, once asked for
    Job reading;                                   // of the folder, in the background
    Listening appearanceListener;
};

// The colours in effect have changed, by another theme or another appearance. For real widgets; views observe `chrome()`.
Signal<>& schemeChanged();

}  // namespace qorv

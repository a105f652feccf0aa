/*
 * Holds the chosen keys, the custom themes read from a folder and the active theme, and tells the
 * rest of the program when colours change. Choosing a scheme and reloading the folder both go
 * through `resolve()`, which turns keys into a theme, and `apply()`, which stores it, renews what
 * is derived from it and then posts `schemeChanged()`. A new appearance leaves the theme alone and
 * only recolours and posts. An import writes its file first and then reloads the folder, so the
 * list mirrors what is on disk.
 */
#include "themes/ThemeLibrary.h"

#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/background.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/appearance.h"
#include "settings/LookSettings.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeFile.h"
#include "themes/ThemeSpec.h"

#include <algorithm>

namespace qorv {

namespace {

const QString customPrefix = QStringLiteral("custom:");
constexpr qint64 largestFile = 1 << 20;            // a theme has some 6,000 bytes

Error unreadable(const QString& reason) { return {fill(say("Couldn't read the file: %1", "无法读取文件：%1"), reason)}; }

// The bytes are kept beside the theme so that an import stores the file as its author wrote it,
// comments included.
struct FoundTheme {
    QByteArray bytes;
    ThemeSpec spec;
};
FoundTheme readTheme(const QString& path) {
    const auto contents = files::read(path, largestFile);
    switch (contents.state) {
        case files::ReadState::Read: break;
        case files::ReadState::Absent: throw unreadable(say("it doesn't exist.", "文件不存在。"));
        case files::ReadState::NotRegular: throw unreadable(say("it is not an ordinary file.", "它不是普通文件。"));
        case files::ReadState::TooLarge: throw unreadable(say("it is too large for a theme.", "它太大了，不可能是主题文件。"));
        case files::ReadState::Failed: throw Error{contents.problem};
    }
    const auto text = decode(contents.bytes, Encoding::Utf8);
    if (!text) throw unreadable(say("it isn't UTF-8 text.", "它不是 UTF-8 文本。"));
    // The file's own name, less its extension, stands in when the text gives no name.
    return {.bytes = contents.bytes, .spec = readThemeFile(*text).spec(stem(path))};
}

// What cannot be read is no theme. Any thread.
std::optional<ThemeSpec> themeIn(const QString& path) {
    try {
        return readTheme(path).spec;
    } catch (const Error&) {
        return {};
    }
}

// A folder that can't be listed counts as empty, and a broken file is left out without hiding the
// others.
QList<CustomTheme> loadCustomThemes(const QString& folder) {
    QList<CustomTheme> themes;
    for (auto& entry : files::list(folder).value_or(std::vector<files::Entry>())) {
        if (entry.name.startsWith(u'.') || lower(extension(entry.name)) != u"json") continue;
        if (auto spec = themeIn(join(folder, entry.name))) themes.append({customPrefix + stem(entry.name), *spec});
    }
    // The key settles ties between equal names. `install` compares whole lists, so a varying order
    // would look like a change.
    std::ranges::sort(themes, {}, [](auto& theme) { return std::pair(lower(theme.spec.name), theme.key); });
    return themes;
}

}  // namespace

Signal<>& schemeChanged() {
    static Signal<> changed;
    return changed;
}

ThemeLibrary& ThemeLibrary::shared() {
    // Made with `new` and not deleted, so it stays usable while the program shuts down.
    static auto& only = *Reader::apart([] { return new ThemeLibrary(Settings::shared(), join(dataFolder(), "Themes")); });
    return only;
}

// Members are initialised in the order of the header, where `customThemes` comes before `settings`
// and `folder`. That works because these names mean the parameters here, not the members.
ThemeLibrary::ThemeLibrary(Settings& settings, const QString& folder)
    : lightKey(settings.look.lightScheme.peek()), darkKey(settings.look.darkScheme.peek()),
      customThemes(loadCustomThemes(folder)), settings(settings), folder(folder) {
    spec.set(resolve());
    recolor();
    // `spec`, `revision` and the cached canvas themes stay valid here, as they cover both
    // appearances.
    appearanceListener = appearanceChanged().listen([this] {
        recolor();
        schemeChanged().post();
    });
}

// Needs `spec` to be set already. Callers post `schemeChanged()` only afterwards, so that
// listeners find the new colours.
void ThemeLibrary::recolor() {
    dark.set(appearance() == Appearance::Dark);
    const ChromeColors colors(dark.peek() ? spec.peek().dark : spec.peek().light);
    chrome.set(colors);
    setWidgetColors({.window = colors.elevated,
                     .field = colors.window,
                     .text = colors.textPrimary,
                     .secondary = colors.textSecondary,
                     .accent = colors.accent,
                     .onAccent = colors.onAccent,
                     .border = colors.border});
}

// A file that has gone falls back to what its key meant when last resolved. A key never resolved,
// say \"custom:Sunset\", gets the default colours under the name Sunset.
ThemeSpec ThemeLibrary::theme(const QString& key) const {
    if (builtInThemes().contains(key)) return builtInThemes()[key];
    const auto custom = std::ranges::find(*customThemes, key, &CustomTheme::key);
    if (custom != customThemes->end()) return custom->spec;
    if (chosen.contains(key)) return chosen[key];
    ThemeSpec missing = builtInThemes()["default"];
    if (key.startsWith(customPrefix)) missing.name = key.sliced(customPrefix.size());
    return missing;
}

ThemeSpec ThemeLibrary::resolve() {
    const QString lightChoice = lightKey.peek(), darkChoice = darkKey.peek();
    const ThemeSpec light = theme(lightChoice), dark = theme(darkChoice);
    // Replaced only after both lookups, because `theme()` may still need the old entries for a
    // file that has gone. Keys no longer chosen are forgotten here.
    chosen = {{lightChoice, light}, {darkChoice, dark}};
    if (lightChoice == darkChoice) return light;
    return {.name = fill("%1 Light + %2 Dark", light.name, dark.name), .light = light.light, .dark = dark.dark};
}

void ThemeLibrary::apply(const ThemeSpec& next) {
    // An equal theme must not raise the revision: `reloadCustomThemes` tells by it whether
    // anything changed.
    if (next == spec.peek()) return;
    spec.set(next);
    revision.set(revision.peek() + 1);
    // The cached entries carry the old colours and the old revision.
    canvasThemes = {};
    recolor();
    schemeChanged().post();
}

CanvasTheme ThemeLibrary::canvasTheme(bool dark) {
    // The flag is the index: 0 for light, 1 for dark. An entry is built at the first request after
    // a change.
    auto& theme = canvasThemes[dark];
    if (!theme) theme.emplace(dark ? spec.peek().dark : spec.peek().light, dark, revision.peek());
    return *theme;
}

void ThemeLibrary::setScheme(const QString& key, std::optional<bool> dark) {
    // An empty `dark` differs from both true and false, so both lines run; true skips this one and
    // false the next.
    if (dark != true) settings.look.lightScheme.set(key);
    if (dark != false) settings.look.darkScheme.set(key);
    lightKey.set(settings.look.lightScheme.peek());
    darkKey.set(settings.look.darkScheme.peek());
    // Comes after the keys are set, since `resolve()` reads them.
    apply(resolve());
}

void ThemeLibrary::install(const QList<CustomTheme>& themes) {
    if (themes == customThemes.peek()) return;
    customThemes.set(themes);
    // The keys are the same but may mean other colours now. If only a theme not in use was edited,
    // `apply` finds nothing to do.
    apply(resolve());
}

bool ThemeLibrary::reloadCustomThemes() {
    reading.cancel();                              // what it brings would be older
    const int before = revision.peek();
    install(loadCustomThemes(folder));
    return revision.peek() != before;
}

void ThemeLibrary::reloadCustomThemesInBackground() {
    // Drops a reading still under way, so that an older list can't replace a newer one.
    reading.cancel();
    reading = spawn([this]() -> Task<> {
        // The folder is copied into the closure, so the background thread doesn't touch this
        // object; `install` runs after the wait, back in the task.
        install(co_await background([folder = folder] { return loadCustomThemes(folder); }));
    });
}

ThemeLibrary::Imported ThemeLibrary::importTheme(const QString& file) {
    // Reads and checks everything before the folder is made or written to, so a bad file leaves no
    // trace.
    const auto [bytes, spec] = readTheme(file);
    files::makeFolders(folder);
    // Different names can give the same file name; only the theme of this very name is replaced.
    const QString wanted = themeFileName(spec.name);
    // If Sunset.json holds a theme named Dusk, importing Sunset moves on to \"Sunset 2\". If it
    // holds one named Sunset, it is overwritten.
    for (int n = 1;; n++) {
        const QString name = n == 1 ? wanted : fill("%1 %2", wanted, n);
        const QString path = join(folder, name + ".json");
        const bool taken = files::info(path).has_value(), same = taken && files::sameItem(file, path);
        if (taken && !same) {
            const auto there = themeIn(path);
            // A file that can't be read as a theme is passed over too, not overwritten.
            if (!there || there->name != spec.name) continue;
        }
        // A file imported from its own place in the folder needs no writing and doesn't count as
        // replaced.
        if (!same) files::writeAtomic(path, bytes);
        // Loads the list at once, so the returned key can be passed to `setScheme` straight away.
        reloadCustomThemes();
        return {.key = customPrefix + name, .name = spec.name, .replaced = taken && !same};
    }
}

QString ThemeLibrary::exportTheme(const QString& file) const {
    // With two different keys chosen, the file joins the light side of one and the dark side of
    // the other under their combined name.
    const QByteArray bytes = themeFileText(spec.peek()).toUtf8();
    if (!extension(file).isEmpty()) {
        files::writeAtomic(file, bytes);
        return file;
    }
    const QString path = file + ".json";          // nobody was asked about this name, so it replaces nothing
    files::createFile(path, bytes);
    return path;
}

void ThemeLibrary::showThemesFolder() const {
    try {
        files::makeFolders(folder);
    } catch (const Error&) {
        // The desktop opens what there is.
    }
    openFolder(folder);
}

}  // namespace qorv

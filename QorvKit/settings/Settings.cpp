/*
 * Loads the user's preferences into observable fields and writes later changes back to the same
 * store. The constructor runs eachPreference with a Loader, then reads by hand the fields whose
 * stored form is special, and last calls keepAll, which runs eachPreference again with a Keeper
 * and adds the special fields. From then on a write to a kept field goes on to Preferences; the
 * language alone is stored by setLanguage instead. The listeners live in Groups beside the fields
 * they refer to. The shared instance also makes the program follow the text size and the
 * appearance.
 */
#include "settings/Settings.h"

#include "platform/drawing/fonts.h"
#include "platform/files/prefs.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "settings/ChangesSettings.h"
#include "settings/HistorySettings.h"
#include "settings/LookSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "settings/ViewerSettings.h"
#include "settings/WindowLayout.h"

#include <algorithm>
#include <array>
#include <climits>
#include <limits>

namespace qorv {

using WindowLayout::SizeKey;

namespace {

struct Words {
    const char *stored, *english, *chinese;
};
// The place in the table is the numeric value of the case, so each table must follow the order of
// its enum. Reordering one without the other changes both the titles and the meaning of what users
// have already stored.
template <class T>
constexpr std::array<Words, 3> words{};            // of each case, in order
template <>
constexpr std::array<Words, 3> words<Appearance>{
    {{"light", "Light", "浅色"}, {"dark", "Dark", "深色"}, {"system", "System", "跟随系统"}}};
template <>
constexpr std::array<Words, 3> words<Settings::Language>{
    {{"system", "System", "跟随系统"}, {"english", "English", "English"}, {"chinese", "简体中文", "简体中文"}}};
template <>
constexpr std::array<Words, 3> words<Settings::AuthorAvatars>{
    {{"off", "Off", "不显示"}, {"letters", "Initials", "首字母"}, {"github", "GitHub", "GitHub 头像"}}};
template <>
constexpr std::array<Words, 3> words<Settings::LogDetails>{
    {{"all", "All", "全部"}, {"message", "Message", "信息"}, {"files", "Files", "文件"}}};

template <class T>
const Words& wordsOf(T value) {
    return words<T>[size_t(value)];
}
template <class T>
QString titleOf(T value) {
    return say(wordsOf(value).english, wordsOf(value).chinese);
}

// What a number is held to when it is read.
struct Held {
    // Without bounds given, the range is infinite and the clamp changes nothing.
    double least = -std::numeric_limits<double>::infinity(), most = std::numeric_limits<double>::infinity();
};
constexpr Held notNegative{.least = 0};

// `Loader` and `Keeper` take the fields in turn with their keys. A missing value, or one of another kind, leaves the default.
class Loader {
   public:
    explicit Loader(const Preferences& stored) : stored(stored) {}

    void operator()(const char* key, Observed<bool>& field) const { take(field, stored.boolean(key)); }
    void operator()(const char* key, Observed<QString>& field) const { take(field, stored.text(key)); }
    void operator()(const char* key, Observed<double>& field, Held held = {}) const { take(field, number(key, held)); }
    // Here the bounds have no default, so each optional length has to name its own when it is
    // visited.
    void operator()(const char* key, Observed<std::optional<double>>& field, Held held) const { take(field, number(key, held)); }
    void operator()(const char* key, Observed<int>& field, Held held = {INT_MIN, INT_MAX}) const {
        // The clamp comes before the narrowing to int, and a double holds every int exactly. With
        // Held{0, 20}, a stored 50 gives 20.
        if (auto value = stored.integer(key)) field.set(int(std::clamp(double(*value), held.least, held.most)));
    }
    void operator()(const char* key, Observed<std::optional<QString>>& field) const {
        // An empty text counts as no choice, so the field keeps its default.
        if (auto text = stored.text(key); text && !text->isEmpty()) field.set(text);
    }
    template <class T>
        requires std::is_enum_v<T>
    void operator()(const char* key, Observed<T>& field) const {
        const auto text = stored.text(key);
        // A word that is not in the table matches nothing, and the default stays. For LogDetails,
        // "files" matches at i = 2 and gives the third case.
        for (size_t i = 0; text && i < words<T>.size(); i++) {
            if (*text == QLatin1String(words<T>[i].stored)) field.set(T(i));
        }
    }

   private:
    // Two type parameters, because an Observed<std::optional<double>> is filled from a plain
    // double as well.
    template <class T, class Value>
    static void take(Observed<T>& field, const std::optional<Value>& value) {
        if (value) field.set(*value);
    }
    std::optional<double> number(const char* key, Held held) const {
        const auto value = stored.number(key);
        return value ? std::optional(std::clamp(*value, held.least, held.most)) : std::nullopt;
    }

    const Preferences& stored;
};

// Stores a field now and whenever it is written.
template <class T>
Listening keep(Observed<T>& field, std::function<void(const T&)> store) {
    // Storing at once writes defaults and corrected values too. So a field must have been loaded
    // before it is kept, or its default would replace what the user had stored. The handler holds
    // the field by reference, so the field has to outlive the Listening.
    store(field.peek());
    return field.onWrite([&field, store = std::move(store)](const T&) { store(field.peek()); });
}

class Keeper {
   public:
    Keeper(Preferences& stored, std::vector<Listening>& keeping) : stored(stored), keeping(keeping) {}

    // The bounds are accepted only so that the same visit calls fit Loader and Keeper; nothing is
    // clamped on the way out. A uiFontSize set to 20 is stored as 20 and becomes 17 when it is
    // next loaded.
    template <class T>
    void operator()(const char* key, Observed<T>& field, Held = {}) const {
        // Captures the Preferences and not this Keeper, which is a local of keepAll and long gone
        // when a field is written. The key is kept as a bare pointer, so it must be a string
        // literal.
        keeping.push_back(keep<T>(field, [&stored = stored, key](const T& value) {
            if constexpr (std::is_enum_v<T>) {
                stored.set(key, QLatin1String(wordsOf(value).stored));
            } else {
                stored.set(key, value);
            }
        }));
    }

   private:
    Preferences& stored;
    std::vector<Listening>& keeping;
};

std::optional<QString> nonEmpty(std::optional<QString> text) { return text && !text->isEmpty() ? text : std::nullopt; }

// Once one theme served both appearances; later a terminal was placed apart from the layout.
QString readScheme(const Preferences& stored, const char* key) {
    // For a user who has only the older "colorScheme", both appearances start with that theme.
    // keepAll then stores it under both newer keys, and from there the two can differ.
    if (auto scheme = nonEmpty(stored.text(key))) return *scheme;
    return nonEmpty(stored.text("colorScheme")).value_or("default");
}
WindowLayout::Preset readLayout(const Preferences& stored) {
    // A known "layout" wins. The older "terminalPlacement" counts only without one: "fullWidth"
    // gives terminalBottom, anything else standard.
    if (auto preset = WindowLayout::presetNamed(stored.text("layout").value_or(""))) return *preset;
    return stored.text("terminalPlacement") == u"fullWidth" ? WindowLayout::Preset::terminalBottom
                                                            : WindowLayout::Preset::standard;
}

// The command decides: a name without a command gives no editor, while a command without a name
// gives one with an empty name.
std::optional<ExternalEditor> readEditor(const Preferences& stored) {
    const auto command = nonEmpty(stored.text("editorCommand"));
    if (!command) return {};
    return ExternalEditor{.name = stored.text("editorName").value_or(""), .command = *command};
}

// Lists and maps out of JSON. A single value of another kind makes the whole of it unusable.
std::optional<QString> valueOf(const QJsonValue& json, QString) {
    // The second parameter of each valueOf only selects the overload by its type; its value is
    // ignored. Those for single values must stand above the templates, which would not find them
    // otherwise, as QString and bool bring no lookup in this namespace.
    return json.isString() ? std::optional(json.toString()) : std::nullopt;
}
std::optional<bool> valueOf(const QJsonValue& json, bool) {
    return json.isBool() ? std::optional(json.toBool()) : std::nullopt;
}
std::optional<QJsonObject> valueOf(const QJsonValue& json, QJsonObject) {
    return json.isObject() ? std::optional(json.toObject()) : std::nullopt;
}
template <class T>
std::optional<QMap<QString, T>> valueOf(const QJsonValue& json, const QMap<QString, T>&) {
    // Calls itself for nested maps, so one bad value deep down spoils the whole: in {"p": {"main":
    // true, "dev": 1}} the 1 is no bool, the inner map fails, and with it the outer one.
    QMap<QString, T> map;
    const QJsonObject object = json.toObject();
    for (auto at = object.begin(); at != object.end(); ++at) {
        const auto value = valueOf(at.value(), T());
        if (!value) return {};
        map.insert(at.key(), *value);
    }
    // toObject gives an empty object for any other kind of value, so only this check tells {} (an
    // empty map) from a list or null (none).
    return json.isObject() ? std::optional(map) : std::nullopt;
}
// None means that the list is missing or has an element of another kind; a stored empty list gives
// an empty one.
template <class T>
std::optional<QList<T>> listOf(const std::optional<QJsonArray>& json) {
    QList<T> list;
    for (const QJsonValue& element : json.value_or(QJsonArray())) {
        const auto value = valueOf(element, T());
        if (!value) return {};
        list.append(*value);
    }
    return json ? std::optional(list) : std::nullopt;
}
// Unlike listOf, gives an empty map for a missing dictionary as well as for an unusable one, so
// callers cannot tell the two apart.
template <class T>
T mapOf(const std::optional<QJsonObject>& json) {
    return valueOf(json.value_or(QJsonObject()), T()).value_or(T());
}

QJsonValue jsonOf(const QString& text) { return text; }
QJsonValue jsonOf(bool value) { return value; }
template <class T>
QJsonValue jsonOf(const QMap<QString, T>& map) {
    QJsonObject object;
    for (auto at = map.begin(); at != map.end(); ++at) object.insert(at.key(), jsonOf(at.value()));
    return object;
}

// Strict about the list, lenient about its tabs: an element that is no object gives none for the
// whole, but an object without a text for project or directory is only skipped. A missing "active"
// reads as false.
std::optional<QList<SavedTerminalTab>> readTerminalTabs(const Preferences& stored) {
    const auto list = listOf<QJsonObject>(stored.list("terminalTabs"));
    if (!list) return {};
    QList<SavedTerminalTab> tabs;
    for (const QJsonObject& tab : *list) {
        const QJsonValue project = tab["project"], directory = tab["directory"];
        if (!project.isString() || !directory.isString()) continue;
        tabs.append({.project = project.toString(), .directory = directory.toString(), .active = tab["active"].toBool()});
    }
    return tabs;
}
QJsonArray jsonOf(const QList<SavedTerminalTab>& tabs) {
    QJsonArray list;
    for (auto& tab : tabs) {
        list.append(QJsonObject{{"project", tab.project}, {"directory", tab.directory}, {"active", tab.active}});
    }
    return list;
}

// The system's own name for an application's order of languages.
constexpr const char* languageKey = "AppleLanguages";

Settings::Language readLanguage(const Preferences& stored) {
    const auto languages = listOf<QString>(stored.list(languageKey));
    if (!languages || languages->isEmpty()) return Settings::Language::system;
    // Only the first language counts, and the program has two: "zh-Hans" and "zh-Hant" give
    // chinese, "en" but also "fr" give english.
    return languages->first().startsWith(u"zh") ? Settings::Language::chinese : Settings::Language::english;
}

// Indexed by the numeric value of a SizeKey, so the order here must be that of the enum. One entry
// too many does not compile, but one too few leaves a null member pointer at the end, which size()
// and setSize() would follow.
constexpr std::array<Observed<double> RegionSettings::*, WindowLayout::sizeKeys.size()> lengths{
    &RegionSettings::sidebarWidth,  &RegionSettings::listWidth,     &RegionSettings::listHeight, &RegionSettings::terminalHeight,
    &RegionSettings::terminalWidth, &RegionSettings::sidebarHeight, &RegionSettings::columnWidth};

}  // namespace

namespace {

// The program's own preferences, two of which rule all that is shown.
struct ProgramSettings {
    Settings settings{preferences()};
    // Both readers refer to settings, which is declared first and so is built before them.
    Reader size{[this] { followSize(); }}, look{[this] { followLook(); }};

    ProgramSettings() {
        const auto language = settings.look.language.peek();
        // For Language::system nothing is set here, and the choice stays with the platform's text
        // code.
        if (language != Settings::Language::system) setUsesChinese(language == Settings::Language::chinese);
        followSize();
        look.track([this] { settings.look.appearance.get(); });     // the start of the program applies it
    }
    void followSize() {
        // Each run tracks the size anew and hands the value on, so the constructor can use the
        // same method for the first time and the reader for later changes.
        setInterfaceSize(size.track([this] { return settings.look.uiFontSize.get(); }));
    }
    void followLook() {
        // Tracks again before applying; the constructor does only the tracking, without the
        // applying.
        look.track([this] { settings.look.appearance.get(); });
        settings.applyAppearance();
    }
};

}  // namespace

Settings& Settings::shared() {
    // Built on the first call and never deleted, so the reference stays valid to the end of the
    // process and no destructor runs at exit.
    static auto& only = Reader::apart([]() -> ProgramSettings& { return *new ProgramSettings; });
    return only.settings;
}

namespace {

// Those whose stored form needs no more than their type and limits. The names count each group's fields: a new one does not
// compile until it is stored here.
template <class Visit>
void eachPreference(LookSettings& group, const Visit& visit) {
    // These names bind by position, not by name, so they must follow the order of declaration in
    // the struct. Swapping two of one type, such as sidebarWidth and listWidth in the regions,
    // compiles and stores each under the other's key. A name alone stores nothing either: a field
    // also needs a visit below, or a reader in the constructor and a keeper in keepAll, as both
    // schemes have.
    auto& [appearance, lightScheme, darkScheme, language, uiFontSize] = group;
    visit("appearance", appearance);
    visit("uiFontSize", uiFontSize, Held{11, 17});
}

template <class Visit>
void eachPreference(ViewerSettings& group, const Visit& visit) {
    auto& [fontSize, codeFontFamily, unified, ignoreWhitespace, wrapLines, scrollIntoNextFile, foldUnchanged, foldContext,
           prominentScrollbars, diffSplit, markdownFileView, markdownDiffView, markdownWebPictures] = group;
    visit("fontSize", fontSize, Held{4, 96});
    visit("codeFontFamily", codeFontFamily);
    visit("unified", unified);
    visit("ignoreWhitespace", ignoreWhitespace);
    visit("wrapLines", wrapLines);
    visit("scrollIntoNextFile", scrollIntoNextFile);
    visit("foldUnchanged", foldUnchanged);
    visit("foldContext", foldContext, Held{0, 20});
    visit("prominentScrollbars", prominentScrollbars);
    visit("diffSplit", diffSplit, Held{0.05, 0.95});
    visit("markdownFileView", markdownFileView);
    visit("markdownDiffView", markdownDiffView);
    visit("markdownWebPictures", markdownWebPictures);
}

template <class Visit>
void eachPreference(RegionSettings& group, const Visit& visit) {
    // The layout is named but not visited, since it has an older form to fall back on: readLayout
    // and keepAll handle it.
    auto& [layout, sidebarVisible, listVisible, viewerVisible, terminalVisible, sidebarWidth, listWidth, listHeight,
           terminalHeight, terminalWidth, sidebarHeight, columnWidth] = group;
    visit("sidebarVisible", sidebarVisible);
    visit("listVisible", listVisible);
    visit("viewerVisible", viewerVisible);
    visit("terminalVisible", terminalVisible);
    // The raw lengths, before growth() is applied. They are read without bounds.
    visit("sidebarWidth", sidebarWidth);
    visit("listWidth", listWidth);
    visit("listHeight", listHeight);
    visit("terminalHeight", terminalHeight);
    visit("terminalWidth", terminalWidth);
    visit("sidebarHeight", sidebarHeight);
    visit("columnWidth", columnWidth);
}

template <class Visit>
void eachPreference(ChangesSettings& group, const Visit& visit) {
    auto& [flatList, useStagingArea, confirmCommitPush, commitBoxHeight, commitBoxWidth] = group;
    visit("flatList", flatList);
    visit("commitBoxHeight", commitBoxHeight, Held{96, 640});
    visit("commitBoxWidth", commitBoxWidth);
    visit("useStagingArea", useStagingArea);
    visit("confirmCommitPush", confirmCommitPush);
}

template <class Visit>
void eachPreference(HistorySettings& group, const Visit& visit) {
    auto& [logDetails, logDetailsWidth, logDetailsHeight, logMessageHeight, authorAvatars, gitGraphMaximized,
           gitGraphBranchesWidth, gitGraphDetails, gitGraphDetailsWidth, branchFavorites] = group;
    visit("logDetails", logDetails);
    visit("logDetailsWidth", logDetailsWidth);
    visit("logDetailsHeight", logDetailsHeight, notNegative);
    visit("logMessageHeight", logMessageHeight, notNegative);
    visit("authorAvatars", authorAvatars);
    visit("gitGraphMaximized", gitGraphMaximized);
    visit("gitGraphBranchesWidth", gitGraphBranchesWidth, notNegative);
    visit("gitGraphDetails", gitGraphDetails);
    visit("gitGraphDetailsWidth", gitGraphDetailsWidth, notNegative);
}

template <class Visit>
void eachPreference(ProjectSettings& group, const Visit& visit) {
    auto& [projectTabs, projectsHeight, scanDepth, followFile, showIgnoredFiles, treeOpenApp] = group;
    visit("projectTabs", projectTabs);
    visit("projectsHeight", projectsHeight, notNegative);
    visit("followFile", followFile);
    visit("showIgnoredFiles", showIgnoredFiles);
    visit("treeOpenApp", treeOpenApp);
    // Visited without bounds, because the constructor answers a depth out of range with the
    // default and not with the nearest limit.
    visit("scanDepth", scanDepth);
}

template <class Visit>
void eachPreference(TerminalSettings& group, const Visit& visit) {
    // terminalTabs is a list of objects, which neither visitor can treat by type alone;
    // readTerminalTabs and keepAll do it.
    auto& [terminalFontSize, terminalFontFamily, terminalShell, terminalTabs] = group;
    visit("terminalFontSize", terminalFontSize, Held{9, 24});
    visit("terminalFontFamily", terminalFontFamily);
    visit("terminalShell", terminalShell);
}

template <class Visit>
void eachPreference(ToolSettings& group, const Visit& visit) {
    auto& [autoFetchMinutes, networkProxy, editor, aiCommand, shortcuts] = group;
    visit("autoFetchMinutes", autoFetchMinutes);
    visit("networkProxy", networkProxy);
    visit("aiCommand", aiCommand);
}

// Loading and storing both go through this one list, so a key cannot differ between the two.
template <class Visit>
void eachPreference(Settings& settings, const Visit& visit) {
    eachPreference(settings.look, visit);
    eachPreference(settings.viewer, visit);
    eachPreference(settings.regions, visit);
    eachPreference(settings.changes, visit);
    eachPreference(settings.history, visit);
    eachPreference(settings.projects, visit);
    eachPreference(settings.terminals, visit);
    eachPreference(settings.tools, visit);
}

}  // namespace

struct Settings::Groups {
    LookSettings look;
    ViewerSettings viewer;
    RegionSettings regions;
    ChangesSettings changes;
    HistorySettings history;
    ProjectSettings projects;
    TerminalSettings terminals;
    ToolSettings tools;
    // Must stay the last member: members are destroyed in reverse order, so the listeners go
    // before the fields that their handlers refer to.
    std::vector<Listening> keeping;                // of them all in the file
};

// The references can be bound to *groups only because groups is declared before them in the class;
// members are initialized in the order of declaration, whatever the order here.
Settings::Settings(Preferences& stored)
    : groups(std::make_unique<Groups>()), look(groups->look), viewer(groups->viewer), regions(groups->regions),
      changes(groups->changes), history(groups->history), projects(groups->projects), terminals(groups->terminals),
      tools(groups->tools), defaults(stored) {
    eachPreference(*this, Loader(stored));
    // Only these intervals are accepted, and others fall back instead of being rounded: a stored 7
    // gives 10. Likewise a scan depth of 12 gives 2, not 8.
    if (!QList{0, 5, 10, 30, 60}.contains(tools.autoFetchMinutes.peek())) tools.autoFetchMinutes.set(10);
    if (projects.scanDepth.peek() < 1 || projects.scanDepth.peek() > 8) projects.scanDepth.set(2);

    look.language.set(readLanguage(stored));
    look.lightScheme.set(readScheme(stored, "lightColorScheme"));
    look.darkScheme.set(readScheme(stored, "darkColorScheme"));
    regions.layout.set(readLayout(stored));
    tools.editor.set(readEditor(stored));
    terminals.terminalTabs.set(readTerminalTabs(stored));
    history.branchFavorites.set(mapOf<QMap<QString, QMap<QString, bool>>>(stored.dictionary("branchFavorites")));
    tools.shortcuts.set(mapOf<QMap<QString, QString>>(stored.dictionary("shortcuts")));
    // Must come last. It stores every kept field at once and removes older keys that the readers
    // above still need.
    keepAll();
}

// Defaulted here and not in the header, because the unique_ptr can delete Groups only where that
// type is complete.
Settings::~Settings() = default;

void Settings::keepAll() {
    std::vector<Listening>& keeping = groups->keeping;
    const Keeper keeper(defaults, keeping);
    eachPreference(*this, keeper);
    keeper("lightColorScheme", look.lightScheme);
    keeper("darkColorScheme", look.darkScheme);
    // Stored by its own name, which presetNamed turns back into a preset; the Keeper would look
    // for a table of words that presets do not have.
    keeping.push_back(
        keep<WindowLayout::Preset>(regions.layout, [this](auto preset) { defaults.set("layout", WindowLayout::name(preset)); }));
    // Safe to drop only now: readLayout has taken the older placement into account and the line
    // above has stored the result as "layout". Removed earlier, a full-width terminal would come
    // back as the standard layout.
    defaults.remove("terminalPlacement");
    defaults.remove("terminalUnderDiff");
    // One field, two keys: both are written on each change, so a name never stays behind with the
    // command of another editor.
    keeping.push_back(keep<std::optional<ExternalEditor>>(tools.editor, [this](const auto& editor) {
        defaults.set("editorName", editor ? std::optional(editor->name) : std::nullopt);
        defaults.set("editorCommand", editor ? std::optional(editor->command) : std::nullopt);
    }));
    keeping.push_back(keep<std::optional<QList<SavedTerminalTab>>>(terminals.terminalTabs, [this](const auto& tabs) {
        if (tabs) defaults.set("terminalTabs", jsonOf(*tabs));       // none: leaves what cannot be read
    }));
    const auto keepMap = [&]<class T>(const char* key, Observed<T>& map) {
        // Captures this and the key by value, since the handler outlives both keepMap and the
        // locals of keepAll.
        keeping.push_back(keep<T>(map, [this, key](const T& value) { defaults.set(key, jsonOf(value)); }));
    };
    keepMap("branchFavorites", history.branchFavorites);
    keepMap("shortcuts", tools.shortcuts);
}

// Regions full of text are kept as large as they would be at the usual text size, and grow with it where the code gives way.
static double growth(SizeKey key) { return WindowLayout::growsWithText(key) ? pt(1) : 1; }

// The inverse of setSize. With pt(1) at 1.5, a growing region stored as 200 is shown at 300, and
// setSize(300) stores 200 again. Both must use the same growth, or a region would drift each time
// its shown size is written back.
double RegionSettings::size(SizeKey key) const { return (this->*lengths[size_t(key)]).get() * growth(key); }

QMap<SizeKey, double> RegionSettings::sizes() const {
    QMap<SizeKey, double> sizes;
    for (SizeKey key : WindowLayout::sizeKeys) sizes.insert(key, size(key));
    return sizes;
}

void RegionSettings::setSize(double length, SizeKey key) { (this->*lengths[size_t(key)]).set(length / growth(key)); }

void Settings::applyAppearance() const { setAppearance(*look.appearance); }

void Settings::setLanguage(Language chosen) {
    // Changes the field and the stored choice but not the language in use, which is why
    // languageNeedsRestart can differ from before.
    look.language.set(chosen);
    switch (chosen) {
        // Without the key readLanguage gives system again; the two values below read back as
        // english and chinese in the same way.
        case Language::system: return defaults.remove(languageKey);
        case Language::english: return defaults.set(languageKey, QJsonArray{"en"});
        case Language::chinese: return defaults.set(languageKey, QJsonArray{"zh-Hans"});
    }
}

bool Settings::languageNeedsRestart() const {
    // Compares the outcome and not the setting: going from system to chinese needs no restart
    // where the program already shows Chinese, and choosing the old language again takes the need
    // away.
    const bool wanted = *look.language == Language::system ? prefersChinese() : *look.language == Language::chinese;
    return wanted != usesChinese();
}

QString Settings::title(Appearance value) { return titleOf(value); }
QString Settings::title(Language value) { return titleOf(value); }
QString Settings::title(AuthorAvatars value) { return titleOf(value); }
QString Settings::title(LogDetails value) { return titleOf(value); }

}  // namespace qorv

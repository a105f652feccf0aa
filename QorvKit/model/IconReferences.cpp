/*
 * Collects the icon paths written in a project's manifests, build files and web pages, and turns
 * them into paths of existing files below the folder. The readers get text or JSON from the
 * manifest helpers, which give something empty on failure, so a missing file simply yields no
 * icons. What they pick out goes through `resolve`, web references by way of `resolveWeb`, which
 * tries several bases. Results stay in reading order and may contain repeats, which the search
 * drops later.
 */
#include "model/IconReferences.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/json.h"
#include "platform/text/numbers.h"
#include "platform/text/pattern.h"

#include <algorithm>

namespace qorv {

namespace {

// Anything may stand behind such a name in a cloned repository: a device, a pipe, a file without end.
std::optional<QByteArray> manifest(const QString& folder, const QString& path) {
    // Any state other than `Read` counts as no manifest, so a missing file and a failed reading
    // look the same to the callers.
    auto contents = files::read(join(folder, path), 1024 * 1024);
    if (contents.state != files::ReadState::Read) return {};
    return std::move(contents.bytes);
}

QString manifestText(const QString& folder, const QString& path) {
    return decode(manifest(folder, path).value_or(QByteArray()), Encoding::Utf8).value_or(QString());
}

// Bytes that are no JSON, or JSON whose top is no object, give an empty object. Lookups in it
// yield undefined values, and these turn into empty strings and objects, so callers can chain them
// unchecked.
QJsonObject manifestObject(const QString& folder, const QString& path) {
    const auto bytes = manifest(folder, path);
    return bytes ? readLooseJson(*bytes).value_or(QJsonValue()).toObject() : QJsonObject();
}

std::optional<QString> firstGroup(const Pattern& pattern, const QString& text) {
    const auto match = pattern.first(text);
    if (!match || match->size() < 2) return {};
    return text.sliced(match->at(1).at, match->at(1).length).trimmed();
}

// Expressions here must stay linear, whatever the text: none may scan the same characters again from each of many starts.
Pattern expression(const char* text) { return Pattern::make(text, {.ignoreCase = true}); }

// The file that a reference from a file in `base` means, if it exists.
QStringList resolve(const QString& reference, const QString& base, const QString& folder) {
    // Works on names alone, before the disk is asked: "../img/a.png" from "web/" becomes
    // "img/a.png". Empty parts are skipped, so a leading "/" has no meaning here and the path
    // still starts at `base`. Backslashes count as separators, as project files from Windows have
    // them.
    QStringList path = base.split('/', Qt::SkipEmptyParts);
    for (const QString& name : QString(reference).replace('\\', '/').split('/', Qt::SkipEmptyParts)) {
        if (name == ".") continue;
        if (name != "..") {
            path += name;
        } else if (path.isEmpty()) {
            // A step above the folder gives up the whole reference. This keeps results inside the
            // repository, so it must not be softened to ignoring the step.
            return {};
        } else {
            path.removeLast();
        }
    }
    const QString file = path.join('/');
    return files::isFile(join(folder, file)) ? QStringList(file) : QStringList();
}

// Keeps the final "/", and gives "" for a file at the top: the form in which bases are passed
// around here.
QString folderWith(const QString& path) { return path.first(path.lastIndexOf('/') + 1); }

// ------------------------------------------------------------------------------------------------------------- Manifests

QStringList mobileIcons(const QString& folder) {
    QStringList found;
    for (const char* name : {"app.json", "app.config.json"}) {
        const QJsonObject object = manifestObject(folder, name);
        // The settings may be wrapped in "expo" or stand at the top; a wrapper that is no object
        // is ignored.
        const QJsonValue inner = object["expo"];
        found += resolve((inner.isObject() ? inner.toObject() : object)["icon"].toString(), "", folder);
    }
    return found;
}

QStringList packageIcons(const QString& folder) {
    const QJsonObject package = manifestObject(folder, "package.json");
    QStringList found;
    // The top-level "icon" counts only for an extension of the editor, which "engines" reveals.
    // The one under "build" is read for any package.
    if (package["engines"].toObject().contains("vscode")) found += resolve(package["icon"].toString(), "", folder);
    return found + resolve(package["build"].toObject()["icon"].toString(), "", folder);
}

// The texts of an object such as {"16": "small.png", "128": "large.png"}, the largest first.
QStringList bySize(const QJsonObject& icons) {
    QList<std::pair<qint64, QString>> sized;
    for (auto icon = icons.begin(); icon != icons.end(); ++icon) {
        // One value that is no text discards the whole object, not just its entry.
        if (!icon->isString()) return {};
        // Negated, so that the ascending sort puts the largest first: "16" and "128" become -16
        // and -128. A key that is no number becomes 0 and goes last.
        sized.append({-parseInt(icon.key()).value_or(0), icon->toString()});
    }
    std::ranges::stable_sort(sized, {}, &std::pair<qint64, QString>::first);
    QStringList references;
    for (const auto& [size, reference] : sized) references += reference;
    return references;
}

QStringList browserExtensionIcons(const QString& folder) {
    QStringList found;
    for (const QString base : {"", "src/", "public/", "extension/", "app/", "static/"}) {
        const QJsonObject extension = manifestObject(folder, base + "manifest.json");
        // This key tells an extension's manifest from a web application's of the same file name.
        // `webManifestIcons` makes the opposite test, so no manifest is read as both.
        if (!extension.contains("manifest_version")) continue;
        QStringList references = bySize(extension["icons"].toObject());
        for (const char* action : {"action", "browser_action", "page_action"}) {
            const QJsonValue icon = extension[QLatin1String(action)].toObject()["default_icon"];
            references += icon.isString() ? QStringList(icon.toString()) : bySize(icon.toObject());
        }
        for (const QString& reference : references) {
            found += resolve(reference, base, folder);
            // A manifest in another folder may name files that stand in "public/". For that base
            // itself the second try would only repeat the first.
            if (base != "public/") found += resolve(reference, "public/", folder);
        }
    }
    return found;
}

// Icons named by one line of text files that may stand at the top or one folder below.
QStringList namedIn(const QString& pattern, const Pattern& line, const QString& folder, IconPatterns& patterns) {
    QStringList found;
    for (const QString& path : patterns.files("{,*/}" + pattern)) {
        // Takes the first match in each file, and resolves it from the folder of that file, not
        // from the top.
        if (const auto reference = firstGroup(line, manifestText(folder, path)))
            found += resolve(*reference, folderWith(path), folder);
    }
    return found;
}

// ------------------------------------------------------------------------------------------------------------- Web pages

QStringList resolveWeb(QString reference, const QString& base, const QString& folder) {
    // "%PUBLIC_URL%/logo192.png?v=2" becomes "/logo192.png": placeholder, query and fragment are
    // no part of a file's name.
    reference = reference.remove("%PUBLIC_URL%").split('?').first().split('#').first();
    bool isElsewhere = reference.contains("://") || reference.startsWith("//") || reference.startsWith("data:");
    bool isTemplate = reference.contains('{');
    if (reference.isEmpty() || isElsewhere || isTemplate) return {};

    QStringList bases = {base};
    if (reference.startsWith('/')) {
        // The root of a site can be one of several folders. For "/a.png" in "client/index.html"
        // these are tried: client/public/a.png, public/a.png, static/a.png, client/a.png and
        // a.png.
        bases = {base + "public/", "public/", "static/", base, ""};
    } else if (base.isEmpty()) {
        bases += "public/";
    }
    QStringList found;
    for (const QString& possible : bases) found += resolve(reference, possible, folder);
    return found;
}

QStringList linkedIcons(const QString& page, const QString& base, const QString& folder) {
    static const Pattern relation = expression(R"(\brel\s*=\s*["']([^"']+)["'])"),
                         address = expression(R"(\bhref\s*=\s*["']([^"']+)["'])");
    static const QSet<QString> icons = {"icon", "apple-touch-icon", "apple-touch-icon-precomposed"};
    QStringList found;
    qsizetype end = 0;
    for (qsizetype at; (at = page.indexOf("<link", end, Qt::CaseInsensitive)) >= 0;) {
        // Cutting out one tag keeps `rel` and `href` of the same link together. The next search
        // starts at this ">", so the loop always advances; an unclosed tag ends it.
        end = page.indexOf('>', at);
        if (end < 0) break;
        const QString tag = page.sliced(at, end - at);
        const QStringList words = lower(firstGroup(relation, tag).value_or(QString())).split(' ');
        // Whole words are compared: "shortcut icon" passes because of its second word, "mask-icon"
        // does not.
        if (std::ranges::none_of(words, [](const QString& word) { return icons.contains(word); })) continue;
        found += resolveWeb(firstGroup(address, tag).value_or(QString()), base, folder);
    }
    return found;
}

QStringList webManifestIcons(const QJsonObject& manifest, const QString& base, const QString& folder) {
    if (manifest.contains("manifest_version")) return {};          // a browser extension's
    QStringList found;
    for (const QJsonValue icon : manifest["icons"].toArray()) found += resolveWeb(icon["src"].toString(), base, folder);
    return found;
}

}  // namespace

QStringList manifestIcons(const QString& folder, IconPatterns& patterns) {
    static const Pattern godot = expression(R"~(config/icon\s*=\s*"res://([^"]+)")~");
    static const Pattern dotNet = expression("<ApplicationIcon>([^<]+)</ApplicationIcon>");
    // Only blanks may precede the key on its line, so a line commented out with "#" does not
    // match. The value ends at a quote, a "#" or the line's end, and `firstGroup` trims what is
    // left.
    static const Pattern flutter = expression(R"((?m)^[ \t]*image_path(?:_android|_ios)?\s*:\s*["']?([^"'#\n]+))");
    QStringList found = mobileIcons(folder) + packageIcons(folder) + browserExtensionIcons(folder);
    found += namedIn("project.godot", godot, folder, patterns);
    found += namedIn("*.csproj", dotNet, folder, patterns);
    found += resolve(firstGroup(flutter, manifestText(folder, "pubspec.yaml")).value_or(QString()), "", folder);
    return found;
}

QStringList webIcons(const QString& folder) {
    QStringList found;
    for (const QString base : {"", "public/", "src/", "web/", "app/", "static/", "www/", "wwwroot/", "client/", "frontend/"}) {
        checkStop();
        found += linkedIcons(manifestText(folder, base + "index.html"), base, folder);
    }
    for (const QString base : {"", "public/", "static/", "web/", "src/", "app/", "www/", "wwwroot/"}) {
        for (const char* name : {"manifest.json", "site.webmanifest", "manifest.webmanifest"}) {
            checkStop();
            found += webManifestIcons(manifestObject(folder, base + name), base, folder);
        }
    }
    return found;
}

}  // namespace qorv

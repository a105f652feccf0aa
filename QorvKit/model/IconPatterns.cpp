/*
 * Finds the files below a root folder that fit path patterns, and holds the tiers of patterns that
 * tell where icons stand. A pattern is put in lower case and cut into a folder part and a name
 * part, whose braces are expanded separately. The folder part is walked name by name from the
 * root, and the name part is tried only in folders that were reached. Directory listings are
 * cached in the object, so many patterns share one reading of a folder. Different patterns may
 * give the same path again.
 */
#include "model/IconPatterns.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"

#include <QSet>

#include <algorithm>

namespace qorv {

// A tier's index is its rank, and `applicationTier` and `webTier` are indexes into this list:
// Tauri stands at 1, web sites at 5. Whoever adds, removes or moves a tier must adapt these
// constants, or the icons named by manifests and web pages get the wrong rank.
const QList<QStringList>& iconTiers() {
    static const QList<QStringList> tiers = {
        // Chosen by the user in an editor
        {".idea/icon.{svg,png}"},
        // Tauri
        {"src-tauri/icons/{128x128@2x,icon,128x128,Square310x310Logo,Square150x150Logo,32x32}.png",
         "src-tauri/icons/icon.{ico,icns}"},
        // Applications for Android, .NET, Apple's systems, Electron, Windows and Linux; plug-ins and browser extensions
        {"{,*/,android/*/}src/main/res/mipmap-*/ic_launcher.{png,webp}",
         "*/src/androidMain/res/mipmap-*/ic_launcher.{png,webp}",
         "{,*/}res/{mipmap,drawable}-*/{ic_launcher,icon}.png",
         "*/Resources/{mipmap,drawable}-*/{ic_launcher,icon,appicon}.png",
         "{,*/,*/*/,ios/App/App/,Sources/*/Resources/}*.xcassets/AppIcon*.appiconset/*.{png,jpg}",
         "{,*/,Resources/,*/Resources/,resources/,build/,assets/,icons/}*.icns",
         "{build,buildResources,resources,build/icons,electron/resources,electron/assets}/{icon,512x512,256x256}.{png,ico}",
         "{,*/}Assets/{Square150x150Logo,Square310x310Logo,Square44x44Logo,StoreLogo}*.png",
         "{,data/,share/,resources/,res/,assets/,packaging/,dist/linux/}icons/hicolor/*/apps/*.{svg,png}",
         "src/main/resources/META-INF/pluginIcon.svg",
         "{,public/,src/,extension/,assets/}icons/{icon128,icon-128,icon_128,128,icon512,icon-512,icon48,icon-48}.png"},
        // Round launcher icons, which show less
        {"{,*/,android/*/}src/main/res/mipmap-*/ic_launcher_round.{png,webp}",
         "*/src/androidMain/res/mipmap-*/ic_launcher_round.{png,webp}"},
        // Any application
        {"{,assets/,assets/icon/,assets/icons/,assets/images/,resources/,res/,images/,img/,icons/,icon/,media/,art/,branding/,"
         "data/,src/assets/,app/}{icon,app-icon,app_icon,appicon,$name,$name-icon,$name_icon}.{png,svg,ico,icns,webp}",
         "{,assets/,resources/,res/}{app,main}.ico"},
        // Web sites
        {"{,public/,public/images/,public/img/,public/icons/,public/assets/,public/static/,static/,static/img/,static/images/,"
         "static/icons/,src/,src/assets/,src/app/,src/static/,src/public/,app/,app/assets/images/,web/,web/icons/,www/,"
         "wwwroot/,assets/,docs/,docs/public/,docs/static/img/,website/static/img/,site/,public_html/,"
         "src/main/resources/static/,src/main/webapp/,priv/static/,priv/static/images/,resources/public/,*/public/,"
         "apps/*/public/,packages/*/public/}"
         "{apple-touch-icon,apple-touch-icon-precomposed,apple-touch-icon-180x180,apple-icon,icon,android-chrome-512x512,"
         "android-chrome-192x192,icon-512,icon-512x512,icon-192,icon-192x192,pwa-512x512,pwa-192x192,logo512,logo192,favicon,"
         "favicon-96x96,favicon-32x32,mstile-150x150}.{png,svg,ico}"},
        // Logos
        {"{,assets/,assets/images/,assets/img/,assets/logo/,images/,img/,res/,resources/,media/,art/,artwork/,branding/,"
         "brand/,logo/,logos/,design/,docs/,docs/images/,docs/img/,docs/assets/,docs/static/,doc/,doc/images/,.github/,"
         ".github/images/,.github/assets/,static/,public/,src/assets/}"
         "{logo,logo-square,logo_square,icon,$name,$name-logo,$name_logo,logo-$name,logo_$name,$name-icon,$name_icon}"
         ".{png,svg,webp,ico}"},
    };
    return tiers;
}

// Replaces the first pair of braces by each choice and leaves the rest to the recursion, so the
// first pair varies slowest: "{a,b}/{c,d}" gives a/c, a/d, b/c, b/d. Empty choices survive the
// split, which lets "{,x/}icon" mean both "icon" and "x/icon".
QStringList expandBraces(const QString& pattern) {
    const qsizetype open = pattern.indexOf('{'), close = pattern.indexOf('}', open);
    if (open < 0 || close < 0) return {pattern};
    QStringList expanded;
    for (const QString& choice : pattern.sliced(open + 1, close - open - 1).split(',')) {
        expanded += expandBraces(pattern.first(open) + choice + pattern.sliced(close + 1));
    }
    return expanded;
}

// Folders that "*" alone does not enter: large, and their pictures belong to somebody else.
static bool isHeavy(const QString& lowerName) {
    static const QSet<QString> names = {
        "node_modules", "build", "dist", "out", "target", "pods", "vendor", "deriveddata", "bin", "obj", "venv", "__pycache__",
        "third_party", "thirdparty", "external", "carthage", "deps", "_build", "coverage", "tmp", "temp", "logs"};
    return names.contains(lowerName);
}

// One name of a pattern.
struct IconPatterns::Part {
    QString text;
    // Set before "$name" is replaced, so a star in the root's name does not turn a plain name into
    // a pattern.
    bool hasStar;

    // The searched folder's own name is no pattern, whatever characters it has.
    Part(const QString& part, const QString& rootName) : text(part), hasStar(part.contains('*')) {
        text.replace("$name", rootName);
    }

    bool accepts(const Entry& entry) const {
        // Hidden entries must be asked for by a pattern with a dot of its own, so "*" never enters
        // ".git".
        if (entry.name.startsWith('.') && !text.startsWith('.')) return false;
        if (!hasStar) return entry.lowerName == text;
        // Heavy folders are refused for a lone star only. A pattern that spells "build", or has
        // letters beside its star, still enters them.
        if (text == "*") return !isHeavy(entry.lowerName);
        return matches(entry.lowerName);
    }

    // What stands between the stars must follow in order. The earliest place of each leaves most room for the rest.
    bool matches(QStringView name) const {
        const auto pieces = QStringView(text).split('*');
        // The length without the stars. Shorter names must be refused first, or beginning and end
        // could share letters: "a*a" would accept "a", and the cuts below would reach past its
        // end.
        const qsizetype letters = text.size() - (pieces.size() - 1);
        if (name.size() < letters || !name.startsWith(pieces.first()) || !name.endsWith(pieces.last())) return false;
        name = name.sliced(pieces.first().size()).chopped(pieces.last().size());
        // There are at least two pieces, since `accepts` comes here only with a star. For "a*b*c"
        // and "axbyc", "xby" is left here; "b" is found at 1, and the search goes on in "y".
        for (const QStringView piece : pieces.sliced(1, pieces.size() - 2)) {
            const qsizetype at = name.indexOf(piece);
            if (at < 0) return false;
            name = name.sliced(at + piece.size());
        }
        return true;
    }
};

IconPatterns::IconPatterns(const QString& root) : root(root), rootName(lower(lastName(root))) {}

// Few of the folders that a pattern leads to exist, so the many names in them are tried only there.
QStringList IconPatterns::files(const QString& pattern) {
    const QString whole = lower(pattern);
    qsizetype names = whole.lastIndexOf('/') + 1;
    const qsizetype open = whole.indexOf('{', names), close = whole.indexOf('}', names);
    if (close >= 0 && (open < 0 || close < open)) names = close + 1;       // "{a/,b/}c": the folders end with their brace
    const QStringList ends = expandBraces(whole.sliced(names));

    QStringList found;
    for (const QString& start : expandBraces(whole.first(names))) {
        QStringList parts = start.split('/');
        // What follows the last "/" of a start begins the file's name. It is empty for "a/b/"; for
        // an empty start no parts remain either, and the root itself is searched.
        const QString name = parts.takeLast();
        QStringList folders = {""};
        for (const QString& part : parts) folders = matches(part, folders, false);
        if (folders.isEmpty()) continue;
        for (const QString& end : ends) found += matches(name + end, folders, true);
    }
    return found;
}

// Files, or folders with a "/" at their end, that stand in any of these folders.
QStringList IconPatterns::matches(const QString& name, const QStringList& folders, bool wantsFiles) {
    // Counted anew for each folder and each name, so it limits how far a star fans out, not the
    // whole result.
    constexpr int mostFollowed = 64;
    checkStop();
    const Part part(name, rootName);
    QStringList reached;
    for (const QString& folder : folders) {
        int followed = 0;
        for (const Entry& entry : entries(folder)) {
            // Whatever is not a folder passes as a file here, so the caller has to check the kind
            // of what it gets.
            if (entry.isFolder == wantsFiles || !part.accepts(entry)) continue;
            reached += folder + entry.name + (wantsFiles ? "" : "/");
            if (++followed == mostFollowed) break;
        }
    }
    return reached;
}

// The reference holds until the next call, as an insertion may move the contents of the hash. A
// folder that cannot be listed is kept as empty and not tried again. Files created after the first
// listing stay unseen, so a changed folder needs a new object.
const std::vector<IconPatterns::Entry>& IconPatterns::entries(const QString& folder) {
    auto known = listings.constFind(folder);
    if (known != listings.cend()) return *known;
    std::vector<Entry> entries;
    for (const files::Entry& entry : files::list(join(root, folder)).value_or(std::vector<files::Entry>())) {
        entries.push_back({entry.name, lower(entry.name), entry.kind == files::Kind::Folder});
    }
    // Makes the order of results, and which entries come before the limit in `matches`,
    // independent of the order on disk.
    std::ranges::sort(entries, {}, &Entry::name);
    return *listings.insert(folder, std::move(entries));
}

}  // namespace qorv

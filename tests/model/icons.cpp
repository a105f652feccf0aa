/*
 * Checks how a picture is found that can stand for a project. Candidates come from well-known
 * places, from manifests and from web pages; they are ordered by how telling the place is and how
 * well the size fits, and the first that can be drawn is scaled down to the size asked for. The
 * tests write files into a folder and compare the paths in order, since that order decides what is
 * shown. Further tests search on a host, stop a search, and let a project load its icon.
 */
#include "model/IconHeader.h"
#include "model/IconPatterns.h"
#include "model/IconReferences.h"
#include "model/IconSearch.h"
#include "model/Project.h"
#include "platform/tasks/background.h"
#include "platform/tasks/stop.h"
#include "support/application.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <QtEndian>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

QByteArray png(int width, int height = 0) {
    // Without a height the picture is square.
    QImage image(width, height ? height : width, QImage::Format_RGB32);
    image.fill(Qt::red);
    return pngBytes(image);
}

// The size is the text of the attributes and may be empty, which gives a picture without a size of
// its own.
QByteArray svg(const char* size) {
    return QByteArray("<svg xmlns='http://www.w3.org/2000/svg' ") + size + "><rect width='9' height='9'/></svg>";
}

QStringList found(const test::Folder& folder) {
    QStringList paths;
    for (const auto& candidate : IconSearch::candidates(folder.path())) paths += candidate.path;
    return paths;
}

TEST(Icons, PrefersTheMostTellingPlaceAndThenTheBestSize) {
    const test::Folder folder;
    folder.write("logo.png", png(128));
    folder.write("public/favicon.ico", png(32));
    folder.write("build/icon.png", png(1024));
    for (const auto& [density, size] : {std::pair("m", 48), {"h", 72}, {"xh", 96}, {"xxh", 144}, {"xxxh", 192}}) {
        folder.write(QString("app/src/main/res/mipmap-%1dpi/ic_launcher.png").arg(density), png(size));
    }
    // Bigger is not simply better: of the launcher icons 144 comes first, then 96, 72 and 192. The
    // one with 48 even falls behind build/icon.png, although its place is the more telling one.
    EXPECT_THAT(found(folder),
                ElementsAre("app/src/main/res/mipmap-xxhdpi/ic_launcher.png", "app/src/main/res/mipmap-xhdpi/ic_launcher.png",
                            "app/src/main/res/mipmap-hdpi/ic_launcher.png", "app/src/main/res/mipmap-xxxhdpi/ic_launcher.png",
                            "build/icon.png", "app/src/main/res/mipmap-mdpi/ic_launcher.png", "public/favicon.ico", "logo.png"));
    // Drawings scale, so 10 by 10 does not count against this one, while a PNG of 15 is too small.
    folder.write(".idea/icon.svg", svg("width='10' height='10'"));
    EXPECT_EQ(found(folder).first(), ".idea/icon.svg");
}

TEST(Icons, TakesOnlySmallSquarePicturesInTheRepository) {
    const test::Folder folder, elsewhere;
    elsewhere.write("icon.png", png(64));
    // Links that lead out of the folder must not be followed, neither for a file nor for a whole
    // folder.
    symlink(elsewhere.path("icon.png").toUtf8(), folder.path("icon.png").toUtf8());
    symlink(elsewhere.path().toUtf8(), folder.path("assets").toUtf8());
    // Reading this would not end, and opening the pipe below would wait for a writer. The kind of
    // file has to be checked before it is read.
    symlink("/dev/zero", folder.path("logo.png").toUtf8());
    mkfifo(folder.path("app.ico").toUtf8(), 0600);
    folder.write("icon.ico", "");
    folder.write("icon.svg", "no picture");
    // Begins like a good picture but is more than 5 MB long, so the size of the file counts as
    // well.
    folder.write("icon.webp", png(64) + QByteArray(5 * 1024 * 1024, ' '));
    // Too wide: 21 / 16 is 1.31. Further down 20 / 16, which is 1.25, is accepted, as is the
    // shorter side of 16.
    folder.write("images/icon.png", png(21, 16));
    folder.write("img/icon.png", png(15));
    EXPECT_THAT(found(folder), IsEmpty());
    folder.write("res/icon.png", png(20, 16));
    EXPECT_THAT(found(folder), ElementsAre("res/icon.png"));
}

TEST(Icons, DrawsTheFirstThatCanBeDrawn) {
    const test::Folder folder;
    EXPECT_FALSE(IconSearch::find(folder.path(), 96));
    folder.write("logo.png", png(40));
    // Small pictures are not enlarged: 40 stays 40 though 96 was asked for.
    EXPECT_EQ(IconSearch::find(folder.path(), 96)->size(), QSize(40, 40));
    folder.write("favicon.png", png(250, 200));
    EXPECT_EQ(IconSearch::find(folder.path(), 96)->width(), 96);
    folder.write("icon.png", png(128).first(60));                      // promises well and is cut off
    EXPECT_EQ(IconSearch::find(folder.path(), 96)->width(), 96);
    folder.write("icon.svg", svg("width='1000' height='500'"));
    // The longer side becomes 96 and the other follows: 500 * 96 / 1000 = 48. A drawing may be
    // twice as wide as high, unlike the pictures above.
    EXPECT_EQ(IconSearch::find(folder.path(), 96)->size(), QSize(96, 48));
}

TEST(Icons, ReadsFormatAndSizeFromTheFirstBytes) {
    const auto ico = [](const QList<std::pair<int, int>>& sizes) {
        // The length is given because the text holds zero bytes and would otherwise end at the
        // first.
        QByteArray bytes("\0\0\1\0", 4);
        // The count takes two bytes, the low one first. Each entry then has 16 bytes that begin
        // with width and height, where 0 stands for 256.
        bytes += QByteArray(1, char(sizes.size() & 0xFF)) + QByteArray(1, char(sizes.size() >> 8));
        for (const auto& [width, height] : sizes)
            bytes += QByteArray(1, char(width)) + QByteArray(1, char(height)) + QByteArray(14, '\0');
        return bytes.first(std::min<qsizetype>(bytes.size(), 4096));
    };
    const auto webp = [](const char* chunk, const QByteArray& rest) { return "RIFF....WEBP" + QByteArray(chunk) + rest; };
    QList<std::pair<int, int>> growing;
    // 299 entries make 6 + 299 * 16 = 4790 bytes, of which 4096 are kept. The last entry that is
    // still whole is the 255th, with a width of 255, so the cut must not make the header
    // unreadable.
    for (int i = 1; i < 300; i++) growing.append({std::min(i, 255), 1});
    using enum ImageFormat;
    const struct {
        QByteArray bytes;
        // Nothing is expected for bytes that are too short or of a kind not supported. A header
        // without a size means that the format is clear but the size is not.
        std::optional<IconHeader> header;
    } cases[] = {
        {png(20, 30), IconHeader{Png, QSize(20, 30)}},
        {png(20).first(20), {}},
        {ico({{16, 16}, {0, 0}, {32, 32}}), IconHeader{Ico, QSize(256, 256)}},
        {ico(growing), IconHeader{Ico, QSize(255, 1)}},
        {ico({}), {}},
        {QByteArray("\0\0\1\0\1", 5), {}},
        {webp("VP8X", QByteArray("....\0\0\0\0\xFE\1\0\xFD\1\0", 14)), IconHeader{WebP, QSize(511, 510)}},
        {webp("VP8L", QByteArray("....\x2F\x7F\xC0\x1F\0", 9)), IconHeader{WebP, QSize(128, 128)}},
        {webp("VP8 ", QByteArray("..........\x40\x40\x30\x40", 14)), IconHeader{WebP, QSize(64, 48)}},
        {webp("ALPH", QByteArray(20, '.')), IconHeader{WebP}},
        {"RIFF....WEBP", IconHeader{WebP}},
        {"icns", IconHeader{Icns}},
        {"\xFF\xD8\xFF", IconHeader{Jpeg}},
        {svg(""), IconHeader{Svg}},
        {"GIF89a", {}},
        {"", {}},
    };
    // Shown as hex on failure, because the bytes are mostly not text.
    for (const auto& test : cases) EXPECT_EQ(iconHeader(test.bytes), test.header) << test.bytes.toHex().toStdString();
}

TEST(IconPatterns, ExpandBracesInOrder) {
    // The first group changes slowest, so alternatives written first are also tried first.
    EXPECT_THAT(expandBraces("{,*/}r/{m,d}-*"), ElementsAre("r/m-*", "r/d-*", "*/r/m-*", "*/r/d-*"));
    // Groups do not nest. The first "{" goes with the first "}", which gives "a}", "{b}" and "c}";
    // then "{b}" is itself a group with one choice.
    EXPECT_THAT(expandBraces("{a,{b,c}}"), ElementsAre("a}", "b", "c}"));
    EXPECT_THAT(expandBraces("}{a"), ElementsAre("}{a"));
}

TEST(IconPatterns, FindFiles) {
    const test::Folder folder;
    for (int i = 100; i < 200; i++) folder.write("many/" + QString::number(i), "");
    for (const char* file :
         {"A/icon-1.PNG", "b/icon.png", "b/x-icon", "b/icon-", ".h/icon.png", "node_modules/icon.png", "build/icon.png"}) {
        folder.write(file, "");
    }
    IconPatterns patterns(folder.path());
    // Case does not count, so the .PNG is found. A star passes over hidden folders, node_modules
    // and build, but the next pattern finds two of them by naming them.
    EXPECT_THAT(patterns.files("*/icon*.png"), ElementsAre("A/icon-1.PNG", "b/icon.png"));
    EXPECT_THAT(patterns.files("{build,.h}/icon.png"), ElementsAre("build/icon.png", ".h/icon.png"));
    // The star may stand for nothing, as in "icon-".
    EXPECT_THAT(patterns.files("b/*-*"), ElementsAre("b/icon-", "b/x-icon"));
    EXPECT_THAT(patterns.files("b/icon-*-"), IsEmpty());                 // the one "-" cannot stand for both
    // A folder is not a file, even if its name fits exactly.
    EXPECT_THAT(patterns.files("b"), IsEmpty());
    // One pattern gives at most 64 files, in the order of their names: 100 to 163.
    const QStringList many = patterns.files("many/1*");
    EXPECT_EQ(many.size(), 64);
    EXPECT_EQ(many.last(), "many/163");
}

TEST(IconPatterns, TakeTheFoldersNameLiterally) {
    const test::Folder parent;
    // Taken as a pattern, 40 groups of two would expand to 2^40 names, and the star would let
    // other-a.png match too. Just the file with the very same name may count.
    const QString name = QString("{,}").repeated(40) + "*A";
    parent.write(name + '/' + name + ".png", png(64));
    parent.write(name + "/other-a.png", png(64));
    parent.write("Acme/assets/acme.png", png(64));
    EXPECT_EQ(IconSearch::candidates(parent.path(name)).size(), 1);
    // The folder's name is compared without regard to case.
    EXPECT_EQ(IconSearch::candidates(parent.path("Acme")).value(0).path, "assets/acme.png");
}

TEST(IconReferences, AreReadFromManifests) {
    const struct {
        const char* file;
        QByteArray text;
        // Relative to the folder and tidied up. Names that do not exist, that are folders or that
        // lead out of the folder are dropped. A path can come twice, because a reference is looked
        // up from more than one place, and of several sizes the largest comes first.
        QStringList icons;
    } cases[] = {
        {"app.json", "{expo: {icon: './a.png',}} // loose", {"a.png"}},
        {"app.json", R"({"expo": {}, "icon": "a.png"})", {}},
        {"app.config.json", R"({"expo": 1, "icon": "//sub/.//../a.png"})", {"a.png"}},
        {"package.json",
         R"({"engines": {"vscode": "1"}, "icon": "a.png", "build": {"icon": "sub/a.png"}})",
         {"a.png", "sub/a.png"}},
        {"package.json", R"({"icon": "a.png", "build": {"icon": "sub"}})", {}},
        {"package.json", R"({"build": {"icon": "../a.png"}})", {}},
        {"src/manifest.json",
         R"({"manifest_version": 3, "icons": {"16": "../a.png", "128": "../sub/a.png", "x": "b.png"}})",
         {"sub/a.png", "sub/a.png", "a.png", "a.png", "public/b.png"}},
        {"manifest.json", R"({"manifest_version": 2, "icons": {"16": 1}, "page_action": {"default_icon": "a.png"}})", {"a.png"}},
        {"sub/project.godot", "x=1\nconfig/icon = \"res://a.png\"\n", {"sub/a.png"}},
        {"main.csproj", "<A><ApplicationIcon>\n sub\\a.png </ApplicationIcon></A>", {"sub/a.png"}},
        {"pubspec.yaml", "flutter_icons:\n  image_path_android: \"a.png\"  # x\n  image_path: sub/a.png\n", {"a.png"}},
        {"pubspec.yaml", "# image_path: a.png\n  image_path: sub/a.png # x", {"sub/a.png"}},
        {"pubspec.yaml", "image_path: a.png \xFF", {}},
    };
    for (const auto& test : cases) {
        // A new folder for each case, as a manifest left from the one before would be read too.
        const test::Folder folder;
        for (const char* file : {"a.png", "sub/a.png", "public/b.png"}) folder.write(file, "");
        folder.write(test.file, test.text);
        IconPatterns patterns(folder.path());
        EXPECT_EQ(manifestIcons(folder.path(), patterns), test.icons) << test.text.toStdString();
    }
}

TEST(IconReferences, AreReadFromWebPages) {
    const struct {
        const char* file;
        QByteArray text;
        // What follows "?" or "#" is cut off, and a leading "/" is looked up below the folder.
        // Addresses on other servers, templates in braces and a last tag without its end give
        // nothing.
        QStringList icons;
    } cases[] = {
        {"public/index.html", "<LINK\n rel='shortcut icon'\n href='/a.png?v=2'>", {"public/a.png", "public/a.png", "a.png"}},
        {"index.html",
         R"(<link rel="apple-touch-icon-precomposed" href="%PUBLIC_URL%/b.png#x">)",
         {"public/b.png", "public/b.png"}},
        {"index.html", R"(<link rel="mask-icon" href="a.png"><link href="a.png"><link rel="icon">)", {}},
        {"index.html",
         R"(<link rel="icon" href="http://x/a.png"><link rel="icon" href="//a.png"><link rel="icon" href="{a}/../a.png">)",
         {}},
        {"index.html", R"(<link rel="icon" href="a.png"> <link rel="icon" href="b.png")", {"a.png", "public/a.png"}},
        {"web/site.webmanifest", R"({"icons": [1, {"src": "../b.png"}, {"src": "../a.png"}]})", {"a.png"}},
        {"manifest.json", R"({"manifest_version": 3, "icons": [{"src": "a.png"}]})", {}},
    };
    for (const auto& test : cases) {
        const test::Folder folder;
        for (const char* file : {"a.png", "public/a.png", "public/b.png"}) folder.write(file, "");
        folder.write(test.file, test.text);
        EXPECT_EQ(webIcons(folder.path()), test.icons) << test.text.toStdString();
    }
}

TEST(IconReferences, SurviveHostileFiles) {
    const test::Folder folder;
    folder.write("a.png", "");
    symlink("/dev/zero", folder.path("package.json").toUtf8());
    mkfifo(folder.path("app.json").toUtf8(), 0600);
    // A link to itself, which cannot be resolved.
    symlink("index.html", folder.path("index.html").toUtf8());
    // Each would take an expression hours that scans it again from every start.
    const int most = 1'000'000;
    // The entry after a million empty lines still has to be found, so giving up on long files is
    // no way out.
    folder.write("pubspec.yaml", QByteArray(most, '\n') + "image_path: a.png");
    folder.write("a.csproj", "<ApplicationIcon>" + QByteArray(most, ' ') + "x");
    folder.write("project.godot", QByteArray("config/icon=\"res://").repeated(most / 20));
    folder.write("src/index.html", QByteArray("<link ").repeated(most / 6) + '>');
    // The page has 200,000 empty attributes before the one that counts.
    folder.write("web/index.html", "<link " + QByteArray("rel= ").repeated(most / 5) + "rel='icon' href='../a.png'>");
    IconPatterns patterns(folder.path());
    // The icons come from pubspec.yaml and web/index.html: the unusable files beside them must not
    // end the search.
    EXPECT_THAT(manifestIcons(folder.path(), patterns), ElementsAre("a.png"));
    EXPECT_THAT(webIcons(folder.path()), ElementsAre("a.png"));
}

// One that is large, one that only a manifest names, and one that has the name of its repository.
TEST(Icons, AreFoundOnHostsToo) {
    const test::Host host;
    const test::Repository repo;
    // The same repository, but reached through the host instead of directly.
    const Location there = host.location(repo.path());
    EXPECT_FALSE(IconSearch::findOnHost(there, 96));
    repo.commit("Logo", repo.location().name() + ".png", png(30));
    EXPECT_EQ(IconSearch::findOnHost(there, 96)->size(), QSize(30, 30));
    // Each step adds a source that ranks above those before, so the size tells which picture was
    // taken: 30, then 50, then 40. The order of the commits matters for that.
    repo.commit("Large", "build/icon.png", png(50) + QByteArray(100'000, ' '));
    EXPECT_EQ(IconSearch::findOnHost(there, 96)->size(), QSize(50, 50));
    repo.commit("Manifest", "package.json", R"({"build": {"icon": "odd/place.png"}})");
    repo.commit("Icon", "odd/place.png", png(40));
    EXPECT_EQ(IconSearch::findOnHost(there, 96)->size(), QSize(40, 40));
}

TEST(Icons, StopWhenNobodyWaits) {
    const test::Folder folder;
    const StopScope stopped(std::make_shared<std::atomic<bool>>(true));
    // Ends with an exception instead of an empty list, so that a stopped search cannot be taken
    // for one that found nothing.
    EXPECT_THROW(IconSearch::candidates(folder.path()), Cancelled);
}

TEST(Icons, AProjectLooksOnceUnlessItIsForced) {
    test::application();
    const test::Folder folder;
    folder.write("icon.png", png(64));
    const auto project = std::make_shared<Project>(folder.location());
    project->needsAccess.set(true);
    // Without access this must not count as the one look, or the next call would do nothing and
    // the wait below would fail.
    project->loadIcon(false);
    project->needsAccess.set(false);
    project->loadIcon(false);
    ASSERT_TRUE(test::waitFor([&] { return project->icon.peek().has_value(); }));
    folder.remove("icon.png");
    // The icon was looked for already, so no work is started, though the file is gone. The check
    // follows at once, before anything could have finished.
    project->loadIcon(false);
    EXPECT_EQ(backgroundCalls(), 0);
    // Forced, it searches again, finds nothing and clears the icon it had.
    project->loadIcon(true);
    EXPECT_TRUE(test::waitFor([&] { return !project->icon.peek(); }));
}

}  // namespace
}  // namespace qorv

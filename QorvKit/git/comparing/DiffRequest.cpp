#include "git/comparing/DiffRequest.h"

#include "diff/InlineDiff.h"
#include "git/Git.h"
#include "git/committing/IndexEntries.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/EarlyDiff.h"
#include "git/comparing/LargeFiles.h"
#include "git/comparing/LineDiff.h"
#include "git/comparing/SideBytes.h"
#include "git/comparing/SideText.h"
#include "git/status/Submodules.h"
#include "git/comparing/UnseenChange.h"
#include "git/conflicts/Conflicts.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

using Document = std::shared_ptr<DiffDocument>;
using Kind = FileChange::Kind;

constexpr qint64 mostText = 12 << 20, mostPicture = 128 << 20;

bool hasExtension(const QString& path, const QSet<QString>& extensions) { return extensions.contains(lower(extension(path))); }

bool isPicture(const QString& path) {
    static const QSet<QString> extensions = {"png", "jpg", "jpeg", "gif", "webp", "bmp", "tiff", "tif", "ico", "icns"};
    return hasExtension(path, extensions);
}

// Formats without a reader here, some of which look like text at their beginning.
bool isKnownBinary(const QString& path) {
    static const QSet<QString> extensions = {"heic", "pdf"};
    return hasExtension(path, extensions);
}

qint64 limitFor(const QString& path) { return isPicture(path) ? mostPicture : mostText; }

Document message(const QString& title, const QString& detail) {
    return std::make_shared<DiffDocument>(DiffDocument::Message{title, detail});
}

// The reason names the host, if it is one.
Document failed(const QString& title, const DiffRequest& request, const QString& reason) {
    const QString detail = reason.isEmpty() ? request.path : request.path + "\n\n" + reason;
    return std::make_shared<DiffDocument>(DiffDocument::Message{title, detail, true});
}

// MARK: A file alone

// "160000 422c2b7a… 0\tlib": the commit that a submodule is to stand at. None: there is no submodule.
std::optional<QString> submoduleAt(const DiffRequest& request) {
    const QString entry =
        quietly([&] { return Git::run({Git::literalPathspecs, "ls-files", "--stage", "--", request.path}, request.root); });
    return entry.startsWith("160000 ") ? std::optional(entry.section(' ', 1, 1).left(7)) : std::nullopt;
}

Document loadFile(const DiffRequest& request, const EditLimits& limits) {
    const Location file = request.root.child(request.path);
    SideBytes side = readWorkingFile(file, LinkContents::Target, limitFor(request.path));
    if (side.state == SideBytes::State::failed) return failed(say("The file could not be read", "无法读取文件"), request, side.problem);
    if (!side.exists()) {
        if (const auto commit = submoduleAt(request)) return message(say("Submodule", "子模块"), *commit);
        // A link to a folder, or to nothing.
        const SideBytes link = readWorkingFile(file, LinkContents::Path, limitFor(request.path));
        if (link.exists()) return message(say("Symbolic link", "符号链接"), shownPath(pathFromBytes(link.bytes)));
        return message(say("File not found", "文件不存在"), request.path);
    }
    bool tooLarge = side.state == SideBytes::State::tooLarge;
    if (isPicture(request.path) && !tooLarge) {
        auto document = std::make_shared<DiffDocument>(DiffDocument::Image{.newImage = side.bytes});
        document->isPlainFile = true;
        return document;
    }
    if (side.isBinary() || isKnownBinary(request.path)) return message(say("Binary file", "二进制文件"), byteCountText(side.size));
    if (tooLarge) return message(say("File too large to display", "文件过大，无法显示"), byteCountText(side.size));

    const LanguageSpec& language = LanguageSpec::forPath(request.path);
    auto [text, editing] = editableSide(side, language, file, {}, limits);
    auto document = std::make_shared<DiffDocument>(TextBuffer::empty(), text, QList<Hunk>(), language);
    document->isPlainFile = true;
    document->editing = editing;
    return document;
}

// MARK: Two versions

bool isEmptyTree(const QString& revision) { return revision == Git::emptyTree(revision); }

// One side of a comparison: where it comes from, and whether it has to be there.
struct Version {
    QString revision = {};                         // empty: the working tree
    QString path;
    bool exists = true;                            // false: there is nothing to read
    bool mustExist = false;

    SideBytes read(const Location& root) const {
        if (!exists) return {};
        if (revision.isEmpty()) return readWorkingFile(root.child(path), LinkContents::Path, limitFor(path));
        return readBlob(revision, path, root, limitFor(path));
    }
    QString name() const { return revision + ':' + path; }
    bool isMissing(const SideBytes& side) const { return mustExist && side.state == SideBytes::State::absent; }
};

struct Comparison {
    Version left, right;
    QString leftTitle, rightTitle;

    bool hasBoth() const { return left.exists && right.exists; }
    qint64 limit() const { return std::min(limitFor(left.path), limitFor(right.path)); }
};

QString emptyTitle() { return say("Empty", "空"); }

QString baseTitle(const QString& base) {
    if (isEmptyTree(base)) return emptyTitle();
    if (base == ":0") return say("Staged", "暂存区");
    if (base == ":1") return say("Base (common ancestor)", "共同祖先");
    if (base == ":3") return say("Incoming", "传入的版本");
    bool isFullHash = (base.size() == 40 || base.size() == 64) && Git::isObjectName(base.toUtf8());
    return isFullHash ? base.first(7) : base;
}

Version leftVersion(const DiffRequest& request, const QString& revision) {
    bool hadFile = request.kind == Kind::modified || request.kind == Kind::renamed || request.kind == Kind::deleted;
    bool isNew = request.kind == Kind::added || request.kind == Kind::untracked;
    return {.revision = revision,
            .path = request.oldPath.value_or(request.path),
            .exists = !revision.isEmpty() && !isEmptyTree(revision) && !isNew,
            .mustExist = hadFile};
}

Version rightVersion(const DiffRequest& request, const QString& revision) {
    // A file of the working tree may have gone since; then it is shown as deleted, which it is.
    bool hasFile = request.kind == Kind::modified || request.kind == Kind::renamed || request.kind == Kind::added;
    return {.revision = revision,
            .path = request.path,
            .exists = request.kind != Kind::deleted,
            .mustExist = hasFile && !revision.isEmpty()};
}

Comparison describe(const DiffRequest& request, const DiffRequest::Worktree& source) {
    return {leftVersion(request, source.base), rightVersion(request, {}), baseTitle(source.base),
            request.kind == Kind::conflicted ? say("Result (Working Tree)", "合并结果（工作区）") : say("Working Tree", "工作区")};
}

Comparison describe(const DiffRequest& request, const DiffRequest::Staged& source) {
    return {leftVersion(request, source.base), rightVersion(request, ":0"), isEmptyTree(source.base) ? emptyTitle() : source.base,
            say("Staged", "暂存区")};
}

Comparison describe(const DiffRequest& request, const DiffRequest::Commit& source) {
    return {leftVersion(request, source.parent.value_or(QString())), rightVersion(request, source.hash),
            source.parent ? source.parent->left(7) : emptyTitle(), source.hash.left(7)};
}

// Where Git turns CR LF into LF when it stores a file, the stored version would differ in every line from the one on disk.
QByteArray asInWorkingTree(const QByteArray& stored, const QByteArray& onDisk, const DiffRequest& request) {
    try {
        return Git::asOnDisk(stored, onDisk, request.path, request.root);
    } catch (const Error&) {
        return stored;
    }
}

QString sizes(const SideBytes& left, const SideBytes& right) {
    QStringList texts;
    for (const SideBytes* side : {&left, &right})
        if (side->exists()) texts.append(byteCountText(side->size));
    return texts.join(QStringLiteral(" → "));
}

Document failed(const DiffRequest& request, const QString& reason = {}) {
    return failed(say("Could not compute diff", "无法计算差异"), request, reason);
}

// The file as it would be on the disk if Git had stored it and written it again, without what a filter strips. None: the same as
// now.
std::optional<QByteArray> withoutStripped(const QByteArray& onDisk, const DiffRequest& request) {
    const QString path = "--path=" + request.path;
    const QString object = Git::run({"hash-object", "-w", "--stdin", path}, request.root, {.input = onDisk}).trimmed();
    const QByteArray again = Git::runData({"cat-file", "--filters", path, object}, request.root);
    return again == onDisk ? std::nullopt : std::optional(again);
}

std::optional<QList<Hunk>> hunksBetween(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right,
                                        bool ignoreWhitespace, Git::EarlyDiff* early) {
    if (early && left && right && *left != *right) {
        if (auto hunks = early->between(*left, *right)) return hunks;
    }
    return Git::diff(left, right, ignoreWhitespace);
}

// What differs between two versions, as arguments of `git diff`.
QStringList revisionsOf(const DiffRequest::Source& source) {
    if (auto* worktree = std::get_if<DiffRequest::Worktree>(&source))
        return worktree->base.startsWith(':') ? QStringList() : QStringList{worktree->base};
    if (auto* staged = std::get_if<DiffRequest::Staged>(&source)) return {"--cached", staged->base};
    const auto& commit = std::get<DiffRequest::Commit>(source);
    return {commit.parent.value_or(Git::emptyTree(commit.hash)), commit.hash};
}

// Why a file with the same contents is listed at all.
QString sameBytesNote(const DiffRequest& request) {
    const QString same = Git::identityNote(true, false);
    const auto summary = quietly([&] {
        const QStringList diff{Git::literalPathspecs, "diff", "--no-color", "--no-ext-diff", "--summary"};
        return Git::run(diff + revisionsOf(request.source) + QStringList{"--", request.path}, request.root);
    });
    if (summary.contains("100644 => 100755")) return say("Now executable · ", "现在可执行 · ") + same;
    if (summary.contains("100755 => 100644")) return say("No longer executable · ", "不再可执行 · ") + same;
    return same;
}

Document compareTexts(const DiffRequest& request, std::optional<QByteArray> left, const SideBytes& rightSide,
                      DiffDocument::Form form, Git::EarlyDiff* early, const EditLimits& limits) {
    const std::optional<QByteArray> right = rightSide.ifRead();
    const LanguageSpec& language = LanguageSpec::forPath(request.path);
    const bool isWorkingFile = std::holds_alternative<DiffRequest::Worktree>(request.source) && right;
    const bool sameBytes = left == right;
    if (isWorkingFile && left) left = asInWorkingTree(*left, *right, request);

    auto buildRight = [&]() -> std::pair<std::shared_ptr<TextBuffer>, std::optional<EditInfo>> {
        if (form == DiffDocument::Form::stripped) {
            const QString reason = say("Shown without what a filter strips · read-only", "不含过滤器去掉的内容 · 只读");
            return {readOnlySide(right, language), EditInfo{.readOnlyReason = reason}};
        }
        if (isWorkingFile) return editableSide(rightSide, language, request.root.child(request.path), left, limits);
        return {readOnlySide(right, language), std::nullopt};
    };
    auto [leftText, built, found] = inParallel([&] { return readOnlySide(left, language); }, buildRight,
                                               [&] { return hunksBetween(left, right, request.ignoreWhitespace, early); });
    auto& [rightText, editing] = built;
    if (!found) return failed(request);

    QList<Hunk> hunks = *found;
    if (!right || (!left && !right->isEmpty())) hunks = {{0, leftText->lineCount(), 0, rightText->lineCount()}};
    InlineDiff::annotateHunks(hunks, leftText->lines, rightText->lines, request.ignoreWhitespace);
    auto document = std::make_shared<DiffDocument>(leftText, rightText, hunks, language);
    document->editing = editing;
    if (left && right) document->sideWithoutEnd = sideWithoutEnd(*left, *right);
    if (left && right && document->hunks.isEmpty())
        document->note = sameBytes ? sameBytesNote(request) : Git::identityNote(false, request.ignoreWhitespace);
    else if (left && right)
        document->note = unseenChange(*left, *right, document->hunks, leftText->lines, rightText->lines);
    return document;
}

// A submodule is no file. What changes is the commit it stands at, or something inside.
std::optional<QString> submoduleChange(const DiffRequest& request) {
    QString output;
    try {
        const QStringList diff{Git::literalPathspecs, "diff", "--no-color", "--no-ext-diff",
                               "--submodule=short", "--ignore-submodules=none"};
        output = Git::run(diff + revisionsOf(request.source) + QStringList{"--", request.path}, request.root);
    } catch (const Error&) {
        return {};
    }
    QStringList commits;
    QString recorded;
    bool isDirty = false;
    for (const QString& line : output.split('\n')) {
        if (!line.mid(1).startsWith("Subproject commit ")) continue;
        isDirty |= line.endsWith("-dirty");
        if (line.startsWith('-')) recorded = line.section(' ', 2);
        commits.append(line.section(' ', 2).left(7));
    }
    if (commits.isEmpty()) return {};
    commits.removeDuplicates();
    if (commits.size() == 2 && request.comparesLocalChange() && Git::isSubmoduleBehind(request.path, recorded, request.root))
        return commits.join(" → ") + say(" · not at the recorded commit yet: “git submodule update” takes it there",
                                         " · 还没有切换到所记录的提交：运行“git submodule update”即可");
    return commits.join(" → ") + (isDirty ? say(" · with uncommitted changes", " · 其中有未提交的修改") : QString());
}

// Both versions, and what Git finds between them: it begins before they are here.
struct Sides {
    SideBytes left = {}, right = {};
    Git::Conversions conversions = {};             // of the file in the working tree
    std::unique_ptr<Git::EarlyDiff> early = {};    // none: both texts are needed first, or won't be compared
};

std::unique_ptr<Git::EarlyDiff> beginToCompare(const DiffRequest& request, const Comparison& comparison, qint64 size) {
    const Version &left = comparison.left, &right = comparison.right;
    if (request.root.isRemote() || !comparison.hasBoth() || isPicture(request.path) || isKnownBinary(request.path)) return {};
    const QStringList versions = right.revision.isEmpty() ? QStringList{left.name(), "--", right.path}
                                                          : QStringList{left.name(), right.name(), "--"};
    return std::make_unique<Git::EarlyDiff>(versions, size, request.ignoreWhitespace, request.root);
}

Sides readKept(const DiffRequest& request, const Comparison& comparison) {
    const Version &left = comparison.left, &right = comparison.right;
    if (!comparison.hasBoth()) return {left.read(request.root), right.read(request.root)};
    auto early = beginToCompare(request, comparison, 0);
    auto [before, after] = readBlobs({left.revision, left.path}, {right.revision, right.path}, request.root, comparison.limit());
    return {std::move(before), std::move(after), {}, std::move(early)};
}

Sides readWithWorkingFile(const DiffRequest& request, const Comparison& comparison) {
    if (request.root.isRemote() && comparison.hasBoth()) {
        const Version& left = comparison.left;
        WorkingSides sides = readFromHost({left.revision, left.path}, request.path, request.root, comparison.limit());
        return {std::move(sides.kept), std::move(sides.onDisk), sides.conversions};
    }
    Sides sides;
    const auto readFile = [&] {
        std::tie(sides.right, sides.conversions) =
            inParallel([&] { return comparison.right.read(request.root); },
                       [&] { return quietly([&] { return Git::conversionsOf(request.path, request.root); }); });
        const SideBytes& file = sides.right;
        const bool isKeptAsItIs = sides.conversions == Git::Conversions() && file.state == SideBytes::State::read &&
                                  !file.bytes.contains('\r');
        return isKeptAsItIs ? beginToCompare(request, comparison, file.size) : nullptr;
    };
    std::tie(sides.left, sides.early) = inParallel([&] { return comparison.left.read(request.root); }, readFile);
    return sides;
}

// Both commits of a submodule in conflict, with their subjects if it has fetched them. None: it is no submodule, or not in
// conflict.
std::optional<QString> submoduleConflict(const DiffRequest& request) {
    const Git::ConflictSides sides = quietly([&] { return Git::conflictSides(request.path, request.root); });
    const auto described = [&](const QString& title, const std::optional<QString>& side) -> QString {
        if (!side || !side->startsWith("160000,")) return {};
        const QString hash = side->section(',', 1);
        const QString subject = quietly([&] {
            return Git::run({"log", "-1", "--format=%s", hash, "--"}, request.root.child(request.path)).trimmed();
        });
        return title + ": " + hash.left(7) + ' ' + subject + '\n';
    };
    const QString text = described("HEAD", sides.ours) + described(say("Incoming", "传入的版本"), sides.theirs);
    return text.isEmpty() ? std::nullopt : std::optional(text.trimmed());
}

Document nothingOnEitherSide(const DiffRequest& request) {
    if (request.showsConflict())
        if (const auto conflict = submoduleConflict(request)) return message(say("Submodule", "子模块"), *conflict);
    if (const auto change = submoduleChange(request)) return message(say("Submodule", "子模块"), *change);
    if (request.path.endsWith('/')) {              // Git lists a repository inside this one like that
        return message(say("A repository of its own", "一个独立的仓库"),
                       say("A commit here holds only the hash of its latest commit, none of its files.",
                           "在这里提交只会记录它最新提交的哈希，不包含它的文件。"));
    }
    return message(say("Nothing to show", "没有可显示的内容"), say("The file does not exist on either side.", "文件在两侧都不存在。"));
}

Document compare(const DiffRequest& request, const Comparison& comparison, const EditLimits& limits) {
    using State = SideBytes::State;
    const bool isWorkingFile = std::holds_alternative<DiffRequest::Worktree>(request.source);
    auto [left, right, conversions, early] = isWorkingFile ? readWithWorkingFile(request, comparison)
                                                           : readKept(request, comparison);
    // A file that is not checked out is not deleted.
    if (isWorkingFile && right.state == State::absent && request.kind != Kind::deleted && request.kind != Kind::untracked) {
        const auto state = quietly([&] { return WorkingTree::indexState({request.path}, request.root); });
        if (WorkingTree::isSkipped(state.value(request.path)))
            right = readBlob(":0", request.path, request.root, limitFor(request.path));
    }
    // If the pointer itself is on the disk, that is what the user edits.
    const bool isLarge = isWorkingFile ? isPointer(left) && !isPointer(right) : isPointer(left) || isPointer(right);
    if (isLarge) {
        left = withLargeFile(left, request.root, limitFor(comparison.left.path));
        right = withLargeFile(right, request.root, limitFor(request.path));
        early.reset();                             // it has compared the pointers
    }
    for (const SideBytes& side : {left, right}) {
        if (side.state == State::failed) return failed(request, side.problem);
        if (side.state == State::elsewhere) return message(say("Lies on the server only", "内容只在服务器上"), byteCountText(side.size));
    }
    if (!left.exists() && !right.exists()) return nothingOnEitherSide(request);
    // Without the missing side the whole file would show as one change, and reverting that would empty it.
    if (comparison.left.isMissing(left) || comparison.right.isMissing(right)) return failed(request);
    // Git may keep a file in another form. Reverting a change would write that to the disk.
    const bool areRead = isWorkingFile && left.state == State::read && right.state == State::read;
    if (areRead && !isLarge && (conversions.filters || conversions.recodes)) {
        const auto& [revision, path, exists, mustExist] = comparison.left;
        left = readBlobForDisk(revision, path, request.path, request.root, limitFor(path)).value_or(left);
    }
    // What a filter strips when Git stores the file doesn't count as a change.
    auto form = conversions.filters || conversions.recodes ? DiffDocument::Form::converted : DiffDocument::Form::kept;
    if (areRead && !isLarge && conversions.filters && !right.isBinary()) {
        const auto rest = quietly([&] { return withoutStripped(right.bytes, request); });
        if (rest) {
            right = {State::read, *rest, rest->size()};
            form = DiffDocument::Form::stripped;
        }
    }

    bool tooLarge = left.state == State::tooLarge || right.state == State::tooLarge;
    if (isPicture(request.path) && !tooLarge)
        return std::make_shared<DiffDocument>(DiffDocument::Image{left.ifRead(), right.ifRead()});
    // If only the old version is binary, somebody may be writing a text here.
    const bool isTextNow = isWorkingFile && right.state == State::read && !right.isBinary() && !isKnownBinary(request.path);
    if (left.isBinary() && isTextNow) return loadFile(request, limits);
    if (left.isBinary() || right.isBinary() || isKnownBinary(request.path))
        return message(say("Binary file changed", "二进制文件有变化"), sizes(left, right));
    if (tooLarge) return message(say("File too large to diff", "文件过大，无法比较"), byteCountText(std::max(left.size, right.size)));
    Document document = compareTexts(request, left.ifRead(), right, form, early.get(), limits);
    document->form = form;
    return document;
}

}  // namespace

bool DiffRequest::comparesLocalChange() const {
    const auto* worktree = std::get_if<Worktree>(&source);
    return worktree && (worktree->base == "HEAD" || worktree->base == ":0" || isEmptyTree(worktree->base));
}

bool DiffRequest::showsConflict() const {
    return kind == FileChange::Kind::conflicted && std::holds_alternative<Worktree>(source);
}

static std::optional<Comparison> describe(const DiffRequest& request) {
    return std::visit(
        [&](const auto& from) -> std::optional<Comparison> {
            if constexpr (std::is_same_v<decltype(from), const DiffRequest::File&>) return {};
            else return describe(request, from);
        },
        request.source);
}

std::pair<QString, QString> DiffRequest::titles() const {
    const auto comparison = describe(*this);
    return comparison ? std::pair(comparison->leftTitle, comparison->rightTitle) : std::pair<QString, QString>();
}

std::shared_ptr<DiffDocument> DiffRequest::load(const EditLimits& limits) const {
    const auto comparison = describe(*this);
    Document document = comparison ? compare(*this, *comparison, limits) : loadFile(*this, limits);
    std::tie(document->leftTitle, document->rightTitle) = titles();
    return document;
}

}  // namespace qorv

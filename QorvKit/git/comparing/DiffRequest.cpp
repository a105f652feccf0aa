/*
 * Turns a request into a document for the viewer. load asks ComparedVersions which two versions
 * are meant: with none the file of the working tree is shown alone, otherwise compare reads both
 * sides, sorts out what can't be shown as text and leaves the rest to compareTexts. The result may
 * be a message, a picture or a text with hunks, and load then gives it its titles. The order of
 * the checks matters, since one file may meet several of them, as a large picture does.
 */
#include "git/comparing/DiffRequest.h"

#include "diff/InlineDiff.h"
#include "git/Git.h"
#include "git/comparing/BothSides.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/FileFormat.h"
#include "git/comparing/LineDiff.h"
#include "git/comparing/ShownSubmodule.h"
#include "git/comparing/SideText.h"
#include "git/comparing/UnseenChange.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"

namespace qorv {

namespace {

using Document = std::shared_ptr<DiffDocument>;
using Kind = FileChange::Kind;

Document message(const QString& title, const QString& detail) {
    return std::make_shared<DiffDocument>(DiffDocument::Message{title, detail});
}

// The reason names the host, if it is one.
Document failed(const QString& title, const DiffRequest& request, const QString& reason) {
    const QString detail = reason.isEmpty() ? request.path : request.path + "\n\n" + reason;
    return std::make_shared<DiffDocument>(DiffDocument::Message{title, detail, true});
}

// MARK: A file alone

Document loadFile(const DiffRequest& request, const EditLimits& limits) {
    const Location file = request.root.child(request.path);
    // Follows a link, so that its target is shown. The limit depends on the name: a picture may be
    // larger than a text.
    SideBytes side = readWorkingFile(file, LinkContents::Target, mostShownBytes(request.path));
    if (side.state == SideBytes::State::failed) return failed(say("The file could not be read", "无法读取文件"), request, side.problem);
    if (!side.exists()) {
        // A submodule is a folder, so reading it as a file finds nothing.
        if (const auto commit = submoduleAlone(request)) return message(say("Submodule", "子模块"), *commit);
        // A link to a folder, or to nothing.
        const SideBytes link = readWorkingFile(file, LinkContents::Path, mostShownBytes(request.path));
        if (link.exists()) return message(say("Symbolic link", "符号链接"), shownPath(pathFromBytes(link.bytes)));
        return message(say("File not found", "文件不存在"), request.path);
    }
    bool tooLarge = side.state == SideBytes::State::tooLarge;
    // A picture beyond its limit goes on to the checks below and ends there as a message with its
    // size.
    if (isPicture(request.path) && !tooLarge) {
        auto document = std::make_shared<DiffDocument>(DiffDocument::Image{.newImage = side.bytes});
        document->isPlainFile = true;
        return document;
    }
    // Comes before the check for size, so that a binary file is called that even when it is too
    // large.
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

// Where Git turns CR LF into LF when it stores a file, the stored version would differ in every line from the one on disk.
QByteArray asInWorkingTree(const QByteArray& stored, const QByteArray& onDisk, const DiffRequest& request) {
    try {
        return Git::asOnDisk(stored, onDisk, request.path, request.root);
    } catch (const Error&) {
        // The comparison goes on with the stored bytes then, even if more lines differ.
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

std::optional<QList<Hunk>> hunksBetween(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right,
                                        const BothSides& sides, bool ignoreWhitespace) {
    // Equal sides skip the wait, as Git::diff answers them at once with no hunks. A left side that
    // was converted to the line ends on disk no longer has the object name that Git compared, so
    // `between` gives none and Git is asked again with the texts themselves.
    if (sides.early && left && right && *left != *right) {
        if (auto hunks = sides.early->between(*left, *right)) return hunks;
    }
    return Git::diff(left, right, ignoreWhitespace);
}

// Why a file with the same contents is listed at all.
QString sameBytesNote(const DiffRequest& request) {
    const QString same = Git::identityNote(true, false);
    const auto summary = quietly([&] {
        // For a changed mode Git prints a line such as "mode change 100644 => 100755 run.sh",
        // which the checks below look for.
        const QStringList diff{Git::literalPathspecs, "diff", "--no-color", "--no-ext-diff", "--summary"};
        return Git::run(diff + diffArguments(request) + QStringList{"--", request.path}, request.root);
    });
    if (summary.contains("100644 => 100755")) return say("Now executable · ", "现在可执行 · ") + same;
    if (summary.contains("100755 => 100644")) return say("No longer executable · ", "不再可执行 · ") + same;
    return same;
}

Document compareTexts(const DiffRequest& request, const BothSides& sides, const EditLimits& limits) {
    std::optional<QByteArray> left = sides.left.ifRead();
    const std::optional<QByteArray> right = sides.right.ifRead();
    const LanguageSpec& language = LanguageSpec::forPath(request.path);
    const bool isWorkingFile = std::holds_alternative<DiffRequest::Worktree>(request.source) && right;
    // Taken before the left side is converted. With LF stored and CR LF on disk both sides are
    // equal afterwards, and the note must not call the contents identical.
    const bool sameBytes = left == right;
    if (isWorkingFile && left) left = asInWorkingTree(*left, *right, request);

    auto buildRight = [&]() -> std::pair<std::shared_ptr<TextBuffer>, std::optional<EditInfo>> {
        // What is shown here is not all that the file holds, so it can't be edited even if it is
        // the working file.
        if (sides.form == DiffDocument::Form::stripped) {
            const QString reason = say("Shown without what a filter strips · read-only", "不含过滤器去掉的内容 · 只读");
            return {readOnlySide(right, language), EditInfo{.readOnlyReason = reason}};
        }
        if (isWorkingFile) return editableSide(sides.right, language, request.root.child(request.path), left, limits);
        return {readOnlySide(right, language), std::nullopt};
    };
    // All three only read `left` and `right`, which must not change from here on. The hunks count
    // lines of the same bytes that the buffers are made from, hence the conversion before.
    auto [leftText, built, found] = inParallel([&] { return readOnlySide(left, language); }, buildRight,
                                               [&] { return hunksBetween(left, right, sides, request.ignoreWhitespace); });
    auto& [rightText, editing] = built;
    // None means that Git failed, an empty list that it found no differing lines.
    if (!found) return failed(request);

    QList<Hunk> hunks = *found;
    // Git::diff gives no hunks when a side is missing, so the whole file becomes one here. A new
    // file of 5 lines spans 0 to 5 on the right. A new empty file has no lines to mark and keeps
    // its empty list.
    if (!right || (!left && !right->isEmpty())) hunks = {{0, leftText->lineCount(), 0, rightText->lineCount()}};
    InlineDiff::annotateHunks(hunks, leftText->lines, rightText->lines, request.ignoreWhitespace);
    auto document = std::make_shared<DiffDocument>(leftText, rightText, hunks, language);
    document->editing = editing;
    document->form = sides.form;
    // Its lines can't be cut as bytes, so that none of them can be left out of a commit.
    const bool isWide = isUTF16(left.value_or(QByteArray())) || isUTF16(right.value_or(QByteArray()));
    // A stripped text stays stripped, so that the reason for its being read-only still fits.
    if (isWide && sides.form == DiffDocument::Form::kept) document->form = DiffDocument::Form::converted;
    if (left && right) document->sideWithoutEnd = sideWithoutEnd(*left, *right);
    if (left && right && document->hunks.isEmpty())
        document->note = sameBytes ? sameBytesNote(request) : Git::identityNote(false, request.ignoreWhitespace);
    else if (left && right)
        document->note = unseenChange(*left, *right, document->hunks, leftText->lines, rightText->lines);
    return document;
}

// In a damaged repository Git knows of a version that it can no longer read.
bool isLost(const ComparedVersion& version, const Location& repo) {
    // The name is resolved without reading the contents. An answer here, after neither side could
    // be read, means that the version is recorded but its contents are not to be had.
    if (!version.exists || version.revision.isEmpty()) return false;
    return !quietly([&] { return Git::run({"rev-parse", "--verify", "--quiet", version.place().name()}, repo); }).isEmpty();
}

Document nothingOnEitherSide(const DiffRequest& request, const ComparedVersions& versions) {
    // In a tree a submodule has a name too, the hash of its commit, so isLost could take it for
    // damage if it were asked first.
    if (const auto change = submoduleChange(request)) return message(say("Submodule", "子模块"), *change);
    if (request.path.endsWith('/')) {              // Git lists a repository inside this one like that
        return message(say("A repository of its own", "一个独立的仓库"),
                       say("A commit here holds only the hash of its latest commit, none of its files.",
                           "在这里提交只会记录它最新提交的哈希，不包含它的文件。"));
    }
    if (isLost(versions.left, request.root) || isLost(versions.right, request.root)) return failed(request);
    return message(say("Nothing to show", "没有可显示的内容"), say("The file does not exist on either side.", "文件在两侧都不存在。"));
}

Document compare(const DiffRequest& request, const ComparedVersions& versions, const EditLimits& limits) {
    using State = SideBytes::State;
    const BothSides sides = BothSides::read(request, versions);
    const SideBytes &left = sides.left, &right = sides.right;
    // Either side can end the comparison here. A version that lies on a server is not a missing
    // one, so this comes before the checks for those.
    for (const SideBytes* side : {&left, &right}) {
        if (side->state == State::failed) return failed(request, side->problem);
        if (side->state == State::elsewhere)
            return message(say("Lies on the server only", "内容只在服务器上"), byteCountText(side->size));
    }
    if (!left.exists() && !right.exists()) return nothingOnEitherSide(request, versions);
    // Without the missing side the whole file would show as one change, and reverting that would empty it.
    if (versions.left.isMissing(left) || versions.right.isMissing(right)) return failed(request);

    const bool tooLarge = left.state == State::tooLarge || right.state == State::tooLarge;
    // Comes before the checks for binary contents, which a picture would meet. Of an added or
    // deleted picture only one side is there.
    if (isPicture(request.path) && !tooLarge)
        return std::make_shared<DiffDocument>(DiffDocument::Image{left.ifRead(), right.ifRead()});
    // If only the old version is binary, somebody may be writing a text here.
    const bool isWorkingFile = std::holds_alternative<DiffRequest::Worktree>(request.source);
    const bool isTextNow = isWorkingFile && right.state == State::read && !right.isBinary() && !isKnownBinary(request.path);
    // The old bytes give no lines to compare with, so the new text is shown alone, and loadFile
    // reads it afresh from disk. The next check would end with a message about a binary file
    // instead.
    if (left.isBinary() && isTextNow) return loadFile(request, limits);
    if (left.isBinary() || right.isBinary() || isKnownBinary(request.path))
        return message(say("Binary file changed", "二进制文件有变化"), sizes(left, right));
    if (tooLarge) return message(say("File too large to diff", "文件过大，无法比较"), byteCountText(std::max(left.size, right.size)));
    return compareTexts(request, sides, limits);
}

}  // namespace

bool DiffRequest::comparesLocalChange() const {
    const auto* worktree = std::get_if<Worktree>(&source);
    // A base of ":1" or ":3", a side of a conflict, gives false, and so does the hash of a commit.
    return worktree && (worktree->base == "HEAD" || worktree->base == ":0" || worktree->base == Git::emptyTree(worktree->base));
}

bool DiffRequest::showsConflict() const {
    return kind == FileChange::Kind::conflicted && std::holds_alternative<Worktree>(source);
}

std::pair<QString, QString> DiffRequest::titles() const {
    const auto versions = ComparedVersions::of(*this);
    // A file shown alone has no versions, and both titles are empty.
    return versions ? std::pair(versions->leftTitle, versions->rightTitle) : std::pair<QString, QString>();
}

std::shared_ptr<DiffDocument> DiffRequest::load(const EditLimits& limits, const std::optional<QString>& head) const {
    auto versions = ComparedVersions::of(*this);
    // Only the revision that is read is replaced. The titles below come from the request itself
    // and don't change with `head`.
    if (versions && versions->left.revision == "HEAD") versions->left.revision = head.value_or("HEAD");
    Document document = versions ? compare(*this, *versions, limits) : loadFile(*this, limits);
    std::tie(document->leftTitle, document->rightTitle) = titles();
    return document;
}

}  // namespace qorv

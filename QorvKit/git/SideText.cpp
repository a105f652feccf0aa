#include "git/SideText.h"

#include "platform/files.h"
#include "platform/hash.h"
#include "platform/language.h"
#include "platform/text.h"

namespace qorv {

namespace {

constexpr qsizetype mostEdited = 4 << 20, mostColoured = 4 << 20, longestEditedLine = 6000;

// What forbids editing whatever the file holds.
std::optional<QString> fileProblem(const Location& file) {
    if (file.isRemote()) return say("Could not be checked over SSH · read-only", "无法通过 SSH 检查这个文件 · 只读");
    const auto info = files::info(file.path());
    if (info && info->kind == files::Kind::Link) return say("A symbolic link · read-only", "符号链接 · 只读");
    if (!files::isWritable(file.path())) return say("No permission to write it · read-only", "没有写入权限 · 只读");
    return {};
}

bool isTooLong(const QString& line) { return 3 * line.size() > longestEditedLine && utf8Length(line) > longestEditedLine; }

std::optional<QString> textProblem(const std::optional<EditableText>& text) {
    if (!text) return say("Its encoding cannot be written back exactly · read-only", "编码无法原样写回 · 只读");
    if (std::ranges::any_of(text->lines, isTooLong)) return say("Has lines too long to edit · read-only", "有过长的行 · 只读");
    return {};
}

}  // namespace

std::shared_ptr<TextBuffer> readOnlySide(const std::optional<QByteArray>& bytes, const LanguageSpec& language) {
    if (!bytes) return TextBuffer::empty();
    auto text = std::make_shared<TextBuffer>(EditableText::splitLines(EditableText::decodeString(*bytes)));
    if (bytes->size() <= mostColoured) text->spans = Highlighter::highlightLines(text->lines, language);
    return text;
}

std::pair<std::shared_ptr<TextBuffer>, EditInfo> editableSide(const QByteArray& bytes, const LanguageSpec& language, const Location& file,
                                                              const std::optional<QByteArray>& base) {
    auto readOnly = [&](const QString& reason) { return std::pair(readOnlySide(bytes, language), EditInfo{.readOnlyReason = reason}); };

    if (auto problem = fileProblem(file)) return readOnly(*problem);
    if (bytes.size() > mostEdited) return readOnly(say("Larger than 4 MB · read-only", "文件超过 4 MB · 只读"));
    auto text = EditableText::decode(bytes);
    if (auto problem = textProblem(text)) return readOnly(*problem);

    auto buffer = std::make_shared<TextBuffer>(std::move(text->lines));
    Highlighter::Highlighted colours = Highlighter::highlightLinesWithStates(buffer->lines, language);
    buffer->spans = std::move(colours.spans);
    buffer->states = std::move(colours.states);
    EditInfo info{.format = text->format, .crlf = text->crlf, .fingerprint = EditInfo::fingerprintOf(bytes), .base = base};
    if (file.isRemote()) info.checksum = posixChecksum(bytes);
    return {buffer, info};
}

}  // namespace qorv

/*
 * Turns the bytes of a side into a text buffer with colours and decides whether it can be edited.
 * editableSide asks about the file first, then about its size, encoding and line lengths. The
 * first obstacle becomes the reason, and the text is built by readOnlySide instead. Only a text
 * that passes all of these gets a format, the digest of its bytes and the base to compare with.
 */
#include "git/comparing/SideText.h"

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/text/utf8limit.h"
#include "remote/HostFiles.h"

namespace qorv {

namespace {

// 4 << 20 is 4,194,304 bytes. A larger read-only text is shown without colours.
constexpr qsizetype mostColoured = 4 << 20;

// What forbids editing whatever the file holds.
std::optional<QString> fileProblem(const Location& file, std::optional<SideBytes::Access> access) {
    // A host's file may have brought its access along with its contents, which spares another
    // question. Local files, and links read as paths, arrive without it.
    if (!access) {
        if (const auto found = HostFiles::attributes(file))
            access = {.isLink = found->kind == files::Kind::Link, .isWritable = found->writable};
    }
    // Without an answer a host's file stays read-only, while a local one passes as gone.
    if (!access && file.isRemote()) return say("Could not be checked over SSH · read-only", "无法通过 SSH 检查这个文件 · 只读");
    if (access && access->isLink) return say("A symbolic link · read-only", "符号链接 · 只读");
    if (access && !access->isWritable) return say("No permission to write it · read-only", "没有写入权限 · 只读");
    return {};                                     // it has gone since it was read, perhaps to be written anew
}

}  // namespace

std::optional<QString> textProblem(const QByteArray& bytes, const std::optional<EditableText>& text, const EditLimits& limits) {
    // The size has to be tested before the text. editableSide does not decode bytes above the
    // limit, so the missing text would otherwise be blamed on the encoding.
    if (bytes.size() > limits.bytes) return say("Larger than 4 MB · read-only", "文件超过 4 MB · 只读");
    if (!text) return say("Its encoding cannot be written back exactly · read-only", "编码无法原样写回 · 只读");
    if (std::ranges::any_of(text->lines, [&](const QString& line) { return isLongerInUTF8(line, limits.lineBytes); }))
        return say("Has lines too long to edit · read-only", "有过长的行 · 只读");
    return {};
}

std::shared_ptr<TextBuffer> readOnlySide(const std::optional<QByteArray>& bytes, const LanguageSpec& language) {
    if (!bytes) return TextBuffer::empty();
    auto text = std::make_shared<TextBuffer>(EditableText::decodeLines(*bytes));
    if (bytes->size() <= mostColoured) text->spans = Highlighter::highlightLines(text->lines, language);
    return text;
}

std::pair<std::shared_ptr<TextBuffer>, EditInfo> editableSide(const SideBytes& side, const LanguageSpec& language,
                                                              const Location& file, const std::optional<QByteArray>& base,
                                                              const EditLimits& limits) {
    const QByteArray& bytes = side.bytes;
    auto readOnly = [&](const QString& reason) {
        return std::pair(readOnlySide(bytes, language), EditInfo{.readOnlyReason = reason});
    };

    if (auto problem = fileProblem(file, side.access)) return readOnly(*problem);
    auto text = bytes.size() > limits.bytes ? std::nullopt : EditableText::decode(bytes);
    if (auto problem = textProblem(bytes, text, limits)) return readOnly(*problem);

    // The lines are moved out of `text` here. Only its format and `crlf` are still used below.
    auto buffer = std::make_shared<TextBuffer>(std::move(text->lines));
    Highlighter::Highlighted colours = Highlighter::highlightLinesWithStates(buffer->lines, language);
    buffer->spans = std::move(colours.spans);
    buffer->states = std::move(colours.states);
    TextFormat format = text->format;
    // A file that was emptied has no line ending of its own to go on with.
    if (base && !bytes.contains('\n') && base->contains("\r\n")) format.newline = "\r\n";
    return {buffer, EditInfo{.format = format, .crlf = text->crlf, .file = FileDigest::of(bytes), .base = base}};
}

}  // namespace qorv

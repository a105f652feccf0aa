/*
 * Turns a Markdown text into one HTML page that carries its own style and pictures. Both public
 * ways go through page(), differing in the content policy and in whether the font of formulas is
 * embedded. page() parses the text and hands markdownHtml the callbacks for pictures, formulas,
 * diagrams and code; each picture comes back through picture(), which decides by the kind of its
 * address whether and from where its bytes are read. A callback that has nothing to offer answers
 * with none. Pictures become data addresses, so the page does not depend on the files they came
 * from.
 */
#include "markdown/MarkdownPage.h"

#include "diff/Highlighter.h"
#include "git/comparing/LargeFiles.h"
#include "markdown/FenceLanguage.h"
#include "markdown/PageStyle.h"
#include "math/MathML.h"
#include "math/MathNode.h"
#include "mermaid/MermaidRender.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"

#include <QFile>

namespace qorv {

namespace {

// Null for every format not listed, which makes dataAddress refuse the bytes.
const char* mediaType(ImageFormat format) {
    switch (format) {
        case ImageFormat::Png: return "image/png";
        case ImageFormat::Jpeg: return "image/jpeg";
        case ImageFormat::Gif: return "image/gif";
        case ImageFormat::WebP: return "image/webp";
        case ImageFormat::Tiff: return "image/tiff";
        case ImageFormat::Bmp: return "image/bmp";
        case ImageFormat::Ico: return "image/x-icon";
        case ImageFormat::Svg: return "image/svg+xml";
        case ImageFormat::Heic: return "image/heic";
        case ImageFormat::Avif: return "image/avif";
        default: return nullptr;
    }
}

// Only what begins like a picture: a text from elsewhere could name a private file, and nobody would see it in the page.
std::optional<QString> dataAddress(const QByteArray& bytes) {
    const char* type = mediaType(imageFormat(bytes));
    // The type comes from the bytes and not from the file's name, so a text file called "a.png" is
    // not embedded. A picture of exactly largestPicture bytes still passes.
    if (!type || bytes.size() > largestPicture) return {};
    return QString("data:") + type + ";base64," + QString::fromLatin1(bytes.toBase64());
}

std::optional<QString> fileAddress(const QString& file) {
    const auto contents = files::read(file, largestPicture);
    return contents.state == files::ReadState::Read ? dataAddress(contents.bytes) : std::nullopt;
}

const char* nameOf(TokenKind kind) {
    // The kind's value is the index, so the names must stand in the order of TokenKind, and a new
    // kind needs its name at the same place. They end up in the page as classes such as
    // "tok-keyword".
    static constexpr const char* names[] = {"plain",      "keyword",  "string",   "comment", "number",
                                            "annotation", "function", "constant", "tag",     "attribute"};
    return names[int(kind)];
}

std::optional<QString> colouredCode(const QString& language, const QString& code) {
    const QStringList lines = code.split('\n');
    const auto colours = Highlighter::highlightLines(lines, fenceLanguage(language));
    // When no line has a span there is nothing to colour, and none is answered instead of a copy
    // without colours.
    if (std::ranges::all_of(colours, [](const auto& spans) { return spans.isEmpty(); })) return {};
    QString html;
    for (qsizetype i = 0; i < lines.size(); i++) {
        const QStringView line = lines[i];
        if (i > 0) html += '\n';
        qsizetype done = 0;
        // Spans must come in order and without overlap, because `done` only moves forward and the
        // gap before each is sliced from it. For "int x" with a keyword at 0 of length 3, the span
        // wraps "int", and " x" is added behind the loop. Gaps and spans are escaped piece by
        // piece: escaping the line first would shift the positions.
        for (const SyntaxSpan& span : colours[i]) {
            html += escapedHtml(line.sliced(done, span.start - done));
            done = span.start + span.length;
            const QString words = escapedHtml(line.sliced(span.start, span.length));
            html += span.kind == TokenKind::plain ? words
                                                  : QString("<span class=\"tok-") + nameOf(span.kind) + "\">" + words + "</span>";
        }
        html += escapedHtml(line.sliced(done));
    }
    return html;
}

std::optional<QString> formula(const QString& source, bool isDisplay) {
    try {
        return MathML::write(source, isDisplay);
    } catch (const MathError&) {
        return {};                                     // its source says more than nothing
    }
}

// Browsers look for a font of formulas by themselves; the printer has none but ours.
QString formulaFont() {
    QFile font(":/fonts/STIXTwoMath.ttf");
    // Without the font the page is still written, only without this rule.
    if (!font.open(QFile::ReadOnly)) return {};
    return "@font-face { font-family: \"STIX Two Math\"; src: url(data:font/ttf;base64," +
           QString::fromLatin1(font.readAll().toBase64()) + "); }\n";
}

// For whatever gets past us: a text may come from a stranger.
constexpr char noWayOut[] = "; object-src 'none'; base-uri 'none'; form-action 'none'";

// The document's own title goes first; the file's name serves when that is empty.
QString titleOf(const MarkdownDocument& document, const QString& text, const QString& name) {
    const QString heading = documentTitle(document, text);
    return heading.isEmpty() ? stem(name) : heading;
}

}  // namespace

// Only scripts are shut out here, along with what noWayOut names. With no default-src, styles and
// pictures stay allowed, web addresses among them.
QByteArray MarkdownPage::html() const { return page(u"script-src 'none'"_qs + noWayOut, Use::reading); }

QByteArray MarkdownPage::printable(bool loadsWebPictures) const {
    // Starts from nothing and allows what the page itself carries: pictures and the font as data,
    // and the style element. Without font-src the embedded font would be blocked. noWayOut is
    // still needed, since base-uri and form-action do not fall back to default-src.
    return page(QString("default-src 'none'; img-src data:") + (loadsWebPictures ? " http: https:" : "") +
                    "; style-src 'unsafe-inline'; font-src data:" + noWayOut,
                Use::printing);
}

QByteArray MarkdownPage::page(const QString& policy, Use use) const {
    const MarkdownDocument document(text);
    const MarkdownParts parts{.picture = [this](const QString& address) { return picture(address); },
                              .math = formula,
                              .diagram = MermaidRender::pageDrawings,
                              .code = colouredCode};
    // Written before the head, because only the finished body tells whether a formula is in it and
    // the font is worth its size.
    const QString body = markdownHtml(text, document, parts);
    const bool needsFont = use == Use::printing && body.contains("<math");
    // Policy and body go in as they are, the title is escaped. The policy stands in an attribute
    // with double quotes, so it may use single quotes only.
    const QString page =
        QString("<!DOCTYPE html>\n<html lang=\"") + (usesChinese() ? "zh-CN" : "en") +
        "\">\n<head>\n<meta charset=\"utf-8\">\n<meta http-equiv=\"Content-Security-Policy\" content=\"" + policy +
        "\">\n<meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\n<meta name=\"generator\" "
        "content=\"Qorvel\">\n<title>" +
        escapedHtml(titleOf(document, text, name)) + "</title>\n<style>\n" + (needsFont ? formulaFont() : QString()) + pageStyle +
        "\n</style>\n</head>\n<body>\n<article class=\"markdown-body\">\n" + body + "</article>\n</body>\n</html>\n";
    return page.toUtf8();
}

// Pictures of a commit and from the web lie where we put them. Others must belong to the document or its repository.
std::optional<QString> MarkdownPage::picture(const QString& written) const {
    const PictureAddress address = pictureAddress(written, pictures);
    switch (address.kind) {
        case PictureAddress::Kind::web:
            // Nothing is fetched here: a web picture that is not yet in webFiles is answered with
            // none.
            return webFiles.contains(address.target) ? fileAddress(webFiles[address.target]) : std::nullopt;
        case PictureAddress::Kind::revision: {
            // Relies on pictures.revision being set whenever an address is of this kind. The limit
            // is given to both reads, so that a huge blob is not taken in whole.
            const SideBytes blob = readBlob(pictures.revision->commit, address.target, pictures.root, largestPicture);
            const auto bytes = withLargeFile(blob, pictures.root, largestPicture).ifRead();
            return bytes ? dataAddress(*bytes) : std::nullopt;
        }
        case PictureAddress::Kind::file: {
            if (pictures.root.isRemote()) {        // not through a link, which may lead anywhere
                // The remote path is compared as it is written, in its standard form, and only the
                // root counts here. The folder of the document is accepted for local files alone.
                if (!isInside(address.target, standardPath(pictures.root.path()))) return {};
                const Location file = pictures.file(address.target);
                const auto bytes = readWorkingFile(file, LinkContents::None, largestPicture).ifRead();
                return bytes ? dataAddress(*bytes) : std::nullopt;
            }
            // File and folders all pass through realPath before they are compared, and the path
            // that was checked is the one that is read. Comparing the written path would accept a
            // link that lies in the folder but leads out of it.
            const QString file = realPath(address.target);
            // An empty folder holds nothing; it must not reach realPath and be compared as if it
            // were a place.
            const auto holds = [&](const QString& folder) { return !folder.isEmpty() && isInside(file, realPath(folder)); };
            return holds(pictures.root.path()) || holds(pictures.folder.path()) ? fileAddress(file) : std::nullopt;
        }
        default: return {};
    }
}

}  // namespace qorv

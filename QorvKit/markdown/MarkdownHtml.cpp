/*
 * Turns a parsed Markdown document into HTML line by line. Writer hands each line to writeBlock,
 * which answers with the line behind what it wrote; paragraph lines are gathered and written once
 * another block or the end comes. A stack of open quotes and lists is matched against the prefixes
 * of each line and decides which tags to close and open. Inline marks go through writeWords, which
 * passes plain stretches to writeText and self-contained marks to writeWhole. Footnotes get their
 * numbers at the first reference and are written last, where their blocks run through writeBlock
 * again.
 */
#include "markdown/MarkdownHtml.h"

#include "markdown/CharacterReferences.h"
#include "markdown/MarkdownMarkers.h"
#include "markdown/PageHtml.h"
#include "platform/text/text.h"
#include "richtext/TextBlock.h"

#include <QUrl>

namespace qorv {

namespace {

using Document = MarkdownDocument;
using Kind = Document::Kind;
using Style = Document::Span::Style;

// An empty view means that the character stands for itself. The apostrophe is not replaced, so
// attributes written with this have to stand in double quotes.
QStringView entityOf(QChar c) {
    switch (c.unicode()) {
        case '"': return u"&quot;";
        case '&': return u"&amp;";
        case '<': return u"&lt;";
        case '>': return u"&gt;";
        default: return {};
    }
}

qsizetype breakTagLength(QStringView words) {          // of one at the start of the words
    // A break tag with attributes is not recognised and gives 0.
    for (const QStringView tag : {u"<br>", u"<br/>", u"<br />"})
        if (words.startsWith(tag, Qt::CaseInsensitive)) return tag.size();
    return 0;
}

// No value: the tag changes nothing, and the caller keeps what it knew about being in a link.
std::optional<bool> opensLink(QStringView tag) {       // false: it closes one
    if (tag.startsWith(u"</a", Qt::CaseInsensitive)) return false;
    const bool opens = tag.startsWith(u"<a ", Qt::CaseInsensitive) && tag.contains(u"href", Qt::CaseInsensitive);
    return opens ? std::optional(true) : std::nullopt;
}

// Serves for one document and one call of write(), which moves the page out. It holds the text,
// the document and the parts only by reference, so they must outlive it.
class Writer {
   public:
    Writer(QStringView text, const Document& document, const MarkdownParts& parts)
        : text(text), document(document), parts(parts), anchors(headingAnchors(document, text)) {
        // Room for a quarter more than the source: 1,000 characters reserve 1,250. A longer page
        // still grows.
        out.reserve(text.size() + text.size() / 4);
        // All definitions are read before anything is written, since a reference may stand above
        // its note.
        for (int line = 0; line < int(document.lines.size()); line++)
            if (document.lines[line].kind == Kind::footnote) readNote(line);
    }

    QString write() {
        // writeBlock has to answer with a later line than it got, or this would not end.
        for (int line = 0; line < int(document.lines.size());) line = writeBlock(line);
        // The last paragraph is still waiting for its end; its words must come out before the end
        // tags of the containers around it.
        closeParagraph();
        closeContainers(0);
        writeNotes();
        return std::move(out);
    }

   private:
    // An entry that is no quote stands for a list together with its open item.
    struct Container { bool isQuote = false, isOrdered = false; };
    // Number 0 means that no reference was met yet. The id is kept escaped.
    struct Note { QString id; int number = 0; };

    // Appends the parts as they are: whoever passes words of the document has to escape them
    // first.
    template <class... Part>
    void put(const Part&... words) {
        (void(out += QStringView(words)), ...);
    }

    // Each returns the line behind what it wrote.
    int writeBlock(int line) {
        const auto& first = document.lines[line];
        if (first.kind == Kind::paragraph) {
            if (paragraph && continuesParagraph(line)) {
                paragraph->to = line + 1;
                return line + 1;
            }
            // This comes before openContainers: the waiting words belong to the old containers,
            // whose end tags openContainers may write.
            closeParagraph();
            openContainers(line);
            paragraph = Range{line, line + 1};
            return line + 1;
        }
        closeParagraph();
        // An item without words counts as blank too, but still has to be written.
        const bool opensItem = std::ranges::any_of(document.prefixes(line), isItem);
        if (first.kind == Kind::blank && !opensItem) {
            // A blank line with fewer quote marks ends the deeper quotes; lists outside them stay
            // open. With quotes at the places 0 and 2 of the stack and a depth of 1, everything
            // from place 2 on is closed.
            if (first.quoteDepth < int(quotes.size())) closeContainers(quotes[first.quoteDepth]);
            return line + 1;
        }
        openContainers(line);
        switch (first.kind) {
            case Kind::thematicBreak: put(u"<hr>\n"); return line + 1;
            case Kind::heading: return writeHeading(line);
            case Kind::fenceOpen:
            case Kind::code: return writeCode(line);
            case Kind::tableHeader: return writeTable(line);
            case Kind::html: return writeHtmlBlock(line);
            case Kind::footnote: return noteLines(document, line).to;          // it stands at the end
            default: return line + 1;
        }
    }

    static bool isItem(const Document::Prefix& prefix) { return prefix.kind == Document::Prefix::Kind::item; }
    // Only the innermost prefix counts: where a quote begins within the item, its paragraph is no
    // longer the item's own.
    bool beginsItem(int line) const {
        const auto prefixes = document.prefixes(line);
        return !prefixes.empty() && isItem(prefixes.back());
    }

    // Compares the prefixes with the stack from the outside in. Fewer prefixes than open
    // containers still continue the paragraph, more do not, and the mark of an item never does,
    // since it matches neither kind.
    bool continuesParagraph(int line) const {
        const auto prefixes = document.prefixes(line);
        if (prefixes.size() > stack.size()) return false;
        for (size_t i = 0; i < prefixes.size(); i++)
            if (prefixes[i].kind != (stack[i].isQuote ? Document::Prefix::Kind::quote : Document::Prefix::Kind::indent))
                return false;
        return true;
    }

    // Brings the stack in line with the prefixes: `place` counts the containers that the line has
    // confirmed or opened so far.
    void openContainers(int line) {
        size_t place = 0;
        for (const auto& prefix : document.prefixes(line)) {
            const bool isOpen = place < stack.size();
            switch (prefix.kind) {
                case Document::Prefix::Kind::quote:
                    if (!isOpen || !stack[place].isQuote) {
                        closeContainers(place);
                        // Written before the push, because direction() asks whether the stack is
                        // empty.
                        put(u"<blockquote", direction(), u">\n");
                        quotes.push_back(int(place));
                        stack.push_back({.isQuote = true});
                    }
                    break;
                case Document::Prefix::Kind::indent:
                    // An indent without an open list at this place belongs to nothing: it is
                    // passed over without counting a place.
                    if (!isOpen || stack[place].isQuote) continue;
                    break;
                case Document::Prefix::Kind::item: openItem(place, prefix); break;
            }
            place++;
        }
        // What lies deeper than the line's own prefixes ends here: with three open and one
        // confirmed, two are closed.
        closeContainers(place);
    }

    // In an open list of the same kind only the previous item and what it holds are closed.
    // Otherwise all from this place on ends and a new list begins.
    void openItem(size_t place, const Document::Prefix& item) {
        if (place < stack.size() && !stack[place].isQuote && stack[place].isOrdered == item.isOrdered) {
            closeContainers(place + 1);
            put(u"</li>\n");
        } else {
            closeContainers(place);
            put(item.isOrdered ? u"<ol" : u"<ul", direction());
            // HTML counts from 1 by itself, so only another first number is written; later items
            // of the list follow by counting.
            if (item.isOrdered && item.number != 1) put(u" start=\"", QString::number(item.number), u"\"");
            put(u">\n");
            stack.push_back({.isOrdered = item.isOrdered});
        }
        if (item.box < 0) put(u"<li>");
        else
            put(item.isChecked ? u"<li class=\"task\"><input type=\"checkbox\" disabled checked> "
                               : u"<li class=\"task\"><input type=\"checkbox\" disabled> ");
    }

    // What holds others decides for all of them, since none looks into those that decide for themselves.
    QStringView direction() const { return hasLeftward && stack.empty() ? u" dir=\"auto\"" : u""; }

    // Closes from the inside out until `place` containers are left. `quotes` shrinks along with
    // the stack, so its last entry is the innermost open quote.
    void closeContainers(size_t place) {
        for (; stack.size() > place; stack.pop_back()) {
            if (stack.back().isQuote) quotes.pop_back();
            put(stack.back().isQuote ? u"</blockquote>\n" : stack.back().isOrdered ? u"</li>\n</ol>\n" : u"</li>\n</ul>\n");
        }
    }

    // Without a waiting paragraph this does nothing, so it can be called before any block.
    void closeParagraph() {
        if (!paragraph) return;
        Range lines = *paragraph;
        // The first words of an item or footnote stand in it without a paragraph tag of their own.
        const bool isTight = beginsItem(lines.from) || document.lines[lines.from].kind == Kind::footnote;
        paragraph.reset();
        if (!isTight) put(u"<p", direction(), u">");
        if (const auto title = alertTitle(document, text, lines.from)) {
            put(title->isWarning ? u"<strong class=\"alert warning\">" : u"<strong class=\"alert\">",
                text.sliced(title->words.from, title->words.length()), u"</strong>");
            // The title's line is used up: {3, 6} goes on as {4, 6}, while {3, 4} is empty and
            // leaves only the title.
            if (++lines.from < lines.to) put(u"<br>\n");
        }
        // All lines go as one range, so that a mark may begin in one and end in another; writeText
        // leaves out the prefixes between them.
        if (!lines.isEmpty()) writeWords({document.lines[lines.from].contentStart, document.lines[lines.to - 1].range.to});
        put(isTight ? u"\n" : u"</p>\n");
    }

    int writeHeading(int line) {
        // A binary search, which needs the headings in the order of their lines. Its result is
        // used unchecked: each line of the kind heading must have an entry.
        const auto found = std::ranges::lower_bound(document.headings, line, {}, &Document::Heading::line);
        const auto& heading = *found;
        const QString anchor = escapedHtml(anchors[document.lines[heading.line].range.from]);
        put(u"<h", QString::number(heading.level), u" id=\"", anchor, u"\"", direction(), u">");
        writeWords(heading.text);
        put(u"</h", QString::number(heading.level), u">\n");
        int end = line + 1;
        if (document.lines[line].contentEnd == document.lines[line].range.to)  // perhaps several lines above an underline
            end = std::max(end, document.lineIndex(std::max(heading.text.from, heading.text.to - 1)) + 1);
        return end < int(document.lines.size()) && document.lines[end].kind == Kind::setextUnderline ? end + 1 : end;
    }

    int writeTable(int line) {
        // Chosen by the number of the alignment, so the order has to match that of its
        // enumeration.
        static constexpr QStringView styles[] = {u"", u" style=\"text-align: left\"", u" style=\"text-align: center\"",
                                                 u" style=\"text-align: right\""};
        const auto& table = document.tables[document.lines[line].index];
        const auto alignments = document.alignments(table);
        put(u"<table", direction(), u">\n");
        // While this is set, code and formulas turn an escaped pipe into a plain one.
        isInCell = true;
        for (int row = 0; row < table.rows(); row++) {
            const auto cells = document.cells(table, row);
            // The body opens with the second row, which is why its end tag below asks for more
            // than one row.
            if (row < 2) put(row == 0 ? u"<thead>\n" : u"<tbody>\n");
            put(u"<tr>");
            for (int column = 0; column < table.columns; column++) {
                const bool isFilled = column < int(cells.size());
                // The budget holds for the whole page, and once it is spent, short rows stay
                // short. In a table of 1,000 columns with one filled cell per row, 500 rows take
                // 499,500; the next gets 500 empty cells and breaks off.
                if (!isFilled && --emptyCells < 0) break;
                put(row == 0 ? u"<th" : u"<td");
                out += styles[int(alignments[column])];
                out += u'>';
                if (isFilled) writeWords(cells[column]);
                put(row == 0 ? u"</th>" : u"</td>");
            }
            put(row == 0 ? u"</tr>\n</thead>\n" : u"</tr>\n");
        }
        isInCell = false;
        put(table.rows() > 1 ? u"</tbody>\n</table>\n" : u"</table>\n");
        return table.lines.to;
    }

    int writeHtmlBlock(int line) {
        QString html;
        // Another HTML block may follow directly; the index tells the two apart.
        const int block = document.lines[line].index;
        for (;
             line < int(document.lines.size()) && document.lines[line].kind == Kind::html && document.lines[line].index == block;
             line++) {
            int from = document.prefixEnd(line);
            const int to = document.lines[line].range.to;
            // The map is sorted by place, so the headings of this line follow one another. Each id
            // goes behind the first three characters of its tag: for a heading at 40 it is
            // inserted at 43.
            for (auto heading = anchors.lowerBound(from); heading != anchors.end() && heading.key() < to; ++heading) {
                const int tagName = heading.key() + 3;                 // "<h2"
                html += text.sliced(from, tagName - from);
                html += " id=\"" + *heading + '"';
                from = tagName;
            }
            html += text.sliced(from, to - from);
            html += u'\n';
        }
        // The block is handed over in one piece, since a tag may run over several lines.
        out += pageHtml(html, parts.picture);
        return line;
    }

    int writeCode(int line) {
        const int index = document.lines[line].index;
        const auto& block = document.codeBlocks[index];
        // Front matter is skipped and leaves nothing on the page.
        if (block.flavor == Document::CodeBlock::Flavor::frontMatter) return block.lines.to;
        QString code;
        bool isFirst = true;
        for (; line < block.lines.to; line++) {
            const auto& part = document.lines[line];
            if (part.kind != Kind::code) continue;
            // Line feeds stand between the lines only. The flag is needed because `code` is still
            // empty after a blank first line.
            if (!isFirst) code += u'\n';
            isFirst = false;
            code += text.sliced(part.contentStart, part.range.to - part.contentStart);
        }
        const QString language = block.flavor == Document::CodeBlock::Flavor::indented ? QString() : block.language(text);
        if (block.flavor == Document::CodeBlock::Flavor::math || language == u"math") {
            writeDisplayFormula(trim(code).toString());
            return block.lines.to;
        }
        // Where no drawing comes back, the source goes on below as an ordinary code block.
        if (language == u"mermaid" && parts.diagram) {
            if (const auto drawing = parts.diagram(code)) {
                put(u"<figure class=\"diagram\">", *drawing, u"</figure>\n");
                return block.lines.to;
            }
        }
        put(u"<pre><code");
        if (!language.isEmpty()) put(u" class=\"language-", escapedHtml(language), u"\"");
        const auto coloured = parts.code ? parts.code(language, code) : std::nullopt;
        // Coloured code is taken as finished markup; only the plain source is escaped here.
        put(u">", coloured ? *coloured : escapedHtml(code), u"</code></pre>\n");
        return block.lines.to;
    }

    void writeDisplayFormula(const QString& source) {
        if (const auto formula = parts.math ? parts.math(source, true) : std::nullopt)
            put(u"<div class=\"math display\">", *formula, u"</div>\n");
        else
            put(u"<pre class=\"math display\">", escapedHtml(source), u"</pre>\n");
    }

    // Nothing here calls itself: a text may nest 100,000 emphases.
    void writeWords(Range range) {
        // Marks whose end tag is still due, the innermost last. `at` is the place up to which the
        // source has been dealt with.
        std::vector<const Document::Span*> open;
        int at = range.from;
        // Writes the rest of the mark's content, then its end tag, and steps over its closing
        // signs. For an emphasis from 2 to 5 with its content from 3 to 4, opening sets `at` to 3,
        // and closing writes 3 to 4 and sets it to 5.
        const auto closeOne = [&] {
            const auto& span = *open.back();
            open.pop_back();
            writeText({at, span.contentEnd});
            if (span.style == Style::link) isInLink = false;
            put(span.style == Style::emphasis ? u"</em>"
                : span.style == Style::strong ? u"</strong>"
                : span.style == Style::strike ? u"</del>"
                                              : u"</a>");
            at = span.end;
        };
        // Relies on the spans being sorted by their start, with outer ones before those they hold.
        for (size_t i = document.firstSpan(range.from); i < document.spans.size() && document.spans[i].start < range.to; i++) {
            const auto& span = document.spans[i];
            while (!open.empty() && open.back()->end <= span.start) closeOne();
            // A mark within something already written, or one that reaches beyond the mark around
            // it, is left out. Its tags would cross the others.
            if (span.start < at || span.end > (open.empty() ? range.to : open.back()->contentEnd)) continue;
            writeText({at, span.start});
            // For marks written whole this stays, so that spans inside them are skipped above.
            // Those that hold others set it back to their content below.
            at = span.end;
            switch (span.style) {
                case Style::emphasis: put(u"<em>"); break;
                case Style::strong: put(u"<strong>"); break;
                case Style::strike: put(u"<del>"); break;
                case Style::link:
                    isInLink = true;
                    if (isTooMuch(span)) {
                        // Without an address, but still a tag, so that the end tag written later
                        // has its counterpart.
                        put(u"<a>");
                        break;
                    }
                    put(u"<a href=\"");
                    writeEntities(target(document.url(span)));
                    writeTitle(span);
                    out += u'>';
                    break;
                // Continues the loop, not the switch: such a mark is not pushed and needs no
                // closing.
                default: writeWhole(span); continue;
            }
            open.push_back(&span);
            at = span.contentStart;
        }
        while (!open.empty()) closeOne();
        writeText({at, range.to});
        isInLink = false;                              // of a tag that nobody has closed
    }

    // One definition may serve thousands of links and be as long as the rest of the page. They would fill the memory.
    bool isTooMuch(const Document::Span& span) {
        constexpr qsizetype most = 8 << 20;
        // Adds at every call, even for a mark that is then refused, so after the first refusal all
        // later ones are refused too. Ask once per mark. A text of 1,000 characters allows
        // 8,389,608.
        addresses += document.url(span).size() + document.title(span).size();
        return addresses > text.size() + most;
    }

    // Hosts find a heading also by capital letters, and by signs that its name here leaves out.
    QString target(QStringView address) const {
        if (!address.startsWith(u'#')) return address.toString();
        // Percent encoding is undone first, as the names of the headings are made from plain
        // letters.
        const QString slug = markdownSlug(QUrl::fromPercentEncoding(address.sliced(1).toUtf8()));
        const bool isHeading = !slug.isEmpty() && names.contains(slug);        // one without letters has an empty name
        return isHeading ? u'#' + slug : address.toString();
    }

    // Behind an address, whose closing quote is still missing.
    void writeTitle(const Document::Span& span) {
        // Ends the address even where no title follows.
        put(u"\"");
        if (document.title(span).isEmpty()) return;
        put(u" title=\"");
        writeEntities(document.title(span));
        put(u"\"");
    }

    void writeWhole(const Document::Span& span) {
        const Range content{span.contentStart, span.contentEnd};
        // The style is asked first, since isTooMuch counts whatever it is called for. A refused
        // image leaves its description as text.
        if (span.style == Style::image && isTooMuch(span)) return writeText(content);
        switch (span.style) {
            case Style::code: put(u"<code>", escapedHtml(codeText(content)), u"</code>"); return;
            case Style::image: {
                const QString address = document.url(span).toString();
                const auto found = parts.picture ? parts.picture(address) : std::nullopt;
                put(u"<img src=\"");
                // A found address is literal, so each ampersand in it is escaped. The written one
                // may hold character references, which writeEntities keeps.
                if (found) out += escapedHtml(*found);
                else writeEntities(address);
                put(u"\" alt=\"");
                // An attribute cannot hold tags, so the description loses its marks.
                writeEntities(plainText(document, text, content));
                writeTitle(span);
                out += u'>';
                return;
            }
            case Style::autolink:
                // HTML links cannot stand within each other.
                if (isInLink) return writeText(content);
                put(u"<a href=\"");
                writeEntities(document.url(span));
                put(u"\">");
                writeEntities(text.sliced(content.from, content.length()));
                put(u"</a>");
                return;
            case Style::html:
                // The tag already breaks the row; writeText sees this and adds no second break at
                // the end of the line.
                if (breakTagLength(text.sliced(span.start)) > 0) rowEnd = span.end;
                // Links in the author's own HTML count too, so that mail addresses inside them
                // stay plain.
                isInLink = opensLink(text.sliced(span.start, span.end - span.start)).value_or(isInLink);
                out += pageHtml(joinedText(document, text, {span.start, span.end}), parts.picture);
                return;
            case Style::escape: out += escapedHtml(text.sliced(span.contentStart, 1)); return;
            case Style::footnote: return writeReference(span);
            case Style::math: {
                QString source = joinedText(document, text, content);
                // In a table the pipe needs a backslash so as not to end the cell; the formula is
                // wanted without it.
                if (isInCell) source.replace("\\|", "|");
                const auto formula =
                    parts.math ? parts.math(trim(source).toString(), isLargeFormula(text, span)) : std::nullopt;
                const bool isAlone = isFormulaLine(document, text, span);
                if (isAlone) rowEnd = span.end;
                if (formula) put(isAlone ? u"<span class=\"math display\">" : u"<span class=\"math\">", *formula, u"</span>");
                else put(u"<code class=\"math\">", escapedHtml(source), u"</code>");
                return;
            }
            case Style::emphasis:                      // see writeWords: they hold other marks
            case Style::strong:
            case Style::strike:
            case Style::link: return;
        }
    }

    // One space falls away at each end if both are there and something else lies between, which
    // leaves room for a backtick at the edge. Line feeds have become spaces before and count as
    // such.
    QString codeText(Range content) const {
        QString code = joinedText(document, text, content).replace(u'\n', u' ');
        if (isInCell) code.replace("\\|", "|");
        const auto isBlank = [](QChar c) { return c == u' '; };
        if (code.size() > 2 && isBlank(code.front()) && isBlank(code.back()) && !std::ranges::all_of(code, isBlank))
            code = code.sliced(1, code.size() - 2);
        return code;
    }

    // Each line is a row, as in the editor. Some have a tag for that; a backslash at the end is but a mark.
    void writeText(Range range) {
        for (int at = range.from; at < range.to;) {
            const auto feed = text.first(range.to).indexOf(u'\n', at);
            if (feed < 0) return writePlain(text.sliced(at, range.to - at));
            const int next = document.lineIndex(int(feed)) + 1;
            // After a mark `at` may already lie behind the end of the line; the maximum keeps the
            // length from becoming negative.
            const int lineEnd = std::max(at, document.lines[next - 1].range.to);
            int end = lineEnd;
            while (end > at && text[end - 1] == u' ') end--;
            // Only a backslash directly at the end of the line is a mark. With spaces behind it,
            // it is written.
            const bool endsWithBackslash = end == lineEnd && end > at && text[end - 1] == u'\\';
            writePlain(text.sliced(at, end - at - endsWithBackslash));
            // The trimming stops at `at`, so directly behind a break tag or a formula of its own
            // `end` equals rowEnd, even with spaces following.
            put(end == rowEnd || beginsWithBreak(next) ? u"\n" : u"<br>\n");
            // Jumps over the quote marks and indents at the start of the next line.
            at = document.lines[next].contentStart;
        }
    }

    // Addresses of mail become links, as hosts have it.
    void writePlain(QStringView words) {
        const auto isLetter = [](QChar c) { return markers::is(c.unicode(), markers::Letter); };
        const auto isPart = [](QChar c) {
            return markers::is(c.unicode(), markers::Letter | markers::Digit) || QStringView(u".-_").contains(c);
        };
        // End of what is written. An address cannot reach back before it, and one that is refused
        // leaves it unchanged, so its words come out later.
        qsizetype done = 0;
        for (qsizetype sign = isInLink ? -1 : words.indexOf(u'@'); sign >= 0; sign = words.indexOf(u'@', sign + 1)) {
            qsizetype from = sign, to = sign + 1;
            while (from > done && (isPart(words[from - 1]) || words[from - 1] == u'+')) from--;
            while (to < words.size() && isPart(words[to])) to++;
            // Asked before the trimming below, while `to` still points at the colon.
            const bool isPath = to + 1 < words.size() && words[to] == u':' && !words[to + 1].isSpace();        // git@host:folder
            while (to > sign + 1 && !isLetter(words[to - 1])) to--;
            const QStringView host = words.sliced(sign + 1, to - sign - 1);
            const auto dot = host.lastIndexOf(u'.');
            // Needs a name before the sign and a host with a dot that is not its first character
            // and has at least two characters behind it. A host of 6 characters with its last dot
            // at 3 leaves 6 - 3 = 3 and is just accepted.
            if (from == sign || dot < 1 || host.size() - dot < 3 || isPath) continue;
            const QStringView address = words.sliced(from, to - from);
            writeEntities(words.sliced(done, from - done));
            put(u"<a href=\"mailto:", address, u"\">", address, u"</a>");
            done = to;
        }
        writeEntities(words.sliced(done));
    }

    // A line of nothing but the tag is an empty row of its own, so the break before it stays.
    bool beginsWithBreak(int line) const {
        const auto& next = document.lines[line];
        const QStringView words = text.sliced(next.contentStart, next.range.to - next.contentStart);
        const auto tag = breakTagLength(words);
        return tag > 0 && tag < words.size();
    }

    void writeEntities(QStringView words) {
        qsizetype done = 0;
        for (qsizetype i = 0; i < words.size(); i++) {
            const QStringView entity = entityOf(words[i]);
            // Unlike escapedHtml, this leaves an ampersand that begins a character reference, so
            // that the page shows the character meant.
            if (entity.isEmpty() || (words[i] == u'&' && referenceLength(words.sliced(i)))) continue;
            out += words.sliced(done, i - done);
            out += entity;
            done = i + 1;
        }
        out += words.sliced(done);
    }

    void readNote(int line) {
        // Searched backwards from the content, so the signs found are those of this definition.
        const auto colon = text.first(document.lines[line].contentStart).lastIndexOf(u"]:");
        const auto start = text.first(colon).lastIndexOf(u"[^") + 2;
        const QString key = markers::labelKey(text.sliced(start, colon - start));
        // The first definition of a name wins.
        if (!noteStarts.contains(key)) noteStarts[key] = line;
    }

    void writeReference(const Document::Span& span) {
        // Cuts off the bracket and caret in front and the bracket behind: from 4 to 10 the name is
        // the three characters from 6 on.
        const QString key = markers::labelKey(text.sliced(span.start + 2, span.end - span.start - 3));
        auto& note = notes[key];
        const bool isFirst = note.number == 0;
        if (isFirst) {
            noteKeys += key;
            note.number = int(noteKeys.size());
            const QString slug = markdownSlug(key);
            note.id = slug;
            // Different names may give the same slug: a second "a" becomes "a-1", a third "a-2".
            // The set keeps ids unescaped, as they are compared here.
            for (int number = 1; noteIds.contains(note.id); number++) note.id = slug + '-' + QString::number(number);
            noteIds.insert(note.id);
            note.id = escapedHtml(note.id);
        }
        put(u"<sup class=\"footnote-ref\"><a href=\"#fn-", note.id, u"\"");
        // An id may occur once in a page, so the way back leads to the first reference.
        if (isFirst) put(u" id=\"fnref-", note.id, u"\"");
        put(u">", QString::number(note.number), u"</a></sup>");
    }

    void writeNotes() {
        if (noteKeys.isEmpty()) return;
        put(u"<section class=\"footnotes\">\n<ol>\n");
        for (qsizetype i = 0; i < noteKeys.size(); i++) {                      // grows while notes name further ones
            // A copy, since writing the note may add further entries to the hash and move this
            // one.
            const QString id = notes[noteKeys[i]].id;
            put(u"<li id=\"fn-", id, u"\">");
            if (const auto line = noteStarts.constFind(noteKeys[i]); line != noteStarts.constEnd()) writeNote(*line);
            const bool endsWithText = out.endsWith(u"</p>\n");                 // the way back stands in it
            // Takes off the paragraph's end tag with its line feed, 5 characters, or the line feed
            // alone, so that the way back stands in the last line.
            out.chop(endsWithText ? 5 : out.endsWith(u'\n') ? 1 : 0);
            put(u" <a href=\"#fnref-", id, u"\" class=\"footnote-back\">↩</a>", endsWithText ? u"</p>\n</li>\n" : u"</li>\n");
        }
        put(u"</ol>\n</section>\n");
    }

    // Its blocks, as they would stand in an item.
    void writeNote(int line) {
        const Range lines = noteLines(document, line);
        // The containers around the definition are entered without writing tags: its further lines
        // carry the same prefixes and have to match the stack.
        for (const auto& prefix : document.prefixes(line)) {
            if (prefix.kind == Document::Prefix::Kind::quote) quotes.push_back(int(stack.size()));
            stack.push_back({.isQuote = prefix.kind == Document::Prefix::Kind::quote});
        }
        stack.push_back({});
        const size_t around = stack.size();
        // Set by hand, as writeBlock would skip the whole note at its first line.
        paragraph = Range{line, line + 1};
        for (int next = line + 1; next < lines.to;) next = writeBlock(next);
        closeParagraph();
        closeContainers(around);
        // Cleared, not closed: these containers have no start tags in this section.
        stack.clear();
        quotes.clear();
    }

    const QStringView text;
    qsizetype addresses = 0;                       // and titles, as long as all that were written
    const Document& document;
    const MarkdownParts& parts;
    const QMap<int, QString> anchors;
    // Has to stand behind `anchors`, since members are initialised in the order of their
    // declaration.
    const QSet<QString> names{anchors.begin(), anchors.end()};
    const bool hasLeftward = hasLeftwardText(text);
    QString out;
    std::vector<Container> stack;
    std::vector<int> quotes;                           // their places in `stack`
    std::optional<Range> paragraph;                    // lines
    int rowEnd = -1;                                   // behind a tag or formula that has ended its row
    int emptyCells = 500'000;                          // rows are filled up to the table's width, which can be a page of 450 MB
    bool isInCell = false, isInLink = false;
    QHash<QString, int> noteStarts;                    // their first lines
    QHash<QString, Note> notes;
    QStringList noteKeys;                              // in the order of their first reference
    QSet<QString> noteIds;
};

}  // namespace

// The document must have been parsed from this very text, as its places are offsets into it.
QString markdownHtml(QStringView text, const MarkdownDocument& document, const MarkdownParts& parts) {
    return Writer(text, document, parts).write();
}

// Escapes every ampersand, also one that begins a character reference, so that the reader sees the
// source as written.
QString escapedHtml(QStringView text) {
    QString escaped;
    escaped.reserve(text.size());
    for (const QChar c : text) {
        const QStringView entity = entityOf(c);
        if (entity.isEmpty()) escaped += c;
        else escaped += entity;
    }
    return escaped;
}

}  // namespace qorv

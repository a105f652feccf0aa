/*
 * Copies a piece of HTML into an exported page and changes two things: the opening bracket of
 * certain tags becomes text, and picture addresses give way to what the caller's function returns.
 * One scan goes through the source from bracket to bracket, while the page grows behind it. A
 * single position tells how much of the source the page already has, and what is left follows at
 * the end.
 */
#include "markdown/PageHtml.h"

#include "markdown/MarkdownHtml.h"
#include "markdown/MarkdownMarkers.h"
#include "platform/text/text.h"

#include <set>

namespace qorv {

namespace {

// Of the first, a browser reads the contents as text, up to a closing tag that may never come. The others lead the reader or
// all links of the page elsewhere, or load what they like.
bool isText(const QString& tag) {
    static const std::set<QString> tags = {"title",  "textarea", "style", "xmp",  "iframe", "noembed", "noframes", "script",
                                           "plaintext", "meta", "base", "link", "object", "embed", "form"};
    return tags.contains(tag);
}

class Copy {
   public:
    Copy(const QString& html, const std::function<std::optional<QString>(const QString&)>& picture)
        : html(html), picture(picture) {}

    QString make() {
        for (qsizetype at = html.indexOf('<'); at >= 0; at = html.indexOf('<', at)) {
            if (QStringView(html).sliced(at).startsWith(u"<!--")) {
                // Nothing inside a comment counts as a tag. The search goes on at its end, so a
                // picture mentioned in it keeps its address.
                at = html.indexOf("-->", at + 4);
                if (at < 0) break;
                continue;
            }
            const QString tag = tagAt(int(at));
            // Only the bracket is exchanged; name and attributes stay as readable words. Closing
            // tags are treated alike, because tagAt() skips the slash.
            if (isText(tag)) replace({int(at), int(at) + 1}, u"&lt;");
            else if (picture && (tag == u"img" || tag == u"source")) putPicturesInto(int(at));
            at++;
        }
        copyUpTo(int(html.size()));
        return std::move(page);
    }

   private:
    const char16_t* units() const { return reinterpret_cast<const char16_t*>(html.utf16()); }

    QString tagAt(int start) const {
        // One letter more than "plaintext", the longest name in isText(). A longer name that
        // begins like it is cut to ten letters and still differs.
        constexpr int longest = 10;
        const QStringView rest = QStringView(html).sliced(start + 1);
        const QStringView name = rest.sliced(rest.startsWith(u'/'));
        const auto end = std::find_if_not(name.begin(), name.begin() + std::min<qsizetype>(name.size(), longest),
                                          [](QChar c) { return markers::is(c.unicode(), markers::Letter); });
        return name.first(end - name.begin()).toString().toLower();
    }

    void putPicturesInto(int tag) {
        // Collected first and used only when the whole tag has been recognised; otherwise the
        // source stays as it is.
        std::vector<Range> addresses;
        const auto found = markers::tag(units(), tag, int(html.size()), [&](Range attribute, Range value) {
            const QStringView name = QStringView(html).sliced(attribute.from, attribute.length());
            const bool isAddress = name.compare(u"src", Qt::CaseInsensitive) == 0 ||
                                   name.compare(u"srcset", Qt::CaseInsensitive) == 0;
            if (isAddress && !value.isEmpty()) addresses.push_back(value);
        });
        if (!found) return;
        for (const Range& each : addresses) {
            const QString address = html.sliced(each.from, each.length()).replace("&amp;", "&");
            auto found = picture(address);
            // Several sizes, "a.png 1x, b.png 2x": the first one is enough.
            if (!found) found = picture(address.simplified().section(u' ', 0, 0));
            if (!found) continue;
            // A value without quotes, as in src=a.png, gets a pair, since the new address may hold
            // characters that would end it.
            const bool isQuoted = html[each.from - 1] == u'"' || html[each.from - 1] == u'\'';
            const QString quote = isQuoted ? "" : "\"";
            replace(each, quote + escapedHtml(*found) + quote);
        }
    }

    void copyUpTo(int end) {
        page += QStringView(html).sliced(done, end - done);
        done = end;
    }
    // Ranges must come in the order of the text and must not overlap, since `done` marks both the
    // end of the last one and the start of the next copy.
    void replace(const Range& range, QStringView by) {
        copyUpTo(range.from);
        page += by;
        done = range.to;
    }

    const QString& html;
    const std::function<std::optional<QString>(const QString&)>& picture;
    QString page;
    int done = 0;                                  // up to where the page has it
};

}  // namespace

QString pageHtml(const QString& html, const std::function<std::optional<QString>(const QString& address)>& picture) {
    return Copy(html, picture).make();
}

}  // namespace qorv

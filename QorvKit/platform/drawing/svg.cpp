// Makes drawings of strangers harmless before Qt reads them.

#include "platform/drawing/images.h"

#include <QHash>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace qorv {

namespace {

// `<use>` draws another element again. Ten lines that each use the one before ten times draw it ten thousand million times.
class Repetitions {
   public:
    // Pushed for elements without an id too, so that `close` can take off exactly one entry for
    // each end tag.
    void open(const QString& id) { ancestors.append(id); }
    void close() { ancestors.removeLast(); }
    // Called after `open` for the same element, so an element with an id also counts towards
    // itself. A group `b` that holds ten uses of `a` gets a count of 11 and ten entries in `uses`.
    void add(const QString& usedId) {              // an element, which may use another
        for (const QString& id : ancestors) {
            if (id.isEmpty()) continue;
            elements[id].count++;
            if (!usedId.isEmpty()) elements[id].uses.append(usedId);
        }
        total.count++;
        if (!usedId.isEmpty()) total.uses.append(usedId);
    }
    bool areTooMany() { return drawn(total, 0) > most; }

   private:
    static constexpr double most = 1e6;
    struct Element {
        // A double, because multiplied repetitions may pass the range of an integer; even infinity
        // still compares as more than `most`.
        double count = 0;
        QStringList uses;
        double drawn = -1;
    };

    // Works out each id once and keeps the answer. If `a` is a single path, the group `b` with ten
    // uses of it comes to 11 + 10 × 1 = 21.
    double drawn(Element& element, int depth) {
        if (element.drawn >= 0) return element.drawn;
        // Keeps a long chain from exhausting the stack; the answer alone puts the sum over the
        // limit.
        if (depth > 100) return most + 1;
        element.drawn = 0;                         // what uses itself is not drawn
        double sum = element.count;
        for (const QString& id : element.uses) {
            const auto used = elements.find(id);
            if (used != elements.end()) sum += drawn(*used, depth + 1);
        }
        return element.drawn = sum;
    }

    QStringList ancestors;
    QHash<QString, Element> elements;
    Element total;
};

// A picture inside the file may itself be a drawing that names files.
bool isCarriedPicture(const QString& address) {
    // The bytes decide the format, not the type that the address declares.
    static const QString mark = "base64,";
    const qsizetype data = address.lastIndexOf(mark);
    if (!address.startsWith("data:") || data < 0) return false;
    const ImageFormat format = imageFormat(QByteArray::fromBase64(address.sliced(data + mark.size()).toLatin1()));
    return format != ImageFormat::Svg && canDecode(format);
}

QString withoutForeignAddresses(QString style) {
    // `url(#a)` points into the same drawing and stays, `url(b.png)` becomes `none`.
    static const QRegularExpression address(R"(url\(\s*['"]?(?!\s*#)[^)]*\)|@import[^;]*;?)",
                                            QRegularExpression::CaseInsensitiveOption);
    return style.contains("url(", Qt::CaseInsensitive) || style.contains('@') ? style.replace(address, "none") : style;
}

// References survive if they point into the drawing or carry a picture; other attributes stay,
// with the addresses in their values replaced.
QXmlStreamAttributes harmless(const QXmlStreamAttributes& attributes) {
    QXmlStreamAttributes kept;
    for (const QXmlStreamAttribute& attribute : attributes) {
        const QString name = attribute.qualifiedName().toString(), value = attribute.value().toString();
        const bool isReference = name == "href" || name.endsWith(":href") || name == "src";
        if (isReference && !value.startsWith('#') && !isCarriedPicture(value)) continue;
        kept.append(name, isReference ? value : withoutForeignAddresses(value));
    }
    return kept;
}

// Expects attributes that went through `harmless`: a reference left there is never empty, so
// `sliced(1)` has a character to drop.
QString usedId(QStringView element, const QXmlStreamAttributes& attributes) {
    if (element != u"use") return {};
    for (const char* name : {"xlink:href", "href"}) {
        if (attributes.hasAttribute(name)) return attributes.value(name).sliced(1).toString();
    }
    return {};
}

}  // namespace

QByteArray withoutReferences(const QByteArray& svg) {
    QXmlStreamReader reader(svg);
    // Prefixes stay part of the names, and `xmlns` declarations arrive as ordinary attributes that
    // are written back with the rest.
    reader.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter writer(&result);
    Repetitions repetitions;
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
            case QXmlStreamReader::StartElement: {
                const auto attributes = harmless(reader.attributes());
                repetitions.open(attributes.value("id").toString());
                repetitions.add(usedId(reader.qualifiedName(), attributes));
                writer.writeStartElement(reader.qualifiedName().toString());
                writer.writeAttributes(attributes);
                break;
            }
            case QXmlStreamReader::EndElement:
                repetitions.close();
                writer.writeEndElement();
                break;
            // The text of a `<style>` element comes this way, so it needs the same replacement as
            // attributes.
            case QXmlStreamReader::Characters: writer.writeCharacters(withoutForeignAddresses(reader.text().toString())); break;
            default: break;                        // declarations, comments and instructions go
        }
    }
    // Malformed XML is noticed only after part of the result is written, so that part is dropped
    // as well.
    return reader.hasError() || repetitions.areTooMany() ? QByteArray() : result;
}

}  // namespace qorv

#include "pdftext.h"

#include <QByteArray>
#include <QFile>
#include <QList>
#include <QString>

#include <algorithm>
#include <vector>

namespace {

// Characters that look alike though Unicode's own rules don't tell: what each radical from U+2E80 on looks like, and pairs of
// signs, of which pages mean the second.
const QString radicals =
    u"⺀厂乛乚乙亻冂⺇刀刂卜㔾小小兀尣尢⺑巳幺彑⺕忄心扌攵⺚旡日月歺母民氵氺灬爫爫丬牛犭王⺪目示礻⺮糹纟罓罒㓁冗⺵羊⺷⺸耂肀"
    u"聿肉⺽艹艹艹虎衤覀西见角⻇讠贝⻊车辶辶辶邑钅長镸长门⻕阝雨青韦页风飞食⻞飠饣⻡马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙龜亀龟"_qs;
const QString drawnAlike = u"⼾户\u2012–∕／\u2003\u3000"_qs;

class Names {
   public:
    explicit Names(const QString& page) : isInPage(1 << 16) {
        for (const QChar unit : page) isInPage[unit.unicode()] = true;
    }

    // `table` names the characters of a font: a line "<22> <0041>" that of one shape, "<22> <24> <0041>" those of several in a
    // row.
    QByteArray corrected(const QByteArray& table) const {
        QByteArrayList lines = table.split('\n');
        bool areNames = false;
        for (QByteArray& line : lines) {
            if (line.startsWith("endbf")) areNames = false;
            if (areNames) line = correctedLine(line);
            if (line.contains("beginbf")) areNames = true;
        }
        return lines.join('\n');
    }

   private:
    QString meant(const QString& name) const {
        if (std::ranges::all_of(name, [&](QChar unit) { return isInPage[unit.unicode()]; })) return name;
        const qsizetype radical = name[0].unicode() - radicals[0].unicode(), pair = drawnAlike.indexOf(name);
        if (radical >= 0 && radical < radicals.size()) return radicals[radical];
        if (pair >= 0 && pair % 2 == 0) return drawnAlike[pair + 1];
        return name.normalized(QString::NormalizationForm_KC);
    }

    QByteArray correctedLine(const QByteArray& line) const {
        const QByteArrayList parts = line.split(' ');
        const auto bytes = [](const QByteArray& part) { return QByteArray::fromHex(part.mid(1).chopped(1)); };
        QString name;
        const QByteArray units = bytes(parts.last());
        for (qsizetype at = 0; at + 1 < units.size(); at += 2) name += QChar(uchar(units[at + 1]), uchar(units[at]));
        if (name.isEmpty() || parts.size() < 2) return line;
        const int count = uchar(bytes(parts[parts.size() - 2]).back()) - uchar(bytes(parts[0]).back()) + 1;
        QByteArrayList names;
        bool areRight = true;
        for (int i = 0; i < count; ++i) {
            const QString right = meant(name);
            areRight &= right == name;
            QByteArray hex;
            for (const QChar unit : right) hex += QByteArray::number(unit.unicode(), 16).rightJustified(4, '0');
            names.append('<' + hex + '>');
            name.back() = QChar(name.back().unicode() + 1);
        }
        if (areRight) return line;
        return parts.size() == 2 ? parts[0] + ' ' + names[0] : parts[0] + ' ' + parts[1] + " [" + names.join(' ') + ']';
    }

    std::vector<bool> isInPage;                    // for each unit of UTF-16
};

QByteArray inflated(const QByteArray& bytes) {
    constexpr char guess[] = {0, 0, 16, 0};        // Qt wants to know how long it becomes, and tries more if needed
    return qUncompress(QByteArray(guess, sizeof guess) + bytes);
}

// A PDF may be followed by newer versions of its objects, with a list of where they begin. So the corrected tables go to its end.
QByteArray corrected(const QByteArray& pdf, const Names& names) {
    const QByteArray start = " 0 obj\n<</Filter /FlateDecode\n/Length ", stream = ">> stream\n", trailer = "trailer\n<<",
                     end = ">>\nstartxref\n";
    const qsizetype last = pdf.lastIndexOf(trailer), lastEnd = pdf.indexOf(end, std::max<qsizetype>(last, 0));
    if (last < 0 || lastEnd < 0) return pdf;
    QByteArray result = pdf, places;
    for (qsizetype at = pdf.indexOf(start); at >= 0; at = pdf.indexOf(start, at + 1)) {
        const qsizetype number = pdf.lastIndexOf('\n', at) + 1, length = at + start.size(), bytes = pdf.indexOf(stream, length);
        if (bytes < 0) break;
        const QByteArray table = inflated(pdf.mid(bytes + stream.size(), pdf.sliced(length, bytes - length).toInt()));
        const QByteArray right = table.contains("begincmap") ? names.corrected(table) : table;
        if (right == table) continue;
        const QByteArray object = pdf.sliced(number, at - number);
        places += object + " 1\n" + QByteArray::number(result.size()).rightJustified(10, '0') + " 00000 n \n";
        result += object + " 0 obj\n<</Length " + QByteArray::number(right.size()) + stream + right + "\nendstream\nendobj\n";
    }
    if (places.isEmpty()) return pdf;
    const QByteArray before = pdf.sliced(lastEnd + end.size()).split('\n').first();
    const QByteArray fields = pdf.sliced(last, lastEnd - last) + "\n/Prev " + before;
    return result + "xref\n" + places + fields + end + QByteArray::number(result.size()) + "\n%%EOF\n";
}

}  // namespace

bool nameCharactersOf(const std::string& page, const std::string& pdfFile) {
    QFile file(QFile::decodeName(pdfFile.c_str()));
    if (!file.open(QFile::ReadWrite)) return false;
    const QByteArray pdf = file.readAll(), right = corrected(pdf, Names(QString::fromStdString(page)));
    return right == pdf || (file.seek(0) && file.write(right) == right.size() && file.flush());
}

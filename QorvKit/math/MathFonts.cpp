/*
 * Chooses the font for each face of a formula and measures text in it. mathMeasure() sets the text
 * once at a fixed size and divides by it, so a result in em serves for all sizes; results are
 * remembered per thread and face.
 */
#include "math/MathFonts.h"

#include "platform/tasks/perthread.h"

namespace qorv {

Font mathFont(MathFace face, double size) {
    if (face == MathFace::math) return font(size, Weight::Regular, Design::Math);
    return {.family = "STIX Two Text",
            .size = size,
            .weight = face == MathFace::italic ? Weight::Regular : Weight::Bold,
            .italic = face != MathFace::bold};
}

MathMeasure mathMeasure(const QString& text, MathFace face) {
    constexpr double size = 100;
    constexpr qsizetype longest = 64, most = 20'000;   // what is worth being remembered
    using Known = std::array<QHash<QString, MathMeasure>, 4>;                  // by face
    auto& known = perThread<Known>()[int(face)];
    if (const auto found = known.constFind(text); found != known.constEnd()) return *found;
    const TextLine line(text, mathFont(face, size));
    const QRectF ink = line.ink();
    const MathMeasure measure{line.width() / size, -ink.top() / size, ink.bottom() / size};
    // Emptying the whole table bounds its memory without tracking use; longer texts are measured
    // anew each time.
    if (known.size() > most) known.clear();
    if (text.size() <= longest) known.insert(text, measure);
    return measure;
}

}  // namespace qorv

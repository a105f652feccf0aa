/*
 * Converts colours to and from packed numbers, mixes and fades them, and defines the shared tones.
 */
#include "platform/drawing/shapes.h"

namespace qorv {

QColor colorFromRgba(quint32 value) {
    return QColor(int(value >> 24), int(value >> 16 & 0xff), int(value >> 8 & 0xff), int(value & 0xff));
}

quint32 rgbaFromColor(const QColor& color) {
    const QRgb argb = color.rgba();
    // QRgb has alpha on top: 0x44112233 shifted gives 0x11223300, and 0x44 fills the freed byte.
    return argb << 8 | argb >> 24;
}

QColor blended(const QColor& color, const QColor& over) {
    // `over` is the ground here: black with alpha 0.25 on white gives 0.75. The ground's own alpha
    // is not used, and the result is opaque.
    const float alpha = color.alphaF();
    const auto mixed = [&](float top, float ground) { return std::clamp(ground * (1 - alpha) + top * alpha, 0.f, 1.f); };
    return QColor::fromRgbF(mixed(color.redF(), over.redF()), mixed(color.greenF(), over.greenF()),
                            mixed(color.blueF(), over.blueF()));
}

QColor faded(QColor color, double opacity) {
    color.setAlphaF(float(color.alphaF() * opacity));
    return color;
}

namespace tones {
const Tone orange{0xFF9500, 0xFF9F0A};
const Tone yellow{0xFFCC00, 0xFFD60A};
const Tone red{0xFF3B30, 0xFF453A};
const Tone green{0x34C759, 0x30D158};
const Tone blue{0x007AFF, 0x0A84FF};
const Tone grey{0x8E8E93, 0x8E8E93};
}  // namespace tones

}  // namespace qorv

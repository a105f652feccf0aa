/*
 * Draws one Mermaid text for pages in a light and a dark theme. The text is rendered once, then
 * the same diagram is written as SVG twice, and each copy gets its own class so that a page can
 * tell them apart. Both copies are returned in one string, the light one first.
 */
#include "mermaid/MermaidRender.h"

namespace qorv::MermaidRender {

namespace {

constexpr double pageTextSize = 14.5;

QString marked(QString svg, const char* className) {
    // Position 4 is right behind `<svg`, so the text must begin with that tag; the result then
    // starts with `<svg class="diagram-light"`.
    return svg.insert(4, QString(" class=\"%1\"").arg(QLatin1String(className)));
}

}  // namespace

// In the order of the roles. The grounds are those of exported pages, or labels would stand on patches.
const MermaidTheme& lightPage() {
    static const MermaidTheme theme = {
        {0xffffffff, 0x1f2328ff, 0x59636eff, 0xf4f6f8ff, 0x8c959fff, 0x59636eff, 0xffffffff, 0xf6f8fa80, 0xc8ced6ff, 0xfff8c5ff,
         0xd4a72cff, 0x1f2328ff, 0xf4f6f8ff, 0x8c959fff, 0xe6eaefff, 0x8c959fff, 0xd0d7deff, 0x1f232808, 0xafb8c1ff, 0x9ecbffff,
         0xff8182ff},
        {0x7aa6e0ff, 0xf2a65aff, 0x7cc6a4ff, 0xe58c8aff, 0xb59bdcff, 0xe8c95aff, 0x6cc3d5ff, 0xd99bc2ff, 0xa7c46aff, 0xc9a27eff,
         0x9aa5b1ff, 0x8eb8e8ff}};
    return theme;
}

const MermaidTheme& darkPage() {
    static const MermaidTheme theme = {
        {0x0d1117ff, 0xe6edf3ff, 0x9da7b3ff, 0x2b2d31ff, 0x6e7681ff, 0x9da7b3ff, 0x0d1117ff, 0xffffff08, 0x4a5059ff, 0x3d3a26ff,
         0x8a7a3aff, 0xe6edf3ff, 0x2b2d31ff, 0x6e7681ff, 0x3a3d43ff, 0x6e7681ff, 0x3a3f47ff, 0xffffff0a, 0x5a626cff, 0x2f5f96ff,
         0xb0464aff},
        {0x3f6fb0ff, 0xb86e28ff, 0x3e8c6bff, 0xab4f4dff, 0x7a5fa8ff, 0xa88a22ff, 0x2f8799ff, 0x9e5e86ff, 0x6c8a30ff, 0x8c6a4cff,
         0x5f6a76ff, 0x4f7fb8ff}};
    return theme;
}

std::optional<QString> pageDrawings(const QString& text) {
    try {
        const MermaidDiagram diagram = Mermaid::render(text, measure(), pageTextSize);
        return marked(diagram.svg(lightPage()), "diagram-light") + marked(diagram.svg(darkPage()), "diagram-dark");
    } catch (const MermaidError&) {
        // A text that cannot be drawn gives no value; exceptions that are no MermaidError still
        // reach the caller.
        return {};
    }
}

}  // namespace qorv::MermaidRender

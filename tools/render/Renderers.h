// The table of what `render` can do. Each stage of a document, formula or diagram that is worth looking at is one line of it.

#pragma once

#include "view/figure.h"

#include <QByteArray>
#include <QString>

#include <span>

namespace qorv {

struct Rendering {
    QString text;                                  // what was read
    QString folder;                                // in which it lies: where relative addresses begin
    bool dark = false;
    double zoom = 1;                               // device pixels of a point, for pictures
};

struct Renderer {
    const char* from;                              // endings of the two files
    const char* to;
    QByteArray (*render)(const Rendering&);        // throws an `Error` that names the line
};

std::span<const Renderer> renderers();
QByteArray pictureOf(const Figure&, const Rendering&);             // PNG

}  // namespace qorv

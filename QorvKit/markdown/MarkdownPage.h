// A Markdown text as one HTML file that can be sent to anybody: pictures, formulas, diagrams and colours are in it.

#pragma once

#include "markdown/MarkdownHtml.h"
#include "markdown/PictureAddress.h"

namespace qorv {

struct MarkdownPage {
    QString text;
    QString name = {};                                 // the title when no heading gives one
    PictureSource pictures = {};
    QHash<QString, QString> webFiles = {};             // pictures from the web that were fetched before, by address

    // Reads the pictures: workers only. The page runs no script.
    QByteArray html() const;
    // The same for the printer, which loads nothing but pictures from the web, and only where that is allowed.
    QByteArray printable(bool loadsWebPictures) const;

   private:
    enum class Use { reading, printing };
    QByteArray page(const QString& policy, Use) const;
    std::optional<QString> picture(const QString& address) const;
};

}  // namespace qorv

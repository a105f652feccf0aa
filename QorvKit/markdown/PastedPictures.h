// Pictures that were dropped or pasted into a Markdown text.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

bool isPictureName(const QString& file);           // by its ending

struct ImageLinks {
    QString text;                                  // that shows them; empty when there is none
    QString problem;                               // why some are missing, as a sentence
    QStringList placed = {};                       // the new files that it shows
};

// Puts pictures of this computer beside a document. Those inside `root` are linked where they are, others copied into the folder
// "assets", and so is `png`, which has no name yet. What is no picture or cannot be copied is left out. Blocks: workers only.
ImageLinks markdownImageLinks(const QStringList& files, const std::optional<QByteArray>& png, const Location& folder,
                              const Location& root, const QDateTime& date);

// What was put beside a document on its writer's behalf. Main thread only.
struct PlacedPicture {
    Location root;
    QString document, picture;                     // below it
    bool isTicked = false;                         // for the next commit, since the document is and shows it
};
QList<PlacedPicture>& placedPictures();
bool showsPicture(const QStringList& document, const PlacedPicture&);

}  // namespace qorv

// The pictures that a shown Markdown text names: files, pictures of a commit, from the web, or carried in the address.
//
// Nothing here waits. A picture that is not known yet is answered with none, and its arrival is told later; until then, and for
// ever when there is none, the name stands in its place. All windows share what was found. Main thread.

#pragma once

#include "markdown/PictureAddress.h"
#include "platform/tasks/observe.h"

#include <QImage>
#include <QSet>

namespace qorv {

struct MarkdownPicture {
    QString file;                                  // its own, or a copy
    QSizeF size;                                   // in points: pictures drawn for ratio 2 are half as large as their pixels
    QString stamp;                                 // changes with the file
    bool operator==(const MarkdownPicture&) const = default;
};

class MarkdownImages {
   public:
    PictureSource source;
    bool fetchesWeb = false;                       // the preference; else web pictures are not asked for
    std::function<void()> onArrival;               // pictures came or changed: lay out anew. Told once for all of a turn
    std::function<void()> onDrawable;              // decoded ones are there: paint again

    MarkdownImages();
    ~MarkdownImages();
    MarkdownImages(const MarkdownImages&) = delete;
    MarkdownImages& operator=(const MarkdownImages&) = delete;

    std::optional<MarkdownPicture> find(const QString& address);
    void lookAgain();                              // files among those that were found may have changed since
    // About as many pixels as wanted; null while it is decoded. Meanwhile another size of it does.
    QImage image(const MarkdownPicture&, QSize pixels);

    static QHash<QString, QString> webFiles();     // by address: what has been fetched so far

   private:
    std::optional<MarkdownPicture> known(const QString& key, const PictureAddress& address) const;
    void hear(const QString& key);

    QHash<QString, PictureAddress> asked;          // by this text, by their keys
    bool isTold = true;
    Alive alive;
    Listening arrivals, drawables;
};

}  // namespace qorv

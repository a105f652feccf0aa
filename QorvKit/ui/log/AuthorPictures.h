// The pictures of authors, from the service that hosts their repositories. They are kept for a week; whatever fails leaves an
// author without one. Main thread.
//
// The service learns the addresses of authors. So its host is a setting of the build,
// `QORV_AVATAR_HOST`; without one nobody is asked.

#pragma once

#include "platform/tasks/answer.h"
#include "platform/tasks/observe.h"

#include <QHash>
#include <QImage>
#include <QSet>

#include <optional>

namespace qorv {

class AuthorPictures {
   public:
    explicit AuthorPictures(const QString& host) : host(host) {}
    static AuthorPictures& shared();
    bool hasService() const { return !host.isEmpty(); }

    std::optional<QImage> image(const QString& email) const;
    void request(const QString& email);            // each address once in the life of the program

   private:
    Task<> load(QString address);
    Task<QByteArray> download(QString address);
    Task<QByteArray> ask(QString address) const;

    const QString host;
    Observed<QHash<QString, QImage>> images;       // by address, trimmed and in lower case
    QSet<QString> asked;
    std::optional<Shared<QString>> placeholder;    // the fingerprint of what the service sends for strangers
};

}  // namespace qorv

// A file on a host as somebody finds it who types there, and all that tells whose version it is. One exchange. Blocks.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QString>

#include <optional>

#include <sys/types.h>

namespace qorv {

struct SeenThere {
    enum class State { Text, Gone, Refused, Unanswered } state = State::Unanswered;
    QByteArray bytes;
    QString problem = {};                          // a sentence for the user
    qint64 changed = 0, now = 0;                   // in seconds since 1970, by the clock there
    std::optional<pid_t> git = {};                 // that has files aside, or sets some back; see `refusalWhileAside`
    QByteArray stashes = {};                       // the end of their log
    std::optional<QByteArray> log = {};            // of the working tree, where a repository has several

    // What is the same as `known` doesn't travel. Larger files are refused.
    static SeenThere look(const QString& path, const Location& repo, const QByteArray& known, qint64 most);
};

}  // namespace qorv

/*
 * Fetches one web address into memory. fetch checks the address, waits for a place, starts the
 * request and then sleeps on one Answer, which the end of the reply, a failed check or the
 * deadline can give. Download gathers the bytes meanwhile and remembers why it was stopped. The
 * count of places and the waiting line are globals without a lock, so calls have to stay on one
 * thread.
 */
#include "platform/desktop/net.h"

#include "platform/tasks/timers.h"
#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

#include <algorithm>
#include <deque>

namespace qorv {

namespace {

// One of the four places; the next in line gets it when it is dropped, also by somebody who was cancelled meanwhile.
using Place = std::shared_ptr<void>;
std::deque<Answer<Place>> line;
int freePlaces = 4;

Place takePlace() {
    freePlaces--;
    // The pointer is null, yet the deleter still runs when the last copy goes: a shared_ptr made
    // with a deleter calls it for null too.
    return Place(nullptr, [](void*) {
        freePlaces++;
        if (line.empty()) return;
        auto next = line.front();
        line.pop_front();
        // The next in line gets a place that is already counted as taken. With all four in use the
        // count goes 0, 1, 0, so a newcomer in enter cannot slip in before the one that waits.
        next.give(takePlace());
    });
}

Task<Place> enter() {
    if (freePlaces > 0) co_return takePlace();
    Answer<Place> turn;
    line.push_back(turn);
    co_return co_await turn;
}

QNetworkAccessManager& manager() {
    // The application object owns the manager and deletes it; the QPointer then turns null, and a
    // later application gets a new one.
    static QPointer<QNetworkAccessManager> only;
    if (!only) only = new QNetworkAccessManager(qApp);
    return *only;
}

QNetworkRequest requestFor(const QUrl& url) {
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    request.setAttribute(QNetworkRequest::CacheSaveControlAttribute, false);
    for (auto kept : {QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::CookieSaveControlAttribute,
                      QNetworkRequest::AuthenticationReuseAttribute}) {
        request.setAttribute(kept, QNetworkRequest::Manual);
    }
    request.setHeader(QNetworkRequest::UserAgentHeader, QStringLiteral("Qorvel"));
    return request;
}

int statusOf(const QNetworkReply& reply) { return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); }

struct Download {
    Fetch asked;
    QByteArray bytes = {};
    QString problem = {};                          // why we end it ourselves
    Answer<> ended;

    void stop(const QString& why) {
        // The first reason stays, since another chunk or the deadline can call this again before
        // fetch goes on.
        if (problem.isEmpty()) problem = why;
        ended.give();
    }
    void checkHead(const QNetworkReply& reply) {
        // A missing length reads as 0 and passes here; take then counts the bytes that really
        // arrive.
        if (reply.header(QNetworkRequest::ContentLengthHeader).toLongLong() > asked.mostBytes) return stop(tooLarge());
        // "Image/PNG; q=1" becomes "image/png".
        QString type = reply.header(QNetworkRequest::ContentTypeHeader).toString().section(u';', 0, 0).trimmed().toLower();
        bool wanted = asked.types.isEmpty() || std::ranges::any_of(asked.types, [&](const QString& accepted) {
            return accepted.endsWith(u'/') ? type.startsWith(accepted) : type == accepted;
        });
        // With other statuses the type is left alone, so that an error page is reported by its
        // status and not by being HTML.
        if (statusOf(reply) == 200 && !wanted) {
            stop(fill(say("The server sent something else: %1", "服务器发来了其他类型的内容：%1"), type));
        }
    }
    void take(QNetworkReply& reply) {
        bytes += reply.readAll();
        if (bytes.size() > asked.mostBytes) stop(tooLarge());
    }
    static QString tooLarge() { return say("The download is too large", "下载内容过大"); }
};

struct EndReply {
    void operator()(QNetworkReply* reply) const {
        if (reply->isRunning()) reply->abort();
        reply->deleteLater();
    }
};

}  // namespace

Task<QByteArray> fetch(QString address, Fetch asked) {
    if (auto fake = fakes().fetch) co_return co_await fake(address, asked);
    QUrl url(address, QUrl::StrictMode);
    // Drops a name and password written into the address, so that they are not sent along.
    url.setUserInfo({});
    QString scheme = url.scheme().toLower();
    if (!url.isValid() || (scheme != u"http" && scheme != u"https")) {
        throw Error{fill(say("Not an address on the web: %1", "不是网页地址：%1"), address)};
    }
    // Declared before the reply and so dropped after it: the next in line starts only when this
    // request has been ended. A throw gives the place back as well.
    Place place = co_await enter();

    std::unique_ptr<QNetworkReply, EndReply> reply(manager().get(requestFor(url)));
    // One byte more than allowed: with a limit of 1000 Qt may buffer 1001, enough for take to
    // notice the excess.
    reply->setReadBufferSize(asked.mostBytes + 1);
    Answer<> ended;
    Download download{.asked = asked, .ended = ended};
    QObject listener;                              // goes first: what the reply tells while it is ended is for nobody
    QObject::connect(reply.get(), &QNetworkReply::metaDataChanged, &listener, [&] { download.checkHead(*reply); });
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &listener, [&] { download.take(*reply); });
    QObject::connect(reply.get(), &QNetworkReply::finished, &listener, [&] { download.ended.give(); });
    Timer deadline = after(asked.deadline, [&] { download.stop(say("The server took too long", "服务器响应超时")); });
    co_await ended;

    int status = statusOf(*reply);
    // Qt reports statuses from 400 on as errors too; those go on to the message with the status
    // below. Without any response the status is 0, and Qt's own text is used.
    if (download.problem.isEmpty() && reply->error() != QNetworkReply::NoError && status < 400) {
        throw Error{reply->errorString(), int(reply->error())};
    }
    // Picks up what is still buffered, and so has to come before the problem is looked at: this
    // last part can also break the limit.
    download.take(*reply);
    if (!download.problem.isEmpty()) throw Error{download.problem};
    if (status != 200) throw Error{fill(say("The server answered with status %1", "服务器返回状态 %1"), status), status};
    if (download.bytes.isEmpty()) throw Error{say("The server sent nothing", "服务器没有返回内容")};
    co_return std::move(download.bytes);
}

}  // namespace qorv

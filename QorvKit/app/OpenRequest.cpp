#include "app/OpenRequest.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QUrl>

#include <climits>

namespace qorv {

namespace {

bool isFileName(const QString& name) {
    return !name.isEmpty() && name.size() <= 64 && std::ranges::all_of(name, [](QChar c) {
        return c == u'-' || (c >= u'0' && c <= u'9') || (c.toLower() >= u'a' && c.toLower() <= u'f');
    });
}

// The whole text is the path: a line feed at its end belongs to it.
std::optional<QString> takeFolder(const QString& file) {
    const auto contents = files::read(file, PATH_MAX, files::Links::Refuse);
    if (contents.state != files::ReadState::Read) return {};
    try {
        files::removeItem(file);
    } catch (const Error&) {
        // It lies in a folder that is swept at the next login.
    }
    const QString path = pathFromBytes(contents.bytes);
    return path.startsWith('/') && !path.contains(QChar(0)) ? std::optional(path) : std::nullopt;
}

}  // namespace

QString handOffFolder() { return join(runtimeFolder(), "open"); }

std::optional<OpenRequest> parseOpenURL(const QString& address, const QString& handOffFolder) {
    const QUrl url(address);
    if (url.scheme() != u"qorvel") return {};      // Qt has lowered both
    if (url.host() == u"main") return OpenRequest();
    const QString name = lastName(standardPath(url.path()));
    if (url.host() != u"open" || !isFileName(name)) return {};
    auto folder = takeFolder(join(handOffFolder, name));
    return folder ? std::optional(OpenRequest{std::move(folder)}) : std::nullopt;
}

}  // namespace qorv

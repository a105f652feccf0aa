/*
 * Draws an author as a picture if one is in AuthorPictures, else as a coloured disc with an
 * initial. The disc is also what asks for the picture, and it is replaced once the picture
 * arrives.
 */
#include "ui/log/AuthorAvatar.h"

#include "platform/text/text.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/log/AuthorPictures.h"

namespace qorv {

using namespace view;

View AuthorAvatar::body() {
    const Extent disc{len(size), len(size)};
    const auto request = [this] {
        if (github) AuthorPictures::shared().request(email);
    };
    const auto picture = github ? AuthorPictures::shared().image(email) : std::nullopt;
    if (picture) return Picture(*picture, Fit::Stretch).frame(disc).clip(Shape::Ellipse);

    // A name that is empty or blank leaves no letter and shows "?".
    const QString letter = upper(firstCharacters(trimBlanks(name), 1));
    // Asked for on appearing and whenever the address changes; with github off the watched value
    // is empty, so switching it on asks too.
    return Fill(avatarColors(name), Shape::Ellipse).frame(disc)
        .overlay(Text(letter.isEmpty() ? "?" : letter).font(pt(size * 0.56), Bold, Design::Rounded)
                     .color(Qt::white).lines(1).label({}).rigid())
        .onAppear(request).onChange(github ? email : QString(), request);
}

View CommitAvatar(const Commit& commit, Settings::AuthorAvatars avatars, bool onGitHub, double size) {
    using Choice = Settings::AuthorAvatars;
    if (avatars == Choice::off) return nothing;
    return AuthorAvatar{.name = commit.author, .email = commit.email,
                        .github = avatars == Choice::github && onGitHub, .size = size};
}

}  // namespace qorv

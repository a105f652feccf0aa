// What a component remembers between two builds, and how it reaches what others remember.
//
//     struct Disclosure : Component {
//         QString title;
//         Binding<bool> open;                            // somebody else's value, read and written here
//         State<bool> hovering = false;                  // its own; survives rebuilds, dies with the component
//         Provided<AppStore> store = {};                 // given by an ancestor's .provide(&store)
//         Scroller scroller = {};
//         Alive alive = {};
//
//         View body();
//     };
//
// A rebuild assigns the new struct to the one that is kept. State, Provided, Scroller and Alive do not take part in that:
// arguments are refreshed, memory stays. They always have a default, so that nobody has to name them.

#pragma once

#include "platform/tasks/observe.h"

#include <QString>
#include <QUuid>

#include <concepts>
#include <functional>
#include <memory>
#include <typeinfo>
#include <utility>
#include <variant>

namespace qorv::view {

// What tells siblings apart: a text, a number, an enumeration or a QUuid.
class Id {
   public:
    Id() = default;
    Id(const QString& text) : value(text) {}
    Id(const char* text) : value(QString::fromUtf8(text)) {}
    Id(const QUuid& uuid) : value(uuid) {}
    template <class T>
        requires(std::integral<T> || std::is_enum_v<T>)
    Id(T number) : value(qint64(number)) {}

    bool isEmpty() const { return value.index() == 0; }
    bool operator==(const Id&) const = default;
    size_t hash() const;

   private:
    std::variant<std::monostate, qint64, QUuid, QString> value;
};

namespace detail {
bool isRefreshing();                               // a kept component is being assigned its new arguments
// The object that the nearest ancestor of the component being built provides. Without a required one the program ends.
void* provided(const std::type_info&, bool required);
int providedVersion();                             // grows when any ancestor provides another object
}  // namespace detail

template <class T>
class State : public Observed<T> {
   public:
    State() = default;
    State(T initial) : Observed<T>(std::move(initial)) {}
    State(const State& other) : Observed<T>(other.peek()) {}
    State& operator=(const State& other) {
        if (!detail::isRefreshing()) this->set(other.peek());
        return *this;
    }
    State& operator=(T value) {
        this->set(std::move(value));
        return *this;
    }
};

// A value that lives elsewhere. Made from a State, an Observed, or two functions.
template <class T>
class Binding {
   public:
    Binding() = default;                           // bound to nothing: reads a default value, writes nowhere
    template <class Tell>
    Binding(Observed<T, Tell>& source)
        : read([&source] { return source.get(); }), write([&source](T value) { source.set(std::move(value)); }) {}
    Binding(std::function<T()> read, std::function<void(T)> write) : read(std::move(read)), write(std::move(write)) {}

    T get() const { return read ? read() : T(); }
    T operator*() const { return get(); }
    operator T() const { return get(); }
    void set(T value) const {
        if (write) write(std::move(value));
    }
    explicit operator bool() const                 // whether it is bound; a Binding<bool> reads its value
        requires(!std::same_as<T, bool>)
    {
        return bool(read);
    }

   private:
    std::function<T()> read;
    std::function<void(T)> write;
};

// An object that an ancestor provides with .provide(&object). Without one the program ends and names the type, unless the
// component can do without: then it is null.
template <class T, bool required = true>
class Provided {
   public:
    Provided() = default;
    Provided(const Provided&) { find(); }
    Provided& operator=(const Provided&) {
        if (version != detail::providedVersion()) find();
        return *this;
    }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    operator T*() const { return object; }

   private:
    void find() {
        object = static_cast<T*>(detail::provided(typeid(T), required));
        version = detail::providedVersion();
    }

    T* object = nullptr;
    int version = 0;
};

// A reference object that belongs to one component: made when first used, never copied, never assigned.
template <class T>
class Own {
   public:
    Own() = default;
    Own(const Own&) {}
    Own& operator=(const Own&) { return *this; }

    const std::shared_ptr<T>& share() const {
        if (!object) object = std::make_shared<T>();
        return object;
    }
    T* operator->() const { return share().get(); }
    T& operator*() const { return *share(); }

   private:
    mutable std::shared_ptr<T> object;
};

struct ScrollPosition;

// Reads and moves a `Scroll` or `List` that was given it: Scroll(content, {.scroller = scroller}).
class Scroller {
   public:
    // Where a revealed row comes to stand: moved as little as possible, or at a fraction of the height in sight.
    static constexpr double Least = -1, Top = 0, Middle = 0.5, Bottom = 1;

    double offset() const;                         // observed
    double visibleLength() const;                  // observed
    double contentLength() const;                  // observed
    void scrollTo(double offset);                  // kept inside the content
    void scrollBy(double distance);

    // A wish that the next layout meets, when all lengths are known; the row may be made in the same turn.
    // Inside `animate` the way there is shown.
    void reveal(int row, double where = Least);    // of a List
    void revealId(const Id&, double where = Least);      // a view with that id inside a Scroll, or a List's row

    const std::shared_ptr<ScrollPosition>& share() const;

   private:
    Own<ScrollPosition> position;
};

}  // namespace qorv::view

namespace qorv {
using view::Binding;
using view::Provided;
using view::State;
}  // namespace qorv

// The commits of a log with their rows of the graph, page after page as they were read. There may be a million: what is there is
// never moved when more come, and a copy of the whole costs nothing.

#pragma once

#include "git/history/GraphRow.h"

#include <QList>

#include <iterator>

namespace qorv {

class LogRows {
   public:
    using Page = QList<GraphRow>;
    void append(const Page&);

    int size() const { return ends.isEmpty() ? 0 : ends.last(); }
    bool isEmpty() const { return ends.isEmpty(); }
    const GraphRow& row(int place) const;
    int lanes() const { return widest; }           // of the widest row
    const QList<Page>& pages() const { return all; }
    bool operator==(const LogRows&) const;         // however they were read

    // The commits of the rows.
    const Commit& operator[](int place) const { return row(place).commit; }
    const Commit& first() const { return row(0).commit; }
    const Commit& last() const { return row(size() - 1).commit; }
    Commit value(int place) const { return place >= 0 && place < size() ? row(place).commit : Commit(); }
    QList<Commit> first(int count) const;

    class Iterator {
       public:
        using value_type = Commit;
        using difference_type = std::ptrdiff_t;
        const Commit& operator*() const { return (*rows)[place]; }
        const Commit* operator->() const { return &**this; }
        Iterator& operator++() {
            place++;
            return *this;
        }
        Iterator operator++(int) { return {rows, place++}; }
        bool operator==(const Iterator&) const = default;

        const LogRows* rows = nullptr;
        int place = 0;
    };
    Iterator begin() const { return {this, 0}; }
    Iterator end() const { return {this, size()}; }

   private:
    QList<Page> all;                               // none is empty
    QList<int> ends;                               // of each: how many rows there are with it and those before
    int widest = 1;
};

}  // namespace qorv

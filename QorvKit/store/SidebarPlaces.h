// Which groups some projects stand in, and which of their lines are among the less used: the list forgets both with the last
// project of a line. Who takes the removal back restores them just before the projects come in again.

#pragma once

#include <QStringList>

namespace qorv {

class AppStore;

class SidebarPlaces {
   public:
    SidebarPlaces(const QStringList& projectKeys, const AppStore& store);
    void restore(AppStore& store) const;

   private:
    QStringList groups, aside;
};

}  // namespace qorv

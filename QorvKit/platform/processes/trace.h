// With QORV_TRACE=1 in its environment the program tells of each command that it runs: when, how long, how it ended, where and
// what; and of what it does not understand. For people who report or look for a fault. Passwords in addresses are masked, and no
// input or output is told. Any thread.

#pragma once

#include <QString>
#include <QStringList>

namespace qorv {

class Trace {
   public:
    Trace(const QString& place, const QStringList& words);
    ~Trace();                                      // without an end before, it was given up
    Trace(const Trace&) = delete;
    Trace& operator=(const Trace&) = delete;

    void ended(int status, int signal = 0);

   private:
    QString what;                                  // empty: nobody wants to know
    QString end = QStringLiteral("given up");
    double began = 0;
};

bool isTracing();
void traceUnknown(const QString& what);            // once for each

}  // namespace qorv

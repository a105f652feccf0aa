#include "git/comparing/DiffAlgorithm.h"

namespace qorv::Git {

QString diffAlgorithm(qint64 size) { return size > mostForHistogram ? "patience" : "histogram"; }

QStringList diffOptions(const QString& algorithm, bool ignoreWhitespace) {
    QStringList options = {"--no-color", "--no-ext-diff", "--no-textconv", "--full-index", "-U0", "--inter-hunk-context=0"};
    options += {"--indent-heuristic", "--diff-algorithm=" + algorithm};
    if (ignoreWhitespace) options.append("-w");
    return options;
}

// Git looks up each line of a long text in tables of many megabytes. With large pages of memory it does so in three quarters of
// the time.
Environment diffEnvironment(const QString& algorithm, Environment environment) {
    if (algorithm != diffAlgorithm(0))
        environment["GLIBC_TUNABLES"] =
            "glibc.malloc.hugetlb=1:glibc.malloc.mmap_threshold=100000000:glibc.malloc.top_pad=2097152";
    return environment;
}

}  // namespace qorv::Git

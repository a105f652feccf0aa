/*
 * Turns an `errno` value into a short phrase that callers can put into a sentence of their own; it
 * reads only its argument, so the number has to be saved before another call overwrites `errno`.
 */
#include "platform/tasks/error.h"

#include "platform/text/language.h"

#include <cerrno>
#include <cstring>

namespace qorv {

QString systemReason(int errorNumber) {
    switch (errorNumber) {
        case ENOENT: return say("there is no such file or folder", "没有这个文件或文件夹");
        case EEXIST: return say("something there has this name already", "那里已有同名的项目");
        case EACCES:
        case EPERM: return say("permission was denied", "没有权限");
        case EROFS: return say("the disk is read-only", "磁盘是只读的");
        case ENOSPC: return say("the disk is full", "磁盘已满");
        case EDQUOT: return say("the disk quota is used up", "磁盘配额已用完");
        case EFBIG: return say("the file would be too large for the disk", "文件对该磁盘来说太大");
        case ENOTDIR: return say("it is not a folder", "它不是文件夹");
        case EISDIR: return say("it is a folder", "它是一个文件夹");
        case ENOTEMPTY: return say("the folder is not empty", "文件夹不是空的");
        case ENAMETOOLONG: return say("the name is too long", "名称太长");
        // Links that go round in a circle, as a to b to a. One whose target is missing gives
        // ENOENT instead.
        case ELOOP: return say("its links lead nowhere", "它的链接没有通向任何地方");
        case EINVAL: return say("that is not possible here", "在这里无法这样做");
        case EIO: return say("the disk reported an error", "磁盘报告了错误");
        case EBUSY:
        case ETXTBSY: return say("it is in use", "它正在使用中");
        // EMFILE is the limit of this process, ENFILE that of the whole system.
        case EMFILE:
        case ENFILE: return say("too many files are open", "打开的文件太多");
        case ENOMEM: return say("there is not enough memory", "内存不足");
        case ETIMEDOUT: return say("it did not answer in time", "没有及时应答");
        case ECONNREFUSED: return say("the connection was refused", "连接被拒绝");
        // The C library's description, which is English in every locale. For an unknown number it
        // is null, and the result an empty QString.
        default: return QString::fromLocal8Bit(strerrordesc_np(errorNumber));
    }
}

}  // namespace qorv

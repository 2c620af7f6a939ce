#include "base/notices.h"

#include <algorithm>

void Notices::raise(const Notice& notice) {
    const auto all = all_.lock();
    const auto is_same = [&](const Notice& old) {
        return old.kind == notice.kind && old.file == notice.file;
    };
    if (std::ranges::any_of(*all, is_same)) return;
    all->push_back(notice);
    notices_changed.emit(pages_, *all);
}

void Notices::withdraw(Notice::Kind kind, std::string_view file) {
    const auto all = all_.lock();
    if (std::erase_if(*all, [&](const Notice& old) { return old.kind == kind && old.file == file; }) > 0)
        notices_changed.emit(pages_, *all);
}

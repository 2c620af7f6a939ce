#include "base/reports.h"

#include "base/guarded.h"
#include "base/log_writer.h"

#include <memory>

namespace {

using Listener = std::function<void(const Report&)>;

Snapshot<Listener>& the_listener() {
    static auto& listener =
        *new Snapshot<Listener>;  // never destroyed: threads may report until the very end
    return listener;
}

}

void file_report(const Report& report) {
    // The lines that explain a failure shall be on the disk, whatever comes of it.
    if (report.level == Report::Level::error)
        LogWriter::drain_all(LogWriter::Which::files, std::chrono::milliseconds(200));
    const std::shared_ptr<const Listener> listener = the_listener().get();
    if (*listener) (*listener)(report);
}

void set_report_listener(Listener listener) { the_listener().set(std::move(listener)); }

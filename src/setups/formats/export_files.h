#pragma once
#include "base/result.h"
#include "setups/formats/export_names.h"

#include <span>
#include <vector>

namespace setups {

// The only door into the driver's setup folders. A driver loads our setup, changes it and saves it under our
// very name: so a file is ours only while it has the bytes that we gave it. Any other is copied before it is
// replaced or removed, and stays as it is when that fails: beside it as "... mine", where he finds it when it
// came from a friend, too, or to `kept_setups` in the data folder when it may well be an old one of ours. It
// waits for the disk and has no lock: one thread owns it, and not the loop's.
class ExportFiles {
public:
    // `garages`: the games' folders for setups. They may hold files of ours though no list tells which they
    // are, when the program has `written_before`.
    explicit ExportFiles(const std::filesystem::path& data_folder,
                         std::vector<std::filesystem::path> garages = {}, bool written_before = false);

    // False: the file had these bytes already, and keeps its time stamp. After an error the old one is whole.
    [[nodiscard]] Result<bool> write_if_changed(const std::filesystem::path& file, std::string_view bytes);

    // Under this name, though he may have saved his changes over it
    [[nodiscard]] bool has_written(const std::filesystem::path& file) const;

    // Once the new ones are written, which `stay`: our other files for this session, dry and wet unless
    // `only_wet` names one of the two. A failure is only logged.
    void remove_old_exports(const ExportPlace& place, SessionKind session,
                            std::span<const std::filesystem::path> stay, std::optional<bool> only_wet = {});

private:
    [[nodiscard]] Result<> keep_unless_ours(const std::filesystem::path& file, std::string_view bytes);
    [[nodiscard]] std::filesystem::path name_for_copy(const std::filesystem::path& file,
                                                      std::string_view bytes, bool may_be_ours) const;
    [[nodiscard]] Result<> remove(const std::filesystem::path& file);
    void remember(const std::filesystem::path& file, std::string_view bytes);
    [[nodiscard]] const std::filesystem::path* garage_around(const std::filesystem::path& file) const;

    std::filesystem::path digests_file_, kept_folder_;
    std::vector<std::filesystem::path> garages_;
};

}

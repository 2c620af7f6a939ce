#include "setups/formats/setup_file.h"

#include "setups/baselines/table.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/ac_file.h"
#include "setups/formats/carsetup.h"
#include "setups/formats/lmu_file.h"
#include "setups/formats/raceroom_file.h"
#include "setups/formats/template.h"
#include "setups/log_target.h"

namespace setups {
namespace {

namespace fs = std::filesystem;
using names::GameKind;
using Template = std::optional<fs::path>;

Result<std::string> acc_bytes(const SetupFileOrder& order, const Template& file) {
    std::optional<AccSetup> own;
    if (file) {
        auto read = read_acc_template(*file);
        if (!read) return fail("Failed to load template: {}", read.error().text);
        own = std::move(*read);
    }
    return acc_setup_to_json(compose_acc_setup(order.setup, order.variant, own, order.stints));
}

Result<SectionedSetup> sections_of(const Template& file) {
    return file ? read_sectioned_template(*file) : SectionedSetup();
}

Result<std::string> ac_bytes(const SetupFileOrder& order, const Template& file) {
    return ac_setup_text(order.setup.car,
                         compose_ac_setup(order.setup, order.variant, TRY(sections_of(file))));
}

Result<std::string> ac_evo_bytes(const SetupFileOrder& order, const Template&) {
    const RawCarLimits& limits = evo_setup_limits_table().of(order.setup.car);
    return encode_evo_carsetup(compose_ac_evo_setup(order.setup, order.variant, *order.evo_baseline, limits));
}

Result<std::string> raceroom_bytes(const SetupFileOrder& order, const Template& file) {
    return compose_raceroom_setup(order.setup, order.variant, TRY(sections_of(file))).sections_text();
}

Result<std::string> lmu_bytes(const SetupFileOrder& order, const Template& file) {
    std::optional<SectionedSetup> own;
    if (file) {
        auto read = read_lmu_template(*file);
        if (!read) return fail("LMU template {} could not be loaded: {}", file->string(), read.error().text);
        if (!read->raw_header)
            return fail("LMU template {} is missing an RF2-compatible header (VehicleClassSetting)",
                        file->string());
        setup_log.info("[SETUP] LMU export: seeded raw header from template {} ({} bytes)", file->string(),
                       read->raw_header->size());
        own = std::move(*read);
    }
    return lmu_setup_text(compose_lmu_setup(order.setup, order.variant, order.lmu, own));
}

// In the order of GameKind
constexpr std::array composers{acc_bytes, ac_bytes, ac_evo_bytes, raceroom_bytes, lmu_bytes};

Template still_there(const Template& file) {
    std::error_code error;
    if (!file || fs::exists(*file, error) || error) return file;
    setup_log.info(
        "[SETUP] CVX-3031: template {} disappeared between find and load (race with concurrent cleanup), "
        "proceeding without template",
        file->string());
    return std::nullopt;
}

Result<WrittenSetup> store_carsetup(ExportFiles& files, const fs::path& path, std::string_view bytes) {
    std::error_code error;
    if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
    if (error) return fail("AC Evo: could not create {}: {}", path.parent_path().string(), error.message());
    const Result<bool> changed = files.write_if_changed(path, bytes);
    if (!changed) return fail("AC Evo write failed ({}): {}", path.string(), changed.error().text);
    return WrittenSetup{path, *changed};
}

Result<WrittenSetup> compose_and_store(ExportFiles& files, const fs::path& path,
                                       const SetupFileOrder& order) {
    const Template own_file = still_there(order.template_path);
    TRY(has_baseline(order));
    const std::string bytes = TRY(composers[static_cast<std::size_t>(order.game)](order, own_file));
    if (order.game == GameKind::ACEvo) return store_carsetup(files, path, bytes);
    const Result<bool> changed = files.write_if_changed(path, bytes);
    if (changed) return WrittenSetup{path, *changed};
    return fail("IO error for {}: {}", path.string(), changed.error().text);
}

}

Result<> has_baseline(const SetupFileOrder& order) {
    const ManagedSetup& setup = order.setup;
    if (order.game == GameKind::ACEvo && !(order.evo_baseline && setup.values.filled))
        return fail_with(no_baseline,
                         fmt::format("NO_BASELINE: AC Evo baseline not found for {}/{} preset={}", setup.car,
                                     setup.track, name_of(preset_for(order.variant.wet))));
    if (!setup.values.filled)
        return fail_with(no_baseline,
                         fmt::format("NO_BASELINE: no baseline setup for {}. Skipping .{} export", setup.car,
                                     game_export_context(order.game)->extension));
    return {};
}

Result<WrittenSetup> build_setup_file(ExportFiles& files, const fs::path& path, const SetupFileOrder& order) {
    const GameExportContext* context = game_export_context(order.game);
    if (!context) return fail("Unsupported game type: {}", static_cast<int>(order.game));
    auto written = compose_and_store(files, path, order);
    if (written || order.game == GameKind::ACEvo) return written;
    return fail_with(written.error().code,
                     fmt::format("{} auto-export failed: {}", context->sim_label, written.error().text));
}

}

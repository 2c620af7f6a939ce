#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/formats/acc_setup.h"
#include "setups/formats/export_files.h"
#include "setups/formats/sectioned_setup.h"

// A template is a setup of the driver's own, which gives ours all that we do not manage. It is only ever
// read.
namespace setups {

// Their errors name the file.
[[nodiscard]] Result<AccSetup> read_acc_template(const std::filesystem::path& file);
[[nodiscard]] Result<SectionedSetup> read_sectioned_template(const std::filesystem::path& file);
[[nodiscard]] Result<SectionedSetup> read_lmu_template(const std::filesystem::path& file);

// The newest file in the folder of the export that reads, is of this car and is none of ours; in LMU then
// the newest of its other tracks. One that is named for the other weather comes last, and before it one for
// qualifying, which has the tires and the wing of one lap, or any other when that is ahead. AC EVO has none.
// `lmu` counts only in that game.
[[nodiscard]] std::optional<std::filesystem::path> find_export_template(const ExportPlace& place,
                                                                        const LmuCar& lmu = {},
                                                                        VariantKey variant = race_dry);

// The same once he has driven ours: one that is another setup than our last file, as a friend's or a shop's,
// is passed over, or ours would go on with our bars and wing on its springs. When he has no other, it is our
// last.
[[nodiscard]] std::optional<std::filesystem::path> find_template_to_go_on(const ExportPlace& place,
                                                                          const ExportFiles& files,
                                                                          const LmuCar& lmu,
                                                                          VariantKey variant);

// Each of the driver's files of an LMU car tells one point of its brake bias scale. They are read once.
class LmuClassSetups {
public:
    void add_bias_points(LmuCar& car, const std::filesystem::path& setups_dir);

private:
    std::map<std::string, std::vector<BrakeBiasPoint>> by_model_;
};

}

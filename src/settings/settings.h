/*
 * Joins the sections into one record. Its description is what the reading and writing of the file
 * and the comparison of two states go by, so a member that is added to Config has to be listed
 * there as well.
 */
#pragma once
#include "settings/sections/ai_coach.h"
#include "settings/sections/audio.h"
#include "settings/sections/coaching.h"
#include "settings/sections/commentary.h"
#include "settings/sections/database.h"
#include "settings/sections/haptic.h"
#include "settings/sections/lan_servers.h"
#include "settings/sections/livery.h"
#include "settings/sections/setup_engineer.h"
#include "settings/sections/system.h"
#include "settings/sections/telemetry.h"
#include "settings/sections/ui.h"

namespace settings {

// Every setting of the user: a plain value. A new one is what a new user starts with.
struct Config {
    TelemetryConfig telemetry;
    DatabaseConfig database;
    UIConfig ui;
    CoachingConfig coaching{.levels = first_coaching_levels()};
    AudioConfig audio;
    AICoachConfig ai_coach;
    CommentaryConfig commentary;
    bool onboarding_completed = false;
    bool system_requirements_dismissed = false;
    LanServersConfig lan_servers;
    SystemConfig system;
    SetupEngineerConfig setup_engineer;
    HapticConfig haptic;
    LiveryConfig livery;
};
constexpr auto description(Of<Config>) {
    using C = Config;
    // The order here is the order in which SettingsChange names its sections. A missing required
    // section makes the file unusable, while the others fall back to their defaults.
    // setup_engineer is also found under its old key, setup_advisor.
    return record("Config", field<&C::telemetry>(required), field<&C::database>(required),
                  field<&C::ui>(required), field<&C::coaching>(required), field<&C::audio>(required),
                  field<&C::ai_coach>(), field<&C::commentary>(), field<&C::onboarding_completed>(),
                  field<&C::system_requirements_dismissed>(), field<&C::lan_servers>(), field<&C::system>(),
                  field<&C::setup_engineer>(also("setup_advisor")), field<&C::haptic>(), field<&C::livery>());
}

}

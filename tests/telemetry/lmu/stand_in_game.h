#pragma once
#include "simulator/lmu.h"
#include "telemetry/stand_in/lock_step.h"

// The stand-in game in lock-step with its reader, and its blocks to spoil.
struct LmuGame : LockStep {
    explicit LmuGame(const simulator::Plan& plan) : LockStep("lmu", plan) {}

    simulator::LmuBlocks& blocks = static_cast<simulator::Lmu&>(*game).blocks;
    simulator::LmuRest& rest = static_cast<simulator::Lmu&>(*game).rest;
};

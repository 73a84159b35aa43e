/*
 * Runs the block once for each variant of two flow packages and leaves the comparison to
 * expect_balance. The flags of a block tell the check how to compute, while the options tell the
 * program, so both have to describe the same variant.
 */
#include "flow/aquifer_block.hpp"

// Every cell's balance in every time step, against flows computed independently.

using Average = AquiferBlock::Average;

TEST(LayerProperties, BalanceEveryCell) {
  struct Case {
    Average average;
    const char* options;
    // Cases fill these by position, and those left out keep the defaults of AquiferBlock.
    bool full_thickness = false, wet_lower_half = false, free_fall = true, top_at_start = false;
  };
  for (const Case& c : {Case{Average::harmonic, ""}, Case{Average::logarithmic, ""},
                        Case{Average::log_arithmetic, "StorageCoefficient"},
                        Case{Average::harmonic, "CONSTANTCV", true},
                        Case{Average::harmonic, "NOCVCORRECTION", false, true},
                        Case{Average::harmonic, "NOVFC", false, true, false},
                        Case{Average::harmonic, "THICKSTRT", false, false, true, true}}) {
    SCOPED_TRACE(std::string(c.options) + " average " + std::to_string(int(c.average)));
    AquiferBlock block;
    block.average = c.average;
    block.full_thickness = c.full_thickness;
    block.wet_lower_half = c.wet_lower_half;
    block.free_fall = c.free_fall;
    block.top_at_start = c.top_at_start;
    block.expect_balance({{"LPF", block.layer_properties(c.options)}});
  }
}

TEST(BlockCentered, BalanceEveryCell) {
  for (const Average average : {Average::harmonic, Average::logarithmic, Average::log_arithmetic}) {
    SCOPED_TRACE("average " + std::to_string(int(average)));
    AquiferBlock block;
    block.average = average;
    // The leakances in the file are computed from full thicknesses.
    block.full_thickness = true;
    // This call also changes the block's anisotropy, so it has to come before the balance.
    const std::string file = block.block_centered();
    block.expect_balance({{"BCF6", file}});
  }
}

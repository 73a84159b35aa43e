// The cell-by-cell budget records that every package writes. Each writer notes in the listing what
// it saves; the text is the term's 16-character name.
#pragma once

#include <string_view>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/files.hpp"
#include "utilities/griddata.hpp"

/// Looks for the file of a package's flows when the package is read, if output control ever saves
/// them: that it is missing, or gets heads as well, must not show hours later. A unit below 1 needs
/// none.
void look_for_flow_file(int unit, std::string_view package, FileForm form = FileForm::binary);

/// A full array, without the times.
void UBUDSV(const StepTime& time, std::string_view text, int unit, View3<const float> buffer);
/// A full array in compact form.
void UBDSV1(const StepTime& time, std::string_view text, int unit, View3<const float> buffer);
/// The same with hydrogeologic units in place of layers. Their number is not negative.
void save_compact_units(const StepTime& time, std::string_view text, int unit,
                        View3<const float> buffer);
/// Begins a list of cells with values: exactly that many entries follow.
void UBDSV2(const StepTime& time, std::string_view text, int unit, int count);
/// One value for each row and column: of layer 1, or of the layer that `layers` names.
void UBDSV3(const StepTime& time, std::string_view text, int unit, View3<const float> buffer,
            View2<const int> layers, bool layer_1_only);
/// A list of cells with values and auxiliary values.
void UBDSV4(const StepTime& time, std::string_view text, int unit,
            const std::vector<std::string>& auxiliary_names, int count);
void UBDSV4ENT(int unit, int cell_number, float value, const float* auxiliary, int auxiliary_count);

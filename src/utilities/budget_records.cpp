/*
 * Writes the flow terms of a time step to binary units, as a plain full array or in compact forms
 * whose header adds a method number and the times. UBDSV2 and UBDSV4 only begin a list: the caller
 * must then send the entries, through UBDSV4ENT for the latter, before anything else goes to that
 * unit. Rows and columns in the headers come from the current GRIDDATA, so buffers must have its
 * shape. look_for_flow_file belongs to an earlier stage, when a package is read.
 */
#include "utilities/budget_records.hpp"

#include <string>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

// These numbers, 1 to 5, are written to the file and tell its reader what follows, so their order
// must not change.
enum Method : int { full_array = 1, plain_list, layer_of_cell, layer_1, list_with_auxiliary };

void write_header(const StepTime& time, std::string_view name, int unit, int layers) {
  const GRIDDATA& grid = current<GRIDDATA>();
  write_binary(unit, time.KSTEP, time.KPERIOD);
  binary_output(unit).write(text(name, 16));
  write_binary(unit, grid.NCOLS, grid.NROWS, layers);
}

/// The header of the compact forms, which a negative number of layers marks.
void write_compact_header(const char* writer, const StepTime& time, std::string_view name, int unit,
                          Method method, int layers = current<GRIDDATA>().NLAYS) {
  list_line(" ", writer, " SAVING \"", text(name, 16), "\" ON UNIT", integer(unit, 4),
            " AT TIME STEP", integer(time.KSTEP, 3), ", STRESS PERIOD", integer(time.KPERIOD, 4));
  // Callers pass the count as positive and the sign is turned here: 3 layers are written as -3.
  write_header(time, name, unit, -layers);
  write_binary(unit, int(method), time.DELT, time.PERTIME, time.TOTTIME);
}

template <class Values>
void write_all(int unit, const Values& values) {
  binary_output(unit).write(values.data(), std::size_t(values.size()) * sizeof(*values.data()));
}

}  // namespace

void look_for_flow_file(int unit, std::string_view package, FileForm form) {
  if (unit < 1 || !current<BASDATA>().saves_flows) return;
  const std::string flows = "THE FLOWS OF " + std::string(package);
  // Either function is called just for its check of the unit; the file it returns is not used.
  const auto look = form == FileForm::binary ? binary_output : text_output;
  look(unit, flows);
  auto& saved_layers = current<BASDATA>().saved_layers;
  const auto others = saved_layers.find(unit);
  if (others == saved_layers.end()) return;
  list_line();
  list_warning(" WARNING: ", flows, " AND THE ", others->second, " GO TO ONE FILE, ",
               file_name(unit), ", WHICH NO PROGRAM CAN READ. GIVE THEM DIFFERENT UNITS");
  // Erased after the warning, which still needs the entry's text.
  saved_layers.erase(others);  // once is enough
}

void UBUDSV(const StepTime& time, std::string_view name, int unit, View3<const float> buffer) {
  list_line(" UBUDSV SAVING \"", text(name, 16), "\" ON UNIT", integer(unit, 3), " AT TIME STEP",
            integer(time.KSTEP, 3), ", STRESS PERIOD ", integer(time.KPERIOD, 4));
  write_header(time, name, unit, int(buffer.extent(3)));
  write_all(unit, buffer);
}

void UBDSV1(const StepTime& time, std::string_view name, int unit, View3<const float> buffer) {
  write_compact_header("UBDSV1", time, name, unit, full_array, int(buffer.extent(3)));
  write_all(unit, buffer);
}

void save_compact_units(const StepTime& time, std::string_view name, int unit,
                        View3<const float> buffer) {
  // The count is negated twice, here and in write_compact_header, so 4 units are written as 4 and
  // not as -4.
  write_compact_header("SGWF2HUF7FLOT", time, name, unit, full_array, -int(buffer.extent(3)));
  write_all(unit, buffer);
}

void UBDSV2(const StepTime& time, std::string_view name, int unit, int count) {
  write_compact_header("UBDSV2", time, name, unit, plain_list);
  write_binary(unit, count);
}

void UBDSV3(const StepTime& time, std::string_view name, int unit, View3<const float> buffer,
            View2<const int> layers, bool layer_1_only) {
  write_compact_header("UBDSV3", time, name, unit, layer_1_only ? layer_1 : layer_of_cell);
  // Here the layer numbers are neither read nor written; the method number already says layer 1.
  if (layer_1_only) {
    write_all(unit, buffer.slice(1));
    return;
  }
  // A column without a cell of its own is written as layer 1 with nothing in it.
  const auto plane = std::size_t(layers.size());
  std::vector<int> written(plane, 1);
  std::vector<float> values(plane, 0.0F);
  for (std::size_t i = 0; i < plane; ++i) {
    // The index runs over rows and columns in memory order, so layers must be laid out like a
    // slice of the buffer.
    const int layer = layers.data()[i];
    if (layer < 1 || layer > buffer.extent(3)) continue;
    written[i] = layer;
    values[i] = buffer.slice(layer).data()[i];
  }
  // The whole plane of layer numbers goes before the plane of values.
  write_all(unit, written);
  write_all(unit, values);
}

void UBDSV4(const StepTime& time, std::string_view name, int unit,
            const std::vector<std::string>& auxiliary_names, int count) {
  write_compact_header("UBDSV4", time, name, unit, list_with_auxiliary);
  // Counts the flow itself along with the auxiliary values: two names give 3.
  write_binary(unit, int(auxiliary_names.size()) + 1);
  for (const std::string& auxiliary : auxiliary_names)
    binary_output(unit).write(text(auxiliary, 16));
  write_binary(unit, count);
}

// An entry has no length of its own, so auxiliary_count must equal the number of names given to
// UBDSV4. With two, an entry takes 16 bytes.
void UBDSV4ENT(int unit, int cell_number, float value, const float* auxiliary,
               int auxiliary_count) {
  File& file = binary_output(unit);
  file.write(&cell_number, sizeof cell_number);
  file.write(&value, sizeof value);
  file.write(auxiliary, std::size_t(auxiliary_count) * sizeof(float));
}

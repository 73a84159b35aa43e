#include "driver/dry_starts.hpp"

#include "flow/flowdata.hpp"
#include "utilities/warnings.hpp"

void warn_of_dry_starts() {
  if (flow_data() == nullptr) return;
  const GRIDDATA& grid = current<GRIDDATA>();
  const BASDATA& bas = current<BASDATA>();
  // Where 0 stands for dry cells, too, it is rather a head that nobody has thought of.
  const auto is_saved_dry = [&](double head) {
    return head != 0 && (float(head) == bas.HDRYCELL || float(head) == bas.HNOFLO);
  };
  OddCells dry("CELLS STAY DRY, AS THEIR STARTING HEADS ARE NOT ABOVE THEIR BOTTOMS");
  for (const FlowLayer& layer : flow_data()->layers) {
    if (grid.LAYTHEAD(layer.number) == 0) continue;
    const int* IBOUND = grid.IBOUND.slice(layer.number).data();
    const double* head = grid.HNEW.slice(layer.number).data();
    const View2<const float> bottom = grid.bottom(layer.number);
    for (std::ptrdiff_t i = 0; i < bottom.size(); ++i) {
      const bool is_wettable = !layer.WETDRY.empty() && layer.WETDRY.data()[i] != 0;
      if (IBOUND[i] > 0 && head[i] <= double(bottom.data()[i]) && !is_wettable &&
          !is_saved_dry(head[i]))
        dry.note(int((layer.number - 1) * bottom.size() + i) + 1);
    }
  }
  dry.warn();
}

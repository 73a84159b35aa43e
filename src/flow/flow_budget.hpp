// What the flow packages report at the end of a time step.
#pragma once

/// Storage: a budget term and, when due, a cell-by-cell record.
void report_storage(int KSTEP, int KPERIOD, int GRIDNUM);
/// Specified heads: the flow between each of them and its neighbours. Flow between two specified
/// heads may count in the records, but never in the budget term.
void report_specified_heads(int KSTEP, int KPERIOD, int GRIDNUM);
/// Flows through the right, front and lower faces of all cells, when records are due.
void report_face_flows(int KSTEP, int KPERIOD, int GRIDNUM);

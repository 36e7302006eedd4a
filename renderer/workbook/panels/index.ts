/** What other dialogs and panes of the workbook are made with. */

export { RangeLegend } from "./range-picker/range-legend.tsx";
export { RangePickerDialog } from "./range-picker/range-picker-dialog.tsx";
export { useDraggableDialog } from "./range-picker/use-draggable-dialog.ts";
export { useRangePicker } from "./range-picker/use-range-picker.tsx";
export { followSelection } from "./selection/range-subscriptions.ts";

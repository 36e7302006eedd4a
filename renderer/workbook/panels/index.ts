/** What other dialogs and panes of the workbook are made with. */
export { RangePickerDialog } from "./range-picker/range-picker-dialog.tsx";
export { useDraggableDialog } from "./range-picker/use-draggable-dialog.ts";
export { useRangePicker } from "./range-picker/use-range-picker.tsx";
export { followRangeOnSheet, followSelection } from "./selection/range-subscriptions.ts";
export { selectionReferenceText } from "./selection/reference-text.ts";

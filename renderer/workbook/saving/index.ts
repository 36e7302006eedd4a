/** Saving the opened file through the host. `connectSaving` starts all that runs by itself, the journal's recording included. */
export { boundGridWorkbook, registerSaveBaseline } from "./baseline.ts";
export { connectSaving } from "./connect-saving.ts";
export { hostSheetId } from "./host-sheet-ids.ts";
export { claimResidency, type HeldResidency } from "./residency.ts";
export { computeSaveState, notifyPendingEditCount, type SaveState } from "./save-state.ts";
export type { SaveMode } from "./save-workbook.ts";
export { type SavingHost, saveBeforeSwitch, saveWorkbook } from "./saving.ts";

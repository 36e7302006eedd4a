/** Records all changes of the grid in the journal. */
export { recordGridChanges } from "./record-grid-changes.ts";

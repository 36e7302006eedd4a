/** All that is done in the grid comes into the journal from here. */
export { recordGridChanges } from "./record-grid-changes.ts";
export {
  bringsLook,
  comingTables,
  describedTable,
  newPivotLook,
  ownFormats,
  tablesOn,
  uncoversLook,
  withoutLook,
} from "./table-looks.ts";

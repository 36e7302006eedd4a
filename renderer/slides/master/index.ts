/** The master view, and the switch between it and the others. */
export { followMasterEdits, openMasterPart, outsideMasterView } from "./master-view.ts";
export { MASTER_TAB, VIEWS_GROUP } from "./ribbon.ts";

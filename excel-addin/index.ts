/** The Excel add-in on this machine: making it known to Excel, and the Excel that shows its task pane. */
export { launchExcel, restartExcel } from "./launching.ts";
export {
  excelAddinStatus,
  provisionExcelAddin,
  removeExcelAddin,
  syncExcelAddinManifest,
} from "./provisioning.ts";

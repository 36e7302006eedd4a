/** The Excel add-in: registers it with Excel, and starts Excel with its task pane. */
export { launchExcel, restartExcel } from "./launching.ts";
export {
  excelAddinStatus,
  provisionExcelAddin,
  removeExcelAddin,
  syncExcelAddinManifest,
} from "./provisioning.ts";

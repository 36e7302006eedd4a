import type * as engine from "../../../../xlsx-runtime/host/index.ts";

/** The part of the engine that the host uses. Tests replace it. */
export type Sheets = Pick<
  typeof engine,
  | "createSheetsView"
  | "createSheetsWindow"
  | "queueWorkbookForView"
  | "untilSheetsViewHasFile"
  | "registerSheetsWorkbookSession"
  | "getSheetsWorkbookPath"
  | "findSheetsPage"
  | "requestSheetsClose"
  | "hasUnsavedSheets"
  | "hasReportedSheetsChanges"
  | "hasSheetsLostFile"
  | "requestSheetsSave"
  | "getSheetsResidentSource"
  | "getSheetsResidentActivity"
  | "requestSheetsResidentPhase"
  | "beginSheetsResidentClose"
  | "inspectSheetsResidentSave"
  | "releaseSheetsResidentClose"
  | "resyncSheetsWorkbook"
  | "getSheetsWorkbookRecoveryFingerprint"
  | "hasSheetsCopySince"
  | "reviewUnsavedSheets"
  | "markSheetsShuttingDown"
>;

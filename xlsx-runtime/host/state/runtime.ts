/** What the engine's concerns share. The program configures it once, and each view has a record. */
import type { DesktopPage } from "@quorvel/desktop";
import type { SheetsRuntimeOptions } from "./options.ts";
import type { SheetsView } from "./view.ts";

interface SheetsRuntime {
  readonly options: SheetsRuntimeOptions;
  /** By the id of their page. */
  readonly views: Map<number, SheetsView>;
}

let runtime: SheetsRuntime | undefined;
let isShuttingDown = false;

export function setRuntime(next: SheetsRuntime | undefined): void {
  if (next && runtime) throw new Error("The spreadsheet engine is configured already");
  runtime = next;
  // The word that everything ends may come before the engine is configured.
  if (!next) isShuttingDown = false;
}

export function requireRuntime(): SheetsRuntime {
  if (!runtime) throw new Error("The spreadsheet engine is not configured");
  return runtime;
}

/** While it is so, no workbook is opened. What is open can still be saved and closed. */
export function markSheetsShuttingDown(isSo = true): void {
  isShuttingDown = isSo;
}

export function assertOpening(): void {
  if (isShuttingDown) throw new Error("XLSX_OPEN_SHUTTING_DOWN");
}

export function viewOf(page: DesktopPage): SheetsView {
  const view = requireRuntime().views.get(page.id);
  if (!view) throw new Error("The page shows no workbooks");
  return view;
}

export function log(message: string, level: "INFO" | "WARN" | "ERROR" = "INFO"): void {
  runtime?.options.log?.(`[xlsx-host] ${message}`, level);
}

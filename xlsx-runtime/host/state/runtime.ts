/** The state that the parts of the engine share. The program configures it once, and each view has a record. */
import type { DesktopPage } from "@quorvel/desktop";
import type { SheetsRuntimeOptions } from "./options.ts";
import type { SheetsView } from "./view.ts";

interface SheetsRuntime {
  readonly options: SheetsRuntimeOptions;
  /** The views by the ids of their pages. */
  readonly views: Map<number, SheetsView>;
}

let runtime: SheetsRuntime | undefined;
let isShuttingDown = false;

export function setRuntime(next: SheetsRuntime | undefined): void {
  if (next && runtime) throw new Error("The spreadsheet engine is configured already");
  runtime = next;
  // The shutdown may begin before the engine is configured.
  if (!next) isShuttingDown = false;
}

export function requireRuntime(): SheetsRuntime {
  if (!runtime) throw new Error("The spreadsheet engine is not configured");
  return runtime;
}

/** During a shutdown, no workbooks are opened. Open ones can still be saved and closed. */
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

/** Controls Excel by PowerShell: saves, lists and closes the open workbooks, and opens them again in a new instance. */
import { isExcelRunning } from "./installed-excel.ts";
import { buildCloseAllExcelScript } from "./scripts/close-script.ts";
import { COLLECT_SCRIPT } from "./scripts/collect-script.ts";
import { LAUNCH_SCRIPT } from "./scripts/launch-script.ts";
import { buildSaveAllWorkbooksScript } from "./scripts/save-script.ts";
import { type AppendLog, runPowerShell } from "./tools.ts";

const COLLECT_TIMEOUT_MS = 15_000;
const LAUNCH_TIMEOUT_MS = 30_000;
const REOPEN_TIMEOUT_MS = 15_000;
/** The time limit, which allows for large workbooks and for questions that Excel asks the person. */
const SAVE_TIMEOUT_MS = 120_000;

const COLLECT_ERROR = "LUMARO_COLLECT_ERROR:";
const REOPEN_MISSING = "LUMARO_REOPEN_MISSING:";
const REOPEN_FAILED = "LUMARO_REOPEN_FAILED:";
/** PowerShell prints warnings as a part of the output. */
const BASE64_LINE = /^[\w+/]+={0,2}$/;

const decode = (field: string) => Buffer.from(field, "base64").toString("utf8");
const linesOf = (text: string) => text.split(/\r?\n/).map((line) => line.trim());

function decodeBase64Paths(text: string): string[] {
  return linesOf(text)
    .filter((line) => BASE64_LINE.test(line))
    .map(decode)
    .filter(Boolean);
}

/**
 * Saves the changed workbooks of the Excel in which the person works, as far as possible, and returns the paths of all
 * that are open there.
 */
export async function collectOpenWorkbooks(appendLog: AppendLog): Promise<string[]> {
  const { output, failure } = await runPowerShell(COLLECT_SCRIPT, { timeoutMs: COLLECT_TIMEOUT_MS });
  if (failure) {
    appendLog(`[office-addin] collectOpenWorkbooks failed: ${failure}`);
    return [];
  }
  for (const line of linesOf(output)) {
    if (line.startsWith(COLLECT_ERROR))
      appendLog(`[office-addin] collectOpenWorkbooks COM error: ${decode(line.slice(COLLECT_ERROR.length))}`);
  }
  return decodeBase64Paths(output);
}

/** Returns whether Excel runs afterwards. A workbook that can't be opened again is only logged. */
export async function runExcelComAutomation(
  workbookPath: string,
  appendLog: AppendLog,
  reopenPaths: readonly string[] = [],
): Promise<boolean> {
  const { output, failure } = await runPowerShell(LAUNCH_SCRIPT, {
    timeoutMs: LAUNCH_TIMEOUT_MS + REOPEN_TIMEOUT_MS * reopenPaths.length,
    env: { LUMARO_EXPERIENCE_WORKBOOK_PATH: workbookPath, LUMARO_REOPEN_PATHS: reopenPaths.join("|") },
  });
  logReopenMarkerLines(output, appendLog);
  if (failure) {
    appendLog(`[office-addin] Excel COM launch failed: ${failure}`);
    return false;
  }
  const isRunning = await isExcelRunning();
  if (!isRunning) appendLog("[office-addin] Excel COM launch exited successfully, but EXCEL.EXE is not running");
  return isRunning;
}

function logReopenMarkerLines(output: string, appendLog: AppendLog): void {
  for (const line of linesOf(output)) {
    if (line.startsWith(REOPEN_MISSING)) {
      appendLog(`[office-addin] Reopen skipped, file missing: ${decode(line.slice(REOPEN_MISSING.length))}`);
    } else if (line.startsWith(REOPEN_FAILED)) {
      const [path = "", message = ""] = line.slice(REOPEN_FAILED.length).split(":").map(decode);
      appendLog(`[office-addin] Reopen failed after retries: ${path} (${message})`);
    }
  }
}

interface SavedWorkbooks {
  /** The files and addresses that can be opened again. */
  readonly paths: readonly string[];
  /** Whether all workbooks of all instances have been saved. Excel may only be closed in this case. */
  readonly isComplete: boolean;
}

export async function saveAllWorkbooks(appendLog: AppendLog): Promise<SavedWorkbooks> {
  const { output, failure } = await runPowerShell(buildSaveAllWorkbooksScript(), { timeoutMs: SAVE_TIMEOUT_MS });
  const [, payload = "", outcome] = /^RESULT:(.*):END:(\w+)/m.exec(output) ?? [];
  const isComplete = !failure && outcome === "complete";
  if (!isComplete)
    appendLog(`[office-addin] Not every workbook could be saved: ${failure ?? summaryIn(output, "SUMMARY")}`);
  return { paths: decode(payload).split("|").filter(Boolean), isComplete };
}

/**
 * Closes all instances that have workbooks, and returns whether that worked. An instance with unsaved workbooks stays
 * open.
 */
export async function closeAllExcel(appendLog: AppendLog): Promise<boolean> {
  const { output, failure } = await runPowerShell(buildCloseAllExcelScript(), { timeoutMs: SAVE_TIMEOUT_MS });
  const isClosed = !failure && /^CLOSESUMMARY:.*;failures=0;/m.test(output);
  if (!isClosed) appendLog(`[office-addin] Excel was not closed: ${failure ?? summaryIn(output, "CLOSESUMMARY")}`);
  return isClosed;
}

function summaryIn(output: string, name: string): string {
  return linesOf(output).find((line) => line.startsWith(`${name}:`)) ?? "no answer";
}

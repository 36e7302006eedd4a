/** Starts Excel with the add-in's task pane, or restarts it, since add-ins are only loaded at the start. */
import { errorMessage } from "../shared/index.ts";
import { closeAllExcel, collectOpenWorkbooks, runExcelComAutomation, saveAllWorkbooks } from "./com-automation.ts";
import { createExcelExperienceWorkbook } from "./experience-workbook.ts";
import { isExcelRunning, resolveExcelPath } from "./installed-excel.ts";
import { addinManifestPath } from "./manifest.ts";
import type { AppendLog } from "./tools.ts";
import { injectTaskPaneAutoOpen } from "./workbook-injector.ts";

type LaunchOutcome =
  | { readonly succeeded: true; readonly status: "ready"; readonly completed: true }
  | { readonly succeeded: false; readonly status: "restart-required"; readonly errorCode: "EXCEL_ALREADY_RUNNING" }
  | { readonly succeeded: false; readonly errorCode: "EXCEL_LAUNCH_FAILED" | "EXCEL_RESTART_FAILED" };

const READY = { succeeded: true, status: "ready", completed: true } as const;
const LAUNCH_FAILED = { succeeded: false, errorCode: "EXCEL_LAUNCH_FAILED" } as const;
const RESTART_FAILED = { succeeded: false, errorCode: "EXCEL_RESTART_FAILED" } as const;

export async function launchExcel(projectRoot: string, appendLog: AppendLog): Promise<LaunchOutcome> {
  if (await isExcelRunning())
    return { succeeded: false, status: "restart-required", errorCode: "EXCEL_ALREADY_RUNNING" };
  if (!(await resolveExcelPath())) return LAUNCH_FAILED;
  const experience = await buildExperience(projectRoot, appendLog);
  return experience && (await openExcelExperience(experience, [], appendLog)) ? READY : LAUNCH_FAILED;
}

/**
 * Restarts Excel and opens its workbooks again. Everything that could prevent this is checked before anything is
 * closed. An instance with unsaved work is never ended.
 */
export async function restartExcel(projectRoot: string, appendLog: AppendLog): Promise<LaunchOutcome> {
  if (!(await resolveExcelPath())) return LAUNCH_FAILED;
  const experience = await buildExperience(projectRoot, appendLog);
  if (!experience) return RESTART_FAILED;

  // The workbooks that the person sees come first. The others belong to another instance, or had no file before.
  const collected = await collectOpenWorkbooks(appendLog);
  const saved = await saveAllWorkbooks(appendLog);
  if (!saved.isComplete) return RESTART_FAILED;
  const isClosed = await closeAllExcel(appendLog);
  const stillOpen = isClosed ? [] : (await saveAllWorkbooks(appendLog)).paths;
  const reopenPaths = pathsToReopen([...collected, ...saved.paths], stillOpen);
  if (!isClosed && reopenPaths.length === 0) return RESTART_FAILED;

  if (reopenPaths.length > 0)
    appendLog(`[office-addin] Collected ${reopenPaths.length} workbook(s) to reopen after restart`);
  await injectTaskPaneAutoOpen(reopenPaths, addinManifestPath(projectRoot), appendLog).catch((error) =>
    appendLog(`[office-addin] Task-pane injection failed: ${errorMessage(error)}`),
  );
  const isOpen = await openExcelExperience(experience, reopenPaths, appendLog);
  return isOpen && isClosed ? READY : RESTART_FAILED;
}

/** The paths without duplicates that differ only in case, and without files that Excel opens itself. */
function pathsToReopen(paths: readonly string[], stillOpen: readonly string[]): string[] {
  const known = new Set(stillOpen.map((path) => path.toLowerCase()));
  return paths.filter((path) => {
    const isNew = !known.has(path.toLowerCase());
    known.add(path.toLowerCase());
    return isNew && !/\\XLSTART\\/i.test(path);
  });
}

async function buildExperience(projectRoot: string, appendLog: AppendLog): Promise<string | undefined> {
  try {
    return await createExcelExperienceWorkbook(addinManifestPath(projectRoot));
  } catch (error) {
    appendLog(`[office-addin] Failed to create Excel experience workbook: ${errorMessage(error)}`);
    return undefined;
  }
}

function openExcelExperience(workbookPath: string, reopenPaths: readonly string[], appendLog: AppendLog) {
  appendLog(`[office-addin] Opening Excel experience workbook: ${workbookPath}`);
  return runExcelComAutomation(workbookPath, appendLog, reopenPaths);
}

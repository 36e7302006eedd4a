import { pause } from "../../../shared/index.ts";
import { installFormulaIds, readFormulaIndex } from "./formula-ids.ts";
import type { LoadTask } from "./visible-window.ts";
import { loadWholeWorkbook } from "./whole-workbook.ts";

/** How long the user must be inactive before the formulas of a large workbook are loaded. */
const QUIET_MS = 1500;

/** Loads the rest after the first window: the whole workbook, or only the formulas of a large one. */
export async function loadRemainingContent(
  task: LoadTask,
  tell: (done: number) => void,
  untilDrawn: Promise<void>,
): Promise<void> {
  const { state: lazy, runtime, workbook } = task;
  if (lazy.formulaMode) return loadWholeWorkbook(task, tell, untilDrawn);
  await pause(QUIET_MS);
  for (const { id } of lazy.file.sheets) {
    if (!task.isCurrent()) return;
    const sheet = workbook?.getSheetBySheetId(id);
    if (sheet && (await readFormulaIndex(lazy, id, task.isCurrent))) installFormulaIds(runtime, lazy, sheet);
  }
  performance.mark("workbook loaded");
}

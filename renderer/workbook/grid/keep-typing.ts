import type { FWorkbook } from "@univerjs/sheets/facade";
import { pause } from "../../../shared/index.ts";

/** Ends the typing in a cell, so that a command sees what was typed and acts on that cell. */
export async function keepTyping(workbook: FWorkbook): Promise<void> {
  if (!workbook.isCellEditing()) return;
  const selected = workbook.getActiveRange();
  // As after Enter, the grid goes on to the next cell.
  await workbook.endEditingAsync(true);
  if (selected) workbook.setActiveRange(selected);
}

const PATIENCE_MS = 15_000;

/**
 * For whoever changes cells unasked: the rest of a word would go to another cell. People who have left a cell open and work
 * elsewhere, or think for long, are not waited for.
 */
export async function untilTyped(workbook: Pick<FWorkbook, "isCellEditing" | "endEditingAsync">): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  while (workbook.isCellEditing() && document.hasFocus() && Date.now() < end) await pause(50);
  if (workbook.isCellEditing()) await workbook.endEditingAsync(true);
}

import { ICommandService } from "@univerjs/core";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { SetCellEditVisibleOperation } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { isRecord, pause } from "../../../shared/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import type { Disposer } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

type Typing = Pick<FWorkbook, "isCellEditing" | "endEditingAsync">;

let refusal: string | undefined;

/** Called if the typed text is rejected, so that the cell stays in edit mode. */
export function refuseEntry(reason: string): void {
  refusal = reason;
}

let isKeeping = false;

/**
 * Ends editing without selecting the next cell. The grid would do that a moment later, as after Enter, and people may
 * already be typing there before it could be corrected. So another key is simulated, which doesn't move the selection.
 */
export function endEditingInPlace({ univer }: GridRuntime): Disposer {
  const leaving = univer
    .__getInjector()
    .get(ICommandService)
    .beforeCommandExecuted(({ id, params }) => {
      if (isKeeping && id === SetCellEditVisibleOperation.id && isRecord(params)) params.keycode = KeyCode.F2;
    });
  return () => leaving.dispose();
}

/**
 * Ends the editing of a cell before a command, so that the command sees the typed text. Throws if the text is rejected.
 */
export async function keepTyping(workbook: Typing): Promise<void> {
  if (!workbook.isCellEditing()) return;
  refusal = undefined;
  isKeeping = true;
  const ended = workbook.endEditingAsync(true);
  isKeeping = false;
  await ended;
  if (refusal !== undefined) throw new UserError(refusal);
}

const PATIENCE_MS = 15_000;

/** Waits for a pause in typing, but not until the cell is closed: people may leave it open and do something else. */
async function untilTypingRests(workbook: Pick<Typing, "isCellEditing">): Promise<void> {
  let end = Date.now() + PATIENCE_MS;
  const onKey = () => {
    end = Date.now() + PATIENCE_MS;
  };
  document.addEventListener("keydown", onKey, true);
  try {
    while (workbook.isCellEditing() && document.hasFocus() && Date.now() < end) await pause(50);
  } finally {
    document.removeEventListener("keydown", onKey, true);
  }
}

/**
 * Waits until people have finished typing, before a change that they haven't requested. Otherwise, the rest of a word
 * could go to another cell. Returns whether they will continue typing in the selected cell.
 */
export async function untilTyped(workbook: Typing): Promise<boolean> {
  await untilTypingRests(workbook);
  const isCutShort = workbook.isCellEditing() && document.hasFocus();
  await keepTyping(workbook);
  return isCutShort;
}

const openTexts = new Set<() => void>();

/**
 * Registers a text field outside the cells. `keep` writes its present text into the workbook. Returns a function that
 * ends this.
 */
export function openText(keep: () => void): () => void {
  openTexts.add(keep);
  return () => void openTexts.delete(keep);
}

export function keepOpenTexts(): void {
  for (const keep of openTexts) keep();
}

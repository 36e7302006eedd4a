/** Validates saves when they arrive, and writes them when their target is known. */
import { basename } from "node:path";
import { FileReplaceGuard, writeBytesAtomically } from "../../machine/index.ts";
import {
  saveProblems,
  type WorkbookCellEdit,
  type WorkbookSavePayload,
  workbookSavePayloadSchema,
  workbookSaveRequestSchema,
} from "../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes, saveWorkbookFile, WorkbookSaveError } from "../file/index.ts";
import type { BuildRequest, BuiltSave, UncheckedSave } from "./protocol.ts";
import type { EditTransfers } from "./transfers.ts";

export interface CapturedSave {
  readonly opened: OpenedWorkbook;
  readonly payload: WorkbookSavePayload;
  /** The cell edits that were sent before the request. */
  readonly moreEdits: Iterable<WorkbookCellEdit>;
}

function checkedPayload(save: UncheckedSave): WorkbookSavePayload {
  if (save.kind === "request") {
    const { sessionId: _, mode: __, restoreWriteBack: ___, ...payload } = workbookSaveRequestSchema.parse(save.request);
    return payload;
  }
  const payload = workbookSavePayloadSchema.parse(save.payload);
  const [problem] = saveProblems({ ...payload, mode: save.mode });
  if (problem) throw new WorkbookSaveError("XLSX_SAVE_REFUSED", problem);
  return payload;
}

export function captureSave(
  { sessionId, opened }: { sessionId: string; opened: OpenedWorkbook },
  save: UncheckedSave,
  transfers: EditTransfers,
): CapturedSave {
  const { editsTransferId, ...payload } = checkedPayload(save);
  return { opened, payload, moreEdits: editsTransferId ? transfers.take(sessionId, editsTransferId) : [] };
}

/** The file has been flushed to the disk next to its target, and is open as a separate workbook. */
export async function buildSave(
  { opened, payload, moreEdits }: CapturedSave,
  { targetPath, expectedStamp }: BuildRequest,
): Promise<{ built: BuiltSave; candidate: OpenedWorkbook }> {
  const { bytes, touchedEntries, sheetIdMap, former } = await saveWorkbookFile(opened, payload, moreEdits);
  const candidate = await openWorkbookBytes(bytes, basename(targetPath), { former });
  const replacement = await new FileReplaceGuard().prepare({
    targetPath,
    bytes,
    ...(expectedStamp && { expectedStamp }),
  });
  return { built: { replacement, file: candidate.file, sheetIdMap, touchedEntries }, candidate };
}

export async function writeCopy({ opened, payload, moreEdits }: CapturedSave, path: string): Promise<void> {
  const { bytes } = await saveWorkbookFile(opened, payload, moreEdits);
  await writeBytesAtomically(path, bytes);
}

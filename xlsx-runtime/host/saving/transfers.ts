/** Passes cell edits to the sidecar, which keeps them for the save that refers to them. */
import { z } from "zod";
import {
  type WorkbookSaveEditsAbort,
  type WorkbookSaveEditsBegin,
  workbookSaveEditsAbortSchema,
  workbookSaveEditsBeginSchema,
} from "../../../shared/workbook/index.ts";
import { callSession, sessionOf } from "../sessions/calls.ts";
import type { SheetsView } from "../state/view.ts";
import { untilMaySave } from "./source.ts";

export async function beginTransfer(view: SheetsView, given: unknown): Promise<void> {
  const request: WorkbookSaveEditsBegin = workbookSaveEditsBeginSchema.parse(given);
  await untilMaySave(view);
  await callSession(sessionOf(view, request.sessionId), "beginTransfer", request);
}

/** The edits are validated in the sidecar. */
const packedChunksSchema = z.object({ sessionId: z.string(), chunks: z.array(z.instanceof(Uint8Array)) });

export async function addTransferChunks(view: SheetsView, given: unknown): Promise<void> {
  const { sessionId, chunks } = packedChunksSchema.parse(given);
  for (const chunk of chunks) await callSession(sessionOf(view, sessionId), "addTransferChunk", { sessionId, chunk });
}

export async function abortTransfer(view: SheetsView, given: unknown): Promise<void> {
  const request: WorkbookSaveEditsAbort = workbookSaveEditsAbortSchema.parse(given);
  await callSession(sessionOf(view, request.sessionId), "abortTransfer", request);
}

/** What is not saved yet is written beside the file every half minute, for the time after a crash. */
import type { WorkbookBridge } from "../../../shared/workbook/index.ts";
import type { JournalCell } from "../journal/index.ts";
import type { ViewContext } from "../window/view-context.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { forHost } from "./host-sheet-ids.ts";
import { buildSavePayload } from "./payload.ts";
import { hasUserChanges, isBeingWritten } from "./save-state.ts";

const EVERY_MS = 30_000;

/** The journal's cells are never changed in place, so the same ones are the same edits. */
interface Written {
  readonly cells: readonly JournalCell[];
  readonly rest: string;
}

const valuesOf = (entries: ReadonlyMap<string, JournalCell>) => [...entries.values()];

function isSame(now: Written, written: Written): boolean {
  return (
    now.rest === written.rest &&
    now.cells.length === written.cells.length &&
    now.cells.every((cell, at) => cell === written.cells[at])
  );
}

export function writeRecoveryCopies(
  { gridRef, lazyWorkbookRef }: ViewContext,
  bridge: TransferBridge & Pick<WorkbookBridge, "writeRecoveryCopy"> = window.workbookHost,
): () => void {
  let written: Written | undefined;

  async function write(): Promise<void> {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    if (!runtime || !state || state.disposed || isBeingWritten(state) || state.lease.resident) return;
    const { sessionId, automaticRecoveryDisabled } = state.file;
    if (automaticRecoveryDisabled) return;
    const payload = buildSavePayload(runtime, state, { withResults: false });
    const { edits: _, ...rest } = payload;
    const now = { cells: [...state.editJournal.cells.values()].flatMap(valuesOf), rest: JSON.stringify(rest) };
    if ((written && isSame(now, written)) || !hasUserChanges(payload)) return;
    const sent = forHost(state, payload);
    const edits = await transferSaveEdits(bridge, sessionId, sent.edits);
    await bridge.writeRecoveryCopy({ ...sent, ...edits, sessionId, mode: "save" });
    written = now;
  }

  const timer = setInterval(() => {
    write().catch((error: unknown) => console.warn("[xlsx] recovery copy failed", error));
  }, EVERY_MS);
  return () => clearInterval(timer);
}

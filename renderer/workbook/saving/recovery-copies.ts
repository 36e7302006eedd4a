/** What is not saved yet is written beside the file every half minute, for the time after a crash. */
import { MIB } from "../../../shared/index.ts";
import type { WorkbookBridge } from "../../../shared/workbook/index.ts";
import type { AddedVisual, JournalCell } from "../journal/index.ts";
import { forHost, type ViewContext } from "../view/index.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { buildSavePayload } from "./payload.ts";
import { hasUserChanges, isBeingWritten } from "./save-state.ts";

const EVERY_MS = 30_000;
/** Added pictures go along with every copy, while the window stands still: one round is left out for each so many bytes. */
const PICTURES_A_ROUND = 8 * MIB;
const MOST_LEFT_OUT = 9;

/** The journal's cells and visuals are never changed in place, so the same ones are the same edits. */
interface Written {
  readonly sessionId: string;
  readonly entries: readonly (JournalCell | AddedVisual)[];
  readonly rest: string;
}

const valuesOf = (entries: ReadonlyMap<string, JournalCell>) => [...entries.values()];

function isSame(now: Written, written: Written): boolean {
  return (
    now.sessionId === written.sessionId &&
    now.rest === written.rest &&
    now.entries.length === written.entries.length &&
    now.entries.every((entry, at) => entry === written.entries[at])
  );
}

export function writeRecoveryCopies(
  { gridRef, lazyWorkbookRef }: ViewContext,
  bridge: TransferBridge & Pick<WorkbookBridge, "writeRecoveryCopy"> = window.workbookHost,
): () => void {
  let written: Written | undefined;
  let leftOut = 0;

  async function write(): Promise<void> {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    if (!runtime || !state || state.disposed || isBeingWritten(state) || state.lease.resident) return;
    const { sessionId, automaticRecoveryDisabled } = state.file;
    if (automaticRecoveryDisabled) return;
    const payload = buildSavePayload(runtime, state, { withResults: false });
    const { edits: _, visualAdditions: __, ...rest } = payload;
    const { cells, visualAdds } = state.editJournal;
    const entries = [...[...cells.values()].flatMap(valuesOf), ...visualAdds];
    const now = { sessionId, entries, rest: JSON.stringify(rest) };
    if ((written && isSame(now, written)) || !hasUserChanges(payload)) return;
    if (leftOut > 0 && written?.sessionId === sessionId) {
      leftOut--;
      return;
    }
    const sent = forHost(state, payload);
    const edits = await transferSaveEdits(bridge, sessionId, sent.edits);
    await bridge.writeRecoveryCopy({ ...sent, ...edits, sessionId, mode: "save" });
    written = now;
    const pictures = visualAdds.reduce((bytes, { mediaDataUrl = "" }) => bytes + mediaDataUrl.length, 0);
    leftOut = Math.min(Math.floor(pictures / PICTURES_A_ROUND), MOST_LEFT_OUT);
  }

  const timer = setInterval(() => {
    write().catch((error: unknown) => console.warn("[xlsx] recovery copy failed", error));
  }, EVERY_MS);
  return () => clearInterval(timer);
}

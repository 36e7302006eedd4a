/** What is not saved yet is written beside the file every half minute, for the time after a crash. */
import type { WorkbookBridge } from "../../../shared/workbook/index.ts";
import type { ViewContext } from "../window/view-context.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { forHost } from "./host-sheet-ids.ts";
import { buildSavePayload } from "./payload.ts";
import { hasUserChanges, isBeingWritten } from "./save-state.ts";
import { projectUserState, userStateDigest } from "./user-state.ts";

const EVERY_MS = 30_000;

export function writeRecoveryCopies(
  { gridRef, lazyWorkbookRef }: ViewContext,
  bridge: TransferBridge & Pick<WorkbookBridge, "writeRecoveryCopy"> = window.workbookHost,
): () => void {
  let written: string | undefined;

  async function write(): Promise<void> {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    if (!runtime || !state || state.disposed || isBeingWritten(state) || state.lease.resident) return;
    const { sessionId, automaticRecoveryDisabled } = state.file;
    if (automaticRecoveryDisabled) return;
    const payload = buildSavePayload(runtime, state, { withResults: false });
    const projection = projectUserState(payload);
    const digest = userStateDigest(projection);
    if (digest === written || !hasUserChanges(projection)) return;
    const sent = forHost(state, payload);
    const edits = await transferSaveEdits(bridge, sessionId, sent.edits);
    await bridge.writeRecoveryCopy({ ...sent, ...edits, sessionId, mode: "save" });
    written = digest;
  }

  const timer = setInterval(() => {
    write().catch((error: unknown) => console.warn("[xlsx] recovery copy failed", error));
  }, EVERY_MS);
  return () => clearInterval(timer);
}

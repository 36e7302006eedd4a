/** Simple saves without a later decision by the view, recovery copies, and the transfer of edits. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { ended } from "../../../shared/index.ts";
import type { WorkbookSaveResult } from "../../../shared/workbook/index.ts";
import { copyPathFor, recordCopy } from "../recovery/copies.ts";
import { callSession, sessionOf } from "../sessions/calls.ts";
import type { FileSession, SheetsView } from "../state/view.ts";
import { untilMaySave } from "./source.ts";
import { chooseTarget, currentTarget } from "./targets.ts";
import { writeSave } from "./write.ts";

/** The complete record is validated in the sidecar. */
const addressSchema = z.object({ sessionId: z.string(), mode: z.enum(["save", "save-as"]) });

function assertNoClose({ backgroundClose }: SheetsView): void {
  if (backgroundClose) throw new Error("RESIDENT_SAVE_REJECTED: the workbook is being closed");
}

export async function saveWorkbookEdits(view: SheetsView, request: unknown): Promise<WorkbookSaveResult> {
  const { sessionId, mode } = addressSchema.parse(request);
  await untilMaySave(view);
  assertNoClose(view);
  const session = sessionOf(view, sessionId);
  const outcome = await writeSave({
    view,
    session,
    save: { kind: "request", request },
    saveId: null,
    target: () =>
      mode === "save" && session.target ? currentTarget(view, session, { asks: false }) : chooseTarget(view, session),
  });
  if (outcome.kind === "canceled" || outcome.kind === "reload") return { canceled: true };
  const written = outcome.kind === "written" ? outcome : await outcome.reconcile();
  if (typeof written === "string") throw new Error("SAVE_COMMIT_UNKNOWN: whether the file was written is not certain");
  const { candidate, target, touchedEntries } = written;
  return {
    canceled: false,
    status: "persisted-not-adopted",
    baselineSessionId: candidate.id,
    target: { path: target.path, expectedDigest: target.digest },
    file: candidate.file,
    touchedEntries,
  };
}

export async function writeRecoveryCopy(view: SheetsView, request: unknown): Promise<void> {
  const { sessionId } = addressSchema.parse(request);
  const session = sessionOf(view, sessionId);
  if (session.isGivenUp) return;
  const copying = writeCopy(session, request);
  session.copying = ended(copying);
  await copying;
}

async function writeCopy(session: FileSession, request: unknown): Promise<void> {
  const { id: sessionId } = session;
  const { copyKey: key, target, file } = session;
  const captureId = randomUUID();
  // The time before writing, since later edits aren't part of the copy.
  const savedAtMs = Date.now();
  await callSession(session, "captureSave", { sessionId, captureId, save: { kind: "request", request } });
  try {
    await callSession(session, "writeCopy", { captureId, path: copyPathFor(key) });
    await recordCopy({ key, baseDigest: target?.digest ?? file.sha256, savedAtMs });
  } finally {
    void ended(callSession(session, "dropCapture", { captureId }));
  }
}

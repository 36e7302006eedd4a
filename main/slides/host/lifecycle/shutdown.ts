/** Ends the host: in order, or at once after the browser has crashed. */
import { ended } from "../../../../shared/index.ts";
import type { ShutdownStep } from "../../../base/index.ts";
import { destroyEditor } from "../editors/release.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { writingEditors } from "../state/lookups.ts";
import { undoAttempt } from "./gate.ts";
import { ALREADY_DISPOSED } from "./records.ts";

/**
 * Shuts down the host. After a `CommittedShutdownError` nothing can be reopened, and another call with the same permit
 * runs the remaining steps.
 */
export async function shutdown(host: SlidesHost, permit: string): Promise<void> {
  if (host.phase === "disposed" || permit === ALREADY_DISPOSED) return;
  const { workspace, shutdownSequence } = host;
  const closing = { close: () => workspace.shutdown(permit), isCommitted: () => workspace.isShutdownCommitted(permit) };
  host.phase = "shutting-down";
  try {
    await shutdownSequence.run(permit, closing, shutdownSteps(host));
    host.phase = "disposed";
  } catch (error) {
    if (!shutdownSequence.irreversible) host.phase = "active";
    throw error;
  }
}

/**
 * Ends the host when nobody can be asked any more. Unsaved work goes to the recovery store, and nothing is marked as
 * cleanly closed.
 */
export async function abandon(host: SlidesHost): Promise<void> {
  host.phase = "shutting-down";
  // The crash has closed all open questions. What followed from them must end first.
  await Promise.allSettled(writingEditors(host).map(({ closing }) => closing));
  if (host.quiesce) await ended(host.workspace.cancelQuiesce(host.quiesce.handle));
  const checkpoints = { key: "checkpoint", run: () => host.workspace.checkpointAllDocuments() };
  for (const { key, run } of [checkpoints, ...shutdownSteps(host)]) {
    try {
      await run();
    } catch (error) {
      logHost(`${key} failed after the browser's end: ${error}`, "ERROR");
    }
  }
  host.phase = "disposed";
}

function shutdownSteps(host: SlidesHost): ShutdownStep[] {
  const destroyViews = () => {
    for (const editor of [...host.editors.values()]) destroyEditor(host, editor);
  };
  return [
    { key: "views", run: destroyViews },
    ...host.services,
    { key: "ownership", run: () => host.ownership.dispose() },
    { key: "reload-block", run: () => undoAttempt(host) },
  ];
}

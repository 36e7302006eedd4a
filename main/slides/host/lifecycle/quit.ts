/** Runs a quit with the host's own dialogs. */
import { ask, busyQuestion, unsavedAtQuit } from "../dialogs/questions.ts";
import type { SlidesHost } from "../state/host.ts";
import { frontWindow, nameOfDocument } from "../state/lookups.ts";
import { beginLifecycle, cancelLifecycle, continueLifecycle, failLifecycle, resolveLifecycle } from "./gate.ts";
import type { SlidesLifecycleResult } from "./records.ts";
import { shutdown } from "./shutdown.ts";

type QuitPreparation = Extract<SlidesLifecycleResult, { status: "ready" }> | { readonly status: "cancelled" };

const CANCELLED = { status: "cancelled" } as const;

/**
 * Prepares a quit. Never fails: if the quit is refused, the reason has been shown and everything was undone. Only one
 * attempt runs at a time.
 */
async function prepareQuit(host: SlidesHost): Promise<QuitPreparation> {
  let result = await beginLifecycle(host, "quit").catch(() => CANCELLED);
  let savesAll = false;
  try {
    while (result.status === "blocked" || result.status === "decision-required") {
      const { handle } = result;
      if (result.status === "blocked") {
        const action = await ask(host, busyQuestion("quit", result.operations), frontWindow(host));
        if (action === "cancel") return await callOff(host, handle);
        result = await continueLifecycle(host, handle, action);
      } else {
        const dirty = result.dirtyDocumentIds;
        const question = unsavedAtQuit(
          dirty.map((documentId) => nameOfDocument(host, documentId)),
          true,
        );
        const decision: "save" | "discard" | "cancel" = savesAll
          ? "save"
          : await ask(host, question, frontWindow(host));
        if (decision === "cancel") return await callOff(host, handle);
        savesAll = decision === "save";
        const decisions = dirty.map((documentId) => ({ documentId, decision }));
        result = await resolveLifecycle(host, handle, decisions);
      }
    }
    return result.status === "ready" ? result : CANCELLED;
  } catch (error) {
    await failLifecycle(host, error);
    return CANCELLED;
  }
}

/** Ends the host. If this fails after the point of no return, another call runs the remaining steps. */
export async function dispose(host: SlidesHost): Promise<void> {
  const { quiesce, shutdownSequence } = host;
  const prepared = shutdownSequence.irreversible && quiesce ? quiesce : await prepareQuit(host);
  if (prepared.status !== "ready") throw new Error("PPT workspace shutdown was cancelled");
  try {
    await shutdown(host, prepared.permit);
  } catch (error) {
    // Only this function has the handle, so the documents would otherwise stay frozen.
    if (!shutdownSequence.irreversible) await failLifecycle(host, error);
    throw error;
  }
}

async function callOff(host: SlidesHost, handle: string): Promise<QuitPreparation> {
  await cancelLifecycle(host, handle);
  return CANCELLED;
}

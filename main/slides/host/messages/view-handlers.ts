/**
 * Handles a page's reports on itself: whether it is ready, outdated or broken, what its user does, and how its streams
 * progress.
 */
import { PHASE3_RUNTIME_CAPABILITIES } from "../../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../../shared/index.ts";
import { randomToken, streamOwner } from "../../ipc/index.ts";
import { logHost } from "../state/log.ts";
import { noteFailedStart, noteViewReady } from "../surface/events.ts";
import type { Caller, InternalHandlers } from "./internal-handlers.ts";
import { sendPublicApiEvent } from "./outgoing.ts";

export const viewHandlers = {
  capabilities: () => PHASE3_RUNTIME_CAPABILITIES,

  viewReady(caller, { revision }) {
    const { host, editor, entry } = caller;
    // After a document switch, the same revision may belong to another document.
    const current = host.workspace.documentMetrics(host.registry.requireAccess(entry)).revision;
    if (revision !== current || editor.hasSwitchedDocument) announceDeck(caller);
    republishAiActivity(caller);
    editor.hasShownDocument = true;
    editor.mounted.resolve();
    noteViewReady(host, editor);
  },

  requestFullSync: republishAiActivity,

  requestResync(caller) {
    republishAiActivity(caller);
    announceDeck(caller);
  },

  rendererBootstrapFailed({ editor, entry }, { code }) {
    logHost(`bootstrap failed webContents=${editor.id} code=${code}`, "ERROR");
    // Without a document, nothing needs to be saved from the page, which shows the reason itself.
    if (entry.accessToken !== undefined) editor.containCrash();
    else noteFailedStart(editor);
  },

  recordTrustedInput({ host, editor }) {
    if (!editor.page.isFocused) throw new Error("Trusted input is not from the focused Slides View");
    host.trustedInput.record(editor.id);
  },

  async commitGesture({ host: { workspace, registry }, entry }, request) {
    const { gestureId, expectedRevision, shown, commands } = request;
    if (!shown && workspace.documentMetrics(registry.requireAccess(entry)).revision !== expectedRevision) {
      throw new CodedError("REVISION_CONFLICT", "The gesture revision is stale");
    }
    const { revisionAfter, stateId } = await workspace.commitGesture(
      registry.requireView(entry),
      commands[0],
      gestureId,
      shown,
    );
    return { revision: revisionAfter, stateId, receipt: randomToken("gesture-receipt", 16) };
  },

  discardGesture: ({ host, entry }, { gestureId }) =>
    host.workspace.cancelGesture(host.registry.requireView(entry), gestureId),

  commitIngress: ({ host, entry }, { token, hashes }) => ({
    token: host.streams.commitIngress(token, streamOwner(host, entry), hashes),
  }),
  abortIngress: ({ host, entry }, { token }) => host.streams.abortIngress(token, streamOwner(host, entry)),
  ackEgressChunk: ({ host, editor }, { token, sequence }) => host.streams.ackEgress(editor.id, token, sequence),
} satisfies InternalHandlers;

function republishAiActivity({ host, entry }: Caller): void {
  host.workspace.publishAiEditingActivity(host.registry.requireAccess(entry));
}

/** Tells the page that the deck has changed. The message doesn't contain the slides, which the bridge then reads. */
function announceDeck({ host, editor, entry }: Caller): void {
  const { sizeEmu, revision, stateId } = host.workspace.documentMetrics(host.registry.requireAccess(entry));
  sendPublicApiEvent(host, editor, "onDeckChanged", { slides: [], size: sizeEmu, revision, stateId });
}

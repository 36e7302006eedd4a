/** Handles the workspace's events for the bound document. */
import {
  isSameBinding,
  SLIDES_CONTROL_CHANNELS,
  type SlidesEventEnvelope,
} from "../../../pptx-runtime/contract/index.ts";
import type { HistoryAvailability, WorkspaceEvent } from "../../../pptx-runtime/workspace/index.ts";
import { isRecord, runUnobserved } from "../../../shared/index.ts";
import { noteDrawn, observeRevision } from "../link/binding.ts";
import { invokeBoundControl, unwrap } from "../link/bootstrap.ts";
import { notifyHost } from "../link/internal-calls.ts";
import { type Binding, type Bridge, isGap } from "../link/state.ts";
import { scheduleRenderRefresh } from "./refresh.ts";

const GAP = "event-sequence-gap";
const WHOLE_DECK = { slideIndices: [], wholeDeck: true };

/** Whether an event is for this view. The host has already validated its content. */
export function isForView<Envelope>({ stamp }: Bridge, message: unknown): message is Envelope {
  return isRecord(message) && message.contractHash === stamp.contractHash && message.viewEpoch === stamp.viewEpoch;
}

export function workspaceEventListener(bridge: Bridge, message: unknown): void {
  const { binding, listeners } = bridge;
  if (!binding || !isForView<SlidesEventEnvelope>(bridge, message)) return;
  const { event, bindingGeneration } = message;
  const last = binding.lastEventSequence;
  if (!isSameBinding(binding.identity, { documentId: event.documentId, bindingGeneration })) return;
  if (event.eventSequence <= last) return;
  binding.lastEventSequence = event.eventSequence;
  observeRevision(binding, event);
  binding.heard = Math.max(binding.heard, event.revision);

  if (isGap(last, event.eventSequence)) {
    listeners.workspace.emit({ ...event, kind: "resync-required", payload: { reason: GAP } });
    if (bridge.bootstrap?.role !== "audience") notifyHost(bridge, "requestResync", { reason: GAP });
    delete binding.history;
    learnHistory(bridge);
  } else {
    listeners.workspace.emit(event);
    follow(bridge, binding, event);
    if (!binding.stale && !binding.isRefreshing) noteDrawn(binding, binding.heard);
  }
}

function follow(bridge: Bridge, binding: Binding, event: WorkspaceEvent): void {
  if (event.kind === "history-changed" || event.kind === "full-state") noteHistory(bridge, binding, event.payload);
  else if (event.kind === "document-reset" || event.kind === "resync-required") {
    const reach = "reach" in event.payload ? event.payload.reach : undefined;
    scheduleRenderRefresh(bridge, binding, reach ? { slideIndices: reach.redrawn } : WHOLE_DECK);
  } else if (event.kind === "document-changed") {
    // The page has already drawn its own edit. Only slides that are still being fetched could replace that.
    if (event.projected && !binding.stale && !binding.isRefreshing) return;
    const change = event.payload;
    scheduleRenderRefresh(bridge, binding, "fullSync" in change ? WHOLE_DECK : { slideIndices: change.slideIndices });
  }
}

function noteHistory({ listeners }: Bridge, binding: Binding, { canUndo, canRedo }: HistoryAvailability): void {
  if (binding.history?.canUndo === canUndo && binding.history.canRedo === canRedo) return;
  binding.history = { canUndo, canRedo };
  listeners.history.emit(binding.history);
}

/**
 * Fetches whether undo and redo are available. A page that resumes a document, as after a crash, has missed the events
 * about this.
 */
export function learnHistory(bridge: Bridge): void {
  const { binding, bootstrap } = bridge;
  if (!binding || binding.history || bootstrap?.role !== "editor") return;
  runUnobserved(async () => {
    const asked = { kind: "document-status" };
    const status = await invokeBoundControl<{ history: HistoryAvailability }>(
      bridge,
      SLIDES_CONTROL_CHANNELS.query,
      asked,
    );
    if (!binding.history) noteHistory(bridge, binding, unwrap(status).history);
  });
}
